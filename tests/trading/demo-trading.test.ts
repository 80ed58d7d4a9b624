/** A person funds the demo account and trades on it, on the simulated market. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const LOOK = { reducedMotion: true, workspace: false };
/**
 * The source and the symbol that `openChart` passes to `quoteSheet`, joined by a colon. Prices and
 * drawings are looked up by this key.
 */
const KEY = 'aggregate:BTCUSDT';

/**
 * Opens a full-screen chart of bitcoin with the trading window. The chart's price scale reaches from 10 % below to 10 %
 * above the current price, which is returned.
 */
async function openChart(page: Page): Promise<number> {
  // The splash screen covers the app at first and would catch the clicks.
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => QZ.vc.quoteSheet({ src: 'aggregate', sym: 'BTCUSDT', name: 'Bitcoin' }));
  await page.locator('[data-afs]').click();
  // `heightOf` needs the layout: without it, the height within the chart would count as 0.
  await page.waitForFunction((key) => QZ.vc.lastChart?.chart.layout && QZ.paper.livePrice(key), KEY);
  await page.locator('[data-atrade]').click();
  return page.evaluate(() => {
    const widget = QZ.vc.lastChart;
    const price = widget?.tradePrice() ?? 0;
    // With a price of 100, the scale reaches from 90 to 110, so all levels that the tests use,
    // from 92 to 106, are on the screen. A fixed scale also keeps a measured height valid while
    // the market moves.
    Object.assign(widget?.chart ?? {}, { yManual: { lo: price * 0.9, hi: price * 1.1 } });
    widget?.chart.render();
    return price;
  });
}

/**
 * Converts a price to a vertical mouse position: the top of the canvas in the window plus the
 * height within the chart. It needs the layout that `openChart` waits for.
 */
function heightOf(page: Page, price: number): Promise<number> {
  return page.evaluate((level) => {
    const chart = QZ.vc.lastChart?.chart;
    return (chart?.canvas.getBoundingClientRect().top ?? 0) + (chart?.layout?.Y(level) ?? 0);
  }, price);
}

/**
 * Drags the handle to the height of the price and keeps the mouse button down, so that a test can
 * look at the state in the middle of a drag. The caller must release the button.
 */
async function hold(page: Page, handle: Locator, price: number): Promise<void> {
  await handle.hover();
  await page.mouse.down();
  await page.mouse.move(900, await heightOf(page, price), { steps: 2 });
}

/**
 * Returns the open orders of the demo account as texts such as "buy limit 92", or "sl 90" for a stop loss and "tp 110"
 * for a take profit. The number is the order's price in per cent of `base`.
 */
function orders(page: Page, base: number): Promise<string[]> {
  // `base` is passed as an argument because the function runs in the page, where the test's
  // variables don't exist. With a base of 50,000, a buy limit at 46,000 becomes "buy limit 92".
  // Rounding to whole per cents absorbs the small error of aiming at a pixel.
  return page.evaluate(
    (whole) =>
      QZ.paper
        .demo()
        .openOrders()
        .map(
          ({ role, side, type, price }) => `${role ?? `${side} ${type}`} ${Math.round(((price ?? 0) / whole) * 100)}`,
        ),
    base,
  );
}

