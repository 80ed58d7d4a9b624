// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MINUTE } from '../foundation/time/durations';
import { CanvasChart } from './chart';
import { createFlatCandle, createDeferred, createMinuteCandles } from './fixture';
import { layOutChartFrame } from './model/prepare-frame';
import type { Candle, ChartData, ChartOptions, ViewOptions } from './model/types';

function chartOf(points: Candle[], view: ViewOptions = {}, opts: ChartOptions = {}, width = 360) {
  const el = Object.defineProperty(document.createElement('div'), 'clientWidth', { value: width });
  const chart = new CanvasChart(el, opts);
  chart.set({ points }, view);
  return chart;
}

/** Computes the layout of a chart without a canvas, and stores it in the chart. */
function plan(chart: CanvasChart<Candle>, data: ChartData = {}) {
  Object.assign(chart.data ?? {}, data);
  const planned = layOutChartFrame(chart, {
    w: 600,
    h: 300,
    padT: 20,
    fontPx: 12,
    textWidth: (text) => 7 * text.length,
  });
  chart.layout = planned.layout;
  return planned;
}

const minuteOf = (chart: CanvasChart<Candle>, index = NaN): number => (chart.points()[index]?.t ?? NaN) / MINUTE;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('the visible range of a chart', () => {
  it.each<[string, number, ViewOptions, number, [number, number]]>([
    ['the newest bars', 200, {}, 360, [201, 51]],
    ['a lone candle', 1, {}, 360, [2, 8]],
    ['everything', 50, { fitAll: true }, 360, [51, 53]],
    ['as much of a range as can be read', 600, { range: { from: 0, to: 499 * MINUTE } }, 600, [507, 208.5]],
    ['the end, for a range after it', 50, { range: { from: 99 * MINUTE } }, 360, [50, 9.5]],
  ])('opens on %s', (_, count, view, width, [right, bars]) =>
    expect(chartOf(createMinuteCandles(0, count), view, {}, width).vp).toEqual({ right, bars }),
  );

  it.each<[string, Candle[]]>([
    ['older ones came in front', createMinuteCandles(500, 700)],
    ['the window moved on', createMinuteCandles(1030, 200)],
    ['newer ones came behind', createMinuteCandles(1000, 260)],
  ])('shows the same times as before when %s', (_, points) => {
    const chart = chartOf(createMinuteCandles(1000, 200));
    Object.assign(chart, { vp: { right: 100, bars: 40 }, cross: { i: 90, y: 1 }, measure: { i1: 70, i2: 80 } });
    chart.set({ points }, { keepView: true });
    const named = [chart.vp?.right, chart.cross?.i, chart.measure?.i1, chart.measure?.i2];
    expect(named.map((index) => minuteOf(chart, index))).toEqual([1100, 1090, 1070, 1080]);
  });

  it('moves along with new candles only when it shows the newest one', () => {
    const chart = chartOf(createMinuteCandles(0, 100));
    chart.set({ points: createMinuteCandles(0, 103) }, { keepView: true });
    chart.updateLast(createFlatCandle(103 * MINUTE, 1));
    expect(chart.vp?.right).toBe(105);
    chart.vp = { right: 50, bars: 30 };
    chart.updateLast(createFlatCandle(104 * MINUTE, 1));
    expect([chart.vp.right, chart.points().length]).toEqual([50, 105]);
  });

  it('keeps the same bar under the pointer when the wheel turns several times between two frames', () => {
    const chart = chartOf(createMinuteCandles(0, 1000));
    chart.vp = { right: 600, bars: 100 };
    const x = plan(chart).layout.X(540);
    for (let turn = 0; turn < 8; turn++) chart.zoomAt(x, 0.8);
    expect(plan(chart).layout.X(540)).toBeCloseTo(x, 6);
    for (let turn = 0; turn < 99; turn++) chart.zoomAt(x, 2);
    expect(chart.vp.bars).toBe(1610);
  });
});

