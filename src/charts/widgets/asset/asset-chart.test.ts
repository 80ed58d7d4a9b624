// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { app } from '../../../app/app';
import { engine } from '../../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../../diary/fixture';
import * as bus from '../../../foundation/bus';
import { QZ } from '../../../foundation/qz';
import { store } from '../../../foundation/store';
import { DAY, HOUR, MINUTE, SECOND } from '../../../foundation/time/durations';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { AndroidAppRequiredError } from '../../../market/shares/history';
import { type LiveTrade, ticks } from '../../../market/ticks';
import type { Candle, Instrument } from '../../../market/types';
import { createDeferred, createMinuteCandles } from '../../fixture';
import { setStudyParams } from '../../indicators/study-params';
import { getVisibleStudyValues } from '../../indicators/study-values';
import type { StudyAndDrawingPlugin } from '../../kit/study-and-drawing-kit';
import { AssetChart } from './asset-chart';
import type { AssetChartOptions } from './types';

/** The current minute, counted from 1970. The fake clock starts ten seconds after its beginning. */
const NOW = Date.UTC(2026, 2, 10, 12) / MINUTE;
const SAP: Instrument = { src: 'tv', sym: 'XETR:SAP', key: 'tv:XETR:SAP' };

let asked: ReturnType<typeof createDeferred<Candle[]>>[];
let streams: Set<(batch: LiveTrade[]) => void>;
let widget: AssetChart;
let made = 0;

const upTo = (last: number, count = 400, price = 100): Candle[] =>
  createMinuteCandles(last - count + 1, count, price) as Candle[];
const last = () => widget.chart.points().at(-1);
const foot = () => widget.host.querySelector('.chart-note')?.textContent;

/** Opens a chart of a new trading pair, so that no test finds candles that an earlier test has cached. */
function open(options: AssetChartOptions = {}): void {
  widget = new AssetChart(document.createElement('div'), { sym: `C${++made}USDT`, tf: '1m', ...options });
}

async function answer(list: Candle[] | Error, request = asked.at(-1)): Promise<void> {
  if (list instanceof Error) request?.fail(list);
  else request?.give(list);
  await vi.advanceTimersByTimeAsync(0);
}

function quote(p: number, ts = Date.now()): void {
  app.quotes[widget.source.own.key] = { p, ts };
  widget.live();
}

function trade(p: number, t = Date.now()): void {
  for (const hear of streams) hear([{ t, p, q: 2, buy: true, id: String(t), ex: 'okx' }]);
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW * MINUTE + 10 * SECOND });
  engine.set(createDiary());
  delete app.tvq[SAP.sym];
  [asked, streams] = [[], new Set()];
  const files = new Map<string, string>();
  vi.spyOn(store, 'loadAux').mockImplementation((name) => JSON.parse(files.get(name) ?? 'null'));
  vi.spyOn(store, 'saveAux').mockImplementation((name, value) => Boolean(files.set(name, JSON.stringify(value))));
  vi.spyOn(candles, 'rangeCached').mockReturnValue([]);
  vi.spyOn(candles, 'direct').mockResolvedValue([]);
  vi.spyOn(candles, 'range').mockImplementation(() => (asked[asked.length] = createDeferred<Candle[]>()).answer);
  vi.spyOn(ex, 'price').mockResolvedValue(105);
  vi.spyOn(ticks, 'open').mockImplementation((_, hear) => {
    streams.add(hear);
    return { close: () => streams.delete(hear), exchange: () => 'okx' };
  });
});

