import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { engine as Engine } from '../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../diary/fixture';
import type { Asset } from '../diary/types';
import type { Namespace } from '../foundation/qz';
import { addDays } from '../foundation/time/days';
import { HOUR } from '../foundation/time/durations';
import { isExchangeOrAverage, getPricingMarketKey } from './exchanges/exchanges';
import type { series as Series } from './series';
import type { Candle } from './types';
import type { clearHourlyCandleCache } from './portfolio/hourly-candles';
import type { PortfolioCandle } from './portfolio/valuation';

const device = process.env['TZ'];
const ETH = 'aggregate:ETHUSDT';
const BTC = 'aggregate:BTCUSDT';

interface Call {
  key: string;
  tf: string;
  from: number;
  to: number;
}

const market = vi.hoisted(() => ({
  calls: [] as Call[],
  answer: null as ((call: Call) => unknown) | null,
  files: new Map<string, string>(),
  /** The beginning of 5 March in the time zone in which the portfolio was opened. */
  fifth: 0,
}));

vi.mock('../foundation/native', () => ({ native: { available: false, has: () => false, sync: () => undefined } }));
vi.mock('../foundation/store', () => ({
  store: {
    loadAux: (name: string) => JSON.parse(market.files.get(name) ?? 'null'),
    saveAux: (name: string, value: unknown) => Boolean(market.files.set(name, JSON.stringify(value))),
    clearAux: (name: string) => market.files.delete(name),
  },
}));
vi.mock('./ex', () => ({
  ex: {
    srvOn: () => true,
    klinesRange: async (key: string, tf: string, from: number, to: number) => {
      const call = { key, tf, from, to };
      market.calls.push(call);
      return market.answer?.(call) ?? trade(call);
    },
  },
}));

/** Converts a date and time in the device's time zone to milliseconds since 1970. */
const at = (text: string): number => new Date(text).getTime();

/**
 * Returns the simulated market's candles. Ether costs 100 dollars at the beginning of 5 March and rises by a dollar an
 * hour. Bitcoin costs 40 000 dollars until the beginning of 5 March and 50 000 afterwards.
 */
function trade({ key, tf, from, to }: Call): Candle[] {
  const step = tf === '1h' ? HOUR : 60_000;
  const price = (t: number): number => {
    const hours = (t - market.fifth) / HOUR;
    if (key === BTC) return hours > 0 ? 50_000 : 40_000;
    return 100 + hours;
  };
  const list: Candle[] = [];
  for (let t = Math.ceil(from / step) * step; t < to && t <= Date.now(); t += step) {
    const end = price(Math.min(Date.now(), t + step));
    list.push({ t, o: price(t), h: end + 1, l: price(t) - 1, c: end, v: 1 });
  }
  return list;
}

/**
 * Returns a bitcoin price that rises by 300 dollars an hour. The highs and lows of the candles in `risingBitcoin` are
 * 900 dollars away from it.
 */
const bitcoinAt = (t: number): number => 40_000 + (300 * (t - market.fifth)) / HOUR;
const risingBitcoin = ({ key, tf, from, to }: Call): Candle[] | null => {
  const step = { '1m': 60_000, '5m': 300_000, '15m': 900_000 }[tf] ?? HOUR;
  if (key !== BTC) return null;
  const list: Candle[] = [];
  for (let t = Math.ceil(from / step) * step; t < to && t <= Date.now(); t += step) {
    const [o, c] = [bitcoinAt(t), bitcoinAt(Math.min(Date.now(), t + step))];
    list.push({ t, o, h: c + 900, l: o - 900, c, v: 1 });
  }
  return list;
};
/** Returns the value of 0.2 BTC and 40 ETH in bitcoin at a time, if bitcoin's price is `bitcoinAt`. */
const worthAt = (t: number): number => 0.2 + (40 * (100 + (t - market.fifth) / HOUR)) / bitcoinAt(t);

let series: typeof Series;
let engine: typeof Engine;
let QZ: Namespace;
let forgetPastHours: typeof clearHourlyCandleCache;

/**
 * Creates a diary with a deposit of 1000 dollars on 4 March. On 5 March one ETH is bought at 12:20, and 50 dollars are
 * deposited at 15:10.
 */
function history(): ReturnType<typeof createDiary> {
  return createDiary({
    ops: [
      createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1, time: '09:30' }),
      createOperation('2024-03-05', 'buy', { asset: 'ETH', qty: 1, price: 100, fund: 'USDT', time: '12:20' }),
      createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 50, price: 1, time: '15:10' }),
    ],
    // 5 March was closed at a price of 120 for ETH, although the market price was 124.
    days: [
      createClosedDay('2024-03-04', {}, { fxs: { EUR: 0.9 } }),
      createClosedDay('2024-03-05', { ETH: 120 }, { fxs: { EUR: 0.8 } }),
    ],
  });
}

