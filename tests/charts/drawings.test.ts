/** Drawing on a full-screen chart with a mouse, a finger and the keyboard. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { getDistance } from '../../src/charts/drawings/geometry/segments';
import type { Drawing } from '../../src/charts/drawings/tools/drawing';
import type { Point } from '../../src/charts/model/types';
import type { Namespace } from '../../src/foundation/qz';
import { freezePrices } from '../freeze-prices';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { sendTouches } from '../touch';

/**
 * This name exists only inside the browser page, so it can be used only in callbacks passed to
 * evaluate and waitForFunction. Such a callback is sent to the page as text and can't see the
 * test's variables: values go in as an argument and come back as copied data.
 */
declare const QZ: Required<Namespace>;

/**
 * This is #9C27B0 in decimal (9C is 156, 27 is 39, B0 is 176), joined by commas in the same way as
 * middle() joins the channels of a pixel.
 */
const PURPLE = '156,39,176';

/**
 * Returns only after painted() has fixed the scale, so callers can measure positions at once. A
 * reload discards the open chart, which is why it is called again after one.
 */
async function showChart(page: Page, tf = '1h'): Promise<void> {
  // The first live price of an hour would add a candle, which moves the others.
  await freezePrices(page);
  // The inner tf is a separate variable, filled from the second argument of evaluate.
  await page.evaluate((tf) => {
    const inst = QZ.candles.instrument('aggregate', 'BTCUSDT');
    const { fullscreenChart, AssetChart } = QZ.vc as Required<typeof QZ.vc>;
    // The chart is usually opened from an asset's sheet. That sheet stays open underneath and must not receive the
    // keys.
    QZ.ui.sheet({ title: 'BTC' });
    fullscreenChart('BTC', (body) => new AssetChart(body, { inst, tf, fullscreen: true }));
  }, tf);
  await painted(page, tf);
}

/** Waits for the candles of this timeframe, and fixes the price scale. */
async function painted(page: Page, tf: string): Promise<void> {
  // The callback is repeated until it returns true, so each early return of false means "try
  // again".
  await page.waitForFunction((tf) => {
    const chart = QZ.chartkit.active()?.chart;
    // After a change of timeframe the chart can still hold the previous candles. Comparing the
    // candle length keeps the wait from ending on them.
    if (!chart?.layout || chart.data?.tfMs !== QZ.candles.TF[tf as '1h'].ms) return false;
    QZ.vc.lastChart?.pauseFeeds();
    chart.render();
    // Without a layout, the chart is still loading its candles.
    if (!chart.layout) return false;
    // The current range becomes the manual one. A share of the plot's height then keeps standing
    // for the same price while the test draws and moves things.
    chart.yManual = { lo: chart.layout.lo, hi: chart.layout.hi };
    return true;
  }, tf);
}

/**
 * The caller's options come after the default size and before the rest. A test can therefore ask
 * for 390 by 844, but can't turn animations back on or drop the global flag.
 */
async function withChart(look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({
    width: 1000,
    height: 800,
    ...look,
    reducedMotion: true,
    globals: { QZ_LOW_GPU: true },
  });
  await page.waitForSelector('#splash', { state: 'detached' });
  await showChart(page);
  return page;
}

/**
 * The key joins the two arguments that showChart() passes to instrument(). The result is a copy
 * from the page, so an earlier result stays as it was and can be compared with a later one.
 */
const stored = (page: Page): Promise<Drawing[]> => page.evaluate(() => QZ.chartkit.drawings('aggregate:BTCUSDT'));

/** Returns a function that converts shares of the plot's width and height to a point on the page. */
async function plotOf(page: Page): Promise<(x: number, y: number) => Point> {
  // The plot is measured once. If the layout changes afterwards, the returned function still uses
  // the old position and size.
  const plot = await page.evaluate(() => {
    const chart = QZ.chartkit.active()?.chart;
    const { left = 0, top = 0 } = chart?.canvas.getBoundingClientRect() ?? {};
    const { padL = 0, padT = 0, plotW = 0, plotH = 0 } = chart?.layout ?? {};
    return { left: left + padL, top: top + padT, plotW, plotH };
  });
  // The share y counts from the top, so a line from (0.4, 0.7) to (0.8, 0.3) rises to the right
  // and has its middle at (0.6, 0.5).
  return (x, y) => ({ x: Math.round(plot.left + x * plot.plotW), y: Math.round(plot.top + y * plot.plotH) });
}