afterEach(() => {
  widget.destroy();
  delete QZ.alerts;
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe('loading', () => {
  it('ignores candles of the previous timeframe, whenever they arrive', async () => {
    open();
    await answer(upTo(NOW));
    widget.setTf('5m');
    widget.setTf('1h');
    await answer(upTo(NOW, 30), asked[1]);
    quote(101);
    expect([widget.chart.points().length, foot()]).toEqual([0, 'Загрузка…']);
    await answer(upTo(NOW, 20));
    expect([widget.chart.points().length, foot()]).toEqual([20, `Средняя цена бирж · C${made}USDT · 1ч`]);
  });

  it('shows cached candles while they are recent, and keeps them when the data source fails', async () => {
    open({ sym: 'OLDUSDT' });
    await answer(upTo(NOW));
    vi.advanceTimersByTime(5 * HOUR);
    widget.load();
    await answer(new Error('no line'));
    expect(widget.chart.points()).toHaveLength(400);
    expect(foot()).toBe('Средняя цена бирж · OLDUSDT · из архива на устройстве');
    expect([widget.tradePrice(), widget.hasCurrentPrice()]).toEqual([100, false]);
    vi.advanceTimersByTime(2 * HOUR);
    widget.load();
    expect(widget.chart.points()).toHaveLength(0);
  });

  it('remembers the chosen exchange, and updates the chart only with its price', async () => {
    open({ sym: 'SOLUSDT' });
    widget.setVenue({ ex: 'okx', sym: 'SOL-USDT' });
    widget.destroy();
    open({ sym: 'SOLUSDT' });
    await answer(upTo(NOW));
    quote(99);
    expect([widget.sourceLabel(), last()?.c]).toEqual(['OKX · SOL-USDT', 105]);
    widget.setVenue(null);
    expect(store.loadAux('qz-venue')).toEqual({});
  });

  it('shows the average instead of a chosen exchange only while the exchange refuses the region', async () => {
    open({ tf: '1h' });
    widget.setVenue({ ex: 'okx', sym: 'X-USDT' });
    widget.inst.fallback = 'aggregate';
    await answer(upTo(NOW));
    ex.block('okx');
    vi.advanceTimersByTime(2 * MINUTE);
    quote(101);
    const whileRefused = asked.length;
    ex.unblock('okx');
    quote(102);
    expect(asked.length - whileRefused).toBe(1);
  });

  it('shows the liquidations of the chosen exchange, if the indicator is limited to it', async () => {
    const asked: string[] = [];
    const request = async (_: string, path: string) => void asked.push(path);
    Object.assign(QZ, { server: { enabled: () => true, request } });
    Object.assign(engine.get()?.settings ?? {}, { chartStudies: ['liqmap'] });
    setStudyParams('liqmap', { scope: 'venue' });
    open({ fullscreen: true });
    widget.setVenue({ ex: 'okx', sym: 'X-USDT' });
    await answer(upTo(NOW));
    getVisibleStudyValues(widget.kit as StudyAndDrawingPlugin, widget.chart.points());
    delete QZ.server;
    expect(asked[0]).toMatch(/^\/liq\/bars\?.*&ex=okx&/);
  });

  it('shows the daily prices and alerts of a share in the currency in which it is quoted', async () => {
    const share = createCoin('SAP', { source: 'tv', tv: SAP.sym, cur: 'EUR', sym: null });
    const ops = [createOperation('2026-03-08', 'deposit', { asset: 'SAP', qty: 1, price: 250 })];
    engine.set(createDiary({ assets: [share], ops, days: [createClosedDay('2026-03-08', { SAP: 250 })] }));
    engine.setFxLive('EUR', 'cb', { value: 0.8, date: '2026-03-09' });
    const rules = [{ id: 'a', type: 'price', enabled: true, asset: 'SAP', cond: 'below', value: 225 }];
    Object.assign(QZ, { alerts: { list: () => rules, idInOpen: () => 'SAP' } });
    open({ inst: SAP, assetId: 'SAP' });
    await answer(new Error('no line'));
    expect([last()?.c, widget.tradePrice()]).toEqual([200, null]);
    expect(widget.chart.data?.refLines).toMatchObject([{ v: 180, label: '🔔 Оповещение ≤ 180,00' }]);
    expect(foot()).toBe('Источник недоступен — дневные цены из истории Виджет TradingView');
    rules.pop();
    widget.live();
    expect(widget.chart.data?.refLines).toEqual([]);
  });

  it('adjusts the daily prices for a share split', async () => {
    const share = createCoin('SAP', { source: 'tv', tv: SAP.sym, cur: 'USD', sym: null });
    const bought = createOperation('2026-03-06', 'deposit', { asset: 'SAP', qty: 1, price: 250 });
    const split = createOperation('2026-03-08', 'adjust', { asset: 'SAP', value: 10, times: 10, time: '00:00' });
    const days = [createClosedDay('2026-03-07', { SAP: 250 }), createClosedDay('2026-03-08', { SAP: 25 })];
    engine.set(createDiary({ assets: [share], ops: [bought, split], days }));
    open({ inst: SAP, assetId: 'SAP' });
    await answer(new Error('no line'));
    expect(widget.chart.points().map(({ c }) => c)).toEqual([25, 25]);
  });

  it('says why there is no data', async () => {
    const said = () => widget.host.querySelector('.chart-empty')?.textContent;
    open({ inst: SAP });
    await answer(new AndroidAppRequiredError());
    widget.chart.render();
    expect([said(), foot()]).toEqual([
      'История TradingView доступна в приложении Android',
      'Нет данных Виджет TradingView',
    ]);
    open({ inst: SAP });
    await answer(new Error('no line'));
    widget.chart.render();
    expect([said(), foot()]).toEqual(['Источник данных недоступен', 'Нет данных: no line Виджет TradingView']);
  });

  it('tries again after a failure, at most once a minute while prices arrive', async () => {
    open();
    await answer(new Error('no line'));
    quote(100);
    expect(asked).toHaveLength(1);
    vi.advanceTimersByTime(MINUTE + SECOND);
    quote(100);
    await answer(upTo(NOW + 1));
    expect([asked.length, last()?.c]).toEqual([2, 100]);
    expect(foot()).toContain('Средняя цена бирж');
  });

  it('starts at midnight UTC once an indicator needs the whole day', async () => {
    const { storeEnabledStudies } = await import('../../indicators/enabled-studies');
    const { refreshStudies } = await import('../../indicators/refresh-studies');
    open({ fullscreen: true, bare: true });
    await answer(upTo(NOW));
    storeEnabledStudies(['vwap']);
    refreshStudies();
    expect(vi.mocked(candles.range).mock.calls.map(([, , from]) => from % DAY === 0)).toEqual([false, true]);
  });

  it('starts earlier by the length of the longest average, so that the average has values from the first visible candle', async () => {
    const { storeEnabledStudies } = await import('../../indicators/enabled-studies');
    const { refreshStudies } = await import('../../indicators/refresh-studies');
    storeEnabledStudies([]);
    open({ fullscreen: true, bare: true });
    await answer(upTo(NOW));
    storeEnabledStudies(['sma20', 'sma200']);
    refreshStudies();
    const [first, second] = vi.mocked(candles.range).mock.calls.map(([, , from]) => from / MINUTE);
    expect((first ?? 0) - (second ?? 0)).toBeCloseTo(200, 0);
  });
});

describe('live prices', () => {
  beforeEach(async () => {
    open();
    await answer(upTo(NOW));
  });

  it('change only the candle of the time at which they were received', () => {
    quote(90, NOW * MINUTE - 1);
    expect(last()).toMatchObject({ l: 100, c: 100 });
    quote(102);
    vi.advanceTimersByTime(MINUTE);
    widget.live();
    expect(last()).toMatchObject({ t: NOW * MINUTE, h: 102, c: 102 });
  });

  it('open the next candle, and the finished candle is replaced by that of the data source', async () => {
    const told = { t: NOW * MINUTE, o: 100, h: 104, l: 97, c: 101, v: 55 };
    vi.mocked(candles.direct).mockResolvedValue([told]);
    const view = (widget.chart.vp = { right: 300, bars: 50 });
    vi.advanceTimersByTime(MINUTE);
    quote(103);
    await vi.advanceTimersByTimeAsync(5 * SECOND);
    expect(widget.chart.points().slice(-2)).toMatchObject([told, { o: 100, h: 103, c: 103 }]);
    expect(view.right).toBe(300);
  });

  it('reload the chart after the device slept and keep older candles, but do not reload again if the clock is ahead', async () => {
    vi.advanceTimersByTime(30 * MINUTE);
    for (let tick = 0; tick < 7; tick++) {
      quote(101);
      await answer(upTo(NOW + 20));
      vi.advanceTimersByTime(2 * SECOND);
    }
    expect([asked.length, widget.chart.points().length, last()?.c]).toEqual([2, 420, 100]);
  });

  it('after the device slept complete a running candle with its real high and low', async () => {
    widget.setTf('1D');
    const today = { t: NOW * MINUTE - 12 * HOUR, o: 100, h: 101, l: 99, c: 100, v: 1 };
    await answer([today]);
    vi.mocked(candles.direct).mockResolvedValue([{ ...today, h: 130, l: 80 }]);
    vi.advanceTimersByTime(6 * HOUR);
    quote(102);
    await vi.advanceTimersByTimeAsync(5 * SECOND);
    expect(last()).toMatchObject({ h: 130, l: 80, c: 102 });
  });

  it('follow trades, adjusted to the price level of the chart, unless the trades are old or of another market', () => {
    trade(101);
    vi.advanceTimersByTime(1);
    trade(150);
    trade(102.01);
    trade(103, Date.now() - 9 * SECOND);
    vi.advanceTimersByTime(200);
    expect(last()?.c).toBeCloseTo(101);
    quote(108);
    expect(last()?.c).toBe(108);
  });

  it('that are old never replace the close that the data source has just returned', async () => {
    vi.advanceTimersByTime(30 * MINUTE);
    quote(98, Date.now() - 20 * MINUTE);
    widget.setTf('4h');
    await answer(upTo(NOW));
    widget.live();
    expect(last()).toMatchObject({ l: 100, c: 100 });
  });

  it('take the level of the first quote at once, and approach that of later quotes gradually', () => {
    trade(102);
    vi.advanceTimersByTime(1);
    quote(102);
    expect(last()?.c).toBeCloseTo(102);
    quote(103);
    expect(last()?.c).toBeCloseTo(102.3);
  });

  it('can be used for trading only after a quote has given the price level of the trades', () => {
    trade(102);
    vi.advanceTimersByTime(1);
    expect([last()?.c, widget.hasCurrentPrice()]).toEqual([100, false]);
    quote(102);
    trade(103);
    vi.advanceTimersByTime(200);
    expect([last()?.c, widget.tradePrice(), widget.hasCurrentPrice()]).toEqual([103, 103, true]);
  });

  it('build one-second candles from trades when there is no history', async () => {
    widget.setTf('1s');
    await answer(new Error('no line'));
    expect(foot()).toBe('Ждём сделки…');
    trade(100);
    trade(101);
    trade(99, Date.now() + SECOND);
    expect(widget.chart.points()).toMatchObject([{ o: 100, c: 101, v: 4 }, { c: 99 }]);
  });

  it('stop while the chart is off the page, and continue in the same view', async () => {
    widget.setVenue({ ex: 'okx', sym: 'X-USDT' });
    await answer(upTo(NOW));
    const before = [streams.size, widget.chart.points()[0]?.t];
    widget.rest();
    vi.advanceTimersByTime(3 * MINUTE);
    expect([streams.size, vi.getTimerCount()]).toEqual([0, 0]);
    widget.wake();
    await answer(upTo(NOW + 3));
    expect([streams.size, widget.chart.points()[0]?.t]).toEqual(before);
    expect(last()?.t).toBe((NOW + 3) * MINUTE);
  });

  it('stop when the chart is removed, without a remaining timer, stream or late response', async () => {
    widget.setVenue({ ex: 'okx', sym: 'X-USDT' });
    await answer(upTo(NOW));
    await vi.advanceTimersByTimeAsync(51 * SECOND);
    trade(105);
    widget.load(true);
    widget.destroy();
    await answer(upTo(NOW + 1));
    expect([vi.getTimerCount(), streams.size, widget.host.querySelector('canvas')]).toEqual([0, 0, null]);
  });
});

it('a removed full-screen chart with indicators and a selected drawing leaves no listener behind', async () => {
  const listening = new Set<object>();
  const { on } = bus;
  vi.spyOn(bus, 'on').mockImplementation((name, listener) => {
    const stop = on(name, listener);
    listening.add(stop);
    return () => void (listening.delete(stop) && stop());
  });
  const added = [document, window].map((target) => vi.spyOn(target, 'addEventListener'));
  const unobserved = vi.spyOn(ResizeObserver.prototype, 'disconnect');
  open({ fullscreen: true });
  await answer(upTo(NOW));
  widget.kit?.addLine(100);
  expect(listening.size).toBeGreaterThan(0);
  widget.destroy();
  expect([listening.size, ...added.map(({ mock }) => mock.calls.length)]).toEqual([0, 0, 0]);
  expect(unobserved).toHaveBeenCalled();
  widget.host.querySelector<HTMLElement>('[data-atf="1h"]')?.click();
  expect(widget.state.tf).toBe('1m');
});

it('a market with sessions opens on its last candles, and the data source is asked whether a new candle has begun', async () => {
  open({ inst: { ...SAP, key: 'tv:closed' } });
  await answer(upTo(NOW - 600));
  expect(widget.chart.vp?.bars).toBeGreaterThan(100);
  const tell = (p: number): number => {
    app.tvq[SAP.sym] = { p, ts: Date.now(), tradedAt: Date.now() } as never;
    widget.live();
    return asked.length;
  };
  expect(tell(101)).toBe(1);
  vi.advanceTimersByTime(61 * SECOND);
  expect([tell(100), tell(101), last()?.c]).toEqual([1, 2, 100]);
});

it.each([
  ['open', 12, 2],
  ['closed', 22, 1],
])(
  'while the exchange is %s, a price of a later hour reloads a new chart as often as useful',
  async (_, hour, loads) => {
    vi.setSystemTime(Date.UTC(2026, 2, 10, hour));
    open({ inst: { ...SAP, key: `tv:${hour}` }, tf: '1h' });
    await answer(upTo(NOW - 600));
    vi.advanceTimersByTime(61 * SECOND);
    app.tvq[SAP.sym] = { p: 101, ts: Date.now(), tradedAt: Date.now() } as never;
    widget.live();
    expect(asked).toHaveLength(loads);
  },
);

it('the button of the average price appears once there is an average, and shows the current one', () => {
  let average: number | null = null;
  open({ avg: () => average });
  const button = widget.host.querySelector<HTMLElement>('[data-aavg]');
  expect(button?.hidden).toBe(true);
  for (average of [150, 160]) {
    widget.refreshLines();
    expect([button?.hidden, button?.textContent]).toEqual([false, expect.stringContaining(String(average))]);
  }
});
