import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Diary, Operation, Stake } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { applyHoldingsChangeToDiary, type HoldingsChange, type ChangeContext } from './holdings-change';
import { prepareAssetDeletionOrArchiving } from './asset-deletion';
import { prepareCategoryDeletion } from './category-deletion';
import { prepareAssetWriteOff } from './moves';

const STAKE: Stake = { id: 's', asset: 'ETH', qty: 8, apr: 36.5, term: 0, start: '2024-03-02', payout: 'N', every: 7 };
const ethers = (cat: string, qty: number): Operation =>
  createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty, cat, price: 9 });

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-13T15:00') });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Applies a change to the open diary and returns the operations that it has added. */
function done(deed: Deed): Operation[] {
  const before = requireOpenDiary().ops.length;
  applyHoldingsChangeToDiary(requireOpenDiary(), deed({ doc: requireOpenDiary(), now: Date.now(), price: () => 9 }));
  engine.replay();
  return requireOpenDiary().ops.slice(before);
}

function daysPass(days: number): void {
  vi.setSystemTime(Date.now() + days * DAY);
  engine.rebuild();
}

/** Advances the clock by 30 days and returns the open diary's stakes and the held quantities at that time. */
function outcome(): unknown {
  daysPass(30);
  return [requireOpenDiary().stakes, engine.qtyNow()];
}

/**
 * Returns the stakes and quantities that this diary has after 33 days if nothing is deleted. The tests compare their
 * results with them.
 */
function untouched(doc: Diary): unknown {
  const now = Date.now();
  engine.set(structuredClone(doc));
  daysPass(3);
  const left = outcome();
  vi.setSystemTime(now);
  return left;
}

type Deed = (context: ChangeContext) => HoldingsChange;
const deleteAsset: Deed = (context) => prepareAssetDeletionOrArchiving(context, 'ETH');
const moveInTime = (one: Operation): void => engine.updateOp({ ...one, t: one.t - 60_000, time: '14:59' });

it.each<[name: string, deed: Deed, days: number, undone: boolean, edit?: typeof moveInTime]>([
  ['an asset was deleted, and that was undone at once', deleteAsset, 0, true],
  ['an asset was deleted, and that was undone three days later', deleteAsset, 3, true],
  [
    'an asset was deleted, and that was undone after its operation was moved to another time',
    deleteAsset,
    3,
    true,
    moveInTime,
  ],
  ['an asset was removed from its category', (context) => prepareAssetWriteOff(context, 'ETH', 'ETH'), 1, true],
  // When this operation is deleted, the coins return to the replacement category, so the deletion of the category
  // doesn't count as undone.
  ['a category was deleted', (context) => prepareCategoryDeletion(context, 'ETH', 'BTC', 'drop'), 1, false],
])('a stake continues after the operation that ended it is deleted: %s', (_, deed, days, undone, edit) => {
  const doc = createDiary({ ops: [ethers('ETH', 10)], stakes: [STAKE] });
  const expected = untouched(doc);
  engine.set(structuredClone(doc));
  const [written] = done(deed) as [Operation];
  expect(requireOpenDiary().stakes[0]?.ended).toBe('2024-03-13');
  daysPass(days);
  edit?.(written);
  expect(engine.removal(written, true).undone).toBe(undone);
  engine.removeOp(written.id);
  daysPass(3 - days);
  expect(outcome()).toEqual(expected);
});

it('a stake ends on the day to which the withdrawal that ended it is moved', () => {
  engine.set(createDiary({ ops: [ethers('ETH', 10)], stakes: [STAKE] }));
  const [written] = done(deleteAsset) as [Operation];
  engine.updateOp({ ...written, d: '2024-03-09', t: written.t - 4 * DAY });
  expect([requireOpenDiary().stakes[0]?.ended, engine.stakeOps().at(-1)?.d]).toEqual(['2024-03-09', '2024-03-09']);
});

it('a stake stays ended until all its coins are back, and only then the deletion counts as undone', () => {
  engine.set(createDiary({ ops: [ethers('ETH', 6), ethers('BTC', 4)], stakes: [STAKE] }));
  const takenBack = done(deleteAsset).map((written) => {
    const { undone } = engine.removal(written, true);
    engine.removeOp(written.id);
    return [undone, requireOpenDiary().stakes[0]?.ended];
  });
  expect(takenBack).toEqual([
    [false, '2024-03-13'],
    [true, undefined],
  ]);
});

it('a stake that the user ended stays ended when the sale of its coins is deleted', () => {
  const sale = createOperation('2024-03-10', 'sell', { asset: 'ETH', qty: 10, price: 9 });
  engine.set(createDiary({ ops: [ethers('ETH', 10), sale], stakes: [STAKE] }));
  engine.saveStake({ ...STAKE, ended: sale.d, endedAt: sale.t });
  engine.removeOp(sale.id);
  expect(requireOpenDiary().stakes[0]?.ended).toBe(sale.d);
});
