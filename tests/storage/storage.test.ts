/** Entered data must never be lost, even if the browser's storages are full, outdated or damaged. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { waitForToast } from '../toasts';
import { fillLocalStorage, accessDiaryFiles, holdDatabase, restartApp } from './browser-storage';

declare const QZ: Required<Namespace>;
/**
 * Global variables of the page: `told` has the texts of its toasts, and `restoring` is the promise of the restore that
 * a test has started.
 */
declare const told: string[];
declare const restoring: Promise<void>;

/** Opens the app without animations and effects, since these tests don't check how the page looks. */
const open = (look: PageOptions = {}): Promise<Page> =>
  openInBrowser({ ...look, globals: { QZ_LOW_GPU: true }, reducedMotion: true });

const write = (page: Page): Promise<boolean> =>
  page.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'n'.repeat(1000) });
    return QZ.app.afterDataChange('Записано');
  });
/**
 * Adds a note and writes the whole diary to its file at once. `write` alone would store only the change at first.
 * Returns whether everything was saved.
 */
async function writeWhole(page: Page): Promise<boolean> {
  return (await write(page)) && page.evaluate(() => QZ.store.saveNow() && QZ.store.written());
}
const entries = (page: Page): Promise<number | undefined> => page.evaluate(() => QZ.engine.get()?.ops.length);
const keys = (page: Page): Promise<string[]> => page.evaluate(() => Object.keys(localStorage));

test('caches live apart from the diary, reach other tabs and survive a restart', async () => {
  const page = await open();
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  await page.evaluate(() => {
    QZ.store.saveAux('qz-mk-top100', { v: 1 });
    QZ.store.saveAux('qz-term', { tabs: [] });
  });
  expect(await keys(page)).toContain('qz-aux-qz-term');
  expect(await keys(page)).not.toContain('qz-aux-qz-mk-top100');
  await expect.poll(() => tab.evaluate(() => QZ.store.loadAux('qz-mk-top100'))).toEqual({ v: 1 });
  await page.reload();
  // If reading the caches takes long, the app opens before they are read.
  await expect.poll(() => page.evaluate(() => QZ.store.loadAux('qz-mk-top100'))).toEqual({ v: 1 });
});

test('a full local storage drops its caches; if that isn’t enough, the diary is stored only in the database', async () => {
  const page = await open();
  await fillLocalStorage(page, 'qz-aux-qz-c-');
  expect(await writeWhole(page)).toBe(true);
  expect((await keys(page)).filter((key) => key.startsWith('qz-aux-qz-c-'))).toEqual([]);
  expect(await keys(page)).toContain('qz-diary-db');

  await fillLocalStorage(page, 'something else');
  expect(await writeWhole(page)).toBe(true);
  expect(await keys(page)).not.toContain('qz-diary-db');
  await restartApp(page);
  expect(await entries(page)).toBe(2);
});

/** Simulates a full disk: the database refuses all writes until the file of a portfolio is deleted. */
const fillDatabase = (page: Page): Promise<void> =>
  page.evaluate(() => {
    const { commit } = IDBTransaction.prototype;
    const { put } = IDBObjectStore.prototype;
    const putting = new WeakSet<IDBTransaction>();
    IDBObjectStore.prototype.put = function (value, name) {
      if (name !== 'number') putting.add(this.transaction);
      return put.call(this, value, name);
    };
    IDBTransaction.prototype.commit = function () {
      if (putting.has(this)) return this.abort();
      IDBTransaction.prototype.commit = commit;
      return commit.call(this);
    };
  });