/**
 * Returns the point on the page where the middle of the chart's first drawing is, and the colours of the pixels around
 * it.
 */
function middle(page: Page): Promise<Point & { colors: string[] }> {
  return page.evaluate(() => {
    const layer = QZ.chartkit.active()?.drawings;
    // The empty default lets the destructuring work when no drawing is visible. Both ends are then
    // undefined, and the next line reports it.
    const [view, { a, b } = {}] = [layer?.view(), layer?.visible()[0]];
    if (!layer || !view || !a || !b) throw new Error('no line on the chart');
    const [from, to] = [view.toScreen(a), view.toScreen(b)];
    const [x, y] = [(from.x + to.x) / 2, (from.y + to.y) / 2];
    const { canvas } = layer.chart;
    // The crosshair is removed and the chart drawn again before pixels are read, because its lines
    // could cover the drawing.
    layer.chart.cross = null;
    layer.chart.render();
    // getImageData counts in canvas pixels, while toScreen gives CSS pixels, hence the factor.
    // Starting 3 pixels before the middle and reading 7 by 7 puts the middle in the centre of the
    // square.
    const around = canvas.getContext('2d')?.getImageData(x * devicePixelRatio - 3, y * devicePixelRatio - 3, 7, 7);
    // Each of the 49 pixels takes four bytes, and the slice leaves out the fourth, opacity. Pixel
    // 2, for example, is bytes 8 to 10, which gives a text such as "156,39,176".
    const colors = Array.from({ length: 49 }, (_, at) => String(around?.data.slice(4 * at, 4 * at + 3)));
    const { left, top } = canvas.getBoundingClientRect();
    return { x: Math.round(left + x), y: Math.round(top + y), colors };
  });
}

/**
 * The optional callback runs while the button is still down, which lets a test press a key in the
 * middle of a drag.
 */
async function drag(page: Page, from: Point, to: Point, beforeRelease?: () => Promise<unknown>): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 3 });
  await beforeRelease?.();
  await page.mouse.up();
}

test('a line is drawn, restyled, dragged and undone, and keeps its place after a restart and in another timeframe', async () => {
  // Tokyo is nine hours ahead of UTC. A time that was read or shown as local time would be off by
  // that much in the check of the edited drawing.
  const page = await withChart({ timezone: 'Asia/Tokyo' });
  const at = await plotOf(page);
  await page.click('[data-ck="trend"]');
  await drag(page, at(0.4, 0.7), at(0.8, 0.3));
  // The toolbar is made as narrow as in a tab with four charts. All its buttons must stay fully visible.
  const narrow = await page.locator('.ck-float').evaluate((bar) => {
    bar.style.width = '380px';
    const { right } = bar.getBoundingClientRect();
    const buttons = [...bar.querySelectorAll('.ck-row button')].map((button) => button.getBoundingClientRect());
    bar.style.width = '';
    // Without any buttons, NaN makes the comparison false, so an empty toolbar can't pass.
    return { least: Math.min(...buttons.map(({ width }) => width)), inside: (buttons.at(-1)?.right ?? NaN) <= right };
  });
  expect(narrow).toEqual({ least: 36, inside: true });
  await page.click('[data-ckf="color"]');
  await page.click('.ck-pop [data-swatch="#9C27B0"]');
  await page.click('[data-ckf="width"]');
  await page.click('.ck-pop [data-w="4"]');
  // This snapshot, taken after the restyling, is what the cancelled drag, the undo and the edited
  // settings are compared with.
  const [drawn] = await stored(page);
  const where = await middle(page);
  expect(where.colors).toContain(PURPLE);
  // Both points are rounded to whole pixels, so a small distance is accepted instead of equality.
  expect(getDistance(where, at(0.6, 0.5))).toBeLessThan(3);

  const lower = { x: where.x - 60, y: where.y + 80 };
  // Escape during the drag has to leave the stored line untouched, even though the button is
  // released at the new place. The next drag is the same without Escape and must move the line.
  await drag(page, where, lower, () => page.keyboard.press('Escape'));
  expect(await stored(page)).toEqual([drawn]);
  await drag(page, where, lower);
  expect(getDistance(await middle(page), lower)).toBeLessThan(3);
  // The pointer moved in three steps, but a single undo has to take back the whole drag.
  await page.keyboard.press('Control+z');
  expect(await stored(page)).toEqual([drawn]);

  // Saving the settings keeps the values that the user hasn't edited. Times are entered in UTC.
  await page.mouse.dblclick(where.x, where.y);
  await page.click('.cd-sheet [role="tab"]:has-text("Видимость")');
  // The shortest timeframe is set to a day and the longest to four hours. That range is empty, so
  // saving has to show an error and keep the sheet open.
  await page.selectOption('[name="minTf"]', { label: '1D' });
  await page.selectOption('[name="maxTf"]', { label: '4h' });
  await page.click('.cd-sheet .btn.primary');
  expect(await page.textContent('.cd-error')).toBe('Проверьте координаты и диапазон таймфреймов');
  // With the sheet open, this shortcut mustn't undo anything on the chart: the drawing expected
  // below still has the colour and width of the snapshot.
  await page.keyboard.press('Control+z');
  await page.selectOption('[name="minTf"]', { label: '1h' });
  await page.click('.cd-sheet [role="tab"]:has-text("Координаты")');
  // The field holds whole minutes, so the time is rounded down, and one minute less makes it
  // differ from the old one. For example, 3,725,000 becomes 3,720,000 and then 3,660,000, which is
  // entered as 1970-01-01T01:01.
  const t = Math.floor((drawn?.a?.t ?? 0) / 60_000) * 60_000 - 60_000;
  await page.fill('[name="t0"]', new Date(t).toISOString().slice(0, 16));
  await page.keyboard.press('Enter');
  // Only the time of the first point moves: its price and the whole second point come from the
  // snapshot. The two limits are one hour and four hours in milliseconds.
  const edited = { ...drawn, dash: 0, a: { ...drawn?.a, t }, minTf: 3_600_000, maxTf: 14_400_000 };
  expect(await stored(page)).toEqual([edited]);

  // The reload comes after the store has written, otherwise the edit could be lost.
  await page.evaluate(() => QZ.store.written());
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  await page.waitForSelector('#splash', { state: 'detached' });
  // Four hours is exactly the upper limit, so this also checks that the limit itself is included.
  await showChart(page, '4h');
  expect(await stored(page)).toEqual([edited]);
  expect((await middle(page)).colors).toContain(PURPLE);
  await page.click('[data-atf="1D"]');
  await painted(page, '1D');
  // A day is longer than the limit of four hours. The drawing is left out of the visible ones on
  // this timeframe.
  expect(await page.evaluate(() => QZ.chartkit.active()?.drawings.visible())).toEqual([]);
});

