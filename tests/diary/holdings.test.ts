/** Setting a plan, and moving and deleting assets and categories. */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { createDiary, createOperation } from '../../src/diary/fixture';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const FUND = 'Валютный фонд';
const THIRD = 1 / 3;

/**
 * Opens the portfolio page of a diary with 1,000 USDT in the cash fund, a third of a bitcoin and two ether, each in its
 * own category.
 */
async function portfolio(width: number): Promise<Page> {
  const page = await openInBrowser({ width, reducedMotion: true, globals: { QZ_NO_START: true, QZ_NO_TOUR: true } });
  const day = addDays(getToday(), -1);
  const doc = createDiary({
    ops: [
      createOperation(day, 'deposit', { asset: 'USDT', qty: 1000 }),
      createOperation(day, 'buy', { asset: 'BTC', qty: THIRD, price: 60_000 }),
      createOperation(day, 'buy', { asset: 'ETH', qty: 2, price: 2000 }),
    ],
  });
  Object.assign(doc.settings, { setup: 'done', lang: 'ru' });
  await page.evaluate((stored) => {
    QZ.engine.set(stored);
    void QZ.app.afterDataChange();
    QZ.app.go('portfolio');
  }, doc);
  await page.waitForFunction(() => QZ.app.live?.a['BTC']?.live && QZ.app.live.a['ETH']?.live);
  return page;
}

const sheet = (page: Page, name: string): Locator => page.getByRole('dialog', { name, exact: true }).last();
const press = (within: Locator | Page, name: string): Promise<void> =>
  within.getByRole('button', { name, exact: true }).first().click();
const block = (page: Page, cat: string): Locator => page.locator(`#pf-comp [data-cat="${cat}"]`);

function held(page: Page) {
  return page.evaluate(() => ({
    ops: QZ.engine.get()?.ops.length,
    ...Object.fromEntries(Object.entries(QZ.engine.allocNow()).map(([cat, { a }]) => [cat, a])),
  }));
}

it('a plan is set, names are swapped, and a composition changes only when its units do', async () => {
  const page = await portfolio(1440);
  expect(await page.locator('#pf-plan').innerText()).not.toContain('Отклонение');

  await page.locator('#pf-plan .link').click();
  const plan = sheet(page, 'Категории и план');
  await plan.getByLabel('Название').nth(1).fill('ETH');
  await plan.getByLabel('Название').nth(2).fill('BTC');
  await plan.getByLabel(`План: ${FUND}`).fill('1о');
  await press(plan, 'Сохранить');
  await waitForToast(page, 'Укажите значение');
  // The first field has the focus, and Tab goes to the next ones.
  for (const share of ['10', '60']) {
    await page.keyboard.type(share);
    for (let step = 0; step < 4; step++) await page.keyboard.press('Tab');
  }
  await page.keyboard.type('30');
  expect(await plan.locator('.slip .pos').innerText()).toBe('100,0%');
  await press(plan, 'Сохранить');
  await waitForToast(page, 'Категории сохранены');
  const swapped = { ops: 3, [FUND]: { USDT: 1000 }, ETH: { BTC: THIRD }, BTC: { ETH: 2 } };
  expect(await held(page)).toEqual(swapped);
  expect(await page.locator('#pf-plan').innerText()).toContain('Отклонение');

  await press(block(page, 'ETH'), 'Изменить категорию');
  const editor = sheet(page, 'Категория «ETH»');
  await press(editor, 'Розовый');
  await press(editor, 'Сохранить');
  await editor.waitFor({ state: 'detached' });
  expect(await held(page)).toEqual(swapped);

  await press(block(page, 'ETH'), 'Изменить категорию');
  await editor.getByLabel('Количество').fill('0,2,5');
  await press(editor, 'Сохранить');
  await waitForToast(page, 'Укажите количество');
  await editor.getByLabel('Количество').fill('5');
  await press(editor, 'Сохранить');
  await press(sheet(page, 'Операция недоступна'), 'OK');
  expect(await held(page)).toEqual(swapped);

  await editor.getByLabel('Количество').fill('0,25');
  await press(editor, 'Добавить актив');
  await editor.getByLabel('Актив', { exact: true }).last().selectOption('ETH');
  await editor.getByLabel('Доля, %').last().fill('20');
  await editor.getByLabel('Название').fill('Монеты');
  await press(editor, 'Сохранить');
  await block(page, 'Монеты').getByText('в плане 20,0%').waitFor();
  expect(await held(page)).toMatchObject({ ops: 4, Монеты: { BTC: 0.25 } });

  await press(page.locator('#pf-sub'), 'Изменить доли');
  await press(sheet(page, 'Доли в «Монеты»'), 'Поровну');
  await press(sheet(page, 'Доли в «Монеты»'), 'Сохранить');
  expect(await page.evaluate(() => QZ.engine.get()?.subPlans)).toEqual({ Монеты: { BTC: 0.5, ETH: 0.5 } });

  await press(block(page, 'Монеты'), 'Изменить категорию');
  await page.evaluate(() => QZ.engine.get()?.categories.splice(1, 1));
  await press(sheet(page, 'Категория «Монеты»'), 'Сохранить');
  await waitForToast(page, 'Категория удалена');
});