test('on a full disk every change is refused with a message, closing the page asks, a restore changes nothing, and deleting a portfolio frees space', async () => {
  const page = await open();
  const names = () => page.evaluate(() => QZ.pf.list().map(({ name }) => name));
  await page.evaluate(async () => {
    QZ.pf.create('Second');
    QZ.pf.switchTo('main');
    await QZ.store.written();
  });
  await fillDatabase(page);
  for (let i = 0; i < 2; i++) {
    await page.evaluate(() => told.splice(0));
    expect(await write(page)).toBe(false);
    expect(new Set(await page.evaluate(() => told.splice(0)))).toEqual(new Set(['Не удалось сохранить портфель']));
  }
  await page.evaluate(() => QZ.pf.open(QZ.pf.list()[1]?.id ?? ''));
  await waitForToast(page, 'Не удалось сохранить портфель');
  await expect.poll(() => page.evaluate(() => [QZ.pf.current(), QZ.engine.get()?.ops.length])).toEqual(['main', 2]);

  const copy = await page.evaluate(() => JSON.stringify({ db: QZ.engine.newDb() }));
  const dialog = await openFileDialog(page, () =>
    page.evaluate(() => void Object.assign(globalThis, { restoring: QZ.forms.restoreBackup?.() })),
  );
  await dialog.setFiles({ name: 'copy.json', mimeType: 'application/json', buffer: Buffer.from(copy) });
  await page.evaluate(() => told.splice(0));
  await page.locator('.confirm-sheet.show .btn.primary').click();
  await page.evaluate(() => restoring);
  expect(await page.evaluate(() => told)).toEqual(['Не удалось сохранить портфель']);
  expect([await names(), await entries(page)]).toEqual([['Основной', 'Second'], 2]);

  const asked = page.waitForEvent('dialog');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await (await asked).dismiss();
  expect([(await asked).type(), await entries(page)]).toEqual(['beforeunload', 2]);

  expect(await page.evaluate(() => QZ.pf.remove(QZ.pf.list()[1]?.id ?? '') && QZ.store.written())).toBe(true);
  await restartApp(page, () => page.evaluate(() => localStorage.clear()));
  expect([await names(), await entries(page)]).toEqual([['Основной'], 2]);
});

test('a database that the browser closes and empties in mid-session gets every portfolio again with the next entry', async () => {
  const page = await open();
  await write(page);
  await page.evaluate(() => QZ.pf.create('Second') !== null && QZ.store.written());
  const browser = await page.context().newCDPSession(page);
  const empty = (): Promise<unknown> =>
    browser.send('Storage.clearDataForOrigin', { origin: new URL(page.url()).origin, storageTypes: 'indexeddb' });
  const all = (): Promise<unknown> =>
    page.evaluate(() => [QZ.engine.get()?.ops.length, ...QZ.pf.others().map(({ db }) => db.ops.length)]);
  await empty();
  expect(await write(page)).toBe(true);
  await restartApp(page);
  expect(await all()).toEqual([1, 1]);

  // The user continues in another tab, which becomes the leader.
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  const leads = (): Promise<boolean> => page.evaluate(() => QZ.store.leads());
  await tab.keyboard.press('Shift');
  await expect.poll(leads).toBe(false);
  await empty();
  await page.keyboard.press('Shift');
  await expect.poll(leads).toBe(true);
  expect(await write(page)).toBe(true);
  await tab.close();
  await restartApp(page);
  expect(await all()).toEqual([2, 1]);
});

test('an old page beside a newer app keeps the last change, and closes its database so that the newer app can upgrade it', async () => {
  const page = await open();
  const newer = await page.context().newPage();
  await newer.goto(new URL('/server.js', page.url()).href);
  await page.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'typed last' });
    QZ.store.save();
  });
  const texts = await newer.evaluate(
    () =>
      new Promise<string>((done) => {
        const opening = indexedDB.open('jovimar-diary', 2);
        opening.addEventListener('success', () => {
          const all = opening.result.transaction('texts').objectStore('texts').getAll();
          all.addEventListener('success', () => done(all.result.join()));
        });
      }),
  );
  expect(texts).toContain('typed last');
  // The page can only report the problem, because the server of this test has no newer version of the app.
  await page.getByText('Браузер не открывает ваши записи').waitFor();
});

test('a database that can’t be opened is reported, and the diary opens as soon as it can', async () => {
  const page = await open();
  await write(page);
  await page.addInitScript(() => {
    const { open } = IDBFactory.prototype;
    IDBFactory.prototype.open = function (...what) {
      if (!('opens' in globalThis)) throw new DOMException('Internal error', 'UnknownError');
      return open.apply(this, what);
    };
  });
  await page.reload();
  await page.getByText('Браузер не открывает ваши записи').waitFor();
  await page.evaluate(() => Object.assign(globalThis, { opens: true }));
  await page.waitForSelector('#view[data-view]');
  expect(await entries(page)).toBe(1);
});

test('a database that doesn’t respond is reported, and the diary opens when it does', async () => {
  const page = await open();
  await write(page);
  const release = await holdDatabase(page);
  await page.reload();
  await page.getByText('Браузер не открывает ваши записи').waitFor();
  await release();
  await page.waitForSelector('#view[data-view]');
  expect(await entries(page)).toBe(1);
});

test('the app opens and keeps entries where the browser refuses a channel between its tabs', async () => {
  const page = await open();
  await page.addInitScript(() => {
    Object.assign(globalThis, {
      BroadcastChannel: function () {
        throw new DOMException('The operation is insecure.', 'SecurityError');
      },
    });
  });
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  expect(await write(page)).toBe(true);
});

