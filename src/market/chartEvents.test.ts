import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { HOUR } from '../foundation/time/durations';
import type { chartEvents as ChartEvents } from './chartEvents';
import type { TradeOrLiquidation, EventSeries } from './events/events';

const outside = vi.hoisted(() => ({
  /** The responses of data sources. Each key is a part of the request's URL. */
  json: {} as Record<string, unknown>,
  server: {} as Record<string, (query: URLSearchParams) => unknown>,
  asked: [] as string[],
  listings: [] as { ex: string; sym: string; included: boolean }[],
  files: new Map<string, string>(),
}));

vi.mock('../foundation/net', () => ({
  net: {
    json: async (url: string) => {
      outside.asked.push(url);
      const found = Object.entries(outside.json).find(([part]) => url.includes(part));
      if (!found) throw new Error('no answer');
      return found[1];
    },
  },
}));
vi.mock('../foundation/store', () => ({
  store: {
    loadAux: (name: string) => JSON.parse(outside.files.get(name) ?? 'null'),
    saveAux: (name: string, value: unknown) => Boolean(outside.files.set(name, JSON.stringify(value))),
  },
}));
vi.mock('./ex', () => ({ ex: { listings: async () => ({ listings: outside.listings, failures: ['okx', 'gate'] }) } }));

const now = Date.parse('2024-03-05T10:30Z');
let chartEvents: typeof ChartEvents;

async function start(): Promise<void> {
  vi.resetModules();
  ({ chartEvents } = await import('./chartEvents'));
  const { QZ } = await import('../foundation/qz');
  QZ.server = {
    enabled: () => true,
    request: async (_: string, address: string) => {
      const [path = '', query] = address.split('?');
      outside.asked.push(path);
      const answer = outside.server[path];
      if (!answer) throw Object.assign(new Error('absent'), { status: 404 });
      return answer(new URLSearchParams(query));
    },
  } as never;
}

beforeEach(async () => {
  vi.useFakeTimers({ now });
  Object.assign(outside, { json: {}, server: {}, asked: [], listings: [] });
  outside.files.clear();
  await start();
});
afterEach(() => {
  vi.useRealTimers();
});

const fill = (a: number, T: number, p: number, q: number, m?: boolean): object => ({
  a,
  T,
  p: String(p),
  q: String(q),
  m,
});

