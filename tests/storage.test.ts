/** The browser's small storage: the diary comes before everything that can be made again. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { open } from './browser';

declare const QZ: Required<Namespace>;

/** Leaves less than a hundred characters free. */
const fill = (page: Page, key: string): Promise<void> =>
  page.evaluate((key) => {
    for (let size = 2 ** 22; size > 64; size /= 2) {
      try {
        localStorage.setItem(key + size, 'x'.repeat(size));
      } catch {
        // A smaller piece may still fit.
      }
    }
  }, key);
const write = (page: Page): Promise<boolean> =>
  page.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'n'.repeat(1000) });
    return QZ.store.saveNow();
  });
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
  await page.waitForSelector('#view[data-view]');
  expect(await page.evaluate(() => QZ.store.loadAux('qz-mk-top100'))).toEqual({ v: 1 });
});

test('a full storage gives up its caches for the diary; when nothing helps, one message says so', async () => {
  const page = await open();
  await fill(page, 'qz-aux-qz-c-');
  expect(await write(page)).toBe(true);
  expect((await keys(page)).filter((key) => key.startsWith('qz-aux-qz-c-'))).toEqual([]);

  await fill(page, 'something else');
  expect(await write(page)).toBe(false);
  expect(await write(page)).toBe(false);
  expect(new Set(await page.locator('.toast.err').allInnerTexts())).toEqual(new Set(['Не удалось сохранить портфель']));
  await page.evaluate(() => localStorage.removeItem(`something else${2 ** 22}`));
  expect(await page.evaluate(() => QZ.store.flush())).toBe(true);
  expect(await page.evaluate(() => localStorage.getItem('qz-diary-db')?.match(/n{1000}/g)?.length)).toBe(3);
});

/** Whether the database holds the latest change too. */
const copied = (page: Page): Promise<boolean> =>
  page.evaluate(
    () =>
      new Promise((done) => {
        const opening = indexedDB.open('jovimar-diary');
        opening.addEventListener('success', () => {
          const asked = opening.result.transaction('texts').objectStore('texts').get('change');
          asked.addEventListener('success', () => done(asked.result === Number(localStorage.getItem('qz-change'))));
        });
      }),
  );

/** Where a page of the same address sees the storage but no app runs. */
const beside = (page: Page): string => new URL('/server.js', page.url()).href;

test('a browser killed before it brought its storage to the disk loses no entry', async () => {
  const page = await open();
  await write(page);
  const onDisk = await page.evaluate(() => ({ ...localStorage }) as Record<string, string>);
  await write(page);
  expect(await page.evaluate(() => QZ.pf.create('Second'))).toBeTruthy();
  await expect.poll(() => copied(page)).toBe(true);

  const next = await page.context().newPage();
  await page.close();
  await next.goto(beside(page));
  await next.evaluate((texts) => {
    localStorage.clear();
    for (const [key, text] of Object.entries(texts)) localStorage.setItem(key, text);
  }, onDisk);
  await next.goto(new URL('/', beside(page)).href);
  await next.waitForSelector('#view[data-view]');
  expect(await next.evaluate(() => QZ.pf.list().map(({ name }) => name))).toEqual(['Основной', 'Second']);
  expect(await next.evaluate(() => QZ.pf.switchTo('main'))).toBe(true);
  expect(await entries(next)).toBe(2);
});

test('a change that no note had room for holds when another tab takes over', async () => {
  const page = await open();
  await write(page);
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  expect(await entries(tab)).toBe(1);
  await page.keyboard.press('Shift');
  await expect.poll(() => page.evaluate(() => QZ.store.leads())).toBe(true);
  await fill(page, 'something else');
  expect(
    await page.evaluate(() => {
      QZ.engine.removeOp(QZ.engine.get()?.ops[0]?.id ?? '');
      return QZ.store.saveNow();
    }),
  ).toBe(true);
  await page.close();
  await expect.poll(() => entries(tab)).toBe(0);
});

test('a damaged diary is kept, even one for which there is no second place', async () => {
  const damaged = `{"ops":[${'x'.repeat(3_000_000)}`;
  const page = await open({ storage: { 'qz-diary-db': damaged }, expected: /db parse/ });
  expect(await write(page)).toBe(true);
  const copies = await page.evaluate(() =>
    Object.keys(localStorage)
      .filter((key) => key.includes('unread'))
      .map((key) => localStorage.getItem(key)),
  );
  expect(copies.map((text) => text === damaged)).toEqual([true]);
  await page.getByText('Портфель не читается').waitFor();
});
