/**
 * Keeping a diary: entering, finding and correcting operations, and how its pages update and show large amounts and
 * long lists.
 */
import type { Locator, Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { addAsset } from '../../src/diary/document/assets';
import { createEmptyDiary } from '../../src/diary/document/document';
import type { Operation } from '../../src/diary/types';
import { addDays } from '../../src/foundation/time/days';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';

declare const QZ: Required<Namespace>;

/** Opens the app without blurred panels, which take seconds without a graphics card. */
function open(look: PageOptions): Promise<Page> {
  return openInBrowser({ ...look, globals: { QZ_LOW_GPU: true } });
}

const tab = (page: Page, name: string): Promise<void> =>
  page.getByRole('navigation').getByRole('button', { name, exact: true }).filter({ visible: true }).click();

/** Finds the row of an asset in a list or a table. */
const asset = (page: Page, ticker: string): Locator =>
  page
    .getByRole('button')
    .or(page.getByRole('row'))
    .filter({ has: page.getByText(ticker, { exact: true }) });

/**
 * Returns the visible text of an element. Line breaks and the no-break spaces in figures are replaced by ordinary
 * spaces.
 */
async function read(place: Locator): Promise<string> {
  return (await place.innerText()).replace(/\s+/g, ' ');
}

/** Fills the fields of the open form by their labels, and clicks the button with the text `save`. */
async function enter(page: Page, fields: Record<string, string>, save: string): Promise<void> {
  const sheet = page.locator('.sheet:not(.card-sheet)');
  for (const [label, value] of Object.entries(fields)) await sheet.getByLabel(label).first().fill(value);
  await sheet.getByRole('button', { name: save, exact: true }).click();
  await sheet.waitFor({ state: 'detached' });
}

describe.each([390, 1440])('on %i px', (width) => {
  test('a person keeps a diary', async () => {
    const page = await open({ width });
    await page.getByText('Портфель пока пуст').waitFor();

    await page.getByRole('button', { name: 'Добавить актив' }).click();
    await page.getByLabel('Поиск инструмента').fill('btc');
    await page
      .getByRole('dialog')
      .getByRole('button', { name: /BTCUSDT/ })
      .click();
    await enter(page, { Количество: '0,5', 'Цена покупки': '90000' }, 'Добавить актив');
    await page.getByText('Общая стоимость портфеля').waitFor();
    expect(await read(asset(page, 'BTC'))).toContain('0,5');
    expect(await read(page.getByRole('button', { name: /Покупка BTC/ }))).toContain('45 000,00 $');

    await tab(page, 'Операции');
    await page.getByRole('button', { name: 'Пополнение', exact: true }).click();
    await enter(page, { Количество: '1000', Комментарий: 'зарплата' }, 'Добавить');
    await page.getByRole('button', { name: 'Продажа', exact: true }).click();
    await enter(page, { Количество: '0,1', 'Цена, $': '100000' }, 'Добавить');
    await page.getByRole('dialog', { name: 'Продажа BTC' }).getByLabel('Закрыть').click();

    await tab(page, 'Активы');
    expect(await read(asset(page, 'USDT'))).toContain('11 000,00 $');

    await tab(page, 'Операции');
    await page.getByRole('button', { name: /^Все/ }).first().click();
    await page.getByPlaceholder('Поиск: тикер, заметка…').fill('ЗАРПЛ');
    await page.getByText('1 шт.').waitFor();
    await page.getByRole('button', { name: /Пополнение USDT/ }).click();
    await enter(page, { Количество: '1500' }, 'Сохранить');
    expect(await page.getByPlaceholder('Поиск: тикер, заметка…').inputValue()).toBe('ЗАРПЛ');

    await tab(page, 'Обзор');
    expect(await read(page.locator('#view'))).toMatch(/Валютный фонд 1 500,00 \$ USDT 100%/);
  });
});

/** Creates a diary as a record for the page's `localStorage`. `ago` is the age of an operation in days. */
function stored(
  ops: readonly (readonly [ago: number, fields: Partial<Operation>])[],
  displayCur = 'USD',
): Record<string, unknown> {
  const doc = createEmptyDiary();
  Object.assign(doc.settings, { setup: 'done', displayCur });
  for (const ticker of ['USDT', 'BTC', 'ETH']) {
    addAsset(
      doc,
      ticker === 'USDT'
        ? { ticker, kind: 'cash', cat: 'Валютный фонд' }
        : { ticker, sym: `${ticker}USDT`, source: 'aggregate', cat: 'Крипта' },
    );
  }
  const today = new Date().toISOString().slice(0, 10);
  doc.ops = ops.map(([ago, fields], i) => {
    const d = addDays(today, -ago);
    return { id: `op${i}`, d, t: Date.parse(d) + i, type: 'deposit', qty: 1, price: 100, ...fields };
  });
  return { 'qz-diary-db': doc };
}

const COINS = stored([
  [3, { asset: 'BTC' }],
  [2, { asset: 'ETH' }],
  [1, { asset: 'USDT', qty: 50, price: 1 }],
]);

test('an update without new prices changes nothing on the page, and any other one keeps the elements that may be touched', async () => {
  const page = await open({ storage: COINS });
  await asset(page, 'BTC').scrollIntoViewIfNeeded();
  await freezePrices(page);
  const [written, same, text] = await page.evaluate(async () => {
    const { app } = QZ;
    const view = document.querySelector('#view');
    if (!view) return [];
    app.prices = { BTC: { p: 90_000 }, ETH: { p: 3000 } };
    app.refreshLive();
    for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame);
    const watch = new MutationObserver(() => {});
    watch.observe(view, { subtree: true, childList: true, attributes: true, characterData: true });
    app.refreshLive();
    for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame);
    const changes = watch.takeRecords().length;
    const row = document.querySelector('#view [data-asset="BTC"]');
    app.prices = { BTC: { p: 91_234 }, ETH: { p: 3000 } };
    app.refreshLive();
    return [changes, row === document.querySelector('#view [data-asset="BTC"]'), row?.textContent ?? ''];
  });
  expect([written, same]).toEqual([0, true]);
  expect(text).toMatch(/91\s234,00/);
});

