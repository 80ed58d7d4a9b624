import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Diary } from '../../diary/types';
import { countBackupContents } from '../merge/backup-data';
import { doc, op } from '../merge/fixture';
import { type TestAccount, TestDevice, waitUntilFinished, createSyncedDevices, advanceTestTime } from './fixture';
import { listRecoveryCopies } from './recovery';

let account: TestAccount;
let here: TestDevice;
let there: TestDevice;

beforeEach(async () => {
  vi.useFakeTimers();
  [account, here, there] = await createSyncedDevices();
});
afterEach(() => void vi.useRealTimers());

async function addThere(...ids: string[]): Promise<void> {
  for (const id of ids) {
    there.add(id);
    await there.check();
  }
}

const closeDay = (open: Diary) => open.days.push({ d: '2026-03-02', src: 'auto' });
const recoveries = () => listRecoveryCopies(here.sync.session.ports);

test('a new operation is uploaded after a short delay, and the other device receives it and keeps recovery copies of both sides', async () => {
  there.add('c');
  await advanceTestTime(2600);
  expect(account.uploads).toBe(1);
  await advanceTestTime(1000);
  await here.check();
  expect(here.ops).toEqual(['a', 'b', 'c', 'z']);
  expect((await recoveries()).slice(0, 2)).toMatchObject([
    { source: 'local', rev: 1, counts: { ops: 3 } },
    { source: 'remote', rev: 2, counts: { ops: 4 } },
  ]);
});

test('a closed day that an earlier app version has overwritten is marked for a recheck once, and the corrected day stays', async () => {
  const SHARE = { id: 'SBER', source: 'tv', tv: 'MOEX:SBER' } as Diary['assets'][number];
  const closes = () => [here, there].map(({ docs }) => docs[0]?.days.map(({ assets, rules }) => [assets, rules]));
  const [seen, final] = [{ SBER: { p: 2 } }, { SBER: { p: 3 } }];
  const before = account.uploads;
  there.isOld = true;
  there.edit(({ assets, days }) => {
    assets.push(SHARE);
    days.push({ d: '2026-03-02', src: 'auto', assets: seen, rules: 3 });
  });
  // The user is typing when that copy arrives, so the device receives only the next one.
  here.world.calm = false;
  await advanceTestTime(5000);
  await here.check();
  await addThere('c');
  here.world.calm = true;
  await here.check();
  expect(closes()[0]).toEqual([[seen, undefined]]);
  here.edit(({ days }) => (days[0] = { d: '2026-03-02', src: 'auto', assets: final, rules: 3 }));
  await advanceTestTime(5000);
  await there.check();
  await here.check();
  expect(closes()).toEqual([[[final, 3]], [[final, 3]]]);
  expect(account.uploads - before).toBe(4);
});

test('after a sign-in with data on both sides nothing is replaced until the user chooses, even if the account’s copy changes', async () => {
  const third = new TestDevice(account);
  third.add('own');
  expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('ask');
  await addThere('c');
  await third.check();
  expect([third.ops, account.latest?.rev]).toEqual([['own'], 2]);
  await expect(waitUntilFinished(third.sync.restore(undefined, 1))).rejects.toMatchObject({ code: 'conflict' });
  await expect(waitUntilFinished(third.sync.keepLocal(1))).rejects.toMatchObject({ code: 'conflict' });
  await waitUntilFinished(third.sync.keepLocal(2));
  await here.check();
  expect(here.ops).toEqual(['own']);
});

test.each([false, true])(
  'a sign-in with the same diary as in the account causes no conflict (a day was closed since: %s)',
  async (closed) => {
    const third = new TestDevice(account);
    third.edit(() => (third.docs = structuredClone(here.docs)));
    if (closed) third.edit(closeDay);
    expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('none');
    await advanceTestTime(5000);
    expect([third.sync.getStatus().conflict, third.ops, countBackupContents(account.copy).days]).toEqual([
      null,
      here.ops,
      Number(closed),
    ]);
  },
);

test('a device with changed settings but no operations takes the account’s diary without a conflict, and adds its alerts', async () => {
  const third = new TestDevice(account);
  third.edit(({ settings, alerts, categories }) => {
    Object.assign(settings, { lang: 'en', displayCur: 'RUB', theme: 'light' });
    categories.push({ name: 'Template', plan: 0.5, color: '' });
    alerts.push({ id: 'own' });
  });
  expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('restored');
  await advanceTestTime(5000);
  await here.check();
  for (const { docs, ops } of [third, here]) {
    expect([ops, docs[0]?.settings.lang, docs[0]?.categories.length]).toEqual([['a', 'b', 'z'], 'ru', 1]);
    expect(docs[0]?.alerts).toEqual([{ id: 'own' }]);
  }
});

