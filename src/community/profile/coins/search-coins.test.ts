import { expect, test } from 'vitest';
import { searchCoins } from './search-coins';

test('the exchanges’ coins follow the offered ones: those that begin so, the shorter first, forty at most', () => {
  const traded = ['WTO', 'TON', 'TOSHI', 'TOR', 'BTC', 'TOM', 'TOM'];
  expect(searchCoins('TO', ['BTC', 'TON'], traded)).toEqual(['TON', 'TOM', 'TOR', 'TOSHI', 'WTO']);
  expect(searchCoins('', ['BTC'], traded)).toEqual(['BTC']);
  expect(
    searchCoins(
      'A',
      ['ADA'],
      Array.from({ length: 60 }, (_, i) => `A${i}`),
    ),
  ).toHaveLength(41);
});