async function start(doc = history()): Promise<void> {
  vi.resetModules();
  market.fifth = at('2024-03-05T00:00');
  ({ engine } = await import('../diary/engine'));
  ({ series } = await import('./series'));
  ({ clearHourlyCandleCache: forgetPastHours } = await import('./portfolio/hourly-candles'));
  ({ QZ } = await import('../foundation/qz'));
  QZ.ex = { is: isExchangeOrAverage, marketKey: getPricingMarketKey } as never;
  engine.set(doc);
  const prices = { ETH: { p: 140 } };
  QZ.app = { live: engine.liveView(prices), prices, quotes: {}, tvq: {}, quoteList: () => [] } as never;
}

beforeEach(async () => {
  process.env['TZ'] = 'Europe/Berlin';
  vi.useFakeTimers({ now: at('2024-03-06T10:30') });
  Object.assign(market, { calls: [], answer: null });
  market.files.clear();
  await start();
});
afterEach(() => {
  vi.useRealTimers();
});
afterAll(() => {
  if (device === undefined) delete process.env['TZ'];
  else process.env['TZ'] = device;
});

const find = (list: readonly PortfolioCandle[], text: string): PortfolioCandle | undefined =>
  list.find(({ t }) => t === at(text));
const asked = (key = ETH): string[] =>
  market.calls
    .filter((call) => call.key === key)
    .map(({ from, to }) => `${new Date(from).toLocaleString('sv')} ${new Date(to).toLocaleString('sv')}`);
const later = (ms: number): void => void vi.setSystemTime(Date.now() + ms);

/**
 * Returns the correction of the portfolio's value at an hour of 5 March. The day was closed at 1070 dollars, but market
 * prices give 950 + 124 = 1074, so the difference of 4 dollars is spread over the day.
 */
const glide = (hour: number): number => (-4 * hour) / 24;

const everyHour = async () => [
  await series.portfolio('1h'),
  await series.portfolio('1D'),
  await series.portfolio('4h'),
];

