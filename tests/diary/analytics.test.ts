/** The cards of the analytics page: their figures, periods and currencies, and their order. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const USUAL = ['value', 'stats', 'pnl', 'inflow', 'cum', 'cats', 'perf', 'mtf', 'fx'];

/**
 * Opens the analytics of a diary that has only cash, so that prices change no figure. 1,000 $ were deposited sixty days
 * ago; yesterday there were a deposit of 500 $ and an income of 30 $.
 */
async function analytics(width: number): Promise<Page> {
  const page = await openInBrowser({ width, reducedMotion: true, globals: { QZ_NO_START: true, QZ_NO_TOUR: true } });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const { app, engine, util } = QZ;
    const doc = engine.get();
    if (!doc) return;
    const [first, yesterday] = [util.addDays(util.today(), -60), util.addDays(util.today(), -1)];
    Object.assign(doc.settings, { setup: 'done', curList: ['USD', 'RUB'], fxMode: 'manual', fxManual: 100 });
    for (let d = first; d <= yesterday; d = util.addDays(d, 1)) doc.days.push({ d, src: 'auto', assets: {}, fx: 100 });
    engine.ensureBuiltin('USDT');
    engine.addOp({ d: first, type: 'deposit', asset: 'USDT', qty: 1000 });
    engine.addOp({ d: yesterday, type: 'deposit', asset: 'USDT', qty: 500 });
    engine.addOp({ d: yesterday, type: 'income', asset: 'USDT', qty: 30 });
    void app.afterDataChange();
    app.go('analytics');
  });
  await page.waitForSelector('[data-card=fx] canvas');
  return page;
}

const card = (page: Page, id: string): Locator => page.locator(`[data-card=${id}]`);
const says = (place: Locator) => expect.poll(async () => (await place.innerText()).replace(/\s+/g, ' '));
const settings = (page: Page) => page.evaluate(() => QZ.engine.get()?.settings);
const onScreen = (page: Page) =>
  page.locator('[data-card]').evaluateAll((cards) => cards.map((one) => one.dataset['card']));

test('each card has a period and a currency of its own, and a correction changes the inflow alone', async () => {
  const page = await analytics(390);
  const [stats, pnl, inflow] = [card(page, 'stats'), card(page, 'pnl'), card(page, 'inflow')];
  await says(stats).toContain('Доход за период +30,00 $ Пополнения − выводы +1 500,00 $');
  await stats.getByRole('button', { name: '1М' }).click();
  await says(stats).toContain('Пополнения − выводы +500,00 $');
  await pnl.getByTitle('Нажмите — сменить валюту').click();
  await says(pnl).toContain('Доход за период +3 000 ₽');
  await says(inflow).toContain('Приток за период +1 500,00 $');

  await inflow.locator('[data-bucket]').first().click();
  await page.getByRole('button', { name: 'Изменить' }).click();
  await page.getByRole('button', { name: 'Не учитывать' }).click();
  await says(page.locator('.an-item')).toMatch(/изменено .* было \+500,00 \$/);
  await page.locator('[data-add]').click();
  const form = page.getByRole('dialog', { name: 'Поправка притока' });
  await form.getByRole('button', { name: 'Сохранить' }).click();
  await waitForToast(page, 'Укажите сумму');
  await form.getByRole('textbox', { name: 'Сумма' }).fill('-120,5');
  await form.getByRole('button', { name: 'Сохранить' }).click();
  await says(page.locator('.an-total')).toContain('−120,50 $');
  await says(inflow).toContain('Пришло +1 000,00 $ Выведено −120,50 $');
  await waitForToast(page, 'Приток исправлен');

  await page.reload();
  await says(inflow).toContain('Приток за период +879,50 $');
  expect(await settings(page)).toMatchObject({ cardPeriod: { stats: '1M' }, anCardCur: { pnl: 'RUB' } });
  await says(stats).toContain('Пополнения − выводы +500,00 $');
});

test('the cards update when more days are closed, and a period that has ended shows its last day', async () => {
  const page = await analytics(1440);
  await says(card(page, 'cum')).toContain('Портфель +2,00%');
  await card(page, 'cum').getByRole('button', { name: 'Свой период' }).click();
  const earlier = await page.evaluate(() => QZ.util.addDays(QZ.util.today(), -10));
  await page.locator('.period-form input').last().fill(earlier);
  await page.getByRole('button', { name: 'Применить' }).click();
  await says(card(page, 'cum')).toContain('Портфель 0,00%');
  expect(await settings(page)).toMatchObject({ cardRange: { cum: { to: earlier } } });

  await page.evaluate(() => {
    const { app, engine, util } = QZ;
    const d = util.addDays(util.today(), -61);
    engine.addOp({ d, type: 'deposit', asset: 'USDT', qty: 7 });
    engine.closeDay(d, {}, { src: 'auto', fx: 50 });
    QZ.emit('days:closed', [d]);
    app.refreshLive();
  });
  await says(card(page, 'fx')).toContain('50,00 ₽ → 100,00 ₽');
});

test('cards are moved, hidden and filtered, and stay where they were when the diary changes', async () => {
  const page = await analytics(1440);
  expect(await onScreen(page)).toEqual(USUAL);
  await card(page, 'inflow').getByRole('button', { name: 'Ниже' }).click();
  expect((await settings(page))?.analyticsOrder?.slice(3, 6)).toEqual(['cum', 'rub', 'inflow']);

  await card(page, 'pnl').locator('.drag-handle').hover();
  await page.mouse.down();
  await card(page, 'stats').locator('.title').hover({ force: true });
  await page.mouse.up();
  expect((await onScreen(page)).slice(0, 5)).toEqual(['value', 'pnl', 'stats', 'cum', 'inflow']);

  await page.getByRole('button', { name: 'Порядок и скрытые графики' }).click();
  await page.getByRole('switch', { name: 'Доходность', exact: true }).click();
  await page.getByRole('button', { name: 'Готово' }).click();
  expect(await onScreen(page)).not.toContain('pnl');
  expect((await settings(page))?.analyticsHidden).toEqual(['pnl']);

  await card(page, 'cats').getByRole('button', { name: 'Фильтр' }).click();
  await page.getByRole('button', { name: 'Снять всё' }).click();
  await page.getByRole('button', { name: 'Показать' }).click();
  await says(card(page, 'cats')).toContain('Ничего не выбрано');

  await card(page, 'fx').locator('canvas').scrollIntoViewIfNeeded();
  const [before, after] = await page.evaluate(() =>
    [() => {}, () => QZ.app.rerender()].map((step) => {
      step();
      return document.querySelector('[data-card=fx]')?.getBoundingClientRect().top;
    }),
  );
  expect(after).toBeCloseTo(before ?? NaN, 0);

  await page.evaluate(() => {
    QZ.engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: 'USDT', qty: 10, cur: 'RUB', rub: 900, rubRate: 90 });
    void QZ.app.afterDataChange();
  });
  await says(card(page, 'rub')).toContain('Переоценка +100 ₽ · +11,1%');
});
