/** The browser's small storage: the diary comes before everything that can be made again. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { open } from './browser';

declare const QZ: Required<Namespace>;

async function started(page: Page): Promise<Page> {
  await page.evaluate(async () => {
    if (QZ.engine.get()) return;
    await QZ.store.open();
    QZ.engine.set(QZ.store.load() ?? QZ.engine.newDb());
  });
  return page;
}

/** Fills the storage to the last hundred characters. */
const fill = (page: Page, key: string): Promise<void> => page.evaluate((key) => {
  for (let size = 2 ** 22; size > 64; size /= 2) {
    try {
      localStorage.setItem(key + size, 'x'.repeat(size));
    } catch {
      // A smaller piece may still fit.
    }
  }
}, key);
const keys = (page: Page): Promise<string[]> => page.evaluate(() => Object.keys(localStorage));
const write = (page: Page): Promise<boolean> => page.evaluate(() => {
  QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'n'.repeat(1000) });
  return QZ.store.saveNow();
});

test('caches live apart from the diary and survive a restart', async () => {
  const page = await started(await open());
  await page.evaluate(() => {
    QZ.store.saveAux('qz-mkt-1h', { v: 1 });
    QZ.store.saveAux('qz-term', { tabs: [] });
  });
  expect(await keys(page)).toContain('qz-aux-qz-term');
  expect(await keys(page)).not.toContain('qz-aux-qz-mkt-1h');
  await page.reload();
  await started(page);
  expect(await page.evaluate(() => QZ.store.loadAux('qz-mkt-1h'))).toEqual({ v: 1 });
});

test('a full storage gives up its caches for the diary; when nothing helps, one message says so', async () => {
  const page = await started(await open());
  await fill(page, 'qz-aux-qz-c-');
  expect((await keys(page)).filter((key) => key.startsWith('qz-aux-qz-c-'))).not.toEqual([]);
  expect(await write(page)).toBe(true);
  expect((await keys(page)).filter((key) => key.startsWith('qz-aux-qz-c-'))).toEqual([]);

  await fill(page, 'something else');
  expect(await write(page)).toBe(false);
  expect(await write(page)).toBe(false);
  expect(await page.locator('.toast.err').allInnerTexts()).toEqual(['Не удалось сохранить портфель']);
  await page.evaluate(() => localStorage.removeItem(`something else${2 ** 22}`));
  expect(await page.evaluate(() => QZ.store.flush())).toBe(true);
  expect(await page.evaluate(() => localStorage.getItem('qz-diary-db')?.match(/n{1000}/g)?.length)).toBe(3);
});

test('a damaged diary is kept, even one for which there is no second place', async () => {
  const damaged = `{"ops":[${'x'.repeat(3_000_000)}`;
  const page = await started(await open({ storage: { 'qz-diary-db': damaged }, expected: /db parse/ }));
  expect(await write(page)).toBe(true);
  const copies = await page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('unread')).map((key) => localStorage.getItem(key)));
  expect(copies.map((text) => text === damaged)).toEqual([true]);
  await page.getByText('Портфель не читается').waitFor();
});
