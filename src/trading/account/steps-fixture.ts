/**
 * Generators for property-based tests: random actions of a user and random price changes, including invalid numbers.
 */
import * as fc from 'fast-check';
import { HOUR } from '../../foundation/time/durations';
import type { PaperAccount } from './account';
import { FEE_OPTIONS, LEVERAGES } from './record';

export type AccountStep = (account: PaperAccount) => unknown;

const unusualNumber = fc.constantFrom(0, -1, NaN, Infinity, 1e308, 1e-12);
const numberUpTo = (max: number, least: number) =>
  fc.oneof(
    { weight: 12, arbitrary: fc.integer({ min: least * 997, max: max * 997 }).map((n) => n / 997) },
    unusualNumber,
  );
const key = fc.constantFrom('x:A', 'x:B');
const price = numberUpTo(300, 20);
const optionalPrice = fc.option(price, { freq: 2 });
export const side = fc.constantFrom('buy', 'sell');
export const type = fc.constantFrom('market', 'limit', 'stop');

function createStep<Given>(
  given: { [Name in keyof Given]: fc.Arbitrary<Given[Name]> },
  run: (account: PaperAccount, given: Given) => unknown,
) {
  return fc.record<Given>(given).map((values): AccountStep =>
    Object.assign((account: PaperAccount) => run(account, values), {
      toString: () => `${run} ${fc.stringify(values)}`,
    }),
  );
}

/** Generates a random user action or price change in an account with two instruments. */
export const anyAccountStep = fc.oneof(
  createStep({ key, side, qty: numberUpTo(20, 0), mkt: price }, (account, request) => account.place(request)),
  createStep(
    { key, side, type, qty: numberUpTo(20, 0), price, mkt: price, tp: optionalPrice, sl: optionalPrice },
    (account, request) => account.place(request),
  ),
  createStep({ key, tp: optionalPrice, sl: optionalPrice, mkt: price }, (account, given) =>
    account.bracket(given.key, given, given.mkt),
  ),
  createStep({ i: fc.nat(3), price: optionalPrice, qty: numberUpTo(20, 0), mkt: price }, (account, given) =>
    account.modify(account.openOrders()[given.i]?.id ?? '', given, given.mkt),
  ),
  createStep({ key, price, by: fc.nat(15) }, (account, { key, price, by }) =>
    account.tick(key, price, price + by, price - by),
  ),
  createStep({ key, price }, (account, { key, price }) => account.close(key, price)),
  createStep({ v: numberUpTo(2000, -2000), price }, (account, { v, price }) => account.deposit(v, () => price)),
  createStep(
    { lev: fc.constantFrom(...LEVERAGES), mode: fc.constantFrom('cross', 'isolated') },
    (account, { lev, mode }) => account.setMargin(lev, mode),
  ),
  createStep({ fee: fc.constantFrom(...FEE_OPTIONS) }, (account, { fee }) => account.setFee(fee)),
);

/**
 * Generates a split of a share. The split is dated two hours ahead, so that its time differs from the times of all
 * other steps.
 */
export const splitStep = createStep({ key, ratio: fc.constantFrom(0.1, 1.5, 4) }, (account, { key, ratio }) =>
  account.applySplits(key, [[Date.now() + 2 * HOUR, ratio]]),
);