describe('big trades', () => {
  it('executions of one order are combined into one trade, and no order is counted twice', async () => {
    const order = [fill(1, now, 100, 400, true), fill(2, now, 101, 350, true), fill(3, now, 102, 300, true)];
    outside.json['binance'] = [...order, fill(4, now - 5, 100, 1), fill(5, now - 5, 100, 2000, false)];
    const min = { bigtrades: { min: 90_000 } };
    const { bigtrades: first } = await chartEvents.load('binance:BTCUSDC', now - HOUR, now, min);
    expect(first).toMatchObject({ state: 'partial', source: 'Binance · spot', market: 'spot', recorded: false });
    expect(first?.events.map(({ side, usd, n }) => [side, usd, n])).toEqual([
      ['buy', 200_000, 1],
      ['sell', 105_950, 3],
    ]);
    expect(first?.events[1]?.price).toBeCloseTo(100.911, 3);

    // The next response lacks the order's first execution, so the combined trade gets another id. The order must not be
    // counted twice.
    vi.advanceTimersByTime(16_000);
    outside.json['binance'] = [...order.slice(1), fill(9, now + 9000, 100, 1000, false)];
    const { bigtrades: second } = await chartEvents.load('binance:BTCUSDC', now - HOUR, now + HOUR, min);
    expect(second?.events.map(({ usd }) => usd)).toEqual([200_000, 105_950, 100_000]);

    vi.advanceTimersByTime(5000);
    await start();
    outside.json = {};
    const { bigtrades: stored } = await chartEvents.load('binance:BTCUSDC', now - HOUR, now + HOUR, min);
    expect(stored).toMatchObject({ state: 'unavailable' });
    expect(stored?.events.map(({ usd }) => usd)).toEqual([200_000, 105_950, 100_000]);
  });

  it('trades for an average price come from all exchanges that are part of it', async () => {
    outside.listings = [
      { ex: 'mexc', sym: 'BTCUSDT', included: true },
      { ex: 'bybit', sym: 'BTCUSDT', included: true },
      { ex: 'binance', sym: 'BTCUSDT', included: false },
      { ex: 'kucoin', sym: 'BTC-USDT', included: true },
    ];
    outside.json['bybit'] = {
      retCode: 0,
      result: { list: [{ execId: 'x', time: now, price: '10', size: '5', side: 'Sell' }] },
    };
    outside.server['/bigtrades'] = () => ({ items: [[now - 10, 'buy', 10, 900, 3]], since: 5, keepDays: 30 });
    const { bigtrades } = await chartEvents.load('aggregate:BTCUSDT', now - HOUR, now, { bigtrades: {} });
    expect(bigtrades).toMatchObject({
      state: 'partial',
      source: 'Bybit · spot + Binance Futures',
      sources: ['bybit'],
      failedSources: ['okx', 'mexc'],
      recorded: true,
      since: 5,
      keepDays: 30,
      complete: false,
    });
    expect(bigtrades?.events.map(({ ex, side, usd }) => [ex, side, usd])).toEqual([
      ['binance-f', 'buy', 900],
      ['bybit', 'sell', 50],
    ]);
  });

  it('large trades of earlier days stay on the chart, however many small ones follow', async () => {
    outside.server['/bigtrades'] = () => ({ items: [[now - 72 * HOUR, 'buy', 100, 900_000, 3]] });
    outside.json['binance'] = [fill(1, now, 100, 5000, false)];
    let shown = await chartEvents.load('binance:BTCUSDT', 0, now, { bigtrades: { min: 100_000 } });
    for (let reading = 1; reading <= 7; reading++) {
      vi.advanceTimersByTime(16_000);
      outside.json['binance'] = Array.from({ length: 1000 }, (_, i) =>
        fill(1000 * reading + i, Date.now() - i, 100, 1, false),
      );
      shown = await chartEvents.load('binance:BTCUSDT', 0, now, { bigtrades: { min: 100_000 } });
    }
    expect(shown.bigtrades?.events.map(({ usd }) => usd)).toEqual([900_000, 500_000]);
  });

  it.each([
    ['TON', 'GRAM'],
    ['EOS', 'A'],
  ])('large trades and liquidations of %s are requested under its new ticker %s', async (before, after) => {
    vi.setSystemTime('2026-08-01');
    outside.json[`symbol=${after}USDT`] = [fill(1, Date.now(), 2, 100_000, false)];
    const coins: (string | null)[] = [];
    const record = (query: URLSearchParams): object => {
      coins.push(query.get('sym'));
      return { items: [], bars: [] };
    };
    Object.assign(outside.server, { '/bigtrades': record, '/liq/bars': record });
    const options = { bigtrades: {}, liquidations: { tf: HOUR } };
    const { bigtrades } = await chartEvents.load(`binance:${before}USDT`, Date.now() - HOUR, Date.now(), options);
    expect([bigtrades?.events.length, coins]).toEqual([1, [after, after]]);
  });

  it.each(['tv:NASDAQ:AAPL', 'binance:BTCEUR'])('big trades and liquidations of %s are unsupported', async (key) => {
    const loaded = await chartEvents.load(key, 0, now, { bigtrades: {}, liquidations: {} });
    expect([loaded.bigtrades?.state, loaded.liquidations?.state]).toEqual(['unsupported', 'unsupported']);
    expect(await chartEvents.load(key, now, 0, { bigtrades: {} })).toEqual({});
  });
});