test('an account with changed settings but no operations takes the device’s diary without a conflict, and keeps its exchanger quotes', async () => {
  account.revisions = [];
  const empty = new TestDevice(account);
  await waitUntilFinished(empty.sync.afterSignIn(null));
  const heard = { '2026-03-01': { RUB: { rate: 80 } } };
  empty.edit(({ settings }) => Object.assign(settings, { lang: 'en', heard }));
  await advanceTestTime(5000);
  expect(account.latest).toBeDefined();
  const third = new TestDevice(account);
  third.add('own');
  expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('none');
  await advanceTestTime(5000);
  await empty.check();
  expect([empty.ops, empty.docs[0]?.settings.lang]).toEqual([['own'], 'ru']);
  expect(third.docs[0]?.settings.heard).toEqual(heard);
});

test('two devices that signed in to an empty account merge their first operations without a conflict', async () => {
  account.revisions = [];
  const devices = [new TestDevice(account), new TestDevice(account)] as const;
  for (const device of devices) {
    expect(await waitUntilFinished(device.sync.afterSignIn(null))).toBe('none');
    device.world.online = false;
  }
  devices[0].add('first');
  devices[1].add('second');
  await advanceTestTime(5000);
  for (const device of [...devices, ...devices]) {
    device.world.online = true;
    await device.check();
  }
  const both = { ops: ['first', 'second'], asked: 0 };
  expect(devices).toMatchObject([both, both]);
});

test.each([false, true])(
  'after a password reset that lost the old copies, other devices follow without a conflict (a day was closed since: %s)',
  async (closed) => {
    account.revisions = [];
    for (const device of [here, there]) {
      device.token = '';
      device.bigRecords.clear();
    }
    expect(await waitUntilFinished(here.signIn())).toBe('uploaded');
    here.add('c');
    here.remove('b');
    await here.check();
    if (closed) there.edit(closeDay);
    if (closed) there.edit(({ alerts }) => alerts.push({ id: 'own' }));
    expect(await waitUntilFinished(there.signIn())).toBe('none');
    await advanceTestTime(5000);
    expect([there.ops, there.sync.getStatus()]).toMatchObject([['a', 'c', 'z'], { conflict: null, dirty: false }]);
    expect(there.docs[0]?.alerts.length).toBe(Number(closed));
  },
);

test('a locked device receives the account’s copy, but merges it with its own new operations only after it is unlocked', async () => {
  here.world.locked = true;
  here.edit(closeDay);
  await addThere('c');
  await here.check();
  expect(here.ops).toEqual(['a', 'b', 'c', 'z']);
  await advanceTestTime(5000);
  here.add('d');
  await addThere('e');
  await here.check();
  expect(here.ops).toEqual(['a', 'b', 'c', 'd', 'z']);
  here.world.locked = false;
  await here.check();
  expect(here.ops).toEqual(['a', 'b', 'c', 'd', 'e', 'z']);
});

test('a sign-in while the account’s copy can’t be loaded reports a conflict only once it can', async () => {
  const third = new TestDevice(account);
  third.add('own');
  third.world.online = false;
  expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('none');
  await waitUntilFinished(third.sync.flush());
  expect(third.sync.getStatus().conflict).toBeNull();
  third.world.online = true;
  await third.check();
  expect([third.sync.getStatus().conflict?.rev, third.ops, account.uploads]).toEqual([1, ['own'], 1]);
});

describe.each<[string, () => unknown]>([
  [
    'all data were deleted',
    () => {
      here.sync.startNewDiary();
      here.edit(() => (here.docs = [doc('main')]));
    },
  ],
  [
    'the diary was emptied',
    async () => {
      here.edit(() => here.docs.forEach((one) => (one.ops = [])));
      await here.check();
    },
  ],
  [
    'the list of portfolios was lost',
    () => {
      here.edit(() => here.docs.pop());
      here.world.listLost = true;
    },
  ],
])('after %s', (_, lose) => {
  test.each([[[]], [['c']]])(
    'nothing is uploaded or merged without the user’s choice (added on another device: %j)',
    async (added) => {
      await lose();
      here.restart();
      await addThere(...added);
      here.add('new');
      await waitUntilFinished(here.sync.flush());
      await here.check();
      expect(here.sync.getStatus().conflict?.rev).toBe(1 + added.length);
      expect(countBackupContents(account.copy).ops).toBe(3 + added.length);
      await waitUntilFinished(here.sync.restore());
      expect([here.ops, here.sync.getStatus().conflict]).toEqual([there.ops, null]);
    },
  );
});

