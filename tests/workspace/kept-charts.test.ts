/**
 * Tests that a replay is kept and a bot continues to trade while another tab is open, and that neither is ended without
 * a question.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { waitForToast } from '../toasts';
import { openWorkspace, getButton, waitForCandles, listCharts } from './workspace-steps';

declare const QZ: Required<Namespace>;

const answer = (page: Page, name: string): Promise<void> =>
  page.locator('.confirm-sheet').getByRole('button', { name, exact: true }).last().click();

/** Starts a replay on the active chart and buys this many bitcoins in it. */
async function replayWith(page: Page, qty: number): Promise<void> {
  await waitForCandles(page);
  await getButton(page, 'Симулятор торговли').click();
  await page.locator('.term-cell.active [data-rp=rand]').click();
  await page.waitForFunction(() => QZ.term.activeWidget()?.replay);
  await page.evaluate((bought) => {
    const chart = QZ.term.activeWidget();
    const account = chart?.tradeAccount();
    account?.reset(10_000);
    account?.place({ key: chart?.paperKey() ?? '', side: 'buy', qty: bought, mkt: chart?.tradePrice() });
  }, qty);
}

/**
 * Returns how many bitcoins were bought in the active chart's replay, and "true" if the replay is playing or "false" if
 * it is paused.
 */
function replayed(page: Page): Promise<unknown[]> {
  return page.evaluate(() => {
    const chart = QZ.term.activeWidget();
    const play = chart?.host.querySelector('[data-rp=play]');
    return [chart?.replay?.acct.d.fills[0]?.qty, play?.getAttribute('aria-pressed')];
  });
}

test('two replays go on after a change of the layout, a closed neighbour, a visit to the diary, another tab and another portfolio', async () => {
  const page = await openWorkspace();
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await getButton(page, 'Два рядом').click();
  await replayWith(page, 0.01);
  await page.locator('.tc-name').last().click();
  await replayWith(page, 0.02);
  await page.locator('.term-cell.active [data-rp=play]').click();

  await getButton(page, 'Три графика').click();
  expect(await replayed(page)).toEqual([0.02, 'true']);
  await page.locator('[data-wremove]').last().click();
  expect([await listCharts(page), await replayed(page)]).toEqual([
    ['BTC 4ч', 'BTC 1Д'],
    [0.02, 'true'],
  ]);

  await page.locator('#wtab').click();
  expect(await page.locator('#view').isVisible()).toBe(true);
  await page.evaluate(() => QZ.term.open({ a: 'ETH' }));
  await page.locator('.wtab', { hasText: 'BTC' }).getByRole('tab').click();
  expect(await replayed(page)).toEqual([0.02, 'false']);
  await page.locator('.tc-name').first().click();
  expect(await replayed(page)).toEqual([0.01, 'false']);

  // The replay continues in a portfolio without bitcoin.
  await page.evaluate(() => void QZ.pf.create('Вторая часть'));
  expect([await listCharts(page), await replayed(page)]).toEqual([
    ['BTC 4ч', 'BTC 1Д'],
    [0.01, 'false'],
  ]);

  // The app asks before an action that would end the replay.
  await getButton(page, 'Один график').click();
  await answer(page, 'Отмена');
  await page.evaluate(() => QZ.term.open({ q: { src: 'okx', sym: 'SOL-USDT', name: 'SOL' } }, { here: true }));
  await answer(page, 'Отмена');
  const asked = page.waitForEvent('dialog');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  expect((await asked).type()).toBe('beforeunload');
  await (await asked).dismiss();
  expect([await listCharts(page), await replayed(page)]).toEqual([
    ['BTC 4ч', 'BTC 1Д'],
    [0.01, 'false'],
  ]);
  await page.locator('[data-wremove]').first().click();
  await answer(page, 'Закрыть');
  await waitForToast(page, 'Итог симулятора');
  expect([await listCharts(page), await replayed(page)]).toEqual([['BTC 1Д'], [0.02, 'false']]);
  await page.reload();
  await waitForToast(page, 'Итог симулятора');
});

test('a full-screen chart and the panel of a running bot aren’t closed without a question either', async () => {
  const page = await openWorkspace({ workspace: false });
  await page.evaluate(() => QZ.vc.quoteSheet({ src: 'aggregate', sym: 'BTCUSDT', name: 'Bitcoin' }));
  await page.locator('[data-afs]').click();
  await page.waitForFunction(() => QZ.vc.lastChart?.chart.layout);
  await page.evaluate(() => {
    Object.assign(QZ.liqbot.settings(), { mode: 'demo', thr: 1000 });
    QZ.liqbot.open(QZ.vc.lastChart);
  });
  await getButton(page, 'Запустить бота').click();
  const overlay = page.locator('.chart-overlay');
  await overlay.locator('.chart-overlay-head [data-close]').click();
  await answer(page, 'Отмена');
  await overlay.locator('[data-lbclose]').click();
  await answer(page, 'Остановить бота');
  await waitForToast(page, 'Бот остановлен');
  await overlay.locator('.chart-overlay-head [data-close]').click();
  await expect.poll(() => overlay.count()).toBe(0);
});

test('the live bot continues to trade while the diary is open, and its tab isn’t closed without a question', async () => {
  const page = await openWorkspace({ globals: { QZ_LIQBOT_MS: 100 } });
  let last = 1;
  let wave = 0;
  await page.route('**/v1/liq?*', (route) => {
    const at = Date.now();
    const items = wave ? [{ id: ++last, at, side: 'long', usd: wave, sym: 'BTC', price: 1, ex: 'okx' }] : [];
    return route.fulfill({ json: { items, last } });
  });
  await page.evaluate(() => {
    Object.assign(QZ.liqbot.settings(), { mode: 'demo', thr: 1000 });
    QZ.term.open({ a: 'BTC' });
  });
  await waitForCandles(page);
  await getButton(page, 'Бот').click();
  await getButton(page, 'Запустить бота').click();
  await page.locator('.lb-log', { hasText: 'Бот запущен' }).waitFor();

  await page.locator('#wtab').click();
  wave = 5000;
  const held = () => page.evaluate(() => QZ.paper.demo().positions().length);
  await expect.poll(held).toBe(1);
  await page.locator('.wtab', { hasText: 'BTC' }).getByRole('tab').click();
  await page.locator('.lb-log', { hasText: 'Вход: лонг' }).waitFor();

  await getButton(page, 'Закрыть вкладку').click();
  await answer(page, 'Закрыть');
  await waitForToast(page, 'Бот остановлен');
  expect([await listCharts(page), await held()]).toEqual([[], 1]);
});
