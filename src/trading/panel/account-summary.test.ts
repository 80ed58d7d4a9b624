// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { createFundedAccount, placeMarketOrder } from '../account/fixture';
import { getLeverageMarginAndFeePickers } from './account-summary';

test('the margin mode can’t be changed while the change would liquidate a position', () => {
  const account = createFundedAccount(20_000, { lev: 10, mode: 'cross' });
  placeMarketOrder(account, 'buy', 1, 60_000);
  const choose = (mode: string, price: number): string => {
    getLeverageMarginAndFeePickers({ account, priceOf: () => price })['mode']?.choose(mode);
    return account.mode();
  };
  expect([choose('isolated', 53_000), choose('isolated', 55_000), choose('cross', 55_000)]).toEqual([
    'cross',
    'isolated',
    'cross',
  ]);
});
