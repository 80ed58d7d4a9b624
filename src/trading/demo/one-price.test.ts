// @vitest-environment happy-dom
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { createMinuteCandles } from '../../charts/fixture';
import type { AssetChartOptions } from '../../charts/widgets/asset/types';
import { openTestDiary } from '../../charts/indicators/fixture';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { type LiveTrade, ticks } from '../../market/ticks';
import type { Candle } from '../../market/types';
import '../chartTrade';
import type { OrderType, Side } from '../account/types';
import { paperModule } from '../paper';
import { TradingService } from './trading-service';

const NOW = Date.UTC(2026, 2, 10, 12);
/** The price on each exchange relative to the average. */
const DEAR: Readonly<Record<string, number>> = { okx: 1.04, bingx: 0.96 };

let hearers: Set<(batch: LiveTrade[]) => void>;
let price: number;
let widgets: AssetChart[];
let tests = 0;

function openChart(options: AssetChartOptions = {}): AssetChart {
  const widget = new AssetChart(document.createElement('div'), { sym: `C${tests}USDT`, tf: '1m', ...options });
  widgets.push(widget);
  return widget;
}

function trade(p = price, t = Date.now()): void {
  for (const hear of hearers) hear([{ t, p, q: 1, buy: true, id: `${t}:${p}`, ex: 'okx' }]);
}

function quote(p = price): void {
  app.quotes[`aggregate:C${tests}USDT`] = { p, ts: Date.now() };
  QZ.emit('quotes');
  for (const widget of widgets) widget.live();
}

const pass = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  openTestDiary();
  [hearers, widgets, price] = [new Set(), [], 100];
  tests++;
  vi.spyOn(store, 'loadAux').mockReturnValue(null);
  vi.spyOn(store, 'saveAux').mockReturnValue(true);
  vi.spyOn(candles, 'rangeCached').mockReturnValue([]);
  vi.spyOn(candles, 'direct').mockResolvedValue([]);
  vi.spyOn(candles, 'range').mockImplementation(async ({ src }) => {
    const now = Math.floor(Date.now() / MINUTE);
    return createMinuteCandles(now - 99, 100, price * (DEAR[src] ?? 1)) as Candle[];
  });
  vi.spyOn(ex, 'price').mockImplementation(async (key) => price * (DEAR[ex.parse(key).ex] ?? 1));
  vi.spyOn(ticks, 'open').mockImplementation((_, hear) => {
    hearers.add(hear);
    return { close: () => hearers.delete(hear), exchange: () => 'okx' };
  });
});

