/** Creating, switching, renaming and deleting portfolios, also combined ones, and with two open tabs. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { accessDiaryFiles } from '../storage/browser-storage';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

/** Deposits `qty` USDT into the open portfolio on the day `d`. */
const deposit = (page: Page, qty: number, d = '2026-01-05'): Promise<void> =>
  page.evaluate(
    ([qty, d]) => {
      QZ.engine.ensureBuiltin('USDT');
      QZ.engine.addOp({ d, type: 'deposit', asset: 'USDT', qty });
      QZ.app.afterDataChange();
    },
    [qty, d] as const,
  );
const worth = (page: Page): Promise<number | undefined> => page.evaluate(() => QZ.app.live?.usd);
const shown = (page: Page): Promise<string> => page.locator('#pf-name').innerText();

async function menu(page: Page): Promise<void> {
  await page.locator('#side-menu-btn, #menu-btn').locator('visible=true').click();
  await page.locator('.drawer.show').waitFor();
}

async function choose(page: Page, name: string): Promise<void> {
  await menu(page);
  await page.locator('[data-pftoggle]').click();
  await page.locator('[data-pfopen]', { hasText: name }).click();
  await waitForToast(page, `Открыт портфель «${name}»`);
}

async function make(page: Page, name: string, kind = 'Обычный'): Promise<void> {
  await menu(page);
  await page.locator('[data-pfnew]').click();
  await page.locator('#pf-new-name').fill(name);
  if (kind !== 'Обычный') await page.locator('[data-pfkind]', { hasText: kind }).click();
  await page.locator('.sheet .btn.primary').click();
}

/**
 * Deposits money in the first portfolio and in a new second one, and opens the first again. Returns the id of the
 * second.
 */
async function two(page: Page): Promise<string> {
  await deposit(page, 100);
  const id = (await page.evaluate(() => QZ.pf.create('Долгосрок'))) ?? '';
  await deposit(page, 20);
  await page.evaluate(() => QZ.pf.switchTo('main'));
  return id;
}

const leads = (page: Page): Promise<boolean> => page.evaluate(() => QZ.store.leads());
/**
 * Brings a tab to the front and presses a key in it, so that it becomes the leader tab, which writes the diary's files.
 */
async function turnTo(page: Page): Promise<void> {
  await page.bringToFront();
  await page.keyboard.press('Shift');
  await expect.poll(() => leads(page)).toBe(true);
}

async function anotherTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  return tab;
}

test('portfolios are made in the menu; the sum is worth all of them', async () => {
  const page = await openInBrowser();
  await deposit(page, 100);
  await make(page, 'Долгосрок');
  await waitForToast(page, 'Создан портфель «Долгосрок»');
  expect(await shown(page)).toBe('Долгосрок');
  expect(await worth(page)).toBeUndefined();
  await deposit(page, 20);

  await make(page, 'долгосрок');
  await waitForToast(page, 'Портфель с таким названием уже есть');
  await page.locator('#pf-new-name').fill('Вместе');
  await page.locator('[data-pfkind="sum"]').click();
  await page.locator('.sheet .btn.primary').click();
  await waitForToast(page, 'Создан общий портфель «Вместе»');
  await expect.poll(() => worth(page)).toBe(120);

  await choose(page, 'Основной');
  await expect.poll(() => worth(page)).toBe(100);
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  expect(await shown(page)).toBe('Основной');
});

test('a portfolio is renamed and deleted on a phone; the open one gives way to the next', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  await two(page);
  await menu(page);
  await page.locator('[data-pftoggle]').click();
  await page.locator('.pf-row', { hasText: 'Долгосрок' }).locator('[data-pfmenu]').click();
  await page.locator('.sheet input').fill('Наш');
  await page.locator('.sheet .btn.primary').click();
  await page.locator('.pf-row b', { hasText: 'Наш' }).waitFor({ state: 'attached' });

  await page.locator('.pf-row.on [data-pfmenu]').click();
  await page.locator('.sheet .btn.danger').click();
  await page.getByText('Он сейчас открыт — после удаления откроется «Наш».').waitFor();
  await page.locator('.sheet', { hasText: 'Удалить портфель' }).locator('.btn.danger').click();
  await waitForToast(page, 'Портфель удалён — открыт «Наш»');
  await expect.poll(() => worth(page)).toBe(20);
  expect(Object.keys(await accessDiaryFiles(page)).filter((name) => name.startsWith('pf-'))).toEqual([]);
});

