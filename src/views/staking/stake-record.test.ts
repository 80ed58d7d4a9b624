import { array, assert, boolean, constantFrom, integer, property, record } from 'fast-check';
import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { calculateStakePlan } from '../../diary/staking/plan';
import { createStakeVersion } from '../../diary/staking/schedule';
import type { Asset, Stake, StakePlan } from '../../diary/types';
import { NumberFields } from '../../forms/fields/number-field';
import { StakeEditorModel } from './stake-editor';
import {
  createStakeFromDraft,
  createStakeEdit,
  calculateMaxStakeDeposit,
  copyStakeWithChangeLogEntry,
} from './stake-record';
import { addDays } from '../../foundation/time/days';

const START = '2024-01-01';
const TODAY = '2024-03-15';
const OLD: Stake = { id: 's', asset: 'USDT', qty: 1000, apr: 12, term: 0, start: START, payout: 'M', compound: true };

function saved(old: Stake, changes: Partial<Stake>, fromToday = true): Stake {
  const edit = createStakeEdit(old, TODAY);
  edit.fromToday &&= fromToday;
  return copyStakeWithChangeLogEntry(createStakeFromDraft({ ...old, ...changes }, edit), edit, 7);
}

/** The expected payouts, whose units may differ by a rounding error. */
const closeTo = ({ pays }: StakePlan): unknown[] => pays.map((pay) => ({ ...pay, q: expect.closeTo(pay.q, 9) }));

test('a stake’s term and payout interval are stored in whole days, without settings that don’t apply to its terms', () => {
  expect(createStakeFromDraft({ ...OLD, term: 45.4, payout: 'N', every: 0.2 }, null)).toMatchObject({
    term: 45,
    every: 1,
  });
  expect(createStakeFromDraft({ ...OLD, autoRenew: true, every: 3, ex: '' }, null)).toStrictEqual({
    ...OLD,
    autoRenew: false,
  });
});

test('a change from today keeps the asset, the start date and all payouts made so far', () => {
  const changed = saved(OLD, { asset: 'BTC', start: '2024-02-01', qty: 1500, apr: 24 });
  expect(changed).toMatchObject({ asset: 'USDT', start: START });
  expect(changed.log?.[0]?.ch.flat()).toEqual(['qty', 1000, 1500, 'apr', 12, 24]);
  const paid = calculateStakePlan(changed, '2024-04-15').pays.map(({ q }) => q);
  const cut = (10.201 * 14) / 31;
  expect(paid).toEqual([10, 10.1, cut, (1520.1 + cut) * 0.02].map((units) => expect.closeTo(units, 9)));
});

test('a change from today keeps all payouts made so far, whatever the old and new terms are', () => {
  const terms = record({
    qty: constantFrom(500, 1000),
    apr: constantFrom(5, 12),
    payout: constantFrom('D', 'W', 'M', 'Y'),
    term: constantFrom(0, 7, 30, 90),
    compound: boolean(),
    autoRenew: boolean(),
  });
  assert(
    property(terms, terms, integer({ min: 1, max: 400 }), (before, after, age) => {
      const old = { ...OLD, ...before, start: addDays(TODAY, -age) };
      if (!createStakeEdit(old, TODAY).isRunning) return;
      const paid = closeTo(calculateStakePlan(old, TODAY));
      expect(calculateStakePlan(saved(old, after), TODAY).pays.slice(0, paid.length)).toEqual(paid);
    }),
  );
});

test.each<[name: string, terms: Partial<Stake>, change: Partial<Stake>, until: string]>([
  ['is now renewed', { term: 180 }, { autoRenew: true }, '2024-06-28'],
  ['is longer', { term: 180 }, { term: 365 }, '2024-06-28'],
  ['isn’t renewed anymore', { term: 60, autoRenew: true }, { autoRenew: false }, '2024-04-28'],
])('the payouts of a lock-up period stay on their days if it %s from today on', (_, terms, change, until) => {
  const old = { ...OLD, ...terms };
  expect(calculateStakePlan(saved(old, change), until).pays).toEqual(closeTo(calculateStakePlan(old, until)));
});

test('a new rate that is entered together with a new term applies from today', () => {
  const changed = saved({ ...OLD, term: 180, compound: false }, { term: 365, apr: 24 });
  expect(calculateStakePlan(changed, '2024-04-15').pays.at(-1)).toMatchObject({ d: '2024-04-15', q: 20 });
});

test('of two changes on the same day, only the later one applies', () => {
  const { rates, vers } = saved(saved(OLD, { qty: 1500, apr: 24 }), { qty: 1200, apr: 6 });
  expect(rates?.map(({ d, apr }) => `${d} ${apr}`)).toEqual([`${START} 12`, `${TODAY} 6`]);
  expect(vers?.map(({ d, qty }) => `${d} ${qty}`)).toEqual([`${START} 1000`, `${TODAY} 1200`]);
});