test('every tool draws from the column of a computer, and the keys work in any layout', async () => {
  const page = await withChart();
  await page.evaluate(() => {
    const kit = QZ.chartkit.active();
    const column = kit && QZ.chartkit.toolbar(kit, { vertical: true, studies: false });
    column?.setAttribute('style', 'position: absolute; z-index: 5; top: 120px');
    // The vertical toolbar takes the place of the chart's own, so the selectors below find each
    // button once.
    document.querySelector('.ck-bar')?.replaceWith(column ?? '');
    // The inner callback runs one frame after the outer one. By then the page has been laid out
    // with the new column, and plotOf() can measure it.
    return new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  });
  const at = await plotOf(page);
  // The tools are read from the page, so the loop also covers a tool that is added later. The
  // fixed counts further down would then have to change.
  const groups = await page.evaluate(() => QZ.chartkit.GROUPS);
  for (const { id, tools } of groups) {
    for (const tool of tools) {
      // A group with several tools opens a menu through its arrow first. The only tool of a group
      // has a button of its own.
      if (tools.length > 1) await page.click(`[data-ckmore="${id}"]`);
      await page.click(tools.length > 1 ? `.ck-fly [data-v="${tool}"]` : `[data-ck="${tool}"]`);
      await drag(page, at(0.3, 0.7), at(0.5, 0.5));
      // A channel isn't finished by the drag, which sets two points. The click gives the third.
      if (tool === 'channel') await page.mouse.click(at(0.4, 0.8).x, at(0.4, 0.8).y);
    }
  }
  // The last tool asks for a text. Outer spaces are expected to go and the non-breaking space with
  // its neighbour to become one space, while the angle brackets stay as plain characters.
  await page.fill('#ui-prompt-in', '  a <b>\u00a0 top ');
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await stored(page)).map(({ type }) => type))
    .toEqual(groups.flatMap(({ tools }) => tools));
  expect((await stored(page)).at(-1)?.text).toBe('a <b> top');
  expect(await page.getAttribute('.ck-bar .on', 'data-ck')).toBe('cursor');

  const count = async (): Promise<number> => (await stored(page)).length;
  // The event is built by hand because the test needs combinations of character and physical key
  // that belong to other layouts. It has to bubble to reach listeners above the body.
  const type = (key: string, code: string): Promise<void> =>
    page.dispatchEvent('body', 'keydown', { key, code, ctrlKey: true, bubbles: true, cancelable: true });
  // If text is selected, Ctrl+C copies that text.
  await page.evaluate(() => getSelection()?.selectAllChildren(document.body));
  await page.keyboard.press('Control+c');
  expect(await page.evaluate(() => QZ.chartkit.clipboard)).toBeNull();
  await page.evaluate(() => getSelection()?.removeAllRanges());
  await page.keyboard.press('Control+c');
  await page.keyboard.press('Control+v');
  await page.keyboard.press('Control+v');
  const [first, second] = (await stored(page)).slice(-2);
  // Two pastes in a row mustn't land on the same place, where one would hide the other.
  expect(second?.a?.t).not.toBe(first?.a?.t);
  await page.keyboard.press('Delete');
  await page.keyboard.press('Control+d');
  await page.keyboard.press('Delete');
  expect(await count()).toBe(15);
  // The Russian layout has я on the Z key. The character is no help here, so the physical key has
  // to identify the shortcut. Undoing the last deletion brings the count to 16.
  await type('я', 'KeyZ');
  expect(await count()).toBe(16);
  // On a German keyboard, Z is where other keyboards have Y.
  await type('z', 'KeyY');
  expect(await count()).toBe(15);
  await page.keyboard.press('Alt+j');
  expect(await page.getAttribute('[data-ckg="lines"] .on', 'data-ck')).toBe('hray');
  // With a tool selected, Escape only goes back to the cursor. The chart stays open, unlike at the
  // end of this test, where the same key closes it.
  await page.keyboard.press('Escape');
  expect(await page.getAttribute('.ck-bar .on', 'data-ck')).toBe('cursor');

  await page.click('[data-ck="hide"]');
  await page.click('.ck-hidemenu [data-v="all"]');
  expect(await page.evaluate(() => [QZ.chartkit.flag('hide'), QZ.chartkit.flag('hideStudies')])).toEqual([true, true]);
  await page.click('[data-ck="clear"]');
  await page.click('.confirm-sheet .danger');
  await expect.poll(count).toBe(0);
  await page.click('[data-ck="undo"]');
  // Clearing counts as one step, so a single undo returns all 15 drawings.
  expect(await count()).toBe(15);
  await page.keyboard.press('Escape');
  await page.waitForSelector('.chart-overlay', { state: 'detached' });
});

