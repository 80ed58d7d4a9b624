import { afterEach, expect, test, vi } from 'vitest';
import { doc, op } from '../merge/fixture';
import { type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

afterEach(() => void vi.useRealTimers());

interface Case {
  what: string;
  /**
   * What the other device does before the merge. `since` lists the operations that it adds after this device’s app was
   * closed, and `left` those that both devices must have in the end.
   */
  before: (there: TestDevice) => void;
  since: string[];
  left: string[];
}

/**
 * Closes the app during a merge, after this number of writes. Returns the operations that each device has in the end,
 * and how often a user was asked to resolve a conflict (`asked`). Returns null if the merge needed no more writes.
 */
async function played(writes: number, { before, since }: Case) {
  vi.useFakeTimers().clearAllTimers();
  const [, here, there] = await createSyncedDevices();
  here.world.online = false;
  here.add('c');
  here.remove('a');
  before(there);
  await advanceTestTime(5000);
  here.world.online = true;
  here.writesLeft = writes;
  await here.check();
  await advanceTestTime(5000);
  if (here.writesLeft >= 0) return null;

  here.writesLeft = Infinity;
  there.remove('b');
  for (const id of since) {
    there.add(id);
    await advanceTestTime(5000);
  }
  here.world.online = false;
  here.restart();
  await advanceTestTime(1000);
  here.add('new');
  here.world.online = true;
  for (const device of [here, there, here, there]) {
    await device.check();
    await advanceTestTime(5000);
  }
  return { asked: here.asked + there.asked, here: here.ops, there: there.ops };
}

const CASES: Case[] = [
  {
    what: 'the account no longer keeps the revision',
    before: (there) => there.add('d'),
    since: ['e', 'f', 'g', 'h'],
    left: ['c', 'd', 'e', 'f', 'g', 'h', 'new', 'z'],
  },
  {
    what: 'this device already had all changes of the account',
    before: (there) => there.remove('a'),
    since: ['e'],
    left: ['c', 'e', 'new', 'z'],
  },
];

test.each(CASES)(
  'an app that is closed at any write of a merge continues later, without losing or restoring operations: $what',
  async (one) => {
    let writes = 0;
    for (let end = await played(writes, one); end; end = await played(++writes, one))
      expect(end, `ended after ${writes} writes`).toEqual({ asked: 0, here: one.left, there: one.left });
    expect(writes).toBeGreaterThan(5);
  },
);

test.each([
  ['the diary and the merge base', [doc('main', { ops: [op('new')] })]],
  ['the latest sync state', null],
])('a browser that has lost %s reports a conflict, and changes nothing in the account', async (_, left) => {
  vi.useFakeTimers().clearAllTimers();
  const [account, here, there] = await createSyncedDevices();
  const note = { ...here.sync.session.state };
  there.add('c');
  await there.check();
  await here.check();
  there.remove('c');
  there.add('d');
  await there.check();
  if (left) here.bigRecords.clear();
  else here.sync.session.updateState(note);
  here.edit(() => (here.docs = left ?? here.docs));
  here.restart();
  here.add('e');
  await advanceTestTime(10_000);
  expect([here.sync.getStatus().conflict?.rev, account.copy.db.ops.map(({ id }) => id)]).toEqual([3, ['a', 'b', 'd']]);
});

test('a different copy with the revision number of the merge base deletes nothing', async () => {
  vi.useFakeTimers().clearAllTimers();
  const [account, here, there] = await createSyncedDevices();
  const older = new Map(here.bigRecords);
  there.add('c');
  await there.check();
  await here.check();
  here.bigRecords = older;
  const other = { ...account.copy, db: { ...account.copy.db, ops: [...account.copy.db.ops, op('new')] } };
  account.revisions = account.revisions.map((one) => ({ ...one, data: JSON.stringify(other) }));
  there.add('d');
  await there.check();
  here.restart();
  here.add('new');
  await advanceTestTime(10_000);
  expect([here.ops, here.sync.getStatus().conflict?.rev]).toEqual([['a', 'b', 'c', 'new', 'z'], 3]);
});