describe('hourly candles of the portfolio', () => {
  it('a long history is computed in several steps, with the same candles as in one', async () => {
    const whole = await series.portfolio('1h');
    engine.get()?.assets.push(...Array.from({ length: 4000 }, (_, i) => createCoin(`C${i}`)));
    engine.rebuild();
    expect(series.portfolioCached('1h')).toBeNull();
    // Real timers let the pauses between the steps pass, while the date stays the same.
    const now = Date.now();
    vi.useRealTimers();
    vi.setSystemTime(now);
    expect(await series.portfolioStored('1h')).toEqual([...whole]);
  });

  it('each hour has the value of what was held then, and each day ends at its closing value', async () => {
    const hours = await series.portfolio('1h');
    expect(find(hours, '2024-03-05T11:00')).toMatchObject({
      o: 1000 + glide(12),
      c: 1000 + glide(12),
      d: '2024-03-05',
    });
    expect(find(hours, '2024-03-05T12:00')).toMatchObject({
      o: 900 + 112 + glide(13),
      h: 900 + 114 + glide(13),
      l: 900 + 111 + glide(13),
      c: 900 + 113 + glide(13),
    });
    expect(find(hours, '2024-03-05T14:00')?.c).toBeCloseTo(900 + 115 + glide(15), 9);
    expect(find(hours, '2024-03-05T15:00')?.c).toBeCloseTo(950 + 116 + glide(16), 9);
    expect(find(hours, '2024-03-05T23:00')?.c).toBeCloseTo(1070, 9);
    expect(hours.at(-1)).toMatchObject({ t: at('2024-03-06T10:00'), live: true });
    expect(hours.at(-1)?.c).toBeCloseTo(950 + 134.5, 9);
    expect(hours.filter(({ live }) => live)).toHaveLength(1);
  });

  it('a coin that was bought and sold within a day counts in the hours in which it was held', async () => {
    const doc = history();
    const trade = { asset: 'BTC', qty: 0.01, price: 50_000, fund: 'USDT' };
    doc.ops.push(
      createOperation('2024-03-05', 'buy', { ...trade, time: '13:10' }),
      createOperation('2024-03-05', 'sell', { ...trade, time: '16:30' }),
    );
    await start(doc);
    await series.ensureHourly();
    const hours = await series.portfolio('1h', at('2024-03-05T13:00'), at('2024-03-05T18:00'));
    expect(hours.map(({ l }) => Math.round(l))).toEqual([1010, 1010, 1061, 1062, 1063]);
  });

  it('a coin that no exchange lists any more counts at its purchase price, and the chart doesn’t wait for its prices', async () => {
    const doc = history();
    doc.assets.push(createCoin('OLD'));
    const trade = { asset: 'OLD', qty: 10, price: 50, fund: 'USDT' };
    doc.ops.push(
      createOperation('2024-03-05', 'buy', { ...trade, time: '13:10' }),
      createOperation('2024-03-05', 'sell', { ...trade, time: '16:30' }),
    );
    await start(doc);
    const unlisted = Object.assign(new Error('unknown'), { code: 'bad_symbol' });
    market.answer = ({ key }) => (key.includes('OLD') ? Promise.reject(unlisted) : null);
    await series.ensureHourly();
    const hours = series.portfolioCached('1h', at('2024-03-05T12:00'), at('2024-03-05T18:00'));
    expect(hours?.map(({ c }) => Math.round(c))).toEqual([1011, 1012, 1013, 1063, 1064, 1065]);
  });

  it.each([
    ['nothing', 950, 0],
    ['its debt', 952, -2],
  ])('the portfolio ends at %s on the day on which everything was withdrawn', async (_, dollars, left) => {
    const doc = history();
    const all = { USDT: dollars, ETH: 1 };
    for (const [asset, qty] of Object.entries(all))
      doc.ops.push(createOperation('2024-03-05', 'withdraw', { asset, qty, price: 1, time: '18:40' }));
    await start(doc);
    const days = await series.portfolio('1D');
    expect(days.map(({ d, c }) => [d, c])).toEqual([
      ['2024-03-04', 1000],
      ['2024-03-05', left],
    ]);
  });

  it.each(['00:00', '14:00'])('a share split entered at %s is neither a gain nor a loss', async (time) => {
    const doc = history();
    doc.assets.push(createCoin('AAPL', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL' }));
    doc.ops.push(
      createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 5, price: 1000 }),
      createOperation('2024-03-05', 'adjust', { asset: 'AAPL', value: 50, times: 10, time }),
    );
    doc.days = [createClosedDay('2024-03-04', { AAPL: 1000 }), createClosedDay('2024-03-05', { AAPL: 100, ETH: 124 })];
    await start(doc);
    const { l = 0, h = 0 } = (await series.portfolio('1D')).find(({ d }) => d === '2024-03-05') ?? {};
    expect([l, h].map(Math.round)).toEqual([6050, 6075]);
  });

  it('candles updated after a change of the diary are the same as those computed from scratch', async () => {
    const bought = ['2024-03-05', '2024-03-04', '2024-03-06'].map((day) =>
      createOperation(day, 'buy', { asset: 'ETH', qty: 1, price: 100, fund: 'ext', time: '10:30' }),
    );
    for (const change of [
      ...bought.map((one) => () => engine.addOp(one)),
      ...bought.map((one) => () => engine.updateOp({ ...one, d: '2024-03-05', qty: 2 })),
      ...bought.map(
        ({ id }) =>
          () =>
            engine.removeOp(id),
      ),
    ]) {
      await everyHour();
      change();
      const followed = await everyHour();
      forgetPastHours();
      expect(followed).toEqual(await everyHour());
    }
  });

  it('hours are grouped into local days and four-hour candles, and each day has its income', async () => {
    const days = await series.portfolio('1D');
    expect(days.map(({ t, b }) => [new Date(t).toLocaleString('sv'), b])).toEqual([
      ['2024-03-04 00:00:00', 0],
      ['2024-03-05 00:00:00', 20],
      ['2024-03-06 00:00:00', undefined],
    ]);
    expect(days[1]?.c).toBeCloseTo(1070, 9);
    const fours = await series.portfolio('4h', at('2024-03-05T00:00'), at('2024-03-06T00:00'));
    expect(fours.map(({ t }) => new Date(t).getHours())).toEqual([0, 4, 8, 12, 16, 20]);
  });

  it('a candle’s body shows only income, and deposits are stored separately', async () => {
    const [, , day] = [...(await series.portfolio('1D')), null].toReversed();
    expect(day).toMatchObject({ o: 1050, c: 1070, flow: 50 });
    // The coin was bought for 100 when its market price was 112.
    const [four] = await series.portfolio('4h', at('2024-03-05T12:00'), at('2024-03-05T16:00'));
    expect([four?.o, four?.l, four?.flow]).toEqual([
      expect.closeTo(950 + 112 + glide(13), 9),
      expect.closeTo(950 + 111 + glide(13), 9),
      50,
    ]);

    engine.addOp(createOperation('2024-03-06', 'deposit', { asset: 'USDT', qty: 500, price: 1, time: '09:10' }));
    const live = engine.liveView({ ETH: { p: 140 } });
    const today = series.liveCandle('1D', (await series.portfolio('1D')).at(-1), live);
    expect(today).toMatchObject({ o: 1570, c: 1590, b: 20, flow: 500 });
    const [roubles] = series.convert(today ? [today] : [], 'RUB');
    expect((roubles?.o ?? 0) + (roubles?.b ?? 0)).toBeCloseTo(roubles?.c ?? 0, 6);
    expect(roubles?.b).toBeGreaterThan(0);
  });

  it('candles begin at local midnight on the day on which the clocks change', () => {
    vi.setSystemTime(at('2024-03-31T20:30'));
    expect(series.align(at('2024-03-31T12:30'), '1D')).toBe(at('2024-03-31T00:00'));
    // This night is an hour shorter, and candles of four hours are counted from midnight. So the third candle begins at
    // 9:00 instead of 8:00.
    expect(series.align(at('2024-03-31T12:30'), '4h')).toBe(at('2024-03-31T09:00'));
    expect(series.align(at('2024-03-31T12:59'), '1h')).toBe(at('2024-03-31T12:00'));
  });

  it.each(['Asia/Kolkata', 'Asia/Kathmandu'])('days in %s end at its own midnight', async (zone) => {
    process.env['TZ'] = zone;
    vi.setSystemTime(at('2024-03-06T10:50'));
    await start();
    const hours = await series.portfolio('1h');
    expect(hours.at(-1)).toMatchObject({ live: true, d: '2024-03-06', c: expect.closeTo(950 + 134.83, 2) });
    expect(hours.every(({ t }, i) => t % HOUR === 0 && t - (hours[i - 1]?.t ?? t - HOUR) === HOUR)).toBe(true);
    expect([series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')]).toEqual([124, true]);
    const days = await series.portfolio('1D', at('2024-03-05T00:00'));
    expect(days.map(({ d, c }) => [d, c])).toEqual([
      ['2024-03-05', 1070],
      ['2024-03-06', expect.closeTo(950 + 134.83, 2)],
    ]);
    // This deposit makes the history begin earlier. The last hour that is then missing ends at midnight.
    engine.addOp(createOperation('2024-03-02', 'deposit', { asset: 'ETH', qty: 1, price: 50 }));
    await series.ensureHourly();
    expect(series.dayClose(ETH, '2024-03-03')).toBe(76);
    // Expressed in bitcoin, a portfolio of one bitcoin always has the value 1.
    await start(
      createDiary({ ops: [createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 40_000 })] }),
    );
    for (const tf of ['1h', '1D'] as const) {
      const past = (await series.portfolio(tf)).filter(({ live }) => !live);
      const bitcoins = series.convert(past, 'BTC', series.TF[tf].ms);
      expect(new Set(bitcoins.map(({ c }) => c))).toEqual(new Set([1]));
    }
  });

  describe('a portfolio of only bitcoin has a constant value in bitcoin', () => {
    const came = createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 0.2, price: 39_000, time: '00:00' });
    const more = createOperation('2024-03-05', 'deposit', { asset: 'BTC', qty: 0.1, price: 42_000, time: '12:20' });
    const ether = createOperation('2024-03-04', 'deposit', { asset: 'ETH', qty: 40, price: 100, time: '00:00' });

    async function candlesOf(tf: '1m' | '5m' | '15m' | '1h' | '4h' | '1D', ops: (typeof came)[], prices = {}) {
      market.answer = risingBitcoin;
      const days = ['2024-03-04', '2024-03-05'].map((d) => {
        const end = at(`${d}T00:00`) + 24 * HOUR;
        return createClosedDay(d, { BTC: bitcoinAt(end), ETH: 100 + (end - market.fifth) / HOUR });
      });
      const doc = createDiary({ ops, days });
      doc.settings.curList = ['USD', 'BTC'];
      await start(doc);
      const now = { BTC: { p: bitcoinAt(Date.now()) }, ...prices };
      Object.assign(QZ.app ?? {}, { live: engine.liveView(now), prices: now });
      await series.ensureHourly();
      const since = series.TF[tf].fine ? at('2024-03-06T08:00') : at('2024-03-04T00:00');
      return series.convert(await series.portfolio(tf, since), 'BTC', series.TF[tf].ms);
    }

    it.each(['5m', '1h', '1D'] as const)('in candles of %s', async (tf) => {
      for (const [ops, held] of [
        [[came], () => 0.2],
        [[came, more], ({ t }: PortfolioCandle) => (t + series.TF[tf].ms > more.t ? 0.3 : 0.2)],
      ] as const) {
        const candles = await candlesOf(tf, [...ops]);
        expect(candles.length).toBeGreaterThan(2);
        for (const candle of candles) {
          const units = expect.closeTo(held(candle), 8);
          expect([candle.t, candle]).toEqual([
            candle.t,
            expect.objectContaining({ o: units, h: units, l: units, c: units }),
          ]);
        }
      }
    });

    it.each(['1h', '4h', '1D'] as const)(
      'and another coin beside it changes by its own price, in candles of %s',
      async (tf) => {
        const candles = await candlesOf(tf, [came, ether], { ETH: { p: 134.5 } });
        for (const { t, o, c, live } of candles.slice(1))
          expect([t, o, c]).toEqual([
            t,
            expect.closeTo(worthAt(t), 4),
            expect.closeTo(worthAt(live ? Date.now() : t + series.TF[tf].ms), 4),
          ]);
      },
    );
  });

  it.each(['5m', '1h', '1D'] as const)(
    'a portfolio of only dollars is converted to bitcoin at the price of each moment, in candles of %s',
    async (tf) => {
      market.answer = risingBitcoin;
      const ops = [createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1, time: '00:00' })];
      const days = ['2024-03-04', '2024-03-05'].map((d) =>
        createClosedDay(d, {}, { btcPx: bitcoinAt(at(`${d}T00:00`) + 24 * HOUR) }),
      );
      const doc = createDiary({ ops, days });
      doc.settings.curList = ['USD', 'BTC'];
      await start(doc);
      const prices = { __BTC: { p: 100_000 } };
      Object.assign(QZ.app ?? {}, { live: engine.liveView(prices), prices });
      await series.ensureHourly();
      const since = series.TF[tf].fine ? at('2024-03-06T08:00') : at('2024-03-04T00:00');
      const candles = series.convert(await series.portfolio(tf, since), 'BTC', series.TF[tf].ms);
      expect(candles.length).toBeGreaterThan(2);
      for (const { t, c, live } of candles)
        expect([t, c]).toEqual([t, expect.closeTo(1000 / (live ? 100_000 : bitcoinAt(t + series.TF[tf].ms)), 9)]);
    },
  );

  it('after the device’s time zone changes, days end at the new midnight', async () => {
    const close = () => [series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')];
    await series.ensureHourly();
    expect(close()).toEqual([124, true]);
    process.env['TZ'] = 'Asia/Kolkata';
    await Promise.resolve();
    expect(close()).toEqual([120, false]);
    expect(await series.ensureHourly()).toBe(true);
    expect(close()).toEqual([119.5, true]);
    expect(await series.ensureHourly()).toBe(false);
  });

  it.each(['2024-03-31', '2024-10-27'])('%s, on which the clocks change, ends at its closing value', async (day) => {
    vi.setSystemTime(at(`${day}T12:00`) + 24 * HOUR);
    const before = addDays(day, -1);
    const ops = [createOperation(before, 'deposit', { asset: 'ETH', qty: 1, price: 100 })];
    await start(
      createDiary({ ops, days: [createClosedDay(before, { ETH: 500 }), createClosedDay(day, { ETH: 5000 })] }),
    );
    expect((await series.portfolio('1D')).find(({ d }) => d === day)?.c).toBeCloseTo(5000, 6);
  });

  it('candles are marked as partial while a gap in an asset’s prices couldn’t be requested', async () => {
    market.answer = ({ key }) =>
      key === ETH ? Object.assign(trade(market.calls.at(-1) as Call), { partial: true }) : null;
    expect((await series.portfolio('1h')).partial).toBe(true);
    market.answer = null;
    expect((await series.portfolio('1h')).partial).toBeUndefined();
  });

  it('a day ends at its closing value also if the prices of one of several assets are missing', async () => {
    engine.addOp(
      createOperation('2024-03-04', 'buy', { asset: 'BTC', qty: 0.01, price: 40_000, fund: 'USDT', time: '09:30' }),
    );
    engine.addOp(
      createOperation('2024-03-04', 'buy', { asset: 'ETH', qty: 1, price: 80, fund: 'USDT', time: '09:30' }),
    );
    market.answer = (call) => (call.key === ETH ? trade({ ...call, to: at('2024-03-05T00:00') }) : null);
    const days = await series.portfolio('1D');
    expect(days.find(({ d }) => d === '2024-03-05')?.c).toBeCloseTo(engine.view('2024-03-05')?.usd ?? NaN);
  });

  it('a closed day without hourly prices is shown with its closing value', async () => {
    market.answer = () => Promise.reject(new Error('no line'));
    const days = await series.portfolio('1D');
    expect(days.map(({ d, c, b }) => [d, c, b])).toEqual([
      ['2024-03-04', 1000, 0],
      ['2024-03-05', 1070, 20],
    ]);
    // When a coin without prices is held all day, no hourly candle of the day can be computed.
    engine.addOp(
      createOperation('2024-03-04', 'buy', { asset: 'ETH', qty: 1, price: 100, fund: 'USDT', time: '09:30' }),
    );
    expect((await series.portfolio('1D')).map(({ d }) => d)).toEqual(['2024-03-04', '2024-03-05']);
  });

  it('the current candle opens at the close of the previous one', () => {
    const live = { ...engine.liveView({ ETH: { p: 150 } }), pnl: 7 };
    const last: PortfolioCandle = { t: at('2024-03-06T09:00'), o: 1, h: 3, l: 1, c: 2, d: '2024-03-06' };
    expect(series.liveCandle('1h', last, live)).toEqual({
      t: at('2024-03-06T10:00'),
      o: 2,
      h: 1100,
      l: 2,
      c: 1100,
      d: '2024-03-06',
      live: true,
    });
    const running = { ...last, t: at('2024-03-06T00:00'), h: 5000 };
    expect(series.liveCandle('1D', running, live)).toMatchObject({ o: 1093, h: 5000, l: 1, c: 1100, b: 7 });
    expect(series.liveCandle('1h', { ...last, t: at('2024-03-06T11:00') }, live)).toBeNull();
  });
});

