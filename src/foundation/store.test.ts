import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHost, type HostOptions, type TextStorage } from '../../tests/fakes/simulated-host';
import type { DiaryDocument } from './storage/diary-port';

const { toast, alert } = vi.hoisted(() => ({
  toast: vi.fn<(text: string, kind: string) => void>(),
  alert: vi.fn<() => Promise<void>>(() => Promise.resolve()),
}));
vi.mock('./ui/toasts', () => ({ toast }));
vi.mock('./ui/sheets/dialogs', () => ({ showMessageDialog: alert }));

type Files = Map<string, string>;

/** Loads the store in a native host whose files are a map. The `ops` of the open diary distinguish its versions. */
async function inside(files: TextStorage & Files, more: Partial<HostOptions> = {}) {
  vi.resetModules();
  vi.stubGlobal('QZAndroid', createHost({ kind: 'android', store: files, ...more }).bridge);
  const doc: Record<string, unknown> = { ops: [] };
  const changed = vi.fn<() => void>();
  const { provideDiaryToStorage } = await import('./storage/diary-port');
  provideDiaryToStorage({
    get: () => doc as unknown as DiaryDocument,
    recalculateDocument: () => {},
    filed: (one) => one,
    setPortfolioId: (open) => {
      open.pfId = 'p1';
    },
    onPortfolioOpened: () => {},
    ownerOf: () => 'portfolio',
    getMarketData: ({ live }) => ({ live }),
    mergeMarketData: (one, market) => void Object.assign(one, market),
    onUserDataChanged: changed,
  });
  const { store } = await import('./store');
  const written = () => JSON.parse(files.get('qz-diary.json') ?? 'null') as typeof doc | null;
  return { store, doc, changed, toast, alert, written };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('several saves in a row write the file once, shortly after the last one', async () => {
  const files: Files = new Map();
  const set = vi.spyOn(files, 'set');
  const { store, doc, written } = await inside(files);
  for (let i = 0; i < 10; i++) {
    store.save();
    vi.advanceTimersByTime(100);
  }
  expect(set).not.toHaveBeenCalled();
  doc['ops'] = ['late'];
  vi.advanceTimersByTime(500);
  expect(set.mock.calls.filter(([name]) => name === 'qz-diary.json')).toHaveLength(1);
  expect(written()).toEqual({ ops: ['late'], pfId: 'p1', updatedAt: Date.now() });
  expect(store.load()).toEqual(written());
});

test('a quiet save neither delays an ordinary one nor counts as a change by the user', async () => {
  const files: Files = new Map();
  const { store, changed, written } = await inside(files);
  store.save(2000, true);
  vi.advanceTimersByTime(1999);
  expect(written()).toBeNull();
  vi.advanceTimersByTime(1);
  expect(written()).not.toBeNull();
  expect(changed).not.toHaveBeenCalled();

  files.clear();
  store.save();
  store.save(2000, true);
  expect(changed).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(600);
  expect(written()).not.toBeNull();
  expect(changed).toHaveBeenCalledTimes(2);

  files.clear();
  expect(store.flush()).toBe(true);
  expect(written()).toBeNull();
  expect(store.saveNow()).toBe(true);
  expect(changed).toHaveBeenCalledTimes(3);
});

test('repeated write failures don’t show the same message each time, and the diary is still written later', async () => {
  const files: Files = new Map();
  let full = true;
  const { store, toast, written } = await inside(files, {
    answer: { writeFile: (name: string, text: string) => !full && Boolean(files.set(name, text)) },
  });
  expect(store.saveNow()).toBe(false);
  expect(store.flush()).toBe(false);
  expect(toast.mock.calls).toEqual([['Не удалось сохранить портфель', 'err']]);
  // Automatic attempts don't repeat the message, but a requested write reports its failure again.
  vi.advanceTimersByTime(60_000);
  store.save(0);
  vi.advanceTimersByTime(1);
  expect(toast).toHaveBeenCalledTimes(1);
  expect(store.flush()).toBe(false);
  expect(toast).toHaveBeenCalledTimes(2);

  full = false;
  expect(store.flush()).toBe(true);
  expect(written()).not.toBeNull();
  full = true;
  store.saveNow();
  expect(toast).toHaveBeenCalledTimes(3);
});

const GOOD = '{"ops":["old"]}';
const asideIn = (files: Files): string[] =>
  [...files].filter(([name]) => name.startsWith('qz-diary-unread-')).map(([, text]) => text);

test('a damaged file is copied before anything overwrites it, and the user can save the copy', async () => {
  const damaged = '{"ops":[{"id":';
  const files: Files = new Map([['qz-diary.json', damaged]]);
  vi.spyOn(console, 'error').mockReturnValue();
  let full = true;
  const saved = vi.fn<(name: string, mime: string, base64: string) => object>(() => ({ status: 1 }));
  const { store, alert } = await inside(files, {
    answer: {
      writeFile: (name: string, text: string) => !full && Boolean(files.set(name, text)),
      saveDocument: saved,
    },
  });
  expect(store.load()).toBeNull();
  expect(store.saveNow()).toBe(false);
  expect(files.get('qz-diary.json')).toBe(damaged);
  full = false;
  expect(store.saveNow()).toBe(true);
  expect(asideIn(files)).toEqual([damaged]);
  expect(alert).toHaveBeenCalledOnce();

  const [, , , [takeAlong]] = alert.mock.calls[0] as unknown as [string, string, string, [{ onClick(): void }]];
  takeAlong.onClick();
  expect(atob(saved.mock.calls[0]?.[2] ?? '')).toBe(damaged);
});

/**
 * Returns the options of a host that answers the first reads of the diary's file with `answers`, and later ones with
 * the file itself.
 */
function failing(files: Files, answers: (string | null)[]): Partial<HostOptions> {
  const readFile = (name: string) =>
    name === 'qz-diary.json' && answers.length > 0 ? answers.shift() : (files.get(name) ?? null);
  return { answer: { readFile } };
}

/** Returns the store after it has opened, which must happen within `ms` milliseconds. */
async function started(files: Files, more: Partial<HostOptions>, ms: number) {
  const { store } = await inside(files, more);
  const { provideDiaryToStorage, getDiaryForStorage } = await import('./storage/diary-port');
  provideDiaryToStorage({ ...getDiaryForStorage(), get: () => null });
  const open = vi.fn<() => void>();
  void store.open().then(open);
  await vi.advanceTimersByTimeAsync(ms);
  expect(open).toHaveBeenCalled();
  return store;
}
const nothing = (times: number): null[] => Array.from({ length: times }, () => null);

test.each([
  ['one failed read', [null], 0],
  ['half of the text', ['{"ops":["o', '{"ops":["o'], 200],
  ['half of it for seconds', Array.from({ length: 6 }, () => '{"ops":["o'), 3500],
  ['a minute without an answer', nothing(120), 70_000],
])('the start waits for the diary through %s', async (_, answers, ms) => {
  const files: Files = new Map([
    ['qz-diary.json', GOOD],
    ['qz-diary-market.json', '{"pf":"p1"}'],
  ]);
  expect((await started(files, failing(files, answers), ms)).load()).toMatchObject({ ops: ['old'] });
});

test('the start also waits for a diary that was written only once', async () => {
  const files: Files = new Map();
  const { store, doc } = await inside(files);
  doc['ops'] = ['only'];
  expect(store.saveNow()).toBe(true);
  expect((await started(files, failing(files, nothing(40)), 30_000)).load()).toMatchObject({ ops: ['only'] });
});

test('a new device has no diary, and the start doesn’t wait for one', async () => {
  expect((await started(new Map(), {}, 400)).load()).toBeNull();
});

test('a complete file that the host returns only after the start is opened by a reload, and never overwritten', async () => {
  const files: Files = new Map([['qz-diary.json', GOOD]]);
  const { store, toast } = await inside(files, failing(files, nothing(2)));
  const { reload } = await import('./reload');
  const anew = vi.spyOn(reload, 'now').mockImplementation(() => void (reload.isReloading = true));
  expect(store.load()).toBeNull();
  expect([store.saveNow(), store.saveNow()]).toEqual([false, false]);
  expect(anew).toHaveBeenCalled();
  expect(files.get('qz-diary.json')).toBe(GOOD);
  // The next start waits for the file, instead of reloading again.
  expect((await started(files, failing(files, nothing(20)), 30_000)).load()).toMatchObject({ ops: ['old'] });
  expect(toast).not.toHaveBeenCalled();
});

test('a file that was first read incompletely isn’t overwritten once the host returns it complete', async () => {
  const files: Files = new Map([['qz-diary.json', GOOD]]);
  const cut = GOOD.slice(0, 9);
  let reads = 0;
  const { store } = await inside(files, {
    answer: {
      // The first two reads return an incomplete file, and there is no space for a copy of it. Later reads return the
      // complete file.
      readFile: (name: string) => (name === 'qz-diary.json' && ++reads < 3 ? cut : (files.get(name) ?? null)),
      writeFile: (name: string, text: string) => !name.includes('unread') && Boolean(files.set(name, text)),
    },
  });
  vi.spyOn(console, 'error').mockReturnValue();
  const { reload } = await import('./reload');
  vi.spyOn(reload, 'now').mockImplementation(() => void (reload.isReloading = true));
  expect(store.load()).toBeNull();
  expect([store.saveNow(), store.saveNow()]).toEqual([false, false]);
  expect([files.get('qz-diary.json'), reload.isReloading]).toEqual([GOOD, true]);
});

test('when a diary opens only partly, a copy of its whole file is kept, even if the file can’t be read again', async () => {
  const files: Files = new Map([['qz-diary.json', GOOD]]);
  const answers = [GOOD, null, null];
  const { store } = await inside(files, failing(files, answers));
  expect(store.load()).not.toBeNull();
  store.keepDamaged(true);
  store.saveNow();
  expect(asideIn(files)).toEqual([GOOD]);
});

test('among the other records only portfolios count as changes by the user, and a damaged record is read as null', async () => {
  const files: Files = new Map([['qz-term.json', '{broken']]);
  const { store, changed } = await inside(files);
  expect(store.loadAux('qz-term')).toBeNull();
  expect(store.saveAux('qz-cidx', { a: 1 })).toBe(true);
  expect(store.loadAux('qz-cidx')).toEqual({ a: 1 });
  expect(changed).not.toHaveBeenCalled();
  store.saveAux('pf-abc', {});
  store.clearAux('portfolios');
  expect(changed).toHaveBeenCalledTimes(2);
});

test('a record that is incomplete or can’t be decrypted at first is read again, so the app lock and the account stay', async () => {
  const [cut, sealed] = [['{"v":1,"ha'], ['']];
  const { store } = await inside(new Map(), {
    answer: {
      readFile: (name: string) => (name === 'qz-lock.json' ? (cut.shift() ?? '{"v":1}') : null),
      secretRead: () => sealed.shift() ?? '{"token":"t"}',
    },
  });
  expect([store.loadAux('qz-lock'), store.loadAux('qz-account')]).toEqual([{ v: 1 }, { token: 't' }]);
});

const PLAIN = 'qz-account.json';
const SEALED = 'sealed/qz-account';

test('an account’s plain file moves to the host’s secret storage only if it reads back the same', async () => {
  const files: Files = new Map([[PLAIN, '{"token":"t"}']]);
  const broken = await inside(files, {
    answer: {
      secretWrite: (name: string) => Boolean(files.set(`sealed/${name}`, 'other')),
      writeFile: () => false,
    },
  });
  expect(broken.store.sealed('qz-account')).toBe(true);
  expect(broken.store.loadAux('qz-account')).toEqual({ token: 't' });
  expect([...files]).toEqual([[PLAIN, '{"token":"t"}']]);
  expect(broken.store.saveAux('qz-account', { token: 'new' })).toBe(false);
  expect([...files]).toEqual([[PLAIN, '{"token":"t"}']]);

  const { store } = await inside(files);
  expect(store.loadAux('qz-account')).toEqual({ token: 't' });
  expect([...files]).toEqual([[SEALED, '{"token":"t"}']]);
  store.clearAux('qz-account');
  expect(files.size).toBe(0);
});

test('the account is stored in a plain file while the host’s secret storage fails, and a failed write keeps the older record', async () => {
  const files: Files = new Map();
  let seals = true;
  let full = false;
  const { store } = await inside(files, {
    answer: {
      secretWrite: (name: string, text: string) => seals && Boolean(files.set(`sealed/${name}`, text)),
      writeFile: (name: string, text: string) => !full && Boolean(files.set(name, text)),
    },
  });
  store.saveAux('qz-account', 1);
  [seals, full] = [false, true];
  expect(store.saveAux('qz-account', 2)).toBe(false);
  expect(store.loadAux('qz-account')).toBe(1);
  full = false;
  expect(store.saveAux('qz-account', 3)).toBe(true);
  expect([...files]).toEqual([[PLAIN, '3']]);
  seals = true;
  expect(store.saveAux('qz-account', 4)).toBe(true);
  expect([...files]).toEqual([[SEALED, '4']]);
});