test('wrong terms that are corrected on the same day, at once or in several steps, don’t affect the payouts', () => {
  const terms = record({
    qty: constantFrom(1000, 10_000),
    apr: constantFrom(1.2, 12),
    payout: constantFrom('D', 'M', 'N'),
    every: constantFrom(3, 5),
    term: constantFrom(0, 3, 90),
    compound: boolean(),
    autoRenew: boolean(),
  });
  assert(
    property(
      terms,
      terms,
      array(terms, { minLength: 1, maxLength: 3 }),
      boolean(),
      (first, then, mistyped, changed) => {
        const begun = createStakeFromDraft({ ...OLD, ...first }, null);
        const edit = createStakeEdit(begun, '2024-02-10');
        const before = changed && edit.isRunning ? createStakeFromDraft({ ...begun, ...then }, edit) : begun;
        if (!createStakeEdit(before, TODAY).isRunning) return;
        const right = [...mistyped, changed ? then : first].reduce<Stake>((old, typed) => saved(old, typed), before);
        for (const day of [TODAY, '2024-12-15'])
          expect(calculateStakePlan(right, day)).toEqual(calculateStakePlan(before, day));
      },
    ),
  );
});

test('a stake that ends on the day when its deposit was increased returns the new deposit and the rewards', () => {
  const { principal, earned, pays } = calculateStakePlan({ ...saved(OLD, { qty: 1500 }), ended: TODAY }, TODAY);
  expect(pays).toEqual(calculateStakePlan({ ...OLD, ended: TODAY }, TODAY).pays);
  expect(principal).toBeCloseTo(1500 + earned, 9);
});

test('a correction removes the earlier terms, and removes the earlier rates only if it changes the rate', () => {
  const changed = saved(OLD, { qty: 1500, apr: 24 });
  const corrected = saved(changed, { qty: 900 }, false);
  expect([corrected.vers, corrected.rates, corrected.log?.[1]?.fix]).toEqual([undefined, changed.rates, true]);
  expect(saved(changed, { apr: 5 }, false).rates).toBeUndefined();
});

test('a changed comment isn’t logged, and a finished stake keeps its rewards', () => {
  expect(saved(OLD, { note: 'Earn', every: 5 }).log).toBeUndefined();
  const finished = { ...saved(OLD, { qty: 1500 }), ended: TODAY };
  expect(calculateStakePlan(saved(finished, { note: 'Earn' }), TODAY).pays).toEqual(
    calculateStakePlan(finished, TODAY).pays,
  );
});

test.each<[correction: Partial<Stake>, earned: number]>([
  [{ start: '2024-01-02' }, 81.5],
  [{ qty: 2000 }, 90],
])(
  'an ended stake that is corrected to %o still earns on its increased deposit only from the day of the increase',
  (correction, earned) => {
    const daily: Stake = { ...OLD, payout: 'D', compound: false, apr: 73 };
    const ended = {
      ...daily,
      qty: 1500,
      ended: '2024-03-11',
      vers: [createStakeVersion(daily, START), createStakeVersion({ ...daily, qty: 1500 }, '2024-03-01')],
      rates: [
        { d: START, apr: 36.5 },
        { d: '2024-03-06', apr: 73 },
      ],
    };
    expect(calculateStakePlan(ended, TODAY).earned).toBeCloseTo(82.5, 9);
    const corrected = saved(ended, correction);
    expect(calculateStakePlan(corrected, TODAY).earned).toBeCloseTo(earned, 9);
    expect(corrected.log?.[0]?.fix).toBe(true);
  },
);

test('the largest possible deposit doesn’t include compounded rewards twice', () => {
  const edit = createStakeEdit(OLD, TODAY);
  expect(calculateMaxStakeDeposit(1020.1, true, edit)).toBe(1000);
  expect(calculateMaxStakeDeposit(1520.1, true, edit)).toBeCloseTo(1500, 9);
  expect(calculateMaxStakeDeposit(1020.1, true, { ...edit, fromToday: false })).toBe(1000);
  expect(calculateMaxStakeDeposit(1020.1, false, edit)).toBe(1020.1);
  expect(calculateMaxStakeDeposit(1020, true, createStakeEdit({ ...OLD, compound: false }, TODAY))).toBe(1020);
});

test('a stake saved without an exchange has none until the user chooses one, and a new stake gets the asset’s main exchange', () => {
  vi.spyOn(engine, 'asset').mockReturnValue({ id: 'BTC', ticker: 'BTC', kind: 'market' } as Asset);
  vi.spyOn(engine, 'primaryEx').mockReturnValue('mexc');
  const numbers = new NumberFields(new EventTarget() as HTMLElement, () => {});
  expect(
    copyStakeWithChangeLogEntry(new StakeEditorModel(OLD, {}, numbers).record, createStakeEdit(OLD, TODAY), 7),
  ).not.toHaveProperty('log');
  expect(new StakeEditorModel(null, { asset: 'BTC' }, numbers).record.ex).toBe('mexc');
});

test('the rate of an exchange’s product goes with its coin', () => {
  vi.spyOn(engine, 'asset').mockReturnValue({ id: 'BTC', ticker: 'BTC', kind: 'market' } as Asset);
  vi.spyOn(engine, 'primaryEx').mockReturnValue('mexc');
  const model = new StakeEditorModel(
    null,
    { asset: 'BTC' },
    new NumberFields(new EventTarget() as HTMLElement, () => {}),
  );
  model.products = [{ id: 'p', cur: 'BTC', apr: 3, flex: true, days: 0 }] as unknown as typeof model.products;
  model.selectProduct('p');
  expect(model.record.apr).toBe(3);
  model.chooseAsset('ETH');
  expect(model.record).toMatchObject({ asset: 'ETH', apr: 0 });
});