test('an entry right before the page closes is kept, though the database is still busy with a long diary', async () => {
  const page = await open({ path: '#settings' });
  const next = await page.context().newPage();
  await page.evaluate(async () => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'x'.repeat(8_000_000) });
    await QZ.app.afterDataChange();
    QZ.store.saveNow();
  });
  // A browser closes a busy page without letting it save anything, so this waits until the page is idle.
  await page.evaluate(() => new Promise((idle) => requestIdleCallback(idle)));
  await page.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'last' });
    // This write is scheduled for long after the page is closed, so the page must write the change while it closes.
    QZ.store.save(60_000);
  });
  await page.close();
  await next.goto(page.url());
  await next.waitForSelector('#view[data-view]');
  expect(await next.evaluate(() => QZ.engine.get()?.ops.map(({ note }) => note?.length))).toEqual([8_000_000, 4]);
  expect((await keys(next)).filter((key) => key.startsWith('qz-note'))).toEqual([]);
});

test('an entry is kept when the tab closes while the page is still busy drawing it', async () => {
  const page = await open({ path: '#settings' });
  const next = await page.context().newPage();
  await page.evaluate(() => {
    // Keeps the page busy for five seconds. The browser ends a page that doesn't respond, and such a page gets no event
    // in which it could save anything.
    setTimeout(() => {
      for (const end = Date.now() + 5000; Date.now() < end;);
    });
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'last' });
    void QZ.app.afterDataChange();
  });
  await page.close();
  await next.goto(page.url());
  await next.waitForSelector('#view[data-view]');
  expect(await entries(next)).toBe(1);
});

test('whichever of the two copies is damaged or behind, the other one is used', async () => {
  const page = await open();
  await write(page);
  const behind = await page.evaluate(() => ({ ...localStorage }) as Record<string, string>);
  await write(page);
  const damages = [
    () => page.evaluate((texts) => void Object.assign(localStorage, texts), behind),
    () => page.evaluate(() => localStorage.setItem('qz-diary-db', '{"ops":[{"id')),
    () => accessDiaryFiles(page, { 'qz-diary': '{"ops":[{"id' }),
  ];
  for (const [i, damage] of damages.entries()) {
    await restartApp(page, damage);
    expect(await entries(page)).toBe(2 + i);
    await write(page);
  }
});

test('a change made in a full local storage holds when another tab takes over', async () => {
  const page = await open();
  await write(page);
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  expect(await entries(tab)).toBe(1);
  await fillLocalStorage(page, 'something else');
  // The change must succeed whether or not this tab is the leader.
  const removed = await page.evaluate(() => {
    QZ.engine.removeOp(QZ.engine.get()?.ops[0]?.id ?? '');
    return QZ.app.afterDataChange();
  });
  expect(removed).toBe(true);
  await page.close();
  await expect.poll(() => entries(tab)).toBe(0);
});

const diary = (pfId: string, note: string): object => ({
  pfId,
  settings: { portfolioName: pfId },
  ops: [{ id: note, d: '2026-01-05', t: 0, type: 'note', note }],
});
const noteOf = (ops: unknown): object => ({ pf: 'main', patch: { entries: [['ops', ops]] } });
const added = { record: { id: 'c', d: '2026-01-06', t: 0, type: 'note', note: 'c' } };

test('data under the old keys is moved into the database; an invalid change note is skipped', async () => {
  const page = await open({
    storage: {
      'qz-diary-db': diary('main', 'a'),
      'qz-aux-pf-p1': diary('p1', 'b'),
      'qz-aux-portfolios': { v: 1, current: 'main', list: ['main', 'p1'].map((id) => ({ id, name: id })) },
      'qz-note-1': { pf: 'main', patch: 5 },
      'qz-note-2': noteOf({ by: 'id', add: 7 }),
      'qz-note-3': noteOf({ to: null }),
      'qz-note-4': noteOf({ by: 'id', drop: [], add: [added], inside: [] }),
    },
  });
  await page.evaluate(async () => {
    await QZ.app.saveChange();
    return QZ.store.saveNow() && QZ.store.written();
  });
  expect((await keys(page)).filter((key) => /pf-|portfolios|qz-note/.test(key))).toEqual([]);
  await restartApp(page);
  // Ignores records that the app has written since the restart.
  const own = /^qz-(?:diary-market$|note-\w+-)/;
  const names = Object.keys(await accessDiaryFiles(page)).filter((name) => !own.test(name));
  expect(names.toSorted()).toEqual(['number', 'pf-p1', 'portfolios', 'qz-diary']);
  const all = await page.evaluate(() => [QZ.engine.get(), ...QZ.pf.others().map(({ db }) => db)]);
  expect(all.map((doc) => doc?.ops.map(({ note }) => note))).toEqual([['a', 'c'], ['b']]);
});