it('on a phone an asset is moved, deleted and brought back, and the fund is deleted', async () => {
  const page = await portfolio(390);
  await block(page, 'BTC').locator('[data-asset="BTC"]').click();
  await press(sheet(page, 'BTC · BTC'), 'Перенос');
  await press(sheet(page, 'Перенести BTC из «BTC»'), 'Перенести');
  await waitForToast(page, `BTC перенесён в «${FUND}»`);
  expect(await held(page)).toEqual({ ops: 4, [FUND]: { USDT: 1000, BTC: THIRD }, BTC: {}, ETH: { ETH: 2 } });

  await block(page, 'ETH').locator('[data-asset="ETH"]').click();
  await press(sheet(page, 'ETH · ETH'), 'Удалить актив');
  await press(sheet(page, 'Удалить ETH?'), 'Удалить со средствами');
  await waitForToast(page, 'Актив ETH удалён — вместе со средствами');
  const archived = () => page.evaluate(() => QZ.engine.asset('ETH')?.archived);
  expect(await archived()).toBe(true);

  await page.evaluate(() => QZ.forms.assetDetail?.('ETH'));
  await press(sheet(page, 'ETH'), 'Удалить операцию');
  await press(sheet(page, 'Удалить операцию?'), 'Удалить');
  await sheet(page, 'ETH').getByText('Доля в активах').waitFor();
  expect(await archived()).toBe(false);
  await press(sheet(page, 'ETH'), 'Закрыть');
  expect(await page.evaluate(() => Object.keys(QZ.app.watch))).toEqual([]);

  await press(page.locator('#pf-plan li', { hasText: FUND }), 'Удалить категорию');
  const deletion = sheet(page, `Удалить категорию «${FUND}»?`);
  await deletion.getByRole('combobox').selectOption('ETH');
  await press(deletion, 'Перевести и удалить');
  await waitForToast(page, 'Активы переведены, категория удалена');
  await page.reload();
  await block(page, 'ETH').waitFor();
  expect(await held(page)).toEqual({ ops: 6, [FUND]: {}, BTC: {}, ETH: { ETH: 2, USDT: 1000, BTC: THIRD } });
  expect(await page.evaluate(() => QZ.engine.fundName())).toBe('ETH');
});

it('a small phone with large text shows all of an asset whose quantity and price need three lines', async () => {
  const page = await portfolio(360);
  await page.evaluate(() => {
    const fiats = { UZS: { src: 'manual', manual: 1_000_000 } };
    Object.assign(QZ.engine.get()?.settings ?? {}, { uiScale: 1.1, curList: ['UZS'], displayCur: 'UZS', fiats });
    QZ.app.applySettings();
    void QZ.app.afterDataChange();
  });
  const text = block(page, 'BTC').locator('.held-row > .ell');
  await text.scrollIntoViewIfNeeded();
  const measure = () =>
    text.evaluate((shown) => {
      const { height, bottom } = shown.getBoundingClientRect();
      const listEnd = shown.closest('ul')?.getBoundingClientRect().bottom ?? 0;
      return { lines: Math.round(height / parseFloat(getComputedStyle(shown).lineHeight)), isCut: bottom > listEnd };
    });
  await expect.poll(measure).toEqual({ lines: 3, isCut: false });
});

/**
 * Fills in the open form for a new operation and saves it. `cat` is the name for a new category; with null the form's
 * category is kept.
 */
async function enter(page: Page, cat: string | null, fields: Record<string, string>): Promise<void> {
  const form = sheet(page, 'Новая операция');
  for (const [label, text] of Object.entries(fields)) await form.getByLabel(label, { exact: true }).fill(text);
  if (cat) {
    await form.getByLabel('Категория', { exact: true }).selectOption('__newcat');
    await sheet(page, 'Новая категория').getByLabel('Название').fill(cat);
    await press(sheet(page, 'Новая категория'), 'OK');
  }
  await press(form, 'Добавить');
  await form.waitFor({ state: 'detached' });
}

