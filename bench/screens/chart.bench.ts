/**
 * The main thread's time per frame while a chart with 10,000 candles, volume and five moving averages is panned,
 * compared with the library lightweight-charts. Also the time per frame while the crosshair moves and while the live
 * price changes. One pixel is read after each frame, so that painting is included.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type * as Library from 'lightweight-charts';
import type { Namespace } from '../../src/foundation/qz';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;
declare const LightweightCharts: typeof Library;
/** Changes the chart for the next frame. `createCaseChart` defines this function in the page. */
declare const step: (frame: number) => void;

const CANDLES = 10_000;
const RUNS = 7;
const FRAMES = 20;

interface ChartCase {
  by: 'ours' | 'library';
  does: 'pan' | 'crosshair' | 'live price';
  candles: number;
  inView: number;
}

/** Runs in the page: replaces the page's content with a chart and defines `step` for it. */
function createCaseChart({ by, does, candles, inView }: ChartCase): void {
  let price = 30_000;
  // Sines instead of random numbers give both charts the same candles in every run.
  const points = Array.from({ length: candles }, (_, i) => {
    const o = price;
    const c = (price *= 1 + Math.sin(i * i) / 150 + Math.sin(i / 90) / 900);
    return {
      t: 1.6e12 + i * 3_600_000,
      o,
      h: Math.max(o, c) * 1.003,
      l: Math.min(o, c) * 0.997,
      c,
      v: 2 + Math.sin(i * 7),
    };
  });
  const box = document.createElement('div');
  box.style.cssText = 'position:fixed;left:0;top:0;width:1400px;height:800px;margin:0';
  // This also removes the canvases of the case before, which `playFrames` would otherwise read
  // too.
  document.body.replaceChildren(box);

  if (by === 'ours') {
    QZ.chartkit.setStudies(['volume', 'sma20', 'sma50', 'sma200', 'ema21', 'ema55']);
    const chart = QZ.charts.create(box, { liveMs: 0 });
    QZ.chartkit.attach(chart, { key: 'bench' });
    chart.set({ points, tfMs: 3_600_000, intraday: true, priceAxis: true });
    chart.vp = { right: candles + 1, bars: inView };
    Object.assign(globalThis, {
      step(frame: number) {
        // For the live price, a copy of this candle gets a new close in each frame, and `points`
        // stays as it is.
        const last = points.at(-1);
        if (does === 'crosshair')
          chart.canvas.dispatchEvent(new PointerEvent('pointermove', { clientX: 100 + 9 * frame, clientY: 300 }));
        else if (does === 'live price') chart.updateLast(last && { ...last, c: price + frame });
        else {
          // A frame moves the view by 1/200 of its width: one candle with 200 in view, 50 with
          // 10,000. The library's `step` moves by the same amount.
          chart.vp = { right: candles - (frame * inView) / 200, bars: inView };
          chart.draw();
        }
      },
    });
    return;
  }

  const { createChart, CandlestickSeries, HistogramSeries, LineSeries } = LightweightCharts;
  // With 10,000 candles in 1400 pixels, each gets at most 0.14 pixels, so the smallest spacing
  // must be below that.
  const chart = createChart(box, { width: 1400, height: 800, timeScale: { minBarSpacing: 0.01, timeVisible: true } });
  // The library takes times in seconds, while the points have milliseconds.
  const bars = points.map(({ t, o, h, l, c, v }) => ({
    time: (t / 1000) as Library.UTCTimestamp,
    open: o,
    high: h,
    low: l,
    close: c,
    value: v,
  }));
  chart.addSeries(CandlestickSeries).setData(bars.map(({ value: _, ...candle }) => candle));
  // On a scale of its own, the volume doesn't stretch the price scale. The top margin of 0.78
  // keeps it in the lowest 22 % of the chart.
  const volume = chart.addSeries(HistogramSeries, { priceScaleId: 'volume' });
  volume.setData(bars.map(({ time, value }) => ({ time, value })));
  volume.priceScale().applyOptions({ scaleMargins: { top: 0.78, bottom: 0 } });
  for (const period of [20, 50, 200, 21, 55]) {
    let mean = 30_000;
    // An exponential average: for a period of 20, the mean goes 2/21 of the way to each close. It
    // starts at the first candle's open, so the line has a value at every candle.
    const line = bars.map(({ time, close }) => ({ time, value: (mean += (2 * (close - mean)) / (period + 1)) }));
    chart.addSeries(LineSeries, { lineWidth: 1 }).setData(line);
  }
  Object.assign(globalThis, {
    step(frame: number) {
      const to = candles - (frame * inView) / 200;
      chart.timeScale().setVisibleLogicalRange({ from: to - inView, to });
    },
  });
}

async function playFrames(frames: number): Promise<void> {
  for (let frame = 0; frame < frames; frame++) {
    step(frame);
    // Callbacks run in the order they were asked for, so drawing that `step` put off to the next
    // frame is done before this goes on.
    await new Promise(requestAnimationFrame);
    // Reading a pixel makes the browser carry out the drawing commands that it has only queued. A
    // canvas with another kind of context gives null and is skipped.
    for (const canvas of document.querySelectorAll('canvas')) canvas.getContext('2d')?.getImageData(0, 0, 1, 1);
  }
}

const library = dirname(createRequire(import.meta.url).resolve('lightweight-charts/package.json'));

await runInBuiltPage(async (open) => {
  const page = await open();
  await page.waitForSelector('#splash', { state: 'detached' });
  // The standalone build defines the global `LightweightCharts`, which `createCaseChart` uses.
  await page.evaluate(readFileSync(join(library, 'dist', 'lightweight-charts.standalone.production.js'), 'utf8'));
  await page.evaluate(() => void (QZ.app.paused = true));
  const session = await page.context().newCDPSession(page);
  // Thread ticks count the time the thread really works, so waiting for the next frame adds
  // nothing.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics');
    // The metric is a running total in seconds, so only the difference of two readings means
    // something.
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN);
  };

  async function time(name: string, scene: ChartCase, limitHere?: number): Promise<number> {
    // Playwright sends the function to the page as text, so it can use only its argument and the
    // page's globals.
    await page.evaluate(createCaseChart, scene);
    // The first round isn't counted, because it includes the first drawing and the compiling of
    // the scripts.
    await page.evaluate(playFrames, FRAMES);
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const before = await worked();
      await page.evaluate(playFrames, FRAMES);
      times.push(((await worked()) - before) / FRAMES);
    }
    return reportTimes(name, times, { limitHere });
  }

  for (const inView of [200, CANDLES]) {
    const pan = { does: 'pan', candles: CANDLES, inView } as const;
    // The library goes first, because its result is the limit for our chart in the same view.
    const theirs = await time(`pan, ${inView} in view: lightweight-charts`, { ...pan, by: 'library' });
    await time(`pan, ${inView} in view`, { ...pan, by: 'ours' }, theirs);
  }
  await time(`crosshair over ${CANDLES} in view`, { by: 'ours', does: 'crosshair', candles: CANDLES, inView: CANDLES });
  const live = { by: 'ours', does: 'live price', inView: 200 } as const;
  // The short history sets the limit for the long one. With 200 times the candles, a price change
  // may take only 1.5 times as long, for example 0.6 ms after 0.4 ms, so work that grows with the
  // history would show.
  const short = await time('live price after 500 candles', { ...live, candles: 500 });
  await time('live price after 100000 candles', { ...live, candles: 100_000 }, 1.5 * short);
});