test('new operations are uploaded before a sign-out, also if a newer copy was waiting until the user is idle', async () => {
  here.world.calm = false;
  await addThere('c');
  await here.check();
  expect(here.sync.getStatus().newer?.rev).toBe(2);
  here.add('d');
  here.world.calm = true;
  await waitUntilFinished(here.sync.flush());
  await there.check();
  expect(there.ops).toEqual(['a', 'b', 'c', 'd', 'z']);
});

test('a sign-out waits if the server limits the rate of uploads, but not if the server refuses the upload', async () => {
  const signOut = () => here.sync.flush().then(() => (here.token = ''));
  here.add('c');
  account.refusal = 'too_soon';
  void signOut();
  await advanceTestTime(5000);
  expect(here.token).not.toBe('');
  account.refusal = null;
  await advanceTestTime(5000);
  expect([here.token, account.copy.db.ops.length]).toEqual(['', 3]);
  await here.signIn();
  here.add('d');
  account.refusal = 'no_space';
  void signOut();
  await advanceTestTime(1000);
  expect(here.token).toBe('');
});

test('an emptied diary isn’t uploaded, and causes no conflict', async () => {
  here.edit(() => here.docs.forEach((one) => (one.ops = [])));
  await here.check();
  expect(here.sync.getStatus()).toMatchObject({ rev: 1, skipped: 'empty', dirty: false, conflict: null });
});

test('deleting the first operation and adding another one causes no conflict', async () => {
  const keep = (ops: number) => here.edit(() => here.docs.forEach((one, i) => one.ops.splice(i ? 0 : ops)));
  for (const change of [() => keep(1), () => keep(0), () => here.add('new')]) {
    change();
    await here.check();
  }
  await there.check();
  expect([there.ops, here.sync.getStatus().conflict]).toEqual([['new'], null]);
});

test('an upload that finishes after all data were deleted doesn’t become the merge base', async () => {
  here.add('c');
  void here.sync.flush();
  await advanceTestTime(100);
  here.sync.startNewDiary();
  here.edit(() => (here.docs = [doc('main', { ops: [op('new')] })]));
  await advanceTestTime(10_000);
  expect([here.sync.getStatus().conflict?.rev, countBackupContents(account.copy).ops]).toEqual([2, 4]);
});

test.each([true, false])(
  'a portfolio whose file can’t be read stays in the account’s copy (merge base stored: %s)',
  async (hasBase) => {
    here.unreadable = ['p1'];
    if (!hasBase) here.bigRecords.clear();
    here.restart();
    here.add('c');
    await waitUntilFinished(here.sync.flush());
    await advanceTestTime(20_000);
    expect([countBackupContents(account.copy), account.uploads]).toEqual([{ days: 0, ops: 4, portfolios: 2 }, 2]);
    await addThere('d');
    await here.check();
    expect([here.ops, here.unreadable]).toEqual([['a', 'b', 'c', 'd', 'z'], []]);
  },
);

test('a merge base that an earlier version stored unencrypted is still used, and is then encrypted', async () => {
  const name = 'qz-cloud-base-u';
  const { data, ...kept } = JSON.parse(here.bigRecords.get(name) ?? '');
  const inTheClear = JSON.stringify({ ...kept, obj: JSON.parse(data) });
  here.bigRecords.set(name, inTheClear);
  here.restart();
  await advanceTestTime(1000);
  expect(JSON.parse(here.bigRecords.get(name) ?? '')).not.toHaveProperty('obj');
  here.bigRecords.set(name, inTheClear);
  await addThere('c');
  here.add('d');
  here.restart();
  await advanceTestTime(5000);
  expect(here.ops).toEqual(['a', 'b', 'c', 'd', 'z']);
});

test('a copy becomes the merge base only after the diary’s file was written, so that a restart deletes nothing from the account', async () => {
  await addThere('c');
  here.world.diskFull = true;
  here.add('c');
  await here.check();
  expect(here.sync.getStatus()).toMatchObject({ rev: 1, errorCode: 'not_written' });
  here.world.diskFull = false;
  here.restart();
  await here.check();
  expect([here.ops, account.latest?.rev]).toEqual([there.ops, 2]);
});