function buy(id: string, fields: Partial<Asset> = {}): void {
  engine.get()?.assets.push(createCoin(id, fields));
  engine.addOp(createOperation('2024-03-06', 'buy', { asset: id, qty: 4, price: 130, fund: 'USDT', time: '10:10' }));
  Object.assign(QZ.app ?? {}, { live: engine.liveView({ ETH: { p: 140 } }) });
}

it('hourly prices are downloaded for an asset that was held only on a day that isn’t closed yet', async () => {
  const doc = history();
  doc.ops.push(
    createOperation('2024-03-06', 'sell', { asset: 'ETH', qty: 1, price: 130, fund: 'USDT', time: '09:00' }),
  );
  doc.days.pop();
  await start(doc);
  await series.ensureHourly();
  expect(series.dayClose(ETH, '2024-03-05')).toBe(124);
});

describe('an asset that has just been bought', () => {
  it.each([
    ['a coin without candles', {}],
    ['a share without a quote', { sym: null, source: 'tv', tv: 'NASDAQ:NEW' }],
  ])('counts at its purchase price, as in the portfolio’s total: %s', async (_, fields) => {
    market.answer = ({ key }) => (key.includes('NEW') ? Promise.reject(new Error('offline')) : null);
    buy('NEW', fields);
    expect((await series.portfolio('1h')).at(-1)?.c).toBeCloseTo(950 + 134.5, 1);
  });

  it('gets its hourly prices although an update had already begun without it', async () => {
    void series.ensureHourly();
    buy('NEW');
    expect((await series.portfolio('1h')).at(-1)?.c).toBeCloseTo(950 - 520 + 5 * 134.5, 1);
  });
});

