import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { computeDiaryOn, createDiary, createOperation } from '../../diary/fixture';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Diary, Operation } from '../../diary/types';
import { applyHoldingsChangeToDiary } from '../../forms/holdings/holdings-change';
import { prepareAssetDeletionOrArchiving } from '../../forms/holdings/asset-deletion';
import { deepCopy } from '../../foundation/helpers';
import { createTestBackup } from './fixture';
import { mergeBackups } from './merge';

beforeEach(() => void vi.useFakeTimers({ now: new Date('2024-03-13T15:00') }));
afterEach(() => void vi.useRealTimers());

type Deed = () => unknown;

function after(from: Diary, deed: Deed): Diary {
  engine.set(deepCopy(from));
  deed();
  return deepCopy(requireOpenDiary());
}

const running = createDiary({
  ops: [createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 10, cat: 'ETH', price: 9 })],
  stakes: [{ id: 's', asset: 'ETH', qty: 8, apr: 36.5, term: 0, start: '2024-03-02', payout: 'D' }],
});
const writesOff: Deed = () => {
  applyHoldingsChangeToDiary(
    requireOpenDiary(),
    prepareAssetDeletionOrArchiving({ doc: requireOpenDiary(), now: Date.now(), price: () => 9 }, 'ETH'),
  );
  engine.replay();
};
const last = (): Operation => requireOpenDiary().ops.at(-1) as Operation;
const takesBack: Deed = () => engine.removeOp(last().id);
const earlier = (): Partial<Operation> => ({ t: last().t - 3_600_000, time: '14:00' });
const changesStake: Deed = () => Object.assign(requireOpenDiary().stakes[0] ?? {}, { note: String(Math.random()) });
const endsStake: Deed = () =>
  Object.assign(requireOpenDiary().stakes[0] ?? {}, { ended: '2024-03-13', endedAt: Date.now() });

test.each<[string, before: Deed, one: Deed, other: Deed]>([
  [
    'undone on one device and given a note on the other',
    writesOff,
    takesBack,
    () => engine.updateOp({ ...last(), note: 'x' }),
  ],
  [
    'undone on one device and moved to another time on the other',
    writesOff,
    takesBack,
    () => engine.updateOp({ ...last(), ...earlier() }),
  ],
  [
    'undone on one device and moved by an earlier app version on the other',
    writesOff,
    takesBack,
    () => Object.assign(last(), earlier()),
  ],
  ['made on one device while the stake was edited on the other', () => {}, changesStake, writesOff],
])('a stake earns nothing after its coins were written off, if the write-off was %s', (_, before, one, other) => {
  const agreed = after(running, before);
  const [here, there] = [after(agreed, one), after(agreed, other)];
  expect(mergeBackups(createTestBackup(agreed), createTestBackup(here), createTestBackup(agreed)).db.stakes).toEqual(
    here.stakes,
  );
  const merged = mergeBackups(createTestBackup(agreed), createTestBackup(here), createTestBackup(there));
  // The third device has received only the first device’s change, and has edited the stake since.
  const third = createTestBackup(after(here, changesStake));
  for (const { db } of [
    merged,
    mergeBackups(createTestBackup(agreed), createTestBackup(there), createTestBackup(here)),
    mergeBackups(createTestBackup(here), third, merged),
    mergeBackups(createTestBackup(here), merged, third),
  ])
    expect(computeDiaryOn(db, '2024-04-01').ledger.finalState.q['ETH']).toBe(0);
});

test('a stake that was ended on one device stays ended if another device has edited it', () => {
  const [here, there] = [after(running, changesStake), after(running, endsStake)];
  for (const [one, other] of [
    [here, there],
    [there, here],
  ] as const)
    expect(
      mergeBackups(createTestBackup(running), createTestBackup(one), createTestBackup(other)).db.stakes,
    ).toMatchObject([{ ended: '2024-03-13' }]);
});
