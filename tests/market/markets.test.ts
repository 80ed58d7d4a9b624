/** The market pages and the overview's tiles, with data that the server collects from the simulated market. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const texts = (page: Page, selector: string): Promise<string[]> => page.locator(selector).allInnerTexts();
const press = (page: Page, name: string): Promise<void> =>
  page.getByRole('button', { name, exact: true }).last().click();
const rules = (page: Page): Promise<unknown[]> => page.evaluate(() => QZ.alerts.list());

const COINS = Array.from({ length: 30 }, (_, i) => ({
  name: i === 2 ? 'Tether' : `Coin <${i}>`,
  symbol: i === 2 ? 'usdt' : `c${i}`,
  current_price: 1 + i,
  market_cap: 1e12 / (1 + i),
  price_change_percentage_24h: i === 0 ? null : i,
}));

test('a person goes through the market’s pages, sorts and searches, and asks to be told of outflows', async () => {
  const page = await openInBrowser({ path: '#markets' });
  await page.route('**/coins/markets?*', (route) =>
    route.fulfill({ json: COINS, headers: { 'access-control-allow-origin': '*' } }),
  );
  await expect.poll(() => page.locator('.mk-tile-v b').count()).toBeGreaterThanOrEqual(7);
  const visit = async (id: string): Promise<void> => {
    await page.evaluate(() => QZ.app.go('markets'));
    await page.click(`[data-page="${id}"]`);
    await page.waitForSelector('.mk-page canvas');
  };

  await visit('mk-mcap');
  const symbols = (): Promise<string[]> => texts(page, '.top-tbl .as-n small');
  await press(page, 'Показать все 30');
  await page.click('[data-order="c24"]');
  expect((await symbols()).filter((_, i) => i % 29 === 0)).toEqual(['C29', 'C0']);
  await page.click('[data-order="c24"]');
  expect((await symbols()).filter((_, i) => i % 29 === 0)).toEqual(['C1', 'C0']);
  await page.locator('#mk-top input').pressSequentially('teth');
  expect(await symbols()).toEqual(['USDT']);
  await page.keyboard.press('Escape');
  expect(await symbols()).toHaveLength(30);
  await page.click('[data-coin="USDT"]');
  await waitForToast(page, 'стейблкоин');

  await visit('mk-fng');
  await press(page, '30 дней');
  expect(await page.evaluate(() => QZ.engine.get()?.settings.mkFngRange)).toBe('1M');

  await visit('mk-difficulty');
  await page.click('[data-fold]');
  const clock = await page.innerText('.mk-cells');
  await expect.poll(() => page.innerText('.mk-cells')).not.toBe(clock);
  expect(await page.locator('.mk-adjustments li').count()).toBeGreaterThan(400);

  await visit('mk-etf');
  for (const mark of ['↓', '↑', '|↓|']) {
    await page.click('[data-order="flow"]');
    expect((await page.innerText('th.sorted')).split('\u00a0').at(-1)).toBe(mark);
  }
  await page.click('[data-mkbell]');
  await page.selectOption('[data-f="dir"]', 'out');
  await page.fill('[data-f="min"]', '150 млн');
  await press(page, 'Включить');
  await waitForToast(page, 'Укажите сумму числом');
  await page.fill('[data-f="min"]', '150,5');
  await press(page, 'Включить');
  await waitForToast(page, 'Оповещение сохранено');
  expect(await rules(page)).toMatchObject([{ type: 'mkEtf', dir: 'out', min: 150.5, enabled: true }]);
  await page.click('[data-mkbell][aria-pressed="true"]');
  await press(page, 'Выключить');
  await page.waitForSelector('[data-mkbell][aria-pressed="false"]');
});

