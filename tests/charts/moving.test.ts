/** Moving a chart with the mouse, the wheel and fingers. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Chart, Point } from '../../src/charts/model/types';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { sendTouches } from '../touch';

declare const QZ: Required<Namespace>;
/**
 * A global of the page, set by showChart() below. Like QZ, it can be used only in callbacks that
 * run there.
 */
declare const chart: Chart;

/**
 * Shows a chart of hourly candles at the top of a scrollable page. Returns a point on the chart, at the centre of a
 * candle.
 */
async function showChart(page: Page): Promise<Point> {
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const scroller = document.body.appendChild(document.createElement('div'));
    scroller.id = 'scroller';
    // The layer covers the whole page and scrolls by itself. The chart takes the first 500 pixels,
    // and the empty block under it gives a swipe something to scroll.
    scroller.style.cssText = 'position:fixed;z-index:500;inset:0;overflow:auto;--pad:0px;background:var(--bg1)';
    scroller.innerHTML = '<div style="height:500px"></div><div style="height:2000px"></div>';
    const made = QZ.charts.create(scroller.firstElementChild as HTMLElement);
    const points = Array.from({ length: 990 }, (_, i) => {
      // Each candle opens and closes 1 higher than the one before. An opening price therefore
      // tells the index, and a difference in price equals the number of candles.
      const o = 2000 + i;
      return { t: i * 3_600_000, o, h: o + 9, l: o - 9, c: o + 1 };
    });
    made.set({ points, intraday: true, priceAxis: true });
    made.render();
    Object.assign(globalThis, { chart: made });
  });
  // The candle nearest the middle of the plot is converted back to its own x, so that rounding by
  // a pixel doesn't select its neighbour.
  return page.evaluate(() => ({ x: Math.round(chart.layout?.X(chart.indexAt(chart.layout.plotW / 2)) ?? 0), y: 250 }));
}

/**
 * The zeros only stand in when the chart has no view yet. A manual price range is reported as true
 * or false.
 */
const view = (page: Page) => page.evaluate(() => ({ right: 0, bars: 0, ...chart.vp, manual: chart.yManual !== null }));
const barAt = (page: Page, x: number): Promise<number> => page.evaluate((x) => chart.indexAt(x), x);
/**
 * Returns a function, because expect.poll has to read the text again on each attempt.
 */
const legend = (page: Page) => () => page.locator('#scroller .chart-legend-tv').innerText();
const scrolled = (page: Page): Promise<number> => page.locator('#scroller').evaluate((el) => el.scrollTop);

async function drag(page: Page, from: Point, dx: number, dy: number): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(from.x + dx, from.y + dy, { steps: 4 });
  // The pointer rests before it is released, so that the chart doesn't continue to move.
  await page.waitForTimeout(100);
  await page.mouse.up();
}

test('a mouse pans, zooms, scales, measures and picks', async () => {
  const page = await openInBrowser({ globals: { QZ_LOW_GPU: true } });
  const middle = await showChart(page);
  const opened = await view(page);

  // The index of the candle under the pointer. After each movement the test looks for this candle
  // at the place where it should be.
  const held = await barAt(page, middle.x);
  await drag(page, middle, 300, 6);
  // The candle has followed the pointer by 300 pixels. The 6 pixels downwards are too few to
  // release the automatic price scale.
  expect([await barAt(page, middle.x + 300), (await view(page)).manual]).toEqual([held, false]);

  await page.mouse.wheel(0, -300);
  // Turning the wheel by 300 multiplies the number of visible candles by exp(-0.48), about 0.62.
  // The candle under the pointer keeps its place, and the page doesn't scroll.
  await expect.poll(async () => (await view(page)).bars).toBeCloseTo(opened.bars * Math.exp(-0.48));
  expect([await barAt(page, middle.x + 300), await scrolled(page)]).toEqual([held, 0]);
  await page.mouse.wheel(-200, 5);
  // A sideways turn of 200 moves the candle from 300 to 500 pixels right of the middle. The small
  // vertical part doesn't zoom.
  await expect.poll(() => barAt(page, middle.x + 500)).toBe(held);

  await page.keyboard.down('Shift');
  await drag(page, middle, 200, 0);
  await page.keyboard.up('Shift');
  const bars = (await barAt(page, middle.x + 200)) - (await barAt(page, middle.x));
  // The drag is level, yet the price difference is the number of candles, so it comes from the
  // candles and not from the pointer's height. The s flag lets the dot match line breaks.
  await expect.poll(legend(page)).toMatch(new RegExp(`\\+${bars},00 .*${bars} св\\.$`, 's'));

  await drag(page, { x: 1420, y: 200 }, 0, 80);
  // Dragging the price scale also ends the measurement, and the legend shows a candle's values
  // again.
  await expect.poll(legend(page)).toContain('Откр');
  await page.getByRole('button', { name: 'Автомасштаб' }).click();
  await page.getByRole('button', { name: 'К последним данным' }).click();
  // The number of candles isn't compared here, because the two buttons don't undo the zoom. The
  // double click below does.
  await expect.poll(() => view(page)).toMatchObject({ right: opened.right, manual: false });
  await drag(page, middle, 0, 40);
  expect((await view(page)).manual).toBe(true);
  await page.mouse.dblclick(middle.x, middle.y);
  expect(await view(page)).toEqual(opened);

  // The next click hands its candle to the callback. The result is kept on the chart object, where
  // a later call can read it.
  await page.evaluate(() => chart.pickBar((picked) => Object.assign(chart, { picked })));
  await page.mouse.click(middle.x, middle.y);
  expect(await page.evaluate(() => Reflect.get(chart, 'picked'))).toBe(held);
});

