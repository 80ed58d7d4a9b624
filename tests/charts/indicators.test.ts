/** Indicators on a full-screen chart: adding, changing, hiding and resizing them. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Settings } from '../../src/diary/settings';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { sendTouches } from '../touch';

declare const QZ: Required<Namespace>;

async function showChart(page: Page): Promise<void> {
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const inst = QZ.candles.instrument('aggregate', 'BTCUSDT');
    QZ.vc.fullscreenChart?.(
      'BTC',
      (body) => (QZ.vc.AssetChart && new QZ.vc.AssetChart(body, { inst, tf: '1h', fullscreen: true })) || {},
    );
  });
  // The layout is missing until the candles have loaded, and the helpers below read from it.
  await page.waitForFunction(() => QZ.chartkit.active()?.chart.layout);
}

/**
 * The indicators are chosen before the chart opens, so it starts with exactly this list. An empty
 * list gives a chart without any.
 */
async function withStudies(ids: string[], look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({
    width: 1000,
    height: 700,
    ...look,
    reducedMotion: true,
    globals: { QZ_LOW_GPU: true },
  });
  await page.evaluate((ids) => QZ.chartkit.setStudies(ids), ids);
  await showChart(page);
  return page;
}

const setting = (page: Page, key: keyof Settings): Promise<unknown> =>
  page.evaluate((key) => QZ.engine.get()?.settings[key], key);
/**
 * The names come in the order of the panes from top to bottom, and hidden panes are left out. The
 * tests compare both.
 */
const heads = (page: Page): Promise<string[]> => page.locator('.cki-pane-head:visible .ell').allTextContents();
const paneH = (page: Page): Promise<number> => page.evaluate(() => QZ.chartkit.active()?.chart.layout?.paneH ?? 0);

/** Whether the chart has pixels in pure magenta, a colour that no theme uses. */
function showsMagenta(page: Page): Promise<boolean> {
  return page.evaluate(() => {
    const canvas = QZ.chartkit.active()?.chart.canvas;
    const data = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data;
    // A pixel's bytes are red, green, blue and opacity. Read as one little-endian number, FF 00 FF
    // FF becomes 0xFFFF00FF. Only fully opaque magenta matches, not the blended edge of a line.
    return data !== undefined && new Uint32Array(data.buffer).includes(0xff_ff_00_ff);
  });
}