test('a finger draws and moves without panning, the undo button works, and the bell adds an alert at a typed price', async () => {
  const page = await withChart({ width: 390, height: 844 });
  const device = await page.context().newCDPSession(page);
  // Each list holds the fingers on the screen at one moment. The empty list at the end lifts the
  // finger.
  const swipe = (from: Point, to: Point): Promise<void> => sendTouches(device, [from], [to], []);
  const right = (): Promise<unknown> => page.evaluate(() => QZ.chartkit.active()?.chart.vp?.right);
  const at = await plotOf(page);
  // The right edge of the visible range changes when the chart is panned. Comparing it later shows
  // that both swipes went to the drawing.
  const before = await right();
  await page.tap('[data-ck="trend"]');
  await swipe(at(0.2, 0.6), at(0.8, 0.4));
  const drawn = await stored(page);
  const where = await middle(page);
  // The finger lands 12 pixels below the line and must still take hold of it. The line moves by
  // the finger's distance, 30 across and 72 - 12 = 60 down, and doesn't jump to the finger.
  await swipe({ x: where.x, y: where.y + 12 }, { x: where.x + 30, y: where.y + 72 });
  expect(getDistance(await middle(page), { x: where.x + 30, y: where.y + 60 })).toBeLessThan(3);
  expect(await right()).toBe(before);
  await page.tap('.ck-undo');
  expect(await stored(page)).toEqual(drawn);

  await page.tap('[data-aalert]');
  await page.fill('.cd-level input', '-1');
  await page.tap('.cd-level .primary');
  expect(await page.textContent('.cd-error')).toBe('Введите цену больше нуля');
  // The space separates thousands and the comma starts the decimals, so the level is 91000.5. It
  // also appears on the chart as a second drawing, after the trend line.
  await page.fill('.cd-level input', '91 000,5');
  await page.tap('.cd-level .primary');
  expect((await stored(page))[1]).toMatchObject({ type: 'hline', a: { v: 91_000.5 } });

  // An alert from the chart of a held asset belongs to that asset. On a chart of past candles, today's price still
  // decides whether the alert waits for a rise or a fall.
  const rules = await page.evaluate(() => {
    const { alerts, chartkit, app } = QZ;
    const kit = chartkit.active();
    const candle = { t: Date.UTC(2020, 0, 1), o: 7000, h: 7000, l: 7000, c: 7000 };
    Object.assign(app.prices, { BTC: { p: 90_000 } });
    // The first chart ends now, and its close of 7000 equals the level, which gives "above". The
    // second ends in 2020, so the price of 90,000 counts. It is over the level, and the alert
    // waits for a fall.
    for (const t of [Date.now(), candle.t]) {
      kit?.chart.set({ points: [{ ...candle, t }], tfMs: 3_600_000 });
      chartkit.levelAlertSheet(kit, null, { asset: 'BTC' })?.foot.querySelector<HTMLElement>('.primary')?.click();
    }
    // The alert added through the bell before mustn't be among these: toMatchObject also compares
    // the length of the lists.
    return alerts.list().filter(({ type }) => type === 'price');
  });
  expect(rules).toMatchObject(['above', 'below'].map((cond) => ({ type: 'price', asset: 'BTC', cond, value: 7000 })));
});