afterEach(() => {
  for (const widget of widgets) widget.destroy();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** Returns the profit of all trades, computed from the fills and the current value of the position. */
function earned(now: number): number {
  let [money, held] = [0, 0];
  for (const { side, qty, price: paid, fee } of paperModule.demo().d.fills) {
    const bought = side === 'buy' ? qty : -qty;
    money -= bought * paid + fee;
    held += bought;
  }
  return money + held * now;
}

function openDesk(fee = 0, tf = '1m'): TradingService {
  const tradingService = new TradingService(openChart({ tf }).tradeCtx());
  paperModule.demo().fund(1000);
  paperModule.demo().setFee(fee);
  return tradingService;
}

it.each(['1m', 'M1'])('trades that arrive before the quotes give nobody a free profit: %s', async (tf) => {
  const tradingService = openDesk(0, tf);
  await pass(0);
  for (let round = 0; round < 4; round++) {
    quote();
    trade();
    await pass(SECOND);
    price *= 1.004;
    trade();
    await pass(SECOND);
    expect(tradingService.mkt).toBeCloseTo(price);
    tradingService.placeOrder({ side: 'buy', qty: 5, tp: price * 1.002 });
    trade();
    await pass(5 * SECOND);
    expect(earned(tradingService.mkt ?? 0)).toBeCloseTo(0);
    paperModule.demo().close(tradingService.key, tradingService.mkt);
  }
  expect(paperModule.demo().d.cash).toBeCloseTo(1000);
});

it('the buttons show the price at which orders are filled, also between quotes and on the chart of another exchange', async () => {
  const widget = openChart({ fullscreen: true });
  const tradingService = new TradingService(widget.tradeCtx());
  await pass(0);
  quote();
  widget.setTrade(true);
  trade();
  await pass(SECOND);
  for (const venue of [null, { ex: 'okx', sym: 'X-USDT' }]) {
    widget.setVenue(venue);
    await pass(SECOND);
    price += 0.5;
    trade();
    await pass(300);
    expect(tradingService.mkt).toBeCloseTo(price);
    const buttons = Array.from(widget.host.querySelectorAll('[data-twside] small'), (shown) => shown.textContent);
    expect(buttons).toEqual([tradingService.fmt(price), tradingService.fmt(price)]);
  }
});

it('late quotes do not move the price back and forth, which a user could exploit', async () => {
  const tradingService = openDesk();
  await pass(0);
  quote();
  trade();
  await pass(5 * SECOND);
  quote();
  const old = price;
  price *= 1.01;
  trade();
  for (const told of [old, old, price]) {
    await pass(2 * SECOND);
    quote(told);
    expect(tradingService.mkt).toBeCloseTo(price);
  }
});

it('the price of a position follows trades while a panel can close the position, even if its chart is closed', async () => {
  const tradingService = openDesk();
  await pass(0);
  quote();
  tradingService.placeOrder({ side: 'buy', qty: 5 });
  const chart = widgets.pop() as AssetChart;
  const panel = paperModule.panel(document.createElement('div'), chart.tradeCtx());
  chart.destroy();
  trade();
  await pass(SECOND);
  price *= 1.01;
  trade();
  await pass(SECOND);
  expect(paperModule.livePrice(tradingService.key)).toBeCloseTo(price);
  panel.destroy();
  expect(hearers.size).toBe(0);
});

it('a price without an update for a while is still shown, but no order is filled at it', async () => {
  const tradingService = openDesk();
  await pass(0);
  quote();
  await pass(30 * SECOND);
  expect(tradingService.mkt).toBe(100);
  await pass(10 * SECOND);
  expect([
    tradingService.price,
    tradingService.mkt,
    tradingService.getTradablePrice(tradingService.key),
    tradingService.getWithdrawalPrice(tradingService.key),
  ]).toEqual([100, null, null, null]);
});

it('the chart of another exchange fills no order and changes no trading price, but names the price used for trading', async () => {
  const tradingService = openDesk();
  await pass(0);
  quote();
  expect(widgets[0]?.priceName()).toBe('');
  tradingService.placeOrder({ side: 'buy', qty: 5, sl: 99 });
  for (const exchange of ['bingx', 'okx']) {
    widgets[0]?.setVenue({ ex: exchange, sym: 'X-USDT' });
    await pass(SECOND);
    expect(widgets[0]?.chart.points().at(-1)?.c).toBe(100 * (DEAR[exchange] ?? 1));
    expect([tradingService.mkt, widgets[0]?.priceName()]).toEqual([100, 'Средняя цена бирж']);
  }
  expect(paperModule.demo().d.fills).toHaveLength(1);
});

type Act = (widget: AssetChart, tradingService: TradingService) => unknown;

const amount = fc.double({ min: -1, max: 1, noNaN: true });
const acts: fc.Arbitrary<Act> = fc.oneof(
  amount.map((share) => () => {
    price *= 1 + share / 100;
    trade();
  }),
  amount.map((share) => () => quote(price * (1 + share / 200))),
  fc.constant(() => trade(price * 0.98, Date.now() - 4 * SECOND)),
  fc.integer({ min: 1, max: 20_000 }).map((ms) => () => pass(ms)),
  fc.constantFrom('okx', 'bingx', null).map(
    (id): Act =>
      (widget) =>
        widget.setVenue(id && { ex: id, sym: 'X-USDT' }),
  ),
  fc.constantFrom('1s', '1m', '1h', 'M1').map(
    (tf): Act =>
      (widget) =>
        widget.setTf(tf),
  ),
  fc
    .record({
      side: fc.constantFrom<Side[]>('buy', 'sell'),
      type: fc.constantFrom<OrderType[]>('market', 'limit', 'stop'),
      qty: fc.constantFrom(1, 2, 3),
      away: amount,
      bracket: amount,
    })
    .map(({ away, bracket, ...wish }): Act => (_, tradingService) => {
      const level = (tradingService.price ?? 0) * (1 + away / 100);
      tradingService.placeOrder({ ...wish, price: level, [away > 0 ? 'tp' : 'sl']: level * (1 + bracket / 100) });
    }),
  fc.constant((_: AssetChart, { account, key, mkt }: TradingService) => account.close(key, mkt)),
);

it('whatever the market and the user do, an account gains only from price changes of its position', async () => {
  const sequence = fc.array(fc.tuple(fc.boolean(), acts), { minLength: 20, maxLength: 60 });
  await fc.assert(
    fc.asyncProperty(sequence, async (steps) => {
      tests++;
      openTestDiary();
      const desks = [openDesk(0.1), new TradingService(openChart().tradeCtx())] as const;
      await pass(0);
      quote();
      for (const [second, act] of steps) {
        const before = desks[0].price ?? 0;
        const held = paperModule.demo().position(desks[0].key)?.qty ?? 0;
        const had = earned(before);
        await act(widgets.at(second ? -1 : -2) as AssetChart, desks[second ? 1 : 0]);
        const now = desks[0].price ?? 0;
        expect(desks[1].price).toBe(now);
        expect(earned(now)).toBeLessThanOrEqual(had + held * (now - before) + 1e-6);
        expect(paperModule.demo().d.cash + paperModule.demo().unrealized(desks[0].key, now)).toBeCloseTo(
          1000 + earned(now),
          4,
        );
      }
      for (const widget of widgets.splice(0)) widget.destroy();
    }),
    { numRuns: 50 },
  );
});