test('a ticker is fully visible beside any amount', async () => {
  const billions = stored(
    [
      [2, { asset: 'BTC', qty: 150 }],
      [2, { asset: 'ETH', qty: 2000 }],
      [1, { asset: 'USDT', qty: 3e6, price: 1 }],
    ],
    'RUB',
  );
  const page = await open({ width: 1000, storage: billions, path: '#assets' });
  await page
    .getByText(/\d{3}\s\d{3}\s\d{3}\s₽/)
    .first()
    .waitFor();
  const tickers = page.locator('#view tbody b');
  for (const width of [985, 1024, 1165, 1440]) {
    await page.setViewportSize({ width, height: 900 });
    expect(
      await tickers.evaluateAll((all) => all.map((one) => one.scrollWidth <= one.clientWidth)),
      `${width} px`,
    ).toEqual([true, true, true]);
  }
});

const tiles = async (page: Page): Promise<string[]> =>
  (await page.locator('.op-actions button').allInnerTexts()).slice(0, 3).map((text) => text.replace('\u00ad', ''));

test('a tile is dragged to another place, and Escape cancels that', async () => {
  const page = await open({ storage: COINS, path: '#operations' });
  const carry = async (name: string, to: string): Promise<void> => {
    await page.getByRole('button', { name, exact: true }).hover();
    await page.mouse.down();
    const target = await page.getByRole('button', { name: to, exact: true }).boundingBox();
    await page.mouse.move((target?.x ?? 0) + (target?.width ?? 0) - 5, (target?.y ?? 0) + 10, { steps: 6 });
  };
  await carry('Покупка', 'Продажа');
  expect(await tiles(page)).toEqual(['Продажа', 'Покупка', 'Пополнение']);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  expect(await tiles(page)).toEqual(['Покупка', 'Продажа', 'Пополнение']);

  await carry('Покупка', 'Пополнение');
  await page.mouse.up();
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.getByRole('button', { name: 'Покупка', exact: true }).click();
  await page.getByRole('dialog').waitFor();
  await page.reload();
  await page.getByText('Новая операция').waitFor();
  expect(await tiles(page)).toEqual(['Продажа', 'Пополнение', 'Покупка']);
});

test('a long journal is read page by page', async () => {
  const page = await open({
    storage: stored(Array.from({ length: 41 }, (_, i) => [i, { asset: 'BTC', note: `№${i}` }])),
    path: '#opsall',
  });
  const rows = page.getByRole('button', { name: /Пополнение BTC/ });
  expect(await rows.count()).toBe(20);
  await page.getByRole('button', { name: '3', exact: true }).click();
  expect(await read(rows)).toContain('№40');
  await page.getByText('41–41 из 41').waitFor();
  await page.getByRole('combobox', { name: 'Тип' }).selectOption({ label: 'Все операции (41)' });
  expect(await rows.count()).toBe(20);
  await page.getByRole('searchbox').fill('ничего такого');
  await page.getByText('Ничего не найдено').waitFor();
  expect(await page.getByText('Операций нет').count()).toBe(0);
});