test('no label of the scale shows beside the tag of a level, and the bell is drawn instead of being a character', async () => {
  const page = await withChart();
  const { before, after, hidden } = await page.evaluate(() => {
    const kit = QZ.chartkit.active();
    const ctx = kit?.chart.canvas.getContext('2d');
    if (!kit?.chart.layout || !kit.chart.data || !ctx) throw new Error('no chart');
    const { lo, hi, step } = kit.chart.layout;
    // Replaces the canvas method for text with one that only collects, then draws the chart. Each
    // call starts a new list, so the two results can be compared.
    const written = (): string[] => {
      const texts: string[] = [];
      ctx.fillText = (text) => void texts.push(text);
      kit.chart.render();
      return texts;
    };
    const before = written();
    // These are multiples of the step a little above the bottom of the scale. With a low of 103
    // and a step of 10 they are 120, 130 and 140. The next line takes the first one whose label is
    // really written.
    const ticks = [1, 2, 3].map((k) => (Math.ceil(lo / step) + k) * step);
    const tick = ticks.find((each) => before.includes(QZ.util.num(each, 2))) ?? NaN;
    // The level is a twentieth of a step above the tick, 120.5 in that example. Its tag therefore
    // overlaps the tick's label, which has to give way.
    kit.addLine(tick + step / 20);
    kit.chart.data.refLines = [{ v: hi * 2, color: '#FF9F43', label: '🔔 Оповещение' }];
    return { before, after: written(), hidden: QZ.util.num(tick, 2) };
  });
  expect(before).toContain(hidden);
  expect(after).not.toContain(hidden);
  // For a list, toContain needs an equal element. The label with the bell character still in it
  // wouldn't match.
  expect(after).toContain('Оповещение');
});

test('the tags of the nearest lines out of view stand one under the other, over the names of indicators', async () => {
  const page = await withChart();
  const { tags, chipsTop } = await page.evaluate(() => {
    QZ.chartkit.setStudies(['sma20']);
    const chart = QZ.chartkit.active()?.chart;
    const ctx = chart?.canvas.getContext('2d');
    if (!chart?.layout || !chart.data || !ctx) throw new Error('no chart');
    const { hi, padT } = chart.layout;
    const tags: [string, number][] = [];
    // Only the labels of the test's own lines are kept. Their height is counted from the top of
    // the plot.
    ctx.fillText = (text, _x, y) => void (text.startsWith('×') && tags.push([text, Math.floor(y - padT)]));
    // All four lines lie above the visible range. They are given out of order, so that the tags
    // can't be in the right order by chance.
    chart.data.refLines = [3, 9, 2, 4].map((times) => ({ v: hi * times, color: '#FF9F43', label: `×${times}` }));
    chart.render();
    return { tags, chipsTop: (chart.el.querySelector<HTMLElement>('.chart-studies')?.offsetTop ?? 0) - padT };
  });
  // The three nearest lines keep a tag and ×9 gets none. The nearest is lowest, 20 pixels under
  // the next.
  expect(Object.fromEntries(tags)).toEqual({ '×4': 10, '×3': 30, '×2': 50 });
  expect(chipsTop).toBeGreaterThan(60);
});
