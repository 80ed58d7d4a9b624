import { expect, test } from 'vitest';
import { searchCoins } from './search-coins';

test('matching offered coins come first, then up to 40 traded ones: those that begin with the query, then shorter ones first', () => {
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
