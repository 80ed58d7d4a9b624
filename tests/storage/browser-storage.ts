/** Reads, fills and changes the browser's storage without the app. */
import type { Page } from 'playwright-core';

/** Writes the texts in `put` into the diary's database, then returns all texts in the database by name. */
export function accessDiaryFiles(
  page: Page,
  put: Readonly<Record<string, unknown>> = {},
): Promise<Record<string, string>> {
  return page.evaluate(
    (put) =>
      new Promise<Record<string, string>>((done) => {
        const opening = indexedDB.open('jovimar-diary', 1);
        opening.addEventListener('upgradeneeded', () => void opening.result.createObjectStore('texts'));
        opening.addEventListener('success', () => {
          const table = opening.result.transaction('texts', 'readwrite').objectStore('texts');
          for (const [name, value] of Object.entries(put)) table.put(value, name);
          const names = table.getAllKeys();
          const texts = table.getAll();
          table.transaction.addEventListener('complete', () => {
            opening.result.close();
            done(Object.fromEntries(names.result.map((name, i) => [String(name), texts.result[i]])));
          });
        });
      }),
    put,
  );
}

/**
 * Makes all other requests to the diary's database wait, as if the disk were very slow, until the returned function is
 * called.
 */
export async function holdDatabase(page: Page): Promise<() => Promise<unknown>> {
  const other = await page.context().newPage();
  await other.goto(new URL('/server.js', page.url()).href);
  await other.evaluate(
    () =>
      new Promise<void>((done) => {
        const opening = indexedDB.open('jovimar-diary', 1);
        opening.addEventListener('success', () => {
          const table = opening.result.transaction('texts', 'readwrite').objectStore('texts');
          const hold = (): void => {
            done();
            if (!('released' in globalThis)) table.get('number').addEventListener('success', hold);
          };
          table.get('number').addEventListener('success', hold);
        });
      }),
  );
  return () => other.evaluate(() => Object.assign(globalThis, { released: true }));
}

/** Fills `localStorage` until not even 128 more characters fit. The names of the new records begin with `key`. */
export const fillLocalStorage = (page: Page, key: string): Promise<void> =>
  page.evaluate((key) => {
    for (let size = 2 ** 22; size > 64; size /= 2) {
      try {
        localStorage.setItem(key + size, 'x'.repeat(size));
      } catch {
        // A smaller text may still fit.
      }
    }
  }, key);

/**
 * Leaves the app, runs `meanwhile`, and opens the app again. `meanwhile` can change the storage, because the app isn't
 * running.
 */
export async function restartApp(
  page: Page,
  meanwhile: () => Promise<unknown> = () => Promise.resolve(),
): Promise<void> {
  const address = page.url();
  await page.goto(new URL('/server.js', address).href);
  await meanwhile();
  await page.goto(address);
  await page.waitForSelector('#view[data-view]');
}
