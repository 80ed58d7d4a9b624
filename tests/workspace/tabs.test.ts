/** Tests the tabs of the charts workspace in a browser, with the simulated market. */
import { buffer } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import type { ThemeModule } from '../../src/themes/stage/theme';
import {
  openWorkspace,
  getButton,
  waitForCandles,
  listCharts,
  restartApp,
  readTabTitles,
  countIdleChanges,
} from './workspace-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const DOGE = { src: 'okx', sym: 'DOGE-USDT', name: 'DOGE' };

test('a person opens instruments, lays them out, takes a picture, and finds the tabs again after a restart', async () => {
  const page = await openWorkspace({ storage: { 'qz-aux-qz-term': { tabs: [{ cells: [{ q: DOGE }] }] } } });
  // The app requests the price of an instrument in a stored tab from the start, even if nothing else needs this price.
  await page.locator('.wtab', { hasText: /DOGE.*%/ }).waitFor();
  await getButton(page, 'Закрыть вкладку').click();
  await page.locator('#side-quotes button', { hasText: 'Nikkei' }).click();
  await page.getByRole('button', { name: 'Добавить актив' }).waitFor();
  // The panel beside a bitcoin chart shows the portfolio's bitcoin, whichever exchange the chart's prices come from.
  await page.evaluate(() => QZ.term.open({ q: { src: 'okx', sym: 'BTC-USDT', name: 'BTC' } }));
  await page.locator('.term-side .asset-body').waitFor();
  await page.evaluate(() => QZ.forms.assetDetail?.('BTC'));
  await getButton(page, 'Четыре графика').click();
  await page.locator('[data-wtf]').nth(1).click();
  await page.getByRole('option', { name: '15м' }).click();

  // The first typed letter opens the search, and no letter may be lost.
  await page.keyboard.type('sol');
  await page.locator('.pick-row', { hasText: 'SOLUSDT' }).locator('[data-wstar]').click();
  await waitForToast(page, 'Добавлено в избранное');
  await page.getByRole('searchbox').press('Enter');
  await page.locator('[data-wremove]').last().click();
  expect(await listCharts(page)).toEqual(['BTC 4ч', 'SOL 15м', 'BTC 1Н']);
  await waitForCandles(page);
  const [file] = await Promise.all([page.waitForEvent('download'), getButton(page, 'Снимок графика').click()]);
  expect(file.suggestedFilename()).toMatch(/^chart-SOL-15m-\d{4}-\d\d-\d\d\.png$/);
  expect((await buffer(await file.createReadStream())).length).toBeGreaterThan(5000);

  await getButton(page, 'Список').click();
  await page.locator('.ts-row', { hasText: 'ETH' }).click({ modifiers: ['ControlOrMeta'] });
  await getButton(page, 'Два друг над другом').click();
  expect(await readTabTitles(page)).toEqual(['Nikkei 225', 'SOL +2', 'ETH +1']);
  expect(await countIdleChanges(page)).toBe(0);
  await page.locator('.wtab', { hasText: 'Nikkei' }).click({ button: 'middle' });

  await restartApp(page);
  expect([await readTabTitles(page), await page.locator('#view').isVisible()]).toEqual([['BTC +2', 'ETH +1'], true]);
  await page.keyboard.press('Control+Tab');
  expect(await listCharts(page)).toEqual(['BTC 4ч', 'SOL 15м', 'BTC 1Н']);
  // A page that is opened through the address must not stay hidden behind the charts.
  await page.evaluate(() => (location.hash = '#operations'));
  await page.locator('#view[data-view=operations]').waitFor();
  await page.keyboard.press('Control+Tab');
  await page.setViewportSize({ width: 500, height: 800 });
  expect(await page.locator('.term-tab').evaluate((tab) => tab.scrollWidth)).toBe(500);
  await page.locator('.tabbar [data-nav=assets]').click();
  expect([await listCharts(page), await page.locator('#view').isVisible()]).toEqual([[], true]);
});

/** Saves a picture of the active chart and returns the title that is written on the picture. */
function pictureTitle(page: Page): Promise<string | undefined> {
  return page.evaluate(async () => {
    const written: string[] = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
      written.push(text);
      fillText.call(this, text, ...place);
    };
    await QZ.term.snapshot();
    CanvasRenderingContext2D.prototype.fillText = fillText;
    return written.find((text) => text.startsWith('BTC · '));
  });
}

