/** The browser's small storage: the diary comes before everything that can be made again. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { open } from './browser';

declare const QZ: Required<Namespace>;

/** Writes the diary with one more entry; the rest of the storage was filled by then, to the last hundred characters. */
const writeBeside = (page: Page, key: string, fill = true): Promise<boolean> => page.evaluate(([key, fill]) => {
  for (let size = fill ? 2 ** 22 : 0; size > 64; size /= 2) {
    try {
      localStorage.setItem(key + size, 'x'.repeat(size));
    } catch {
      // A smaller piece may still fit.
    }
  }
  QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'n'.repeat(1000) });
  return QZ.store.saveNow();
}, [key, fill] as const);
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
  expect(await writeBeside(page, 'qz-aux-qz-c-')).toBe(true);
  expect((await keys(page)).filter((key) => key.startsWith('qz-aux-qz-c-'))).toEqual([]);

  expect(await writeBeside(page, 'something else')).toBe(false);
  expect(await writeBeside(page, 'something else')).toBe(false);
  expect(await page.locator('.toast.err').allInnerTexts()).toEqual(['Не удалось сохранить портфель']);
  await page.evaluate(() => localStorage.removeItem(`something else${2 ** 22}`));
  expect(await page.evaluate(() => QZ.store.flush())).toBe(true);
  expect(await page.evaluate(() => localStorage.getItem('qz-diary-db')?.match(/n{1000}/g)?.length)).toBe(3);
});

test('a damaged diary is kept, even one for which there is no second place', async () => {
  const damaged = `{"ops":[${'x'.repeat(3_000_000)}`;
  const page = await open({ storage: { 'qz-diary-db': damaged }, expected: /db parse/ });
  expect(await writeBeside(page, '', false)).toBe(true);
  const copies = await page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('unread')).map((key) => localStorage.getItem(key)));
  expect(copies.map((text) => text === damaged)).toEqual([true]);
  await page.getByText('Портфель не читается').waitFor();
});
