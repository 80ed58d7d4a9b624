/** Generators of random diaries, for property tests of rules that hold for every history. */
import { array, boolean, constantFrom, integer, option, record } from 'fast-check';
import { createClosedDay, createDiary } from './fixture';
import { storeExchangeRate } from './document/currencies';
import { getMomentAtTimeOfDay } from './document/moments';
import { OPERATION_TYPE_NAMES } from './ledger/operations';
import type { Operation, OperationType, Stake } from './types';
import { getStartOfDay } from '../foundation/time/days';

export const TODAY = '2024-03-20';
export const ASSET_IDS = ['USDT', 'BTC', 'ETH'];
const CATS = ['Валютный фонд', 'BTC', 'ETH', 'Трейдинг'];

const LAST = '2024-03-12';
const day = integer({ min: 1, max: 12 }).map((n) => `2024-03-${String(n).padStart(2, '0')}`);
const amount = integer({ min: 0, max: 4000 }).map((n) => n / 100);
const cat = option(constantFrom(...CATS), { nil: undefined });
const id = constantFrom(...ASSET_IDS);

/**
 * Generates random operations, including some that no form would save: more sold than held, no price, or a category
 * that lacks the units.
 */
export const anyOperation = record({
  d: day,
  time: constantFrom('', '09:00', '09:01', '18:30'),
  type: constantFrom(...(Object.keys(OPERATION_TYPE_NAMES) as OperationType[])),
  asset: id,
  toAsset: id,
  qty: amount,
  toQty: amount,
  price: amount,
  fee: constantFrom(0, 0.5),
  value: amount,
  fund: constantFrom('USDT', 'ETH', 'ext'),
  cat,
  payCat: cat,
  fromCat: cat,
  toCat: cat,
  parts: record({ BTC: amount, USDT: amount }),
  keepValue: boolean(),
  // Valuations of earlier versions have no `income` field.
  income: option(boolean(), { nil: undefined }),
  asFlow: boolean(),
  times: constantFrom(undefined, undefined, 10, 0.5),
  cost: constantFrom(undefined, 7),
  source: constantFrom<Operation['source'][]>('fund', 'income', 'ext'),
}).map(
  // An operation without a time gets the moment of the day's staking rewards.
  ({ times, cost, ...fields }): Operation => ({
    ...fields,
    id: '',
    t: fields.time ? getMomentAtTimeOfDay(fields.d, fields.time) : getStartOfDay(fields.d) + 1,
    ...(fields.type === 'adjust' && times && { times }),
    ...(fields.type === 'deposit' && cost && { cost }),
  }),
);

/**
 * Generates stakes that pay rewards every day until 12 March, the last day on which random operations may take place.
 */
const anyStake = record({ asset: id, qty: amount, start: day }).map((fields): Stake => ({
  ...fields,
  id: 'stake',
  apr: 36.5,
  term: 0,
  payout: 'D',
  ended: LAST,
}));

const price = integer({ min: 1, max: 5000 }).map((n) => n / 100);
export const anyClosedDay = record({
  d: day,
  BTC: price,
  ETH: option(price, { nil: undefined }),
  KZT: option(price, { freq: 1 }),
}).map(({ d, BTC, ETH, KZT }) => createClosedDay(d, ETH ? { BTC, ETH } : { BTC }, KZT ? { fxs: { KZT } } : {}));

/**
 * Generates diaries with operations in any order. Some of the days are closed, and there may be a stake and a current
 * exchange rate.
 */
export const anyHistory = record({
  ops: array(anyOperation, { maxLength: 25 }),
  days: array(anyClosedDay, { maxLength: 12 }),
  stakes: array(anyStake, { maxLength: 1 }),
  rateNow: option(price),
}).map(({ ops, days, stakes, rateNow }) => {
  const doc = createDiary({
    stakes,
    ops: ops.map((op, i) => ({ ...op, id: `op${i}` })),
    days: [...new Map(days.map((one) => [one.d, one])).values()],
  });
  doc.settings.curList = ['USD', 'KZT'];
  if (rateNow) storeExchangeRate(doc.settings, 'KZT', 'cb', { value: rateNow });
  return doc;
});