describe('the price scale', () => {
  it.each<[string, number[], ChartData, [number, number]]>([
    ['opens a flat line', [100, 100], {}, [98.86, 101.14]],
    ['opens a line of zeros', [0, 0], {}, [-1.14, 1.14]],
    ['takes a near level in', [100, 110], { refLines: [{ v: 95, color: '' }] }, [93.95, 111.05]],
    ['leaves a far one out', [100, 110], { refLines: [null, { v: 50, color: '' }] }, [99.3, 110.7]],
    ['unless it is in focus', [100, 110], { refLines: [{ v: 50, color: '', focus: true }] }, [45.8, 114.2]],
    ['stays within its bounds', [2, 99], { bounds: [0, 100] }, [0, 100]],
    ['skips what is missing', [100, NaN, 110], {}, [99.3, 110.7]],
  ])('%s', (_, prices, data, range) => {
    const { lo, hi } = plan(chartOf(prices.map((price, i) => createFlatCandle(i, price))), data).layout;
    expect([lo, hi]).toEqual(range.map((value) => expect.closeTo(value, 9)));
  });

  it.each([
    [0.9999, 0.9999000000000001],
    [1.0001, 1.0004],
    [0.00000001, 0.00000001],
    [1_000_100, 1_000_900],
    [3e12, 9e12],
  ])(
    'has labels with different texts between %f and %f, and several labels however far it is compressed',
    (low, high) => {
      for (const priceAxis of [true, false]) {
        const chart = chartOf([createFlatCandle(0, low), createFlatCandle(1, high)]);
        const texts = plan(chart, { priceAxis }).ticks.map(({ text }) => text);
        expect(new Set(texts).size).toBe(Math.max(2, texts.length));
        for (let move = 0; move < 200; move++) chart.scaleY(-100);
        expect(plan(chart).ticks.length).toBeGreaterThan(1);
      }
    },
  );
});

function asking() {
  const piece = createDeferred<Candle[] | null>();
  const onNeedOlder = vi.fn<() => Promise<Candle[] | null>>(() => piece.answer);
  return { piece, onNeedOlder, chart: chartOf(createMinuteCandles(100, 20), {}, { onNeedOlder }) };
}

describe('loading older history', () => {
  it('puts older candles before the loaded ones and shifts all stored bar indexes', async () => {
    const { chart, piece, onNeedOlder } = asking();
    Object.assign(chart, { picking: { cb() {}, i: 3 }, pinchedBarIndex: 4 });
    chart.checkOlder();
    piece.give(createMinuteCandles(50, 55));
    await vi.runAllTimersAsync();
    expect(onNeedOlder).toHaveBeenCalledOnce();
    expect([chart.points().length, chart.vp?.right, chart.picking?.i, chart.pinchedBarIndex]).toEqual([70, 71, 53, 54]);
  });

  it.each([[null], [[]], [createMinuteCandles(100, 5)]])('stops for good after the result %o', async (answer) => {
    const { chart, piece, onNeedOlder } = asking();
    piece.give(answer);
    await vi.advanceTimersByTimeAsync(MINUTE);
    chart.checkOlder();
    expect([chart.exhausted, chart.points().length, onNeedOlder.mock.calls.length]).toEqual([true, 20, 1]);
  });

  it('goes on some seconds after a lost connection, when the chart is moved again', async () => {
    const { chart, piece, onNeedOlder } = asking();
    piece.fail(new Error('no line'));
    await vi.advanceTimersByTimeAsync(1000);
    chart.checkOlder();
    expect(onNeedOlder).toHaveBeenCalledOnce();
    onNeedOlder.mockResolvedValue(createMinuteCandles(50, 50));
    await vi.advanceTimersByTimeAsync(10_000);
    chart.checkOlder();
    await vi.advanceTimersByTimeAsync(0);
    expect([chart.points().length, chart.exhausted]).toEqual([70, false]);
  });

  it('ignores a response that was requested for other data', async () => {
    const { chart, piece } = asking();
    chart.set({ points: createMinuteCandles(1000, 500) });
    piece.give(createMinuteCandles(50, 50));
    await vi.runAllTimersAsync();
    expect([chart.points().length, chart.exhausted, chart.loadingOlder]).toEqual([500, false, false]);
  });
});

it('live prices keep the volume of the candle, and many of them in a short time repaint the chart only twice', () => {
  const chart = chartOf(createMinuteCandles(0, 5));
  const draw = vi.spyOn(chart, 'draw');
  for (let c = 1; c <= 10; c++) chart.updateLast({ t: 4 * MINUTE, o: 1, h: 10, l: 1, c });
  chart.updateLast(createFlatCandle(0, 7));
  vi.advanceTimersByTime(119);
  expect(draw).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1000);
  expect(draw).toHaveBeenCalledTimes(2);
  expect([chart.points()[0]?.c, chart.points()[4]]).toMatchObject([100, { c: 10, v: 1 }]);
});

it('the message that there is no data appears only after loading has ended', () => {
  const chart = chartOf([]);
  const said = (): boolean => chart.el.querySelector('.chart-empty:not([hidden])') !== null;
  chart.setLoading(true);
  expect(said()).toBe(false);
  chart.setLoading(false);
  expect(said()).toBe(true);
});