describe('an interrupted replacement of the diary', () => {
  beforeEach(() => addThere('c'));

  test.each([
    [false, false],
    [true, false],
    [false, true],
  ])(
    'isn’t merged with the older merge base (the copy had to wait: %s, the diary was edited since: %s)',
    async (waited, written) => {
      here.world.calm = false;
      if (waited) await here.check();
      here.world.calm = true;
      here.during.placed = () => here.restart();
      await here.check();
      there.remove('c');
      await addThere('d');
      if (written) here.add('e');
      await here.check();
      expect([here.ops, here.sync.getStatus().conflict]).toEqual([
        ['a', 'b', 'd', ...(written ? ['e'] : []), 'z'],
        null,
      ]);
      expect(countBackupContents(account.copy).ops).toBe(here.ops.length);
    },
  );

  test('continues where it stopped, also with new operations on both sides', async () => {
    here.add('e');
    here.during.placed = () => here.restart();
    await here.check();
    await addThere('d');
    await here.check();
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([['a', 'b', 'c', 'd', 'e', 'z'], null]);
  });

  test.each(['placing', 'placed'] as const)(
    'causes no conflict if nothing else has changed (the app was closed at: %s)',
    async (step) => {
      here.during[step] = () => here.restart();
      await here.check();
      await here.check();
      expect([here.ops, here.sync.getStatus()]).toMatchObject([there.ops, { rev: 2, conflict: null }]);
    },
  );

  test('causes no conflict if the account no longer keeps that revision', async () => {
    here.during.placed = () => {
      here.world.leads = false;
      here.restart();
    };
    await here.check();
    await addThere('d', 'e', 'f', 'g');
    here.world.leads = true;
    await here.check();
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([there.ops, null]);
  });

  test('is repeated later if it failed without changing anything', async () => {
    here.world.diskFull = true;
    await here.check();
    here.world.diskFull = false;
    here.add('d');
    await here.check();
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([['a', 'b', 'c', 'd', 'z'], null]);
  });
});

test('this device’s older version of a portfolio that is damaged in the restored copy isn’t uploaded without the user’s choice', async () => {
  there.edit(() => there.docs[1]?.ops.push(op('y')));
  await there.check();
  here.damaged = ['p1'];
  await waitUntilFinished(here.sync.restore());
  await advanceTestTime(20_000);
  expect([countBackupContents(account.copy).ops, here.sync.getStatus().conflict?.rev]).toEqual([4, 2]);
});

test.each([[['d']], [['d', 'e', 'f', 'g']]])(
  'an upload whose response was lost becomes the merge base, whether or not the server still keeps it (%j)',
  async (later) => {
    here.world.losesAnswers = true;
    here.add('c');
    await here.check();
    await there.check();
    there.remove('c');
    await addThere(...later);
    here.restart();
    here.add('h');
    Object.assign(here.world, { online: true, losesAnswers: false });
    await waitUntilFinished(here.sync.flush());
    expect(here.ops).toEqual(['a', 'b', ...later, 'h', 'z']);
  },
);

test('an upload that arrives late becomes the merge base, even if another one was attempted since', async () => {
  here.add('c');
  void here.sync.flush();
  await advanceTestTime(100);
  here.restart();
  here.add('d');
  await advanceTestTime(250);
  here.world.online = false;
  await there.check();
  there.remove('c');
  await addThere('e');
  here.world.online = true;
  await here.check();
  expect([here.ops, here.sync.getStatus().conflict]).toEqual([['a', 'b', 'd', 'e', 'z'], null]);
});

test.each([null, {}, { rev: 1, at: 5 }, { rev: 9 }])(
  'an upload with the invalid response %j counts as failed, and the operation is kept',
  async (says) => {
    account.intruder = { says };
    here.add('c');
    await here.check();
    expect(here.sync.getStatus()).toMatchObject({ rev: 1, dirty: true, error: expect.any(String) });
    account.intruder = null;
    await here.check();
    expect([countBackupContents(account.copy).ops, here.ops.length, here.sync.getStatus().conflict]).toEqual([
      4,
      4,
      null,
    ]);
  },
);

