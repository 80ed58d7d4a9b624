/** The bots' page, the liquidation bot on a chart and its replay, with the simulated market. */
import type { Route } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

/**
 * Exists in the page, not in the test process, so it can be used just inside the functions passed
 * to `page.evaluate`.
 */
declare const QZ: Required<Namespace>;

test('a person tries a rebalancing, tests the liquidation bot and lets it trade a replay', async () => {
  const page = await openInBrowser({ path: '#bot' });
  // Takes the last match in the document, because Playwright refuses to click when a name fits
  // several buttons.
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).last().click();
  const type = async (label: string, text: string): Promise<void> => {
    await page.getByRole('textbox', { name: label, exact: true }).fill(text);
    // Leaving the field fires its change event, which `fill` alone doesn't.
    await page.keyboard.press('Tab');
  };

  await type('Капитал, $', '0');
  expect(await page.inputValue('[name="capital"]')).toBe('10');
  await type('Капитал, $', '5000');
  await page.click('[data-assets="2"]');
  // Of the two assets, one is saved, with the weight 50 and not the 5 that `parseFloat` would read
  // from this text.
  await page.fill('[name="w0"]', '5o');
  await page.fill('[name="w1"]', '');
  await press('Сохранить');
  expect(await page.evaluate(() => QZ.bot.conf().cats[2]?.assets.map(({ ticker, w }) => [ticker, w]))).toEqual([
    ['SOL', 50],
  ]);
  await press('90 дней');
  await press('Подобрать порог');
  await page.waitForSelector('[data-thr="20"]');

  // The responses for an earlier run arrive after those for the current one and must change nothing.
  const late: Route[] = [];
  let overtaken = false;
  // Until `overtaken` is set, requests are stored unanswered, which keeps the run for the
  // threshold 20 waiting. Later requests pass through.
  await page.route(/v1\/candles/, (route) => (overtaken ? route.fallback() : void late.push(route)));
  await page.click('[data-thr="20"]');
  // Without a held request, there would be no late response to test.
  await expect.poll(() => late.length).toBeGreaterThan(0);
  overtaken = true;
  await page.click('[data-thr="1"]');
  await page.waitForSelector('.bot-result canvas');
  await Promise.all(late.map((route) => route.continue()));
  await Promise.all(late.map(async (route) => (await route.request().response())?.finished()));
  await page.waitForTimeout(500);
  // The row of the threshold 1 and the result must show the same number of trades. A late response
  // for 20 would make them differ.
  const count = await page.locator('[data-thr="1"] .num').last().innerText();
  expect(await page.locator('.bot-result .mk-cells').innerText()).toContain(`Сделок\n${count}\n`);
  expect(await page.evaluate(() => QZ.bot.conf())).toMatchObject({ capital: 5000, threshold: 1 });
  await press('% от цели');
  expect(await page.locator('.bot-sweep').count()).toBe(0);

  await press('Ликвидации');
  await page.getByPlaceholder('Монета, например BTC').fill('btc/usdt');
  await page.keyboard.press('Enter');
  await press('1 день');
  await press('Запустить тест');
  await page.waitForSelector('.lb-marks circle');

  await press('Симулятор');
  await press('Запустить в симуляторе');
  await press('Случайный бар');
  // Missing values become 0, so the polls below keep asking until the replay runs.
  const replay = () =>
    page.evaluate(() => {
      const widget = QZ.liqbot.panels()[0]?.widget;
      return {
        t: widget?.replay?.t ?? 0,
        last: widget?.chart.points().at(-1)?.t,
        deposit: widget?.tradeAccount().d.start,
      };
    });
  const { t } = await replay();
  await page.keyboard.press('Shift+ArrowRight');
  // One key press moves the replay by one bar of five minutes, 300,000 ms. The chart's last point
  // has the same time, so no later candles show.
  await expect.poll(replay).toEqual({ t: t + 300_000, last: t + 300_000, deposit: 1000 });
  await page.click('[data-rpspeed]');
  await page.getByText('0,1 с на бар').click();
  await page.click('[data-rp="play"]');
  // The replay stands at t + 300,000, so playing must add three bars to get past t + 900,000.
  await expect.poll(async () => (await replay()).t).toBeGreaterThan(t + 900_000);
  await press('К реальному времени');
  await expect.poll(async () => (await replay()).last).toBeGreaterThan(Date.now() - 600_000);
});

test('on a phone a coin of the list opens its chart, and the simulator leaves the choice of the bar free', async () => {
  const page = await openInBrowser({ width: 390, path: '#bot' });
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).last().click();
  const top = [{ sym: '1000PEPE', n: 3, long: 1e6, short: 0, usd: 1e6 }];
  // Replaces just the list `top` in the response, so that this coin is certain to be listed.
  await page.route('**/liq/summary*', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), top } });
  });
  await press('Ликвидации');
  await page.click('[data-coin="1000PEPE"]');
  await press('Симулятор');
  await press('Запустить в симуляторе');
  await press('Случайный бар');
  const traded = () =>
    page.evaluate(() => {
      const widget = QZ.liqbot.panels()[0]?.widget;
      // Gives no key before the replay has begun, so the poll waits for both.
      return widget?.replay && widget.paperKey();
    });
  await expect.poll(traded).toBe('aggregate:PEPEUSDT');
});
