// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { createCoin, createDiary } from '../../diary/fixture';
import type { LiveView } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import type { PortfolioCandles } from '../../market/portfolio/valuation';
import { series } from '../../market/series';
import { createDeferred, createMinuteCandles } from '../fixture';
import { PortfolioChart, type PortfolioChartOptions } from './portfolio-chart';

const NOW = Date.UTC(2026, 2, 10, 12) / MINUTE;

let asked: ReturnType<typeof createDeferred<PortfolioCandles>>[];
let widget: PortfolioChart;

const upTo = (last: number, count = 400): PortfolioCandles =>
  createMinuteCandles(last - count + 1, count).map((candle) => ({ ...candle, d: '2026-03-10' }));
const closes = () => widget.chart.points().map(({ c }) => c);
const viewOf = (usd: number, live = true): LiveView =>
  ({ usd, d: '2026-03-10', pnl: 0, a: { BTC: { live } } }) as unknown as LiveView;
const live = (usd: number): void => widget.live(viewOf(usd));

function open(options: PortfolioChartOptions = { tf: '1m' }): void {
  widget = new PortfolioChart(document.createElement('div'), options);
}

async function answer(list: PortfolioCandles | Error, request = asked.at(-1)): Promise<void> {
  if (list instanceof Error) request?.fail(list);
  else request?.give(list);
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW * MINUTE });
  engine.set(createDiary({ assets: [createCoin('BTC')] }));
  asked = [];
  vi.spyOn(series, 'portfolioCached').mockReturnValue(null);
  vi.spyOn(series, 'prefetch').mockReturnValue();
  vi.spyOn(series, 'older').mockResolvedValue([]);
  vi.spyOn(series, 'portfolio').mockImplementation(
    () => (asked[asked.length] = createDeferred<PortfolioCandles>()).answer,
  );
});

afterEach(() => {
  widget.destroy();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it.each<[PortfolioChartOptions, string, string]>([
  [{}, '1W', '1D'],
  [{}, '15m', '15m'],
  [{ range: '1M' }, '15m', '4h'],
])('with %o and the remembered timeframe %s the chart opens on %s', (options, chartTf, tf) => {
  Object.assign(engine.get()?.settings ?? {}, { chartTf });
  open(options);
  expect(widget.state.tf).toBe(tf);
});

it('a live value is shown after loading, and adds only one candle', async () => {
  vi.mocked(series.portfolioCached).mockReturnValue(upTo(NOW - 1, 2));
  open();
  live(120);
  expect(closes()).toEqual([100, 100]);
  await answer(upTo(NOW - 1, 2));
  expect(closes()).toEqual([100, 100, 120]);
  live(130);
  expect(closes()).toEqual([100, 100, 130]);
});

it('the last candle has the live value of the portfolio from the start', async () => {
  state.live = viewOf(120);
  open();
  state.live = null;
  await answer(upTo(NOW, 2));
  expect(closes()).toEqual([100, 120]);
});

it('the value at yesterday’s prices, which a start shows first, is no low of the last candle', async () => {
  state.live = viewOf(60, false);
  open();
  state.live = null;
  await answer(upTo(NOW, 2));
  expect(closes()).toEqual([100, 60]);
  live(98);
  expect(widget.chart.points().at(-1)).toMatchObject({ h: 100, l: 98, c: 98 });
});

it('after a change of the currency no candle in the old currency remains', async () => {
  let cur = 'USD';
  vi.spyOn(series, 'convert').mockImplementation((list, code) =>
    list.map((candle) => ({ ...candle, c: candle.c * (code === 'RUB' ? 80 : 1) })),
  );
  open({ tf: '1m', cur: () => cur });
  await answer(upTo(NOW, 2));
  cur = 'RUB';
  live(110);
  await answer(upTo(NOW, 2));
  expect(closes()).toEqual([8000, 8800]);
});

it('after the device slept, the chart reloads once and keeps its view and the older candles', async () => {
  open();
  await answer(upTo(NOW));
  widget.chart.vp = { right: 200, bars: 50 };
  vi.advanceTimersByTime(40 * MINUTE);
  live(120);
  await answer(upTo(NOW + 30));
  live(120);
  expect([asked.length, closes().length, widget.chart.vp.right]).toEqual([2, 430, 200]);
});

it('after the device slept, the day’s candle gets its real high and low', async () => {
  open({ tf: '1D' });
  const today: PortfolioCandles = [
    { t: series.align(Date.now(), '1D'), o: 100, h: 101, l: 99, c: 100, d: '2026-03-10' },
  ];
  await answer(today);
  vi.advanceTimersByTime(6 * HOUR);
  live(102);
  await answer(today.map((candle) => ({ ...candle, h: 130, l: 80 })));
  live(102);
  expect([asked.length, widget.chart.points()]).toMatchObject([2, [{ h: 130, l: 80, c: 102 }]]);
});

it('without a connection, the chart doesn’t request its candles again until there are current prices', async () => {
  open();
  await answer(upTo(NOW));
  vi.advanceTimersByTime(5 * MINUTE);
  widget.live(viewOf(100, false));
  expect(asked).toHaveLength(1);
  live(100);
  expect(asked).toHaveLength(2);
});

it('the chart shows its whole range again when closed days have added older history', async () => {
  open();
  await answer(upTo(NOW, 2));
  QZ.emit('days:closed', []);
  await answer(upTo(NOW));
  expect(widget.chart.vp?.bars).toBeGreaterThan(100);
});

it('candles that the diary no longer has are removed from the chart', async () => {
  open({ tf: '1h' });
  await answer(upTo(NOW));
  QZ.emit('days:closed', []);
  await answer(upTo(NOW, 2));
  expect(closes()).toHaveLength(2);
});

it('a partial response is requested once more, a failure is shown, and a removed chart leaves no timer behind', async () => {
  const partial = Object.assign(upTo(NOW), { partial: true as const });
  open();
  await answer(partial);
  vi.advanceTimersByTime(6 * SECOND);
  await answer(partial);
  vi.advanceTimersByTime(MINUTE);
  expect(asked).toHaveLength(2);

  widget.load();
  await answer(new Error('нет связи'));
  expect(widget.host.querySelector('.chart-note')?.textContent).toBe('Не удалось загрузить котировки: нет связи');
  widget.load();
  await answer(partial);
  widget.destroy();
  QZ.emit('days:closed', []);
  expect([asked.length, vi.getTimerCount()]).toEqual([4, 0]);
});

it('a chart that is empty after a failure tries again a minute later', async () => {
  open();
  await answer(new Error('нет связи'));
  live(100);
  expect(asked).toHaveLength(1);
  vi.advanceTimersByTime(MINUTE + SECOND);
  live(100);
  await answer(upTo(NOW + 1));
  expect([asked.length, closes().length, widget.host.querySelector('.chart-note')?.textContent]).toEqual([2, 400, '']);
});

it('a period in the past gets no live candle', async () => {
  app.period = { from: '2026-03-01', to: '2026-03-08' };
  open({ tf: '1m', range: 'CUSTOM' });
  await answer(upTo(NOW - 1, 2));
  live(120);
  expect(closes()).toEqual([100, 100]);
});