test('liquidations are filtered, paged, zoomed into and watched', async () => {
  const page = await openInBrowser({
    path: '#mk-liq',
    globals: { QZ_LIQ_RETRY_MS: 200 },
    expected: /Failed to load resource/,
  });
  const ids = (): Promise<number[]> =>
    page.locator('[data-liq]').evaluateAll((rows) => rows.map((row) => Number(row.getAttribute('data-liq'))));
  await page.click('.liq-tbl [data-coin="ETH"]');
  await page.click('[data-filter]');
  await page.selectOption('[data-f="side"]', 'short');
  await press(page, 'Применить');
  await expect.poll(async () => [...new Set(await texts(page, '.liq-row .row-t'))]).toEqual(['ETH\nШорт']);
  await expect.poll(() => page.innerText('.liq-v.neg')).toMatch(/^0\s\$$/);

  const first = await ids();
  await page.route('**/v1/liq?*', (route) => route.abort());
  await page.click('[data-page="1"]');
  await page.waitForSelector('#liq-feed :text("Нет связи с сервером")');
  await page.unroute('**/v1/liq?*');
  await expect.poll(ids).toHaveLength(50);
  expect(await page.innerText('.liq-count .num')).toMatch(/^51–100 /);
  expect((await ids()).at(-1)).toBeLessThan(Math.min(...first));

  // A coin's logo that arrives later must not reset the page of the list or the zoom.
  await page.evaluate(() => QZ.emit('logos'));
  await page.waitForSelector('#liq-chart :text("столбец — 4 часа")');
  // The columns of the new filter may still be loading, and the whole range is shown once they have arrived.
  await page.locator('#liq-chart .chart-loading').waitFor({ state: 'hidden' });
  await page.hover('#liq-columns');
  await page.mouse.wheel(0, -900);
  await page.waitForSelector('#liq-chart :text-is("столбец — час")');
  await page.hover('#liq-columns', { position: { x: 200, y: 100 } });
  await page.waitForSelector('.liq-tip :text("Всего")');
  expect(await page.innerText('.pager .on')).toBe('2');
  await press(page, 'Увеличить');
  await page.waitForSelector('.liq-tip', { state: 'hidden' });

  await page.click('[data-rules]');
  await press(page, 'Добавить');
  await page.fill('[data-f="sym"]', 'e-th ');
  await page.fill('[data-f="min"]', '0');
  await press(page, 'Сохранить');
  await waitForToast(page, 'Укажите размер ликвидации');
  await page.fill('[data-f="min"]', '250000');
  await press(page, 'Сохранить');
  await page.waitForSelector('[data-rules] .badge');
  await page.click('.liq-rule [data-switch]');
  await page.waitForSelector('[data-rules] .badge', { state: 'detached' });
  expect(await rules(page)).toMatchObject([{ type: 'liq', sym: 'ETH', min: 250_000, side: 'any', enabled: false }]);
  await page.evaluate(() => QZ.ui.closeTopSheet());

  await page.click('[data-liq]');
  await waitForToast(page, 'ETH: ликвидация шорта');
});

test('the Windows program shows the market beside the portfolio, and a page keeps its figures without the server', async () => {
  const page = await openInBrowser({
    host: 'windows',
    globals: { QZ_MK_POLL_MS: 200 },
    expected: /Failed to load resource|^mkt-etf TypeError/,
  });
  await page.evaluate(() => {
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset: 'USDT', qty: 1000, price: 1 });
    void QZ.app.afterDataChange();
  });
  await expect.poll(async () => (await texts(page, '.tile .kpi-v')).filter((text) => /\d/.test(text))).toHaveLength(4);
  const flow = await page.innerText('#mkt-etf .kpi-v');
  await page.route('**/v1/markets/*', (route) => route.abort());
  await page.click('#mkt-etf');
  await page.waitForSelector(':text("Нет связи с сервером — показаны данные от")');
  expect(await page.innerText('.mk-figure')).toBe(flow);

  // The table lists coins of the simulated market, because a test can't reach the real sources.
  await page.evaluate(() => QZ.app.go('mk-mcap'));
  await expect.poll(async () => (await texts(page, '.top-tbl .as-n small')).slice(0, 2)).toEqual(['BTC', 'ETH']);

  // A damaged record only affects its own tile.
  await page.evaluate(() => QZ.store.saveAux('qz-mk-etf', { at: 1, data: { rows: [null] } }));
  await page.goto(page.url().replace(/#.*/, '#overview'));
  await page.reload();
  await expect.poll(() => page.innerText('#kpi-total')).toMatch(/1.000/);
  expect(await page.innerText('#mkt-liq .kpi-v')).toMatch(/\d/);
});

test('a chart stays as it was zoomed while the server reads its source again and again', async () => {
  const page = await openInBrowser({ path: '#mk-difficulty', globals: { QZ_MK_POLL_MS: 300 } });
  let readings = 0;
  await page.route('**/v1/markets/difficulty*', async (route) => {
    // The query is removed, so that the server returns the complete data even if the page already has a part of it.
    const response = await route.fetch({ url: route.request().url().replace(/\?.*/, '') });
    const document = await response.json();
    readings++;
    const { tip } = document.data;
    const data = { ...document.data, tip: { ...tip, at: tip.at + readings } };
    await route.fulfill({ response, json: { ...document, data, changedAt: Date.now() } });
  });
  const plot = page.locator('[data-plot] canvas').first();
  const picture = (): Promise<string> => plot.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());
  /** Returns the chart's image once two images in a row are equal. */
  async function atRest(): Promise<string> {
    for (let last = ''; ;) {
      await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
      const now = await picture();
      if (now === last) return now;
      last = now;
    }
  }
  await plot.waitFor();
  const whole = await atRest();
  await plot.hover();
  await page.mouse.wheel(0, -1200);
  await page.mouse.move(1, 1);
  const zoomed = await atRest();
  expect(zoomed).not.toBe(whole);
  const before = readings;
  await expect.poll(() => readings).toBeGreaterThan(before + 2);
  expect(await picture()).toBe(zoomed);
});