it('a name means the category that has it now, and forms for an earlier day offer the categories of that day', async () => {
  const page = await portfolio(1000);
  const day = addDays(getToday(), -1);
  const form = (type: 'deposit' | 'withdraw', asset: string): Promise<void> =>
    page.evaluate(([kind, id]) => QZ.forms.opForm?.(kind, null, { asset: id }), [type, asset] as const);

  // This purchase leaves the category with a debt of 3,000 dollars.
  await page.evaluate(
    (d) => QZ.engine.addOp({ d, type: 'buy', asset: 'ETH', qty: 2, price: 2000, fund: 'USDT', cat: 'ETH' }),
    day,
  );
  await page.evaluate(() => QZ.forms.categoryEditor?.('ETH'));
  await sheet(page, 'Категория «ETH»').getByLabel('Название').fill('Эфир');
  await press(sheet(page, 'Категория «ETH»'), 'Сохранить');
  await waitForToast(page, 'Категория сохранена');
  const owing = { Эфир: { ETH: 4, USDT: -3000 } };
  expect(await held(page)).toMatchObject({ ops: 4, ...owing });

  await form('deposit', 'ETH');
  await enter(page, 'ETH', { Количество: '1' });
  expect(await held(page)).toMatchObject({ ...owing, ETH: { ETH: 1 } });

  await page.evaluate(() => QZ.forms.deleteCategory?.('BTC'));
  await press(sheet(page, 'Удалить категорию «BTC»?'), 'Перевести и удалить');
  await waitForToast(page, 'Активы переведены, категория удалена');
  await form('withdraw', 'BTC');
  await enter(page, null, { Дата: day, Время: '23:00', Количество: '0,1' });
  await form('deposit', 'BTC');
  await enter(page, 'BTC', { Дата: day, Время: '23:30', Количество: '5' });
  expect(await held(page)).toMatchObject({ ...owing, [FUND]: { BTC: expect.closeTo(THIRD - 0.1) }, BTC: { BTC: 5 } });
});

it('tiles are dragged with a mouse and a finger without being clicked, and a price is entered by hand', async () => {
  const page = await portfolio(390);
  await page.evaluate(() => QZ.forms.assetDetail?.('ETH'));
  const asset = sheet(page, 'ETH');
  await press(asset, 'задать');
  await page.getByLabel('Ваша средняя цена, $').fill('1500');
  await page.keyboard.press('Enter');
  await asset.locator('.asset-figures').getByText('1 500,00 $').waitFor();

  await press(asset, 'Ещё');
  await asset.getByText('Котировки доступны на').waitFor();
  await asset.getByText('Проверяем биржи…').waitFor({ state: 'detached' });
  const tile = (id: string): Locator => asset.locator(`[data-act="${id}"]`);
  const main = () => asset.locator('.acts').first().locator('.act').allInnerTexts();
  await tile('adjust').scrollIntoViewIfNeeded();
  await tile('income').dragTo(tile('sell'), { steps: 4 });
  expect(await main()).toEqual(['Покупка', 'Доход', 'Продажа']);

  const fingers = await page.context().newCDPSession(page);
  const touch = async (type: 'touchStart' | 'touchMove', id: string): Promise<void> => {
    const { x = 0, y = 0 } = (await tile(id).boundingBox()) ?? {};
    await fingers.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + 30, y: y + 30 }] });
  };
  await touch('touchStart', 'withdraw');
  await asset.locator('.carried').waitFor();
  await touch('touchMove', 'buy');
  await asset.locator('.target').waitFor();
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect.poll(main).toEqual(['Вывод', 'Покупка', 'Доход']);

  await tile('adjust').tap();
  await asset.waitFor({ state: 'detached' });
  expect(await sheet(page, 'Новая операция').getByLabel('Фактическое количество').inputValue()).toBe('2');
});

/** Parses an amount as the page shows it, and returns it in cents. */
const cents = (text: string): number =>
  Math.round(
    100 *
      Number(
        text
          .replace('−', '-')
          .replace(',', '.')
          .replace(/[^\d.-]/g, ''),
      ),
  );

it('assets sold completely today are in every list of assets, so that today’s changes add up', async () => {
  const page = await openInBrowser({ host: 'windows', reducedMotion: true, path: '#assets' });
  await page.evaluate(async () => {
    const { app, engine, util } = QZ;
    const yesterday = util.addDays(util.today(), -1);
    for (const [id, price] of Object.entries({ BTC: 60_000, ETH: 2000, SOL: 100 })) {
      engine.addAsset({ id, ticker: id, sym: `${id}USDT`, cat: id === 'SOL' ? 'Альты' : engine.FUND, kind: 'market' });
      engine.addOp({ d: yesterday, type: 'deposit', asset: id, qty: 1, price });
    }
    engine.closeDay(yesterday, { BTC: 60_000, ETH: 2000, SOL: 100 });
    engine.addOp({ d: util.today(), type: 'sell', asset: 'SOL', qty: 1, price: 777, fund: 'ext' });
    await app.afterDataChange();
  });
  const lines = page.locator('#as-list [data-asset]');
  const leftOver = async (): Promise<number> => {
    const [whole = '', ...parts] = await page
      .locator('[data-daymode] .num, #as-list [data-asset] td:nth-child(5)')
      .allTextContents();
    return Math.abs(parts.reduce((rest, part) => rest - cents(part), cents(whole)));
  };
  await expect.poll(() => lines.count()).toBe(3);
  await expect.poll(leftOver).toBeLessThan(3);
  await press(page, 'Группировать по категориям');
  await page.locator('.grp-r', { hasText: 'Альты' }).waitFor();
  await expect.poll(leftOver).toBeLessThan(3);
  await page.locator('#as-query').fill('альты');
  await expect.poll(() => lines.allInnerTexts()).toEqual([expect.stringMatching(/SOL\s+Позиция закрыта/)]);

  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await page.locator('[data-wmode=port]').click();
  await page.locator('.tp-rows', { hasText: 'Позиция закрыта' }).waitFor();
});