describe.each<[string, () => unknown]>([
  ['an older copy', () => account.revisions.splice(1)],
  ['no copy', () => (account.revisions = [])],
])('after the server was restored to %s', (_, putBack) => {
  test('the operations of all devices are merged again, and deleted ones stay deleted', async () => {
    here.remove('b');
    await here.check();
    await there.check();
    await addThere('c', 'd');
    here.add('e');
    putBack();
    for (const device of [here, there, here, there]) await device.check();
    for (const device of [here, there]) {
      expect([device.ops, device.sync.getStatus().conflict]).toEqual([['a', 'c', 'd', 'e', 'z'], null]);
    }
  });

  test('an emptied diary isn’t uploaded without the user’s choice', async () => {
    await addThere('c');
    await here.check();
    here.edit(() => here.docs.forEach((one) => (one.ops = [])));
    putBack();
    await here.check();
    expect(here.sync.getStatus().conflict?.rev).toBe(account.latest?.rev ?? 0);
    await there.check();
    await waitUntilFinished(here.sync.restore());
    expect(here.ops).toEqual(there.ops);
  });
});

test('a copy that can’t be decrypted can be replaced with this device’s diary', async () => {
  account.put('damaged', 1);
  await here.check();
  expect(here.sync.getStatus().errorCode).toBe('decrypt');
  await waitUntilFinished(here.sync.keepLocal(2));
  expect(countBackupContents(account.copy).ops).toBe(3);
});

describe.each(['pull', 'seal'] as const)('while a newer copy is being processed (%s)', (moment) => {
  beforeEach(() => addThere('c'));

  test('a day that the app closes is merged with the copy', async () => {
    here.during[moment] = () => here.edit(closeDay);
    await here.check();
    expect([here.sync.getStatus().conflict, countBackupContents(account.copy)]).toMatchObject([
      null,
      { days: 1, ops: 4 },
    ]);
  });

  test('an operation that the user adds is merged with the copy', async () => {
    here.during[moment] = () => here.add('d');
    await here.check();
    expect([here.sync.getStatus().conflict, here.ops]).toEqual([null, ['a', 'b', 'c', 'd', 'z']]);
  });

  test('a sheet that opens delays the replacement of the diary', async () => {
    here.during[moment] = () => (here.world.calm = false);
    await here.check();
    expect([here.sync.getStatus().newer?.rev, here.ops.length]).toEqual([2, 3]);
    here.world.calm = true;
    await here.check();
    expect([here.sync.getStatus().newer, here.ops.length]).toEqual([null, 4]);
  });

  test.each([
    ['a sign-out', () => (here.token = '')],
    ['another tab becoming the leader', () => (here.world.leads = false)],
  ])('%s cancels the sync job without changes', async (_, end) => {
    here.during[moment] = end;
    await here.check();
    expect([here.sync.getStatus(), here.ops.length]).toMatchObject([{ rev: 1, error: null, busy: false }, 3]);
  });
});

test('the diary isn’t replaced without recovery copies, and those of the user’s last choice outlive automatic ones', async () => {
  await waitUntilFinished(here.sync.keepLocal());
  const chosen = (await recoveries()).slice(0, 2);
  for (const id of 'cdef') {
    await addThere(id);
    await here.check();
  }
  expect((await recoveries()).slice(4)).toEqual(chosen);

  here.world.shelfFull = true;
  await addThere('g');
  await here.check();
  expect([here.sync.getStatus().errorCode, here.ops.includes('g')]).toEqual(['recovery_failed', false]);
});

test('a restored older revision is used on this device, and reaches others only after a second choice', async () => {
  here.add('c');
  await here.check();
  await waitUntilFinished(here.sync.restore(1));
  await advanceTestTime(20_000);
  expect([here.ops.length, here.sync.getStatus().conflict?.rev, account.latest?.rev]).toEqual([3, 2, 2]);
});

test.each([
  ['too_large', 8],
  ['failed', 8],
  [413, 8],
  ['too_soon', 363],
  ['busy', 231],
  [502, 231],
] as const)('an upload that fails with "%s" is retried as often as this error allows', async (code, tries) => {
  account.refusal = code;
  here.add('c');
  await advanceTestTime(20 * 60_000);
  expect(account.uploads - 1).toBe(tries);
  account.refusal = null;
  await advanceTestTime(5 * 60_000 + 1000);
  expect(here.sync.getStatus()).toMatchObject({ rev: 2, error: null, dirty: false });
});

test('setting the clock back doesn’t delay the next upload attempt', async () => {
  account.refusal = 'too_large';
  here.add('c');
  await advanceTestTime(60_000);
  account.refusal = null;
  vi.setSystemTime(Date.now() - 86_400_000);
  expect(here.sync.isBackingOff()).toBe(false);
  await advanceTestTime(5 * 60_000);
  expect(here.sync.getStatus()).toMatchObject({ rev: 2, error: null });
});