test('a person funds the account, trades from the window, the lines and the panel, and finds it all after a reload', async () => {
  const page = await openInBrowser(LOOK);
  const price = await openChart(page);
  const window = page.locator('.tw');
  const sheet = page.locator('.trade-sheet');
  const tag = (text: string): Locator => page.locator('.ct-tag', { hasText: text });

  // The account is still empty, so this click leads to the sheet for adding money instead of an
  // order.
  await window.getByRole('button', { name: 'Купить' }).click();
  await sheet.locator('[data-ppchip="10000"]').click();
  await page.keyboard.press('Enter');
  await waitForToast(page, 'можно торговать');
  await sheet.locator('[data-uipick=lev]').click();
  await page.getByRole('option', { name: '5×', exact: true }).click();
  await sheet.locator('[data-close]').click();

  await window.getByLabel('Количество', { exact: true }).fill('0,1');
  // Contains the letter o instead of a zero. The order must be refused with a message, not placed
  // with a wrong stop or with none.
  await window.getByLabel('SL', { exact: true }).fill('9o000');
  await window.getByRole('button', { name: 'Купить' }).click();
  await waitForToast(page, 'Введите цену больше нуля');
  // The next click on the chart sets the stop loss, which replaces the refused text.
  await window.locator('[data-twaim=sl]').click();
  await page.mouse.click(700, await heightOf(page, price * 0.95));
  await window.getByRole('button', { name: 'Купить' }).click();
  // Dragging this handle from the position's label creates the take profit at the height where the
  // mouse is released.
  await hold(page, tag('Лонг 0,1').locator('[data-role=tp]'), price * 1.06);
  await page.mouse.up();
  expect(await orders(page, price)).toEqual(['sl 95', 'tp 106']);

  // A long position's stop loss can't be above the price, so the drop at 103 is refused. The stop
  // must return to 95, which the next list of orders shows.
  await hold(page, tag('SL 0,1').locator('b'), price * 1.03);
  // Checked before the mouse is released, because the mark of a running drag must not get into the
  // data that is saved.
  expect(await page.evaluate(() => JSON.stringify(QZ.engine.get()))).not.toContain('_drag');
  await page.mouse.up();
  await waitForToast(page, 'Стоп-лосс должен быть');
  // The menu's order takes its price from the height of this click.
  await page.mouse.click(700, await heightOf(page, price * 0.92), { button: 'right' });
  await page.getByRole('menuitem', { name: 'Купить лимит' }).click();
  expect(await orders(page, price)).toEqual(['sl 95', 'tp 106', 'buy limit 92']);

  await window.locator('[data-twaccount]').click();
  await sheet.locator('[data-pptab=orders]').click();
  // Cancels the limit order, which is why the list after the reload has just the stop and the take
  // profit.
  await sheet.locator('tr', { hasText: 'Лимит' }).getByRole('button').click();
  await sheet.locator('[data-ppmove=out]').click();
  await page.keyboard.type('1000');
  await page.keyboard.press('Enter');
  // 10,000 were paid in and 1000 taken out. `\s` also matches the no-break space that may separate
  // the thousands.
  await expect.poll(() => sheet.locator('.pp-figures dd').first().innerText()).toMatch(/^9\s000,00/);

  // Reloading before the data is written could lose the last changes.
  await page.evaluate(() => QZ.store.written());
  await page.reload();
  await openChart(page);
  // Still measured against the price from before the reload, because the orders keep their
  // absolute prices while the market may have moved.
  expect(await orders(page, price)).toEqual(['sl 95', 'tp 106']);
  // Clicks near the lower edge of the marker, because the position's label may cover the rest.
  await page.locator('.ct-marks path').click({ position: { x: 7, y: 25 } });
  expect(await page.locator('.ct-trades li').innerText()).toContain('Покупка 0,1');
  await page.keyboard.press('Escape');
  await tag('Лонг 0,1').getByRole('button', { name: 'Закрыть позицию' }).click();
  // Closing the position must also remove its stop loss and take profit, so no label remains.
  expect(await page.locator('.ct-tag').count()).toBe(0);
  // The newest fill comes first: the sale that closed the position, then the purchase with the
  // chosen leverage of 5. `toMatchObject` compares the length of arrays too, so a third fill would
  // fail the test.
  expect(await page.evaluate(() => QZ.paper.demo().d)).toMatchObject({
    start: 9000,
    fills: [{ side: 'sell' }, { lev: 5 }],
  });
});