describe('minute candles of the portfolio', () => {
  it('are requested only for the coins that were held on their days, not for all that were ever traded', async () => {
    const doc = history();
    doc.ops.push(
      createOperation('2024-03-05', 'sell', { asset: 'ETH', qty: 1, price: 100, fund: 'USDT', time: '20:00' }),
    );
    await start(doc);
    const requested: string[][] = [];
    for (const from of ['2024-03-05T19:00', '2024-03-06T08:00']) {
      market.calls.length = 0;
      await series.portfolio('1m', at(from));
      requested.push(market.calls.flatMap(({ key, tf }) => (tf === '1m' ? key : [])));
    }
    expect(requested).toEqual([[ETH], []]);
  });

  it('don’t wait longer than a timeout for a slow data source, and are marked as partial then', async () => {
    await series.ensureHourly();
    engine.addOp(
      createOperation('2024-03-06', 'buy', { asset: 'BTC', qty: 0.001, price: 50_000, fund: 'USDT', time: '09:00' }),
    );
    market.answer = (call) =>
      call.key === BTC && call.tf === '1m'
        ? new Promise((done) => {
            setTimeout(() => done(trade(call)), 10_000);
          })
        : null;
    const from = at('2024-03-06T10:00');
    const first = series.portfolio('1m', from);
    await vi.advanceTimersByTimeAsync(8000);
    expect((await first).partial).toBe(true);
    expect(series.portfolioCached('1m', from)).toBeNull();
    await vi.advanceTimersByTimeAsync(2000);
    const cached = series.portfolioCached('1m', from);
    expect(cached?.at(-1)?.c).toBeCloseTo(900 + 50 + 134.5, 1);
  });

  it('fail when no data source responds, and are empty before the portfolio’s first day', async () => {
    await series.ensureHourly();
    market.answer = () => Promise.reject(new Error('offline'));
    await expect(series.portfolio('5m', at('2024-03-06T10:00'))).rejects.toThrow('offline');
    expect(await series.older('1m', at('2024-03-04T00:00'))).toEqual([]);
    expect(series.portfolioCached('5m', at('2024-03-06T10:00'))).toBeNull();
  });
});