test('a replay and the demo account run under the charts and outlive what another tab does to the diary', async () => {
  const page = await openWorkspace();
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await getButton(page, 'Два рядом').click();
  await waitForCandles(page);
  await getButton(page, 'Демотрейдинг').click();
  await page.locator('.tw').getByRole('button', { name: 'Купить' }).click();
  await page.waitForSelector('.term-trade input:focus');
  await page.keyboard.type('5000');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'можно торговать');
  await getButton(page, 'Демотрейдинг').click();

  await getButton(page, 'Симулятор торговли').click();
  await page.locator('.term-cell canvas').first().click();
  await page.locator('.term-trade.sim').waitFor();
  await expect.poll(() => page.locator('.tc-price').allTextContents()).toEqual(['', expect.stringContaining('$')]);
  expect(await pictureTitle(page)).toBe('BTC · 4ч');
  const replaying = await page.evaluateHandle(() => QZ.term.activeWidget());
  const other = await page.context().newPage();
  await other.goto(page.url());
  await other.waitForSelector('#view[data-view]');
  await other.evaluate(() => {
    Object.assign(QZ.engine.asset('BTC') ?? {}, { name: '<i>Renamed</i>' });
    return QZ.app.afterDataChange();
  });
  await page.locator('.tb-name', { hasText: '<i>Renamed</i>' }).waitFor();
  expect(await replaying.evaluate((widget) => widget === QZ.term.activeWidget() && widget?.replay !== null)).toBe(true);
  expect(await replaying.evaluate((widget) => widget?.chart.data?.marks ?? [])).toEqual([]);
  await page.locator('.tc-name').last().click();
  expect(await page.locator('.term-trade').isVisible()).toBe(false);

  await other.evaluate(() => {
    Object.assign(QZ.engine.asset('BTC') ?? {}, { archived: true });
    return QZ.app.afterDataChange();
  });
  await expect.poll(() => readTabTitles(page)).toEqual([]);
  expect(await page.locator('#view').isVisible()).toBe(true);
});

test('the bell leads from an alert to its chart, and a picture that fails is told and leaves the chart as it was', async () => {
  const page = await openWorkspace();
  await page.evaluate(() => {
    QZ.alerts.saveRule(null, { repeat: 'once', type: 'price', asset: 'ETH', cond: 'above', value: 1e6 });
    QZ.engine.get()?.alertLog.push({ id: 'fired', t: Date.now(), title: 'ETH', text: '', read: false });
    QZ.term.open({ a: 'BTC' });
  });
  expect(await page.locator('[data-wbell] .badge').innerText()).toBe('1');
  await getButton(page, 'Оповещения').click();
  await page.locator('[data-alert=open]').click();
  expect([await listCharts(page), await page.locator('[data-wbell] .badge').count()]).toEqual([['ETH 4ч'], 0]);

  await waitForCandles(page);
  await page.evaluate(() => {
    CanvasRenderingContext2D.prototype.measureText = new Proxy(CanvasRenderingContext2D.prototype.measureText, {
      apply(measure, pen, [text]) {
        if (String(text).startsWith('Jovimar')) throw new Error('no memory');
        return measure.call(pen, text);
      },
    });
  });
  await getButton(page, 'Снимок графика').click();
  await waitForToast(page, 'Не удалось сохранить снимок: no memory');
  expect(await page.evaluate(() => QZ.term.activeWidget()?.snapshot)).toBeNull();
});

test('a living theme rests under a tab, nothing of it falls over the charts, and it goes on with the diary', async () => {
  const globals = { QZ_LOW_GPU_FPS: 5 };
  const page = await openWorkspace({
    width: 500,
    height: 600,
    skin: 'autumn',
    reducedMotion: false,
    globals,
    clock: true,
  });
  const frames = (): Promise<number> => page.evaluate(() => (QZ.app.mood() as ThemeModule).state().frames);
  await expect.poll(frames).toBeGreaterThan(0);
  async function framesInASecond(): Promise<number> {
    const before = await frames();
    await page.clock.runFor(1000);
    return (await frames()) - before;
  }
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await expect.poll(framesInASecond).toBe(0);
  expect(await page.locator('.fx-front').isVisible()).toBe(false);
  await page.evaluate(() => QZ.term.home());
  await expect.poll(framesInASecond).toBeGreaterThan(1);
  expect(await page.locator('.fx-front').isVisible()).toBe(true);
});