test('an order made from a line follows it, moves it and stays when the line is deleted', async () => {
  const page = await openInBrowser(LOOK);
  const price = await openChart(page);
  // The price of the first drawing on the chart, or 0 as long as there is none.
  const level = (): Promise<number> => page.evaluate((key) => QZ.chartkit.drawings(key)[0]?.a?.v ?? 0, KEY);
  await page.evaluate(() => QZ.paper.demo().fund(10_000));
  await page.mouse.move(700, await heightOf(page, price * 0.97));
  await page.locator('.ct-plus').click();
  await page.getByRole('menuitem', { name: 'Горизонтальная линия' }).click();
  // Selects the line, which shows its buttons. The height is read from the drawing, because the
  // line may not lie exactly at 97 %.
  await page.mouse.click(700, await heightOf(page, await level()));
  await page.getByRole('button', { name: 'Ордер по линии' }).click();
  await page.getByRole('menuitem', { name: 'Купить лимит' }).click();

  await page.mouse.move(500, await heightOf(page, await level()));
  await page.mouse.down();
  await page.mouse.move(500, await heightOf(page, price * 0.94), { steps: 2 });
  await page.mouse.up();
  // Dragging the line must take the order along.
  await expect.poll(() => orders(page, price)).toEqual(['buy limit 94']);
  // Now the other way round: dragging the order's label must move the line.
  await hold(page, page.locator('.ct-tag.linked b'), price * 0.92);
  await page.mouse.up();
  // `closeTo` checks two decimals by default, so the line may be off by less than 0.005, half a
  // per cent of the price.
  expect([await orders(page, price), (await level()) / price]).toEqual([['buy limit 92'], expect.closeTo(0.92)]);

  await page.keyboard.press('Delete');
  // The order's label loses its link but stays on the chart.
  await page.locator('.ct-order:not(.linked)').waitFor();

  // Changes the data without an event, as another tab would. Without holdings there is no event about live figures
  // either.
  await page.evaluate(() => {
    QZ.paper.demo().d.orders = [];
    QZ.app.refreshLive();
  });
  expect(await page.evaluate(() => QZ.vc.lastChart?.chart.data?.refLines)).toEqual([]);
});

test("the panel's order form keeps the fields of a refused order, and a panel that is created again handles a click once", async () => {
  const page = await openInBrowser({ ...LOOK, width: 390 });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const account = QZ.paper.session(1000);
    const context = { account: () => account, key: () => 'x:A', title: () => 'A', price: () => 300 };
    const { body } = QZ.ui.sheet({ title: 'A' });
    // Both panels use the same element. If `destroy` left the handlers of the first one behind, a
    // click would be handled twice.
    QZ.paper.panel(body, context).destroy();
    QZ.paper.panel(body, context);
  });
  const ticket = page.locator('.pp-ticket');
  await ticket.getByRole('button', { name: '100%' }).click();
  await ticket.locator('[data-ppunit]').click();
  await ticket.getByLabel('Стоп-лосс').fill('0');
  await ticket.locator('.trade-buy').click();
  expect(await ticket.locator('.form-error').innerText()).toBe('Введите цену больше нуля');
  // The refusal must not clear the amount that the 100% button filled in.
  expect(await ticket.getByLabel('Сумма, USDT').inputValue()).toBe('999');
  // Below the price of 300, so it is a valid stop for a purchase.
  await ticket.getByLabel('Стоп-лосс').fill('290');
  await page.keyboard.press('Enter');
  // One order gives a count of 1 in each of the four tabs. Handling it twice would raise the
  // counts.
  expect(await page.locator('.pp-tabs i').allTextContents()).toEqual(['1', '1', '1', '1']);
  expect(await ticket.getByLabel('Стоп-лосс').inputValue()).toBe('');
  // Starts to wait before the click, so that a fast download isn't missed.
  const download = page.waitForEvent('download');
  await page.locator('[data-ppexcel]').click();
  await download;
  await waitForToast(page, 'Сохранено: Симулятор торговли — сделки');
});

test('on a phone the toast of an order leaves the trading window free for the next one', async () => {
  const page = await openInBrowser({ width: 390, height: 844, reducedMotion: true });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const { AssetChart, fullscreenChart } = QZ.vc;
    const inst = QZ.candles.instrument('aggregate', 'BTCUSDT');
    if (AssetChart) fullscreenChart?.('BTC', (body) => new AssetChart(body, { inst, tf: '1h', fullscreen: true }));
  });
  await page.locator('[data-atrade]').click();
  await page.locator('.tw').waitFor();
  // Stays for a minute, so that it can't disappear before it is measured.
  await page.evaluate(() => QZ.ui.toast('Куплено', 'ok', 60_000));
  const [window, toast] = await Promise.all(['.tw', '.toast'].map((one) => page.locator(one).boundingBox()));
  // The toast's lower edge must be above the window's upper edge. If either is missing, the
  // fallbacks Infinity and 0 make the comparison fail.
  expect((toast?.y ?? 0) + (toast?.height ?? Infinity)).toBeLessThan(window?.y ?? 0);
});