test('an entry that a closed tab left for another portfolio is there when that one opens first thing', async () => {
  const page = await open();
  await write(page);
  await page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => {
      if (typeof QZ === 'undefined') return;
      const { init } = QZ.pf;
      QZ.pf.init = () => {
        init();
        QZ.pf.switchTo('p1');
      };
    }),
  );
  const files = {
    'pf-p1': diary('p1', 'b'),
    portfolios: { v: 1, current: 'main', list: ['main', 'p1'].map((id) => ({ id, name: id })) },
    'qz-note-1': { ...noteOf({ by: 'id', drop: [], add: [added], inside: [] }), pf: 'p1' },
  };
  const texts = Object.entries(files).map(([name, file]) => [name, JSON.stringify(file)]);
  await restartApp(page, () => accessDiaryFiles(page, Object.fromEntries(texts)));
  expect(await page.evaluate(() => QZ.engine.get()?.ops.map(({ note }) => note))).toEqual(['b', 'c']);
});

test('portfolios whose list is damaged are found by their files', async () => {
  const page = await open({
    storage: {
      'qz-diary-db': diary('main', 'a'),
      'qz-aux-pf-p1': diary('p1', 'b'),
      'qz-aux-portfolios': '{"v":1,"list":[{"i',
    },
  });
  expect(await page.evaluate(() => QZ.pf.list().map(({ id }) => id))).toEqual(['main', 'p1']);
});

test('a damaged diary is put aside, big records are kept, and a wipe leaves none of them', async () => {
  const damaged = `{"ops":[${'x'.repeat(3_000_000)}`;
  const page = await open({ storage: { 'qz-diary-db': damaged }, expected: /holds no diary/ });
  await page.getByText('Портфель не читается').waitFor();
  expect(await write(page)).toBe(true);
  expect(Object.values(await accessDiaryFiles(page)).filter((text) => text === damaged)).toHaveLength(1);
  expect(await page.evaluate(() => QZ.store.saveBig('qz-cloud-base-1', ['x'.repeat(6_000_000)]))).toBe(true);
  await restartApp(page);
  expect(await page.evaluate(async () => (await QZ.store.loadBig<string[]>('qz-cloud-base-1'))?.[0]?.length)).toBe(6e6);

  const wiped = await page.evaluate(() => {
    QZ.pf.wipeAll();
    const gone = QZ.store.clear();
    QZ.engine.set(QZ.engine.newDb());
    return Promise.all([gone, QZ.app.afterDataChange(), QZ.store.bigNames()]);
  });
  expect(wiped).toEqual([true, true, []]);
  const left = JSON.stringify([await accessDiaryFiles(page), await page.evaluate(() => ({ ...localStorage }))]);
  expect(/x{100}|n{100}/.test(left)).toBe(false);
});

test.each([
  ['all previous portfolios', 2, [['oldxxxx', 'entered'], ['oldxxxx']]],
  ['the only portfolio of the backup', 1, [['newxxxx', 'entered'], ['oldxxxx']]],
])('a page that is left while it writes a backup has %s, and an entry made meanwhile', async (_, count, expected) => {
  const page = await open();
  const restore = (mark: string, count: number): Promise<void> =>
    page.evaluate(
      async ([mark, count]) => {
        const create = () => {
          const db = QZ.engine.newDb();
          db.ops = [{ id: mark, d: '2026-01-05', t: 0, type: 'note', note: mark + 'x'.repeat(50_000) }];
          return db;
        };
        const others = count > 1 ? [{ id: 'p1', name: 'Second', db: create() }] : [];
        const restoring = QZ.pf.restoreSet({ db: create(), portfolios: others });
        if (mark === 'old') await restoring;
      },
      [mark, count] as const,
    );
  await restore('old', 2);
  const release = await holdDatabase(page);
  await restore('new', count);
  await page.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'entered' });
    QZ.store.save();
  });
  await restartApp(page, release);
  const found = await page.evaluate(() =>
    [QZ.engine.get(), ...QZ.pf.others().map(({ db }) => db)].map((doc) =>
      doc?.ops.map(({ note }) => note?.slice(0, 7)),
    ),
  );
  expect(found).toEqual(expected);
});