test('the crosshair repaints no candle and leaves no trace', async () => {
  const page = await openInBrowser({ globals: { QZ_LOW_GPU: true } });
  const middle = await showChart(page);
  const picture = (): Promise<string> => page.evaluate(() => chart.canvas.toDataURL());
  const bare = await page.evaluate(async () => {
    // Waits a few frames, because the chart is drawn again after the first report of its element's size.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    // From here on, drawing the candles would log an error, and an error in the console fails the
    // test. It is set after the waiting, since the first redraw is allowed.
    chart.kit = { drawPrice: () => console.error('painted anew') };
    return chart.canvas.toDataURL();
  });
  await page.mouse.move(middle.x, middle.y, { steps: 5 });
  // The opening price is 2000 plus the index, so the index is also the last three digits of the
  // text.
  await expect.poll(legend(page)).toContain(`Откр 2\u00a0${await barAt(page, middle.x)},00`);
  expect(await picture()).not.toBe(bare);
  // This is below the chart, which ends at 500. The picture has to become identical to the one
  // without a crosshair.
  await page.mouse.move(middle.x, 800);
  await expect.poll(async () => (await picture()) === bare).toBe(true);
});

test('fingers tap, pan, pinch and measure, and a swipe upwards scrolls the page', async () => {
  const page = await openInBrowser({ width: 390, height: 844, globals: { QZ_LOW_GPU: true } });
  const { x, y } = await showChart(page);
  const fingers = await page.context().newCDPSession(page);
  const at = (...offsets: number[]): Point[] => offsets.map((dx) => ({ x: x + dx, y }));
  const cross = (): Promise<number | undefined> => page.evaluate(() => chart.cross?.i);
  const opened = await view(page);
  const held = await barAt(page, x);

  // A touch that the system cancels isn't a tap, so no crosshair appears. The same touch ended by
  // lifting the finger sets one.
  await sendTouches(fingers, at(0), 'cancel');
  expect(await cross()).toBeUndefined();
  await sendTouches(fingers, at(0), []);
  expect(await cross()).toBe(held);

  await sendTouches(fingers, at(0), at(40), at(100), 'cancel');
  // Panning by 100 pixels takes the candle along and removes the crosshair that the tap had set.
  expect([await barAt(page, x + 100), await cross()]).toEqual([held, undefined]);

  // The fingers' distance grows from 60 to 120, which halves the number of candles. Their centre
  // goes from 100 to 90 to 0, and the candle that was under it has to arrive there as well.
  await sendTouches(fingers, at(70, 130), at(30, 150), at(-60, 60), []);
  expect([await barAt(page, x), (await view(page)).bars]).toEqual([held, opened.bars / 2]);

  // Two fingers that rest on the chart measure between them, for as long as they stay down.
  await sendTouches(fingers, at(-50, 50));
  await expect.poll(legend(page)).toContain('св.');
  await sendTouches(fingers, []);

  // Two quick taps return to the opening view, as a double click does.
  await sendTouches(fingers, at(0), [], at(0), []);
  expect(await view(page)).toEqual(opened);

  await sendTouches(fingers, at(0), [{ x, y: y - 60 }], [{ x, y: y - 160 }], []);
  // The browser scrolls the page some time after the touches, hence the polling. The chart's view
  // must stay as it was.
  await expect.poll(() => scrolled(page)).toBeGreaterThan(0);
  expect(await view(page)).toEqual(opened);
});
