/**
 * Generators for property-based tests: random actions of a user and random price changes, including invalid numbers.
 */
import * as fc from 'fast-check';
import { HOUR } from '../../foundation/time/durations';
import type { Account } from './account';
import { FEES, LEVERAGES } from './record';

export type AccountStep = (account: Account) => unknown;

const odd = fc.constantFrom(0, -1, NaN, Infinity, 1e308, 1e-12);
const upTo = (max: number, least: number) =>
  fc.oneof({ weight: 12, arbitrary: fc.integer({ min: least * 997, max: max * 997 }).map((n) => n / 997) }, odd);
const key = fc.constantFrom('x:A', 'x:B');
const price = upTo(300, 20);
const level = fc.option(price, { freq: 2 });
export const side = fc.constantFrom('buy', 'sell');
export const type = fc.constantFrom('market', 'limit', 'stop');

function step<Given>(
  given: { [Name in keyof Given]: fc.Arbitrary<Given[Name]> },
  run: (account: Account, given: Given) => unknown,
) {
  return fc
    .record<Given>(given)
    .map((values): AccountStep =>
      Object.assign((account: Account) => run(account, values), { toString: () => `${run} ${fc.stringify(values)}` }),
    );
}

/** Any action or price change in an account with two instruments. */
export const steps = fc.oneof(
  step({ key, side, qty: upTo(20, 0), mkt: price }, (account, request) => account.place(request)),
  step({ key, side, type, qty: upTo(20, 0), price, mkt: price, tp: level, sl: level }, (account, request) =>
    account.place(request),
  ),
  step({ key, tp: level, sl: level, mkt: price }, (account, given) => account.bracket(given.key, given, given.mkt)),
  step({ i: fc.nat(3), price: level, qty: upTo(20, 0), mkt: price }, (account, given) =>
    account.modify(account.openOrders()[given.i]?.id ?? '', given, given.mkt),
  ),
  step({ key, price, by: fc.nat(15) }, (account, { key, price, by }) =>
    account.tick(key, price, price + by, price - by),
  ),
  step({ key, price }, (account, { key, price }) => account.close(key, price)),
  step({ v: upTo(2000, -2000), price }, (account, { v, price }) => account.deposit(v, () => price)),
  step({ lev: fc.constantFrom(...LEVERAGES), mode: fc.constantFrom('cross', 'isolated') }, (account, { lev, mode }) =>
    account.setMargin(lev, mode),
  ),
  step({ fee: fc.constantFrom(...FEES) }, (account, { fee }) => account.setFee(fee)),
);

/** Splits a share. The split's time must differ from the times of all other steps. */
export const split = step({ key, ratio: fc.constantFrom(0.1, 1.5, 4) }, (account, { key, ratio }) =>
  account.split(key, [[Date.now() + 2 * HOUR, ratio]]),
);