test('the sum’s card refreshes it, changes its members, in every tab, and opens them', async () => {
  const page = await openInBrowser();
  await two(page);
  await page.evaluate(() => {
    QZ.pf.create('Вместе', { sum: QZ.pf.list().map(({ id }) => id) });
    QZ.pf.switchTo('main');
  });
  await deposit(page, 5);
  await choose(page, 'Вместе');
  await expect.poll(() => worth(page)).toBe(125);
  await page.evaluate(() => QZ.app.go('operations'));
  await page.locator('[data-sumsync]').click();
  await waitForToast(page, 'Общий портфель обновлён');
  await page.locator('[data-summembers]').click();
  await page.locator('[data-sumpick="main"]').click();
  await page.locator('.sheet .btn.primary').click();
  await waitForToast(page, 'Выберите хотя бы два портфеля');
  await page.locator('[data-sumpick="main"]').click();
  await page.locator('.sheet .btn.primary').click();
  await waitForToast(page, 'Состав сохранён');

  const other = await anotherTab(page);
  await expect.poll(() => worth(other)).toBe(125);
  // The new tab may become the leader some time after its first screen, so the test turns to the new tab first.
  await turnTo(other);
  await turnTo(page);
  await page.evaluate(() => QZ.sumpf.setMembers(QZ.pf.current(), ['main']));
  await expect.poll(() => worth(other)).toBe(105);

  await page.locator('[data-sumopen="main"]').click();
  await waitForToast(page, 'Открыт портфель «Основной»');
  await expect.poll(() => worth(page)).toBe(105);
});

test('two tabs: the one in which somebody acts may switch, and a portfolio deleted there closes here', async () => {
  const one = await openInBrowser();
  const id = await two(one);
  const other = await anotherTab(one);
  await turnTo(other);
  expect(await leads(one)).toBe(false);

  // After a click the app waits only two seconds until its tab is the leader, and a busy machine may take longer.
  await turnTo(one);
  await choose(one, 'Долгосрок');
  await deposit(one, 1);
  expect(await worth(other)).toBe(100);
  await turnTo(other);
  expect(await other.evaluate((id) => QZ.pf.remove(id), id)).toBe(true);
  await expect.poll(() => one.evaluate(() => QZ.pf.current()).catch(() => '')).toBe('main');
  expect(await other.evaluate(() => [QZ.pf.count(), QZ.app.live?.usd])).toEqual([1, 100]);
});

test('a copy that is restored in one tab reaches the other ones, whichever portfolio they show', async () => {
  const one = await openInBrowser();
  const id = await two(one);
  const copy = await one.evaluate(() => JSON.stringify({ db: QZ.engine.get(), portfolios: QZ.pf.others() }));
  await deposit(one, 7);
  const other = await anotherTab(one);
  await turnTo(other);
  expect(await other.evaluate((id) => QZ.pf.switchTo(id), id)).toBe(true);
  await deposit(other, 8);

  await turnTo(one);
  await one.evaluate(async (copy) => {
    await QZ.pf.restoreSet(JSON.parse(copy) as object);
    await QZ.app.afterDataChange();
  }, copy);
  await expect.poll(() => worth(one)).toBe(100);
  await expect.poll(() => worth(other)).toBe(20);
  await turnTo(other);
  expect(await other.evaluate(() => QZ.pf.others().map(({ db }) => db.ops.length))).toEqual([1]);
});