async function middleOf(page: Page, selector: string): Promise<{ x: number; y: number }> {
  const box = await page.locator(selector).boundingBox();
  if (!box) throw new Error(`${selector} isn't on screen`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

test('indicators are found, switched on and set while the chart follows, and are there after a restart', async () => {
  const page = await withStudies([]);
  await page.click('[data-ck="studies"]');
  // The locator is evaluated anew at each use, so it follows the list as filters and names change.
  const entries = page.locator('.cki-entry b');
  await page.click('[data-filter="favourites"]');
  expect(await page.textContent('.cki-list')).toBe('Добавьте индикаторы в избранное звёздочкой');
  await page.click('[data-filter="all"]');
  // The search text has outer spaces, capitals and only the start of a word, and none of the names
  // found contains it.
  await page.fill('.cki-find input', ' ОСЦИЛ ');
  expect(await entries.allTextContents()).toEqual(['RSI 14', 'MACD 12, 26, 9', 'Stochastic 14, 3', 'ATR 14']);
  await page.click('[data-study="macd"] small');
  await page.click('[data-study="rsi"] [role="switch"]');
  await page.click('[data-study="atr"] [data-star]');
  // The order is that of switching on, MACD before RSI, although the list shows RSI first. ATR
  // only got a star, which doesn't put it on the chart.
  expect(await heads(page)).toEqual(['MACD 12, 26, 9', 'RSI 14']);
  expect(await page.textContent('[data-ck="studies"]')).toContain('2');

  // Invalid settings don't change the chart and keep the sheet open.
  await page.click('[data-study="macd"] [data-settings]');
  const done = page.locator('.cki-settings .btn.primary');
  await page.fill('[name="fast"]', '30');
  await page.fill('[name="signal"]', '5');
  // The fast value of 30 is over the slow one of 26 and isn't taken, so 12 stays. The valid signal
  // of 5 shows at once, before anything is saved.
  await expect.poll(() => heads(page)).toEqual(['MACD 12, 26, 5', 'RSI 14']);
  await done.click();
  expect(await page.textContent('.cki-error')).toBe('Первое значение должно быть меньше второго');
  // Zero is refused as well: the sheet has to be still open for the next line to fill its field.
  await page.fill('[name="fast"]', '0');
  await done.click();
  await page.fill('[name="fast"]', '8');
  await page.fill('[name="color"]', '#ff00ff');
  // The colour has to reach the chart before Enter saves it.
  await expect.poll(() => showsMagenta(page)).toBe(true);
  await page.press('[name="fast"]', 'Enter');
  await page.waitForSelector('.cki-settings', { state: 'detached' });
  expect(await entries.allTextContents()).toContain('MACD 8, 26, 5');
  await page.click('.cki-catalogue .btn.primary');

  // A double click on a pane opens its settings. "Отмена" undoes the changes that the chart already shows as a preview.
  const kept = await setting(page, 'chartStudyParams');
  // The backdrop of the closed sheet would catch the double click, so it has to be gone first.
  await page.waitForSelector('.veil', { state: 'detached' });
  const border = await middleOf(page, '[data-cki-split="0"]');
  // Border 0 is the one above the first pane, so 60 pixels below it is inside the MACD pane, the
  // one with the magenta line.
  await page.mouse.dblclick(border.x, border.y + 60);
  await page.click('[data-theme-colour="color"]');
  await expect.poll(() => showsMagenta(page)).toBe(false);
  await page.click('.cki-settings .btn:has-text("Отмена")');
  expect(await setting(page, 'chartStudyParams')).toEqual(kept);

  // Writes the settings out before the reload, which would otherwise start from older ones.
  await page.evaluate(() => QZ.store.flush());
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  await showChart(page);
  expect(await heads(page)).toEqual(['MACD 8, 26, 5', 'RSI 14']);
  expect(await showsMagenta(page)).toBe(true);
  expect(await setting(page, 'chartStudyFav')).toEqual(['atr']);
});

test('chips tell the values under the crosshair; panes are resized, scaled, hidden and removed', async () => {
  const page = await withStudies(['sma20', 'rsi', 'macd']);
  const border = await middleOf(page, '[data-cki-split="0"]');
  // This is above the border, over the candles, where the crosshair picks a candle.
  await page.mouse.move(border.x, border.y - 80);
  const chipAndAverage = (): Promise<number> =>
    page.evaluate(() => {
      const chart = QZ.chartkit.active()?.chart;
      // The end of a slice isn't included, hence the 1. With the crosshair on candle 30, the slice
      // is 11 to 30, which is 20 candles.
      const end = (chart?.cross?.i ?? NaN) + 1;
      const mean = QZ.util.sum(chart?.points().slice(end - 20, end) ?? [], ({ c }) => c) / 20;
      return Math.abs(QZ.util.parseNum(document.querySelector('[data-cki-chip="sma20"] b')?.textContent) - mean);
    });
  // The chip shows a rounded number, so it may differ from the exact average by up to half a unit.
  await expect.poll(chipAndAverage).toBeLessThanOrEqual(0.5);

  const atFirst = await paneH(page);
  // Leaves the button pressed, so the caller decides whether the drag ends with a release or is
  // cancelled. The border is located on each call because it moves with the pane's height.
  const pull = async (by: number): Promise<void> => {
    const { x, y } = await middleOf(page, '[data-cki-split="0"]');
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x, y + by, { steps: 3 });
  };
  await pull(-70);
  await page.mouse.up();
  // The border is the pane's upper edge, so pulling it up by 70 makes the pane 70 taller.
  await expect.poll(() => paneH(page)).toBe(atFirst + 70);
  await pull(40);
  // The height follows before the release: 70 - 40 = 30 above the first height.
  await expect.poll(() => paneH(page)).toBe(atFirst + 30);
  // A cancelled drag has to return to the height from before it, 70 above the first. The id must
  // be that of the dragging pointer, and Chromium gives the mouse 1.
  await page.dispatchEvent('[data-cki-split="0"]', 'pointercancel', { pointerId: 1 });
  await page.mouse.up();
  await expect.poll(() => paneH(page)).toBe(atFirst + 70);
  await page.press('[data-cki-split="0"]', 'Shift+ArrowDown');
  // One press with Shift takes 30 pixels off, from 70 down to 40.
  await expect.poll(() => paneH(page)).toBe(atFirst + 40);
  await page.dblclick('[data-cki-split="0"]');
  await expect.poll(() => paneH(page)).toBe(atFirst);

  const rsiTop = (): Promise<number | undefined> =>
    page.evaluate(() => QZ.chartkit.active()?.paneScales.get('rsi')?.hi);
  // On a page 1000 wide, 970 is on the scale at the right edge. There the wheel stretches the
  // pane's range, and a double click returns the top to 100.
  await page.mouse.move(970, border.y + 50);
  await page.mouse.wheel(0, 200);
  await expect.poll(rsiTop).toBeGreaterThan(110);
  await page.mouse.dblclick(970, border.y + 50);
  await expect.poll(rsiTop).toBe(100);

  // The pointer goes to the name first, because the action buttons have to be showing before one
  // can be clicked.
  const press = async (place: string, action: string): Promise<void> => {
    await page.hover(`${place} .cki-label`);
    await page.click(`${place} [data-cki-action="${action}"]`);
  };
  await press('[data-cki-head="rsi"]', 'hide');
  expect(await heads(page)).toEqual(['MACD 12, 26, 9']);
  await page.click('[data-ck="hide"]');
  await page.click('.ck-hidemenu :text("Скрыть индикаторы")');
  // Hiding all indicators marks all three chips and leaves the panes no height.
  expect([await page.locator('.cki-study-chip.is-hidden').count(), await paneH(page)]).toEqual([3, 0]);
  await press('[data-cki-chip="sma20"]', 'show');
  // Showing one indicator also ends the hiding of all, so MACD is back. RSI was hidden on its own
  // before and stays so.
  expect(await page.locator('.cki-study-chip.is-hidden').allTextContents()).toEqual(['RSI 14']);
  await press('[data-cki-head="macd"]', 'remove');
  // RSI is still in the list but hidden, so without MACD no pane takes up any height.
  expect([await setting(page, 'chartStudies'), await paneH(page)]).toEqual([['sma20', 'rsi'], 0]);

  // An indicator has separate settings for each chart.
  await press('[data-cki-chip="sma20"]', 'settings');
  await page.waitForSelector('.cki-settings');
  // The settings belong to the chart under them, so closing the chart has to close them too.
  await page.click('.chart-overlay [data-close]');
  await page.waitForSelector('.cki-settings', { state: 'detached' });
});

test('on a phone the legend shows a candle’s events, and all indicators work with any series', async () => {
  const page = await withStudies(['bigtrades', 'liqmap'], { width: 390, height: 844 });
  await page.waitForFunction(() => {
    const kit = QZ.chartkit.active();
    // The events load separately from the candles, so the wait goes on until some candle's legend
    // tells of both kinds.
    const told = kit?.chart.points().map((_, index, all) => String(kit.eventLegend(index, all)));
    return told?.some((text) => /Ликвидации: (лонги|шорты) <b.*Крупные сделки: (покупки|продажи) <b/.test(text));
  });
  expect(await page.locator('.lg-ev').count()).toBe(2);
  const chip = await middleOf(page, '[data-cki-chip="liqmap"] .cki-label');
  // A finger can't hover. The first tap brings up the chip's buttons, and the second uses one.
  await page.touchscreen.tap(chip.x, chip.y);
  await page.tap('[data-cki-chip="liqmap"] [data-cki-action="remove"]');
  expect(await page.locator('.lg-ev').count()).toBe(1);

  // A touch covers a wide area. The draggable border above a pane must not take touches that are meant for the
  // pane's name.
  await page.evaluate(() => QZ.chartkit.setStudies(['rsi']));
  const right = (): Promise<unknown> => page.evaluate(() => QZ.chartkit.active()?.chart.vp?.right);
  const [before, name] = [await right(), await middleOf(page, '[data-cki-head="rsi"] .cki-label')];
  const device = await page.context().newCDPSession(page);
  // The radius makes the touch 24 pixels wide, so it can reach the border although its centre is
  // on the name.
  const finger = (dx: number) => [{ x: name.x + dx, y: name.y, radiusX: 12 }];
  await sendTouches(device, finger(0), finger(40), finger(80), []);
  // The drag started on the name and has to pan the chart, which shows that the border didn't take
  // it.
  await expect.poll(right).not.toBe(before);
  await page.touchscreen.tap(name.x, name.y);
  await page.tap('[data-cki-head="rsi"] [data-cki-action="remove"]');
  expect(await page.evaluate(() => QZ.chartkit.studies())).toEqual([]);

  // An error while drawing an indicator is logged in the console, which fails the test.
  const ranges = await page.evaluate(() => {
    const kit = QZ.chartkit.active();
    const began = Date.UTC(2024, 0);
    QZ.chartkit.setStudies(QZ.chartkit.STUDIES.map(({ id }) => id));
    // Each pair is a number of candles and the price of all of them: none, a single one, zero, a
    // flat price, a tiny one and a huge one.
    const series = [
      [0, 1],
      [1, 5],
      [300, 0],
      [300, 5],
      [300, 1e-8],
      [300, 1e18],
    ] as const;
    return series.flatMap(([length, c]) => {
      // All four prices of a candle are equal, so the range has no height of its own, and the
      // scale still has to end up with a top above its bottom. Prices up to 1 also come without a
      // volume.
      const points = Array.from({ length }, (_, index) => ({
        t: began + index * 3_600_000,
        o: c,
        h: c,
        l: c,
        c,
        v: c > 1 ? c : null,
      }));
      kit?.chart.set({ points, tfMs: 3_600_000 });
      kit?.chart.render();
      // An empty series only has to be drawn without an error. It adds no results.
      return length > 0
        ? [...(kit?.paneScales.values() ?? [])].map(({ lo, hi }) => Number.isFinite(hi - lo) && hi > lo)
        : [];
    });
  });
  // The five series with candles give 25 results, five scales each. An indicator with a new pane
  // would change the number.
  expect(ranges).toEqual(Array(25).fill(true));
});
