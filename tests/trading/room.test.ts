/**
 * On small screens the trading window, the bot's panel, the replay controls and the account must not cover each other.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openWorkspace, getButton, waitForCandles } from '../workspace/workspace-steps';

declare const QZ: Required<Namespace>;

/** Returns the name of each element, followed by "is covered" if the middle of the element can't be clicked. */
function inReach(parts: Record<string, Locator>): Promise<string[]> {
  const reached = Object.entries(parts).map(async ([name, part]) => {
    // `elementFromPoint` returns the topmost element at the middle, which may be the part itself
    // or something inside it. For a point outside the window it returns null, and `contains(null)`
    // is false, so a part that was pushed off the screen counts as covered too.
    const free = await part.first().evaluate((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
    });
    return free ? name : `${name} is covered`;
  });
  // Keeps the order of `parts`, so the result can be compared with a plain list of the names.
  return Promise.all(reached);
}

async function openBitcoin(page: Page): Promise<void> {
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await waitForCandles(page);
}

test('on a small screen the trading window begins minimised, and a position can be closed in the table', async () => {
  const page = await openWorkspace({ width: 1280, height: 800 });
  await openBitcoin(page);
  await page.evaluate(() => {
    const chart = QZ.term.activeWidget();
    const account = QZ.paper.demo();
    // The large sum pays for a position with a long quantity and a high value, which makes the
    // table's row wide and pushes at its last column.
    account.fund(100_000_000);
    account.place({ key: chart?.paperKey() ?? '', side: 'buy', qty: 123.45678912, mkt: chart?.tradePrice() });
  });
  await getButton(page, 'Демотрейдинг').click();
  await page.locator('.tw.min').waitFor();
  const closing = (): Promise<string[]> => inReach({ close: page.locator('[data-ppclose]') });
  await expect.poll(closing).toEqual(['close']);
  // The click at the end of the first round closes the side panel for the second one.
  for (const side of ['open', 'closed']) {
    for (const width of [1000, 1120, 1200]) {
      await page.setViewportSize({ width, height: 800 });
      // The layout follows a new size with a delay, so the check is repeated until it holds.
      await expect.poll(closing, { message: `${width} px, the side panel ${side}` }).toEqual(['close']);
    }
    await getButton(page, 'Панель актива').click();
  }
  await page.setViewportSize({ width: 1600, height: 900 });
  // With enough room, the window must unfold without a click.
  await page.locator('.tw:not(.min)').waitFor();
  // The bot changes the chart to its own candles, which the chart's header shows at once.
  await getButton(page, 'Бот').click();
  await page.locator('[data-lbtf="15m"]').click();
  expect((await page.locator('[data-wtf]').innerText()).trim()).toBe('15м');
});

test("a running bot's stop button, state and log can always be reached beside the replay's controls", async () => {
  const page = await openWorkspace({ width: 1600, height: 900 });
  await openBitcoin(page);
  await getButton(page, 'Бот').click();
  await getButton(page, 'Симулятор').click();
  await getButton(page, 'Запустить в симуляторе').click();
  // Starts the replay at a random bar, which brings up the controls and the trading window that
  // compete for the room.
  await page.locator('[data-rp=rand]').click();
  await page.locator('.tw').waitFor();
  const parts = {
    stop: page.locator('[data-lb=simstop]'),
    state: page.locator('.lb-status'),
    log: page.locator('.lb-log li'),
    play: page.locator('[data-rp=play]'),
  };
  // The expected result: a covered part would have a longer text than its name.
  const all = Object.keys(parts);
  await expect.poll(() => inReach(parts)).toEqual(all);
  for (const [width, height] of [
    [1440, 900],
    [1280, 800],
    [1000, 800],
  ] as const) {
    await page.setViewportSize({ width, height });
    await expect.poll(() => inReach(parts)).toEqual(all);
  }
  // At the last size, 1000 × 800, the side panel takes the room that the trading window needs.
  // Once it is closed, the buy button must be reachable as well.
  await getButton(page, 'Панель актива').click();
  const trade = page.locator('.tw [data-twside=buy]');
  await expect.poll(() => inReach({ ...parts, trade })).toEqual([...all, 'trade']);
});

// The last value is the distance of the price from the top of the plot, as a share of its height.
test.each([
  ['a phone', { width: 390, height: 844, workspace: false }, 0.25],
  ['a small laptop, beside the bot', { width: 1280, height: 800 }, 0.4],
])('on %s the trading window opens clear of the price', async (_, look, height) => {
  const page = await openWorkspace(look);
  const isPhone = look.width < 600;
  if (isPhone) {
    await page.evaluate(() => QZ.vc.quoteSheet({ src: 'aggregate', sym: 'BTCUSDT', name: 'Bitcoin' }));
    await page.locator('[data-afs]').click();
    await page.waitForFunction(() => QZ.vc.lastChart?.chart.layout && QZ.vc.lastChart.tradePrice());
  } else {
    await openBitcoin(page);
    await getButton(page, 'Бот').click();
  }
  // A handle keeps the widget in the page, since an object with methods can't be copied to the
  // test. The later steps all use this same chart.
  const chart = await page.evaluateHandle((shown) => (shown ? QZ.vc.lastChart : QZ.term.activeWidget()), isPhone);
  // Moves the price scale so that the current price has the distance `height` from the top of the plot, as a share of
  // the plot's height.
  await chart.evaluate((widget, share) => {
    const price = widget?.tradePrice() ?? 0;
    // For a price of 100 and a share of 0.25, the scale reaches from 92.5 to 102.5. The price is
    // then 2.5 of 10 below the top, which is a quarter.
    Object.assign(widget?.chart ?? {}, { yManual: { lo: price * (0.9 + 0.1 * share), hi: price * (1 + 0.1 * share) } });
    widget?.chart.render();
  }, height);
  await page.locator(isPhone ? '[data-atrade]' : '[data-wdemo]').click();
  await page.locator('.tw.min').waitFor();
  // Returns the class names of the trading window or the bot's box wherever they lie over the
  // price. `elementsFromPoint` lists all elements at a point, also those under others, and
  // elements outside both boxes add nothing.
  const over = (): Promise<string[]> =>
    chart.evaluate((widget) => {
      const { canvas, layout } = widget?.chart ?? {};
      const { left = 0, top = 0 } = canvas?.getBoundingClientRect() ?? {};
      const y = top + (layout?.Y(widget?.tradePrice() ?? 0) ?? 0);
      const { padL = 0, plotW = 0 } = layout ?? {};
      // The newer candles at the height of the price must not be covered.
      return [0.6, 0.8, 0.99].flatMap((share) =>
        document
          .elementsFromPoint(left + padL + share * plotW, y)
          .flatMap((one) => one.closest('.tw, .lb-box')?.className ?? []),
      );
    });
  await expect.poll(over).toEqual([]);
});