const withHole = (call: Call): Candle[] =>
  trade(call).filter(({ t }) => t < at('2024-03-05T20:00') || t >= at('2024-03-06T02:00'));

describe('hourly prices', () => {
  it('are requested for the whole history once, and then for the current hour', async () => {
    expect(await series.ensureHourly()).toBe(true);
    expect(asked()).toEqual(['2024-03-04 00:00:00 2024-03-06 10:30:00']);
    // Bitcoin's prices are needed to show values in bitcoin, though none is held.
    expect(asked(BTC)).toHaveLength(1);
    expect(await series.ensureHourly()).toBe(false);
    market.calls.length = 0;
    later(61_000);
    await series.ensureHourly();
    expect(asked()).toEqual(['2024-03-06 10:00:00 2024-03-06 10:31:01']);
  });

  it('are requested only for the latest hours if a coin was last traded long ago', async () => {
    market.answer = (call) => trade(call).filter(({ t }) => t < at('2024-03-05T20:00'));
    await series.ensureHourly();
    market.calls.length = 0;
    vi.advanceTimersByTime(60_000);
    await series.ensureHourly();
    expect(asked()).toEqual(['2024-03-06 09:00:00 2024-03-06 10:31:00']);
  });

  it('are requested once a day for a coin that was sold, and every minute on a day on which it was held', async () => {
    const doc = history();
    const trade = { asset: 'ETH', qty: 1, price: 100, fund: 'USDT' };
    doc.ops.push(createOperation('2024-03-05', 'sell', { ...trade, time: '20:00' }));
    await start(doc);
    const askedWithin = async (minutes: number): Promise<number[]> => {
      market.calls.length = 0;
      for (let i = 0; i < minutes; i++) {
        later(61_000);
        await series.ensureHourly();
      }
      return [asked().length, asked(BTC).length];
    };
    await series.ensureHourly();
    expect(await askedWithin(30)).toEqual([0, 30]);
    vi.setSystemTime(at('2024-03-07T00:00'));
    expect(await askedWithin(30)).toEqual([1, 30]);
    expect([series.dayClose(ETH, '2024-03-06'), series.hasDay(ETH, '2024-03-06')]).toEqual([148, true]);

    // The coin is bought again while an update is running.
    market.calls.length = 0;
    later(3 * HOUR);
    void series.ensureHourly();
    engine.addOp(createOperation('2024-03-07', 'buy', { ...trade, time: '02:00' }));
    await series.ensureHourly();
    expect(asked()).toEqual(['2024-03-07 00:00:00 2024-03-07 03:30:30']);
    engine.addOp(createOperation('2024-03-07', 'sell', { ...trade, time: '03:00' }));
    expect(await askedWithin(5)).toEqual([5, 5]);
  });

  it('are written to the file when an hour has ended, not during it', async () => {
    await series.ensureHourly();
    vi.advanceTimersByTime(1500);
    expect(market.files.has('qz-mkt-1h')).toBe(true);
    market.files.clear();
    later(61_000);
    await series.ensureHourly();
    vi.advanceTimersByTime(1500);
    expect(market.files.size).toBe(0);
    later(30 * 60_000);
    await series.ensureHourly();
    series.flushHourly();
    expect(market.files.size).toBe(1);
  });

  it('are requested again for a gap until the response is complete', async () => {
    const hole = '2024-03-05 20:00:00 2024-03-06 02:00:00';
    market.answer = withHole;
    await series.ensureHourly();
    market.answer = (call) => Object.assign(withHole(call), { partial: true });
    await series.ensureHourly();
    await series.ensureHourly();
    expect(asked().filter((span) => span === hole)).toHaveLength(2);
    // The day isn't complete yet, because its last hours may still be received.
    expect(series.hasDay(ETH, '2024-03-05')).toBe(false);
    market.answer = withHole;
    await series.ensureHourly();
    // One of the responses was partial, so the data source may have the missing hours on another day.
    expect([series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')]).toEqual([120, false]);

    market.calls.length = 0;
    later(61_000);
    await series.ensureHourly();
    expect(asked()).not.toContain(hole);
    later(3 * 24 * HOUR);
    await series.ensureHourly();
    expect(asked()).toContain(hole);
    expect([series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')]).toEqual([120, true]);
    market.calls.length = 0;
    later(HOUR);
    await series.ensureHourly();
    expect(asked()).not.toContain(hole);
  });

  it('aren’t stored while only one exchange reports a price far from all before', async () => {
    const from = at('2024-03-05T22:00');
    const strange = (call: Call) =>
      trade(call).map((one) => (one.t < from ? one : { ...one, c: 3 * one.c, sources: 1 }));
    market.answer = strange;
    await series.ensureHourly();
    expect([series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')]).toEqual([122, false]);
    market.answer = null;
    await series.ensureHourly();
    expect([series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')]).toEqual([124, true]);
  });

  it('are stored for a coin that only one exchange lists, also after its price tripled within an hour', async () => {
    const jump = at('2024-03-05T22:00');
    market.answer = (call) => trade(call).map((one) => ({ ...one, c: one.t < jump ? one.c : 3 * one.c, sources: 1 }));
    vi.setSystemTime(jump - HOUR);
    await series.ensureHourly();
    vi.setSystemTime(at('2024-03-07T09:00'));
    await series.ensureHourly();
    expect(['2024-03-05', '2024-03-06'].map((day) => series.dayClose(ETH, day))).toEqual([3 * 124, 3 * 148]);
  });

  it('that only one exchange reported are requested again until others respond or three days have passed', async () => {
    market.answer = (call) => trade(call).map((one) => ({ ...one, c: 3 * one.c, sources: 1 }));
    const close = () => [series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')];
    await series.ensureHourly();
    expect(close()).toEqual([3 * 124, false]);
    later(10 * 60_000);
    await series.ensureHourly();
    expect(close()).toEqual([3 * 124, false]);
    market.answer = null;
    later(10 * 60_000);
    await series.ensureHourly();
    expect(close()).toEqual([124, true]);

    market.answer = (call) => trade(call).map((one) => ({ ...one, sources: 1 }));
    series.clearCache();
    await series.ensureHourly();
    later(3 * 24 * HOUR);
    expect(close()).toEqual([124, false]);
    await series.ensureHourly();
    expect(close()).toEqual([124, true]);

    // Other exchanges respond for a while. After that only one does, and its hours are again not final at first.
    market.answer = null;
    later(61_000);
    await series.ensureHourly();
    market.answer = (call) => trade(call).map((one) => ({ ...one, sources: 1 }));
    later(24 * HOUR);
    await series.ensureHourly();
    later(24 * HOUR);
    await series.ensureHourly();
    expect(series.hasDay(ETH, '2024-03-10')).toBe(false);
  });

  it('correct a day’s closing price if its last hour was stored before it had ended', async () => {
    vi.setSystemTime(at('2024-03-05T23:20'));
    await series.ensureHourly();
    expect(series.dayClose(ETH, '2024-03-05')).toBeNull();
    vi.setSystemTime(at('2024-03-06T09:00'));
    const close = () => [series.dayClose(ETH, '2024-03-05'), series.hasDay(ETH, '2024-03-05')];
    expect(close()).toEqual([expect.closeTo(123.33, 2), false]);
    await series.ensureHourly();
    expect(close()).toEqual([124, true]);
    expect(series.dayClose(ETH, '2024-03-01')).toBeNull();
  });

  it('are requested less and less often for a coin that no exchange lists, which doesn’t make the chart partial', async () => {
    const unlisted = Object.assign(new Error('unknown'), { code: 'bad_symbol' });
    market.answer = ({ key }) => (key === ETH ? Promise.reject(unlisted) : null);
    const asking: number[] = [];
    for (let minute = 0; minute < 10; minute++) {
      market.calls.length = 0;
      expect((await series.portfolio('1h')).partial).toBeUndefined();
      await series.ensureHourly();
      asking.push(market.calls.filter(({ key }) => key === ETH).length);
      later(60_000);
    }
    expect(asking).toEqual([1, 1, 0, 1, 0, 0, 0, 1, 0, 0]);
    expect((await series.portfolio('1m', Date.now() - HOUR)).partial).toBeUndefined();
  });

  it('fail only when no asset’s prices could be downloaded', async () => {
    market.answer = () => Promise.reject(new Error('offline'));
    await expect(series.ensureHourly()).rejects.toThrow('offline');
    market.answer = ({ key }) => (key === ETH ? Promise.reject(new Error('busy')) : null);
    expect(await series.ensureHourly()).toBe(true);
  });
});

const candle = (text: string, more: Partial<PortfolioCandle> = {}): PortfolioCandle => ({
  t: at(text),
  o: 100,
  h: 100,
  l: 100,
  c: 100,
  d: text.slice(0, 10),
  ...more,
});

describe('candles in another currency', () => {
  it('are converted at the exchange rate of their own time', async () => {
    await series.ensureHourly();
    const past = ['2024-03-04T00:00', '2024-03-05T00:00'].map((text) => candle(text, { b: 20 }));
    const list = [...past, candle('2024-03-06T10:00', { live: true })];
    const closes = (code: string) => series.convert(list, code, 24 * HOUR).map(({ c }) => c);
    expect(series.convert(list, 'USD')).toBe(list);
    expect(closes('RUB')).toEqual([9925, 9937.5, 9937.5]);
    expect(closes('EUR')).toEqual([90, 80, 80]);
    expect(closes('BTC')).toEqual([0.0025, 0.002, 0.002]);
  });

  it.each(['10:30', '00:00:20'])('have a constant value at %s if only euros are held', async (time) => {
    vi.setSystemTime(at(`2024-03-06T${time}`));
    const euros = createCoin('EUR', { source: 'tv', tv: 'FX_IDC:EURUSD', sym: null });
    const rates = { '2024-03-03': 0.9, '2024-03-04': 0.8, '2024-03-05': 0.85 };
    const days = Object.entries(rates).map(([day, EUR]) => createClosedDay(day, {}, { fxs: { EUR } }));
    const doc = createDiary({ ops: [createOperation('2024-03-03', 'deposit', { asset: 'EUR', qty: 5000 })], days });
    doc.assets.push(euros);
    const cb = { value: 0.88, date: '2024-03-06', ts: Date.now() };
    Object.assign(doc.settings, { curList: ['EUR'], fxLive: { EUR: { cb } } });
    await start(doc);
    Object.assign(QZ.app ?? {}, { prices: { EUR: { p: 1 / 0.88 } } });
    for (const tf of ['15m', '1h', '4h', '1D'] as const) {
      const candles = series.convert(await series.portfolio(tf), 'EUR', series.TF[tf].ms);
      const ends = candles.flatMap(({ o, h, l, c }) => [o, h, l, c]);
      expect(ends.length).toBeGreaterThan(12);
      expect(new Set(ends)).toEqual(new Set([5000]));
    }
    const now = series.liveCandle('1D', undefined, QZ.app?.live ?? null);
    expect(series.convert(now ? [now] : [], 'EUR', series.TF['1D'].ms)).toMatchObject([{ c: 5000 }]);
  });

  it('don’t count today’s deposit as income while no day is closed yet', async () => {
    const doc = createDiary({ ops: [createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 100 })] });
    const cb = { value: 0.88, date: '2024-03-06', ts: Date.now() };
    Object.assign(doc.settings, { curList: ['EUR'], fxLive: { EUR: { cb } } });
    await start(doc);
    const today = candle('2024-03-06T00:00', { b: 0, flow: 50, live: true });
    expect(series.convert([today], 'EUR', series.TF['1D'].ms)).toMatchObject([{ b: 0, flow: 44 }]);
  });

  it('are left out when their exchange rate is unknown', () => {
    expect(series.convert([candle('2024-03-05T00:00')], 'KZT')).toEqual([]);
  });
});