describe('liquidations', () => {
  const wish = { liquidations: { tf: 30_000, scope: 'venue' as const } };

  it('sums for each interval are requested, only for the last intervals of a long range', async () => {
    let query = new URLSearchParams();
    outside.server['/liq/bars'] = (asked) => {
      query = asked;
      return { bars: [{ t: now - 60_000, side: 'long', usd: 500, price: 10, n: 2 }] };
    };
    const { liquidations } = await chartEvents.load('okx:BTC-USDT', now - 30_000 * 60_000, now, wish);
    expect(Object.fromEntries(query)).toMatchObject({ sym: 'BTC', ex: 'okx', tf: '60000' });
    expect((Number(query.get('to')) - Number(query.get('from'))) / 60_000).toBe(20_000);
    expect(liquidations).toMatchObject({
      state: 'partial',
      source: 'OKX · futures',
      bars: true,
      recorded: true,
      archiveComplete: true,
    });
    expect(liquidations?.events).toMatchObject([{ side: 'sell', usd: 500, n: 2 }]);
  });

  it('single liquidations are requested page by page from an older server, and sums only once', async () => {
    let id = 1000;
    outside.server['/liq'] = () => ({
      items: [0, 1].map(() => ({ id: id--, at: now - 1, usd: 5, price: 1, side: 'short', ex: 'okx', sym: 'BTC' })),
      more: true,
    });
    const first = await chartEvents.load('okx:BTC-USDT', now - HOUR, now, wish);
    expect(first.liquidations).toMatchObject({ archiveComplete: false, complete: false });
    expect(first.liquidations?.events).toHaveLength(10);
    outside.server['/liq'] = () => ({ items: [], more: false });
    const second = await chartEvents.load('okx:BTC-USDT', now - 2 * HOUR, now, wish);
    expect(second.liquidations).toMatchObject({ state: 'partial', archiveComplete: true, events: [] });
    expect(outside.asked.filter((path) => path === '/liq/bars')).toHaveLength(1);
  });
});

const minute = 60_000;
const event = (t: number, more: Partial<TradeOrLiquidation> = {}): TradeOrLiquidation => ({
  id: String(t),
  t,
  side: 'buy',
  price: 100,
  usd: 10,
  ex: 'x',
  sym: 'X',
  ...more,
});
const seriesOf = (events: TradeOrLiquidation[], more: Partial<EventSeries> = {}): EventSeries => ({
  state: 'partial',
  source: '',
  events,
  complete: false,
  from: null,
  to: null,
  ...more,
});

describe('trades and liquidations on candles', () => {
  const points = [0, 1, 2, 5].map((i) => ({ t: i * minute, h: 100, l: 95 }));

  it('trades of one candle, one side and nearly one price become one bubble', () => {
    const { at, count } = chartEvents.bubbles(
      seriesOf([
        event(1000),
        event(10_000, { price: 100.005, usd: 30 }),
        event(20_000, { price: 100.05 }),
        event(59_000, { side: 'sell' }),
        // This trade is between the end of a candle and the next one.
        event(3 * minute + 1),
        event(-1),
      ]),
      points,
      minute,
    );
    expect(count).toBe(4);
    expect(at.slice(1)).toEqual([null, null, null]);
    expect(at[0]?.map(({ side, usd, n }) => [side, usd, n])).toEqual([
      ['buy', 40, 2],
      ['buy', 10, 1],
      ['sell', 10, 1],
    ]);
    expect(at[0]?.[0]?.f).toBeCloseTo((0.08 * 10 + (1 / 6) * 30) / 40, 6);
    expect(at[0]?.[2]?.f).toBeCloseTo(0.92, 6);
  });

  it('a total is unknown for a candle that the data covers only in part', () => {
    const covered = { complete: true, from: 30_000, to: 6 * minute - 1 };
    const totals = chartEvents.buckets(
      seriesOf([event(2 * minute, { side: 'sell' }), event(5 * minute)], covered),
      points,
      minute,
    );
    expect(totals).toEqual({ buy: [null, 0, 0, 10], sell: [null, 0, 10, null], total: [null, 0, 10, 10] });
    expect(chartEvents.buckets(null, points).total).toEqual([null, null, null, null]);
  });

  it('liquidations are summed for each candle, and drawn within its prices', () => {
    const forced = seriesOf([
      event(0, { side: 'sell', price: 90 }),
      event(1, { side: 'sell', price: 80 }),
      event(2, { price: 97 }),
    ]);
    expect(chartEvents.dots(forced, points, minute)[0]).toEqual({
      long: { usd: 20, price: 95, n: 2, reported: 85 },
      short: { usd: 10, price: 97, n: 1 },
    });
  });
});
