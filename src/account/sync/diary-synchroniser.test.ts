import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Diary } from '../../diary/types';
import { counts } from '../merge/backup-data';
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

test('an entry goes up by itself after its quiet time, and a clean device follows with copies of both sides', async () => {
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

test('a day that an earlier version has joined with what it knew worse loses its mark once, and the better one stays', async () => {
  const SHARE = { id: 'SBER', source: 'tv', tv: 'MOEX:SBER' } as Diary['assets'][number];
  const closes = () => [here, there].map(({ docs }) => docs[0]?.days.map(({ assets, rules }) => [assets, rules]));
  const [seen, final] = [{ SBER: { p: 2 } }, { SBER: { p: 3 } }];
  const before = account.uploads;
  there.isOld = true;
  there.edit(({ assets, days }) => {
    assets.push(SHARE);
    days.push({ d: '2026-03-02', src: 'auto', assets: seen, rules: 3 });
  });
  // The person is typing while that copy comes, and later takes the next one.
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

test('a sign-in with data on both sides waits, however the account moves, until the person chooses', async () => {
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
  'whoever signs in with the diary that the account holds is asked nothing (a day was closed since: %s)',
  async (closed) => {
    const third = new TestDevice(account);
    third.edit(() => (third.docs = structuredClone(here.docs)));
    if (closed) third.edit(closeDay);
    expect(await waitUntilFinished(third.sync.afterSignIn(account.latest))).toBe('none');
    await advanceTestTime(5000);
    expect([third.sync.getStatus().conflict, third.ops, counts(account.copy).days]).toEqual([
      null,
      here.ops,
      Number(closed),
    ]);
  },
);

test('a device on which things were only chosen takes the account’s diary unasked, and brings its alerts along', async () => {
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

test('an account in which things were only chosen takes the device’s diary unasked, and keeps what was heard', async () => {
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

test('two devices that signed in before there was anything put their first entries together unasked', async () => {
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
  'after a forgotten password, when nothing from before can be opened, the other devices follow unasked (a day was closed since: %s)',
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

test('a locked device follows the account, but merges no entries of its own unseen', async () => {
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

test('a sign-in while the copy can’t be seen asks only once it can', async () => {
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
  test.each([[[]], [['c']]])('nothing is uploaded or merged by itself (added elsewhere: %j)', async (added) => {
    await lose();
    here.restart();
    await addThere(...added);
    here.add('new');
    await waitUntilFinished(here.sync.flush());
    await here.check();
    expect(here.sync.getStatus().conflict?.rev).toBe(1 + added.length);
    expect(counts(account.copy).ops).toBe(3 + added.length);
    await waitUntilFinished(here.sync.restore());
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([there.ops, null]);
  });
});

test('what is new here goes up before a sign-out, also while a newer copy waits for a calm page', async () => {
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

test('a sign-out waits for a server that has just taken several uploads, and not for one that refuses', async () => {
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

test('an emptied diary is skipped without a question', async () => {
  here.edit(() => here.docs.forEach((one) => (one.ops = [])));
  await here.check();
  expect(here.sync.getStatus()).toMatchObject({ rev: 1, skipped: 'empty', dirty: false, conflict: null });
});

test('who takes back a first entry and makes another one is asked nothing', async () => {
  const keep = (ops: number) => here.edit(() => here.docs.forEach((one, i) => one.ops.splice(i ? 0 : ops)));
  for (const change of [() => keep(1), () => keep(0), () => here.add('new')]) {
    change();
    await here.check();
  }
  await there.check();
  expect([there.ops, here.sync.getStatus().conflict]).toEqual([['new'], null]);
});

test('an upload that is answered after all data were deleted makes no agreement', async () => {
  here.add('c');
  void here.sync.flush();
  await advanceTestTime(100);
  here.sync.startNewDiary();
  here.edit(() => (here.docs = [doc('main', { ops: [op('new')] })]));
  await advanceTestTime(10_000);
  expect([here.sync.getStatus().conflict?.rev, counts(account.copy).ops]).toEqual([2, 4]);
});

test.each([true, false])(
  'a portfolio whose file can’t be read stays in the account (base copy: %s)',
  async (hasBase) => {
    here.unreadable = ['p1'];
    if (!hasBase) here.bigRecords.clear();
    here.restart();
    here.add('c');
    await waitUntilFinished(here.sync.flush());
    await advanceTestTime(20_000);
    expect([counts(account.copy), account.uploads]).toEqual([{ days: 0, ops: 4, portfolios: 2 }, 2]);
    await addThere('d');
    await here.check();
    expect([here.ops, here.unreadable]).toEqual([['a', 'b', 'c', 'd', 'z'], []]);
  },
);

test('a base copy that an older version kept in the clear serves once more, and is then sealed', async () => {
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

test('nothing is agreed that the diary’s file lacks: a restart would delete it from the account', async () => {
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

describe('a replacement that doesn’t reach its agreement', () => {
  beforeEach(() => addThere('c'));

  test.each([
    [false, false],
    [true, false],
    [false, true],
  ])(
    'is never merged over the older base (it had waited for calm: %s, written into since: %s)',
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
      expect(counts(account.copy).ops).toBe(here.ops.length);
    },
  );

  test('goes on where it stood, also with entries of both sides', async () => {
    here.add('e');
    here.during.placed = () => here.restart();
    await here.check();
    await addThere('d');
    await here.check();
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([['a', 'b', 'c', 'd', 'e', 'z'], null]);
  });

  test.each(['placing', 'placed'] as const)('asks nothing when nothing else has changed (killed: %s)', async (step) => {
    here.during[step] = () => here.restart();
    await here.check();
    await here.check();
    expect([here.ops, here.sync.getStatus()]).toMatchObject([there.ops, { rev: 2, conflict: null }]);
  });

  test('asks nothing either when the account has gone on further than it keeps revisions', async () => {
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

  test('is merged later when it failed and left all as it was', async () => {
    here.world.diskFull = true;
    await here.check();
    here.world.diskFull = false;
    here.add('d');
    await here.check();
    expect([here.ops, here.sync.getStatus().conflict]).toEqual([['a', 'b', 'c', 'd', 'z'], null]);
  });
});

test('this device’s older version of a portfolio that is damaged in the chosen copy doesn’t go up by itself', async () => {
  there.edit(() => there.docs[1]?.ops.push(op('y')));
  await there.check();
  here.damaged = ['p1'];
  await waitUntilFinished(here.sync.restore());
  await advanceTestTime(20_000);
  expect([counts(account.copy).ops, here.sync.getStatus().conflict?.rev]).toEqual([4, 2]);
});

test.each([[['d']], [['d', 'e', 'f', 'g']]])(
  'an upload without an answer is the base of what follows, whether or not the server still keeps it (%j)',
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

test('an upload that arrives late is the base of what follows, although another one was tried since', async () => {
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
  'an upload that is answered with %j counts as unanswered, and the entry stays',
  async (says) => {
    account.intruder = { says };
    here.add('c');
    await here.check();
    expect(here.sync.getStatus()).toMatchObject({ rev: 1, dirty: true, error: expect.any(String) });
    account.intruder = null;
    await here.check();
    expect([counts(account.copy).ops, here.ops.length, here.sync.getStatus().conflict]).toEqual([4, 4, null]);
  },
);

describe.each<[string, () => unknown]>([
  ['an older copy', () => account.revisions.splice(1)],
  ['no copy', () => (account.revisions = [])],
])('after the server was put back to %s', (_, putBack) => {
  test('what every device holds comes together again, sent or not, and what was deleted stays away', async () => {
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

  test('an emptied diary doesn’t go up by itself', async () => {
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

test('a copy that doesn’t open can be published over', async () => {
  account.put('damaged', 1);
  await here.check();
  expect(here.sync.getStatus().errorCode).toBe('decrypt');
  await waitUntilFinished(here.sync.keepLocal(2));
  expect(counts(account.copy).ops).toBe(3);
});

describe.each(['pull', 'seal'] as const)('while a newer copy is on its way (%s)', (moment) => {
  beforeEach(() => addThere('c'));

  test('a day that the app closes is merged with it', async () => {
    here.during[moment] = () => here.edit(closeDay);
    await here.check();
    expect([here.sync.getStatus().conflict, counts(account.copy)]).toMatchObject([null, { days: 1, ops: 4 }]);
  });

  test('the person’s entry is merged with it', async () => {
    here.during[moment] = () => here.add('d');
    await here.check();
    expect([here.sync.getStatus().conflict, here.ops]).toEqual([null, ['a', 'b', 'c', 'd', 'z']]);
  });

  test('a sheet that opens makes it wait', async () => {
    here.during[moment] = () => (here.world.calm = false);
    await here.check();
    expect([here.sync.getStatus().newer?.rev, here.ops.length]).toEqual([2, 3]);
    here.world.calm = true;
    await here.check();
    expect([here.sync.getStatus().newer, here.ops.length]).toEqual([null, 4]);
  });

  test.each([
    ['a sign-out', () => (here.token = '')],
    ['losing the lead', () => (here.world.leads = false)],
  ])('%s ends the job without effect', async (_, end) => {
    here.during[moment] = end;
    await here.check();
    expect([here.sync.getStatus(), here.ops.length]).toMatchObject([{ rev: 1, error: null, busy: false }, 3]);
  });
});

test('recovery copies: none, no replacement; and the last choice’s pair outlives any number of automatic ones', async () => {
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

test('an older revision stands here, and reaches the others only by a second choice', async () => {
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
] as const)('tries in twenty minutes after "%s"', async (code, tries) => {
  account.refusal = code;
  here.add('c');
  await advanceTestTime(20 * 60_000);
  expect(account.uploads - 1).toBe(tries);
  account.refusal = null;
  await advanceTestTime(5 * 60_000 + 1000);
  expect(here.sync.getStatus()).toMatchObject({ rev: 2, error: null, dirty: false });
});

test('a clock that was put back doesn’t hold up the next try', async () => {
  account.refusal = 'too_large';
  here.add('c');
  await advanceTestTime(60_000);
  account.refusal = null;
  vi.setSystemTime(Date.now() - 86_400_000);
  expect(here.sync.isBackingOff()).toBe(false);
  await advanceTestTime(5 * 60_000);
  expect(here.sync.getStatus()).toMatchObject({ rev: 2, error: null });
});
