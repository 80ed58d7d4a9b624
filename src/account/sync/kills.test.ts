import { afterEach, expect, test, vi } from 'vitest';
import { doc, op } from '../merge/fixture';
import { type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

afterEach(() => void vi.useRealTimers());

interface Case {
  what: string;
  /** What the other device does until the merge, and what it adds after the app was ended. */
  before: (there: TestDevice) => void;
  since: string[];
  left: string[];
}

/** Null when the app has lived through the merge. */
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
    what: 'the account has gone on further than it keeps revisions',
    before: (there) => there.add('d'),
    since: ['e', 'f', 'g', 'h'],
    left: ['c', 'd', 'e', 'f', 'g', 'h', 'new', 'z'],
  },
  {
    what: 'this device already held all that was new there',
    before: (there) => there.remove('a'),
    since: ['e'],
    left: ['c', 'e', 'new', 'z'],
  },
];

test.each(CASES)(
  'an app that is ended at any write of a merge goes on by itself, and nothing is lost or comes back: $what',
  async (one) => {
    let writes = 0;
    for (let end = await played(writes, one); end; end = await played(++writes, one))
      expect(end, `ended after ${writes} writes`).toEqual({ asked: 0, here: one.left, there: one.left });
    expect(writes).toBeGreaterThan(5);
  },
);

test.each([
  ['the diary and the copies beside it', [doc('main', { ops: [op('new')] })]],
  ['the note of its last agreement', null],
])('a browser that has lost %s asks, and neither deletes in the account nor brings back', async (_, left) => {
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

test('what only bears the number of the agreed copy deletes nothing', async () => {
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
