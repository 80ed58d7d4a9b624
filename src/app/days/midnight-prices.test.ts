// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import { addDays } from '../../foundation/time/days';
import type { TradingViewQuote } from '../../market/types';
import type { Namespace } from '../../foundation/qz';
import { startTestApp } from '../test-app-fixture';

const SHARE = createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null });
const KEY = 'tv:NASDAQ:AAPL';
const deposit = createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 });
const share = createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 1, price: 190 });
const at = (text: string): number => new Date(text).getTime();

function holding(ops: Diary['ops']): Diary {
  const doc = createDiary({ ops: structuredClone(ops), days: [createClosedDay('2024-03-04', { AAPL: 190 })] });
  if (ops.includes(share)) doc.assets.push({ ...SHARE });
  return doc;
}

beforeEach(() => {
  vi.useFakeTimers({ now: at('2024-03-05T12:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// In New York, the session of the 5th ends at 21:00 UTC, and that of the 6th begins at 14:30 UTC.
it.each([
  ['Europe/London', '2024-03-06T22:30', 210, 'the session began after midnight'],
  ['Europe/London', '2024-03-06T09:00', 220, 'nobody has traded since'],
  ['Europe/London', '2024-02-19T22:30', 220, 'nor on a holiday'],
  ['Australia/Sydney', '2024-03-06T10:40', 210, 'the night’s session is today’s'],
  ['Australia/Sydney', '2024-03-06T12:10', 210, 'and stays so when the exchange’s date is over'],
  ['Asia/Kolkata', '2024-03-06T00:20', 219, 'it went on over midnight, and was on its way from there'],
])('in %s at %s a quote says that yesterday ended at %s: %s', async (zone, time, expected, _why) => {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(at(time));
  const { app } = await startTestApp(holding([deposit, share]));
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const quote = { p: 220, ch: 220 / 210 - 1, cur: 'USD', ts: Date.now(), tradedAt: 0 } as TradingViewQuote;
  app.tvq['NASDAQ:AAPL'] = quote;
  expect(Math.round(getUnconvertedStockPriceAtDayEnd(SHARE, addDays(time.slice(0, 10), -1))?.p ?? 0)).toBe(expected);
});

// The Moscow exchange trades from 06:50 on, and its weekend sessions belong to Monday.
it.each([
  ['2026-10-08T07:30', 210, 'the morning’s trade is today’s'],
  ['2026-10-08T06:30', 220, 'nobody has traded since'],
  ['2027-01-07T12:00', 220, 'nor at Christmas'],
  ['2026-10-11T09:00', 220, 'nor since Saturday'],
  ['2026-10-10T12:00', 210, 'on Saturday Friday has ended as it did'],
  ['2026-10-12T23:59', 212, 'on Monday it was on its way since Saturday, when little is traded'],
])('at %s a quote of Moscow says that yesterday ended at %s: %s', async (time, expected, _why) => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  vi.setSystemTime(at(time));
  const { app } = await startTestApp(holding([deposit]));
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { recordQuoteAndInferTradeTime } = await import('../../market/shares/last-trade');
  const tradedAt = recordQuoteAndInferTradeTime('MOEX:SBER', [220]);
  app.tvq['MOEX:SBER'] = { p: 220, ch: 220 / 210 - 1, cur: 'RUB', ts: Date.now(), tradedAt } as TradingViewQuote;
  const sber = createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null });
  expect(Math.round(getUnconvertedStockPriceAtDayEnd(sber, addDays(time.slice(0, 10), -1))?.p ?? 0)).toBe(expected);
});

// The share rose from 100 to 165 between 14:30 and 21:00 UTC. In India, the user's day ended at 18:30 UTC.
it.each([
  ['its day’s candle, on a straight way', [], 140],
  ['the hour in which midnight lay', [130, 134], 132],
  ['its day, where the hours still count in the units of before a split', [1300, 1340], 140],
])('long afterwards, a share’s midnight price comes from %s', async (_, hour, expected) => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(at('2024-07-01T12:00'));
  await startTestApp(holding([deposit, share]));
  const { candleArchive } = await import('../../market/archive/device-archive');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  candleArchive.mergeRows(KEY, '1D', [[Date.parse('2024-03-05'), 100, 170, 95, 165]]);
  const [o = 0, c = 0] = hour;
  if (o) candleArchive.mergeRows(KEY, '1h', [[Date.parse('2024-03-05T18:00Z'), o, o, c, c]]);
  for (const timeframe of ['1D', '1h'] as const)
    Object.assign(candleArchive.getSeries(KEY, timeframe), { sync: Date.now() });
  expect(getUnconvertedStockPriceAtDayEnd(SHARE, '2024-03-05')).toMatchObject({
    p: expect.closeTo(expected),
    final: true,
  });
});

it('a metal’s midnight price is estimated from the candles of its future, also for days on which the app was closed', async () => {
  const { app } = await startTestApp(holding([deposit]));
  const { yahoo } = await import('../../market/shares/yahoo');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const gold = createCoin('GOLD', { source: 'tv', tv: 'TVC:GOLD', cur: 'USD', sym: null });
  const wanted = ['2021-11-05', '2021-11-06', '2023-11-03', '2024-03-04'].map((day) => ({ stock: gold, day }));
  await fetchStockMidnightPrices(wanted);
  expect(yahoo.history).not.toHaveBeenCalled();
  /**
   * The time and the metal's price of the first candle for each candle length. The future costs twice as much as the
   * metal.
   */
  const told: Record<string, [string, number]> = {
    '1D': ['2021-11-05', 1000],
    '1h': ['2023-11-03T20:00Z', 1200],
    '15m': ['2024-03-04T23:45Z', 1500],
  };
  vi.mocked(yahoo.history).mockImplementation(async (_symbol, timeframe) =>
    [told[timeframe] ?? ['', 0], ['2024-03-05T11:45Z', 2000] as const].map(([t, p]) => {
      return [Date.parse(t), 2 * p, 2 * p, 2 * p, 2 * p, null];
    }),
  );
  app.tvq['TVC:GOLD'] = { p: 2000, cur: 'USD', ts: Date.now() } as TradingViewQuote;
  for (const _ of ['asked', 'known']) await fetchStockMidnightPrices(wanted);
  expect(wanted.map(({ day }) => Math.round(getUnconvertedStockPriceAtDayEnd(gold, day)?.p ?? 0))).toEqual([
    1000, 1000, 1200, 1500,
  ]);
  expect(yahoo.history).toHaveBeenCalledTimes(3);
});

it('a metal’s midnight price is estimated from its future also where the native host has no candles of the metal', async () => {
  const { app } = await startTestApp(holding([deposit]));
  const { native } = await import('../../foundation/native');
  const { candles } = await import('../../market/candles');
  const { yahoo } = await import('../../market/shares/yahoo');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const gold = createCoin('GOLD', { source: 'tv', tv: 'TVC:GOLD', cur: 'USD', sym: null });
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(candles, 'direct').mockRejectedValue(new Error('no data'));
  vi.mocked(yahoo.history).mockResolvedValue(
    [at('2024-03-04T23:45Z'), at('2024-03-05T11:45Z')].map((t, n) => [t, 3800 + 200 * n, 0, 0, 3800 + 200 * n, null]),
  );
  app.tvq['TVC:GOLD'] = { p: 2000, cur: 'USD', ts: Date.now() } as TradingViewQuote;
  await fetchStockMidnightPrices([{ stock: gold, day: '2024-03-04' }]);
  expect(getUnconvertedStockPriceAtDayEnd(gold, '2024-03-04')?.p).toBe(1900);
});

it('a metal’s price from before the device slept is compared with its future’s price of the same moment', async () => {
  vi.setSystemTime(at('2024-03-06T00:20Z'));
  const { app } = await startTestApp(holding([deposit]));
  const { yahoo } = await import('../../market/shares/yahoo');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const gold = createCoin('GOLD', { source: 'tv', tv: 'TVC:GOLD', cur: 'USD', sym: null });
  // The future rises by 20 in each quarter of an hour.
  const first = Date.parse('2024-03-05T23:00Z');
  const rising = Array.from({ length: 6 }, (_, n) => [first + n * 900_000, 20 * n, 0, 0, 20 * (n + 1), null] as const);
  vi.mocked(yahoo.history).mockResolvedValue(rising.map(([t, o, h, l, c, v]) => [t, 4000 + o, h, l, 4000 + c, v]));
  app.tvq['TVC:GOLD'] = { p: 2020, cur: 'USD', ts: at('2024-03-05T23:30Z') } as TradingViewQuote;
  await fetchStockMidnightPrices([{ stock: gold, day: '2024-03-05' }]);
  expect(getUnconvertedStockPriceAtDayEnd(gold, '2024-03-05')?.p).toBeCloseTo(2040);
});

it('the change since midnight is known also for a share that isn’t held', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(at('2024-03-06T00:20'));
  const { app } = await startTestApp(holding([deposit]));
  const { getStockChangeFractionSinceMidnight } = await import('./midnight-prices');
  const told = (ch: number, open: number) => {
    app.tvq['NASDAQ:AAPL'] = { p: 198, ch, open, cur: 'USD', ts: Date.now(), tradedAt: Date.now() } as TradingViewQuote;
    return getStockChangeFractionSinceMidnight(SHARE);
  };
  // The share fell by two per cent, nearly all of it before midnight.
  expect(told(-0.02, 202)).toBeCloseTo(-0.0016, 4);
});

it('where New York trades at the user’s midnight, a day closes at the price of that quarter of an hour', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(at('2024-03-06T00:20'));
  const doc = holding([deposit, share]);
  const { app, market } = await startTestApp(doc);
  const { yahoo } = await import('../../market/shares/yahoo');
  const first = Date.parse('2024-03-05T14:30Z');
  vi.mocked(yahoo.history).mockImplementation(async (_symbol, timeframe) => {
    if (timeframe !== '15m') throw new Error('silent');
    return Array.from({ length: 17 }, (_, n) => [first + n * 900_000, 0, 0, 0, 200 + n, null]);
  });
  market.sharePrice = 250;
  await app.tvTick();
  await app.closeMissing();
  // The sixteenth candle ends at 18:30 UTC, the user's midnight.
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: 215 } } });
});

it.each([
  ['a device that woke without a line asks for midnight once it is back', (QZ: Namespace) => QZ.emit('net:online')],
  ['a source that was silent is asked again after a minute', () => vi.advanceTimersByTime(61_000)],
])('%s, not only after ten minutes', async (_, passes) => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(at('2024-03-06T09:00'));
  await startTestApp(holding([deposit]));
  const { QZ } = await import('../../foundation/qz');
  const { yahoo } = await import('../../market/shares/yahoo');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const learn = () => fetchStockMidnightPrices([{ stock: SHARE, day: '2024-03-05' }]);
  vi.mocked(yahoo.history).mockRejectedValueOnce(new Error('silent'));
  await learn();
  vi.mocked(yahoo.history).mockResolvedValue([[at('2024-03-05T18:15Z'), 214, 0, 0, 215, null]]);
  await learn();
  expect(getUnconvertedStockPriceAtDayEnd(SHARE, '2024-03-05')).toBeNull();
  passes(QZ);
  await learn();
  expect(getUnconvertedStockPriceAtDayEnd(SHARE, '2024-03-05')).toMatchObject({ p: 215, final: true });
});

it('in a native host, Moscow’s Sunday closes at its own last trade once Monday’s trading has begun', async () => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  vi.setSystemTime(at('2026-10-12T11:00'));
  const { app } = await startTestApp(holding([deposit]));
  const { native } = await import('../../foundation/native');
  const { candles } = await import('../../market/candles');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const sber = createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null });
  app.tvq['MOEX:SBER'] = {
    p: 320,
    ch: 0.1,
    open: 300,
    cur: 'RUB',
    ts: Date.now(),
    tradedAt: Date.now(),
  } as TradingViewQuote;
  vi.spyOn(native, 'has').mockReturnValue(true);
  const lastTrades = [at('2026-10-11T18:45'), at('2026-10-12T06:50')].map((t, n) => ({
    t,
    o: 308,
    h: 0,
    l: 0,
    c: 310 + n,
  }));
  vi.spyOn(candles, 'direct').mockResolvedValue(lastTrades.map((row) => ({ ...row, v: null })));
  await fetchStockMidnightPrices([{ stock: sber, day: '2026-10-11' }]);
  expect(getUnconvertedStockPriceAtDayEnd(sber, '2026-10-11')).toMatchObject({ p: 310, final: true });
});

it('yesterday waits for late quotes of held shares before it closes, instead of using the last known price', async () => {
  vi.stubEnv('TZ', 'Europe/London');
  vi.setSystemTime(at('2024-03-06T22:30'));
  const doc = holding([deposit, share]);
  const { app } = await startTestApp(doc);
  const { tv } = await import('../../market/shares/tv');
  const quote = { p: 220, ch: 220 / 210 - 1, cur: 'USD', ts: Date.now(), tradedAt: 0 } as TradingViewQuote;
  vi.mocked(tv.quotes).mockImplementation(
    () => new Promise((done) => void setTimeout(() => done({ 'NASDAQ:AAPL': quote }), 8000)),
  );
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(7000);
  expect(doc.days).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(3000);
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: expect.closeTo(210) } } });
});

it('after the device slept for days, today’s change isn’t shown until the missed days are closed', async () => {
  vi.setSystemTime(at('2024-03-06T09:00'));
  const { app, market } = await startTestApp(
    holding([deposit, createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })]),
  );
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(app.catchingUp).toBe(false);
  vi.setSystemTime(at('2024-03-11T09:00'));
  market.delay = 5000;
  app.refreshLive();
  expect(app.catchingUp).toBe(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(app.catchingUp).toBe(false);
});

it('a page that is open at midnight closes yesterday at the last quote, not at an older candle', async () => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  vi.setSystemTime(at('2024-03-05T23:59:30'));
  const doc = holding([deposit, share]);
  const { app, market } = await startTestApp(doc);
  const { candleArchive } = await import('../../market/archive/device-archive');
  candleArchive.mergeRows(KEY, '1D', [[Date.parse('2024-03-05'), 195, 201, 194, 200]]);
  Object.assign(candleArchive.getSeries(KEY, '1D'), { sync: at('2024-03-05T23:05') });
  market.sharePrice = 210;
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(40_000);
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: 210 } } });
});

it('a device that wakes up offline closes yesterday at the last known price, and corrects it with the first quote', async () => {
  vi.stubEnv('TZ', 'Europe/London');
  vi.setSystemTime(at('2024-03-06T22:30'));
  const doc = holding([deposit, share]);
  const heardAt = { '2024-03-05': { AAPL: at('2024-03-05T16:00') } };
  Object.assign(doc, { live: { d: '2024-03-05', prices: { AAPL: 200 }, heardAt } });
  const { app } = await startTestApp(doc);
  const { tv } = await import('../../market/shares/tv');
  const quote = { p: 242, ch: 0.1, cur: 'USD', ts: Date.now(), tradedAt: Date.now() } as TradingViewQuote;
  vi.mocked(tv.quotes).mockResolvedValueOnce({});
  await app.tick(true);
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: 200 } } });
  vi.mocked(tv.quotes).mockResolvedValue({ 'NASDAQ:AAPL': quote });
  await app.tvTick();
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: expect.closeTo(220) } } });
  expect(app.live?.pnl).toBeCloseTo(22);
});

it('a metal’s midnight price isn’t final until its quote has changed, since a data source may still return yesterday’s', async () => {
  const { app } = await startTestApp(holding([deposit]));
  const { yahoo } = await import('../../market/shares/yahoo');
  const { recordQuoteAndInferTradeTime } = await import('../../market/shares/last-trade');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const gold = createCoin('GOLD', { source: 'tv', tv: 'TVC:GOLD', cur: 'USD', sym: null });
  vi.mocked(yahoo.history).mockResolvedValue(
    [at('2024-03-04T23:45Z'), at('2024-03-05T11:45Z')].map((t, n) => [t, 3800 + 200 * n, 0, 0, 3800 + 200 * n, null]),
  );
  const hear = async (p: number) => {
    app.tvq['TVC:GOLD'] = {
      p,
      cur: 'USD',
      ts: Date.now(),
      tradedAt: recordQuoteAndInferTradeTime('TVC:GOLD', [p]),
    } as TradingViewQuote;
    await fetchStockMidnightPrices([{ stock: gold, day: '2024-03-04' }]);
    await vi.advanceTimersByTimeAsync(30_000);
    return getUnconvertedStockPriceAtDayEnd(gold, '2024-03-04');
  };
  expect(await hear(1900)).toMatchObject({ p: 1805, final: false });
  await hear(2000);
  expect(await hear(2001)).toMatchObject({ p: expect.closeTo(1900.95), final: true });
});

it('on a holiday that the app doesn’t know, an unchanged quote means that the last session’s change isn’t today’s', async () => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  const sony = createCoin('SONY', { source: 'tv', tv: 'TSE:6758', cur: 'JPY', sym: null });
  const kept: Record<string, unknown> = {};
  const look = async (time: string) => {
    vi.setSystemTime(at(time));
    const { app } = await startTestApp(holding([deposit]));
    const { store } = await import('../../foundation/store');
    vi.mocked(store.loadAux).mockImplementation((name) => kept[name] ?? null);
    vi.mocked(store.saveAux).mockImplementation((name, value) => Boolean((kept[name] = structuredClone(value))));
    const { loadPriceSamples, savePriceSamplesIfDue } = await import('../live/price-samples');
    const { recordQuoteAndInferTradeTime } = await import('../../market/shares/last-trade');
    const { getStockChangeFractionSinceMidnight } = await import('./midnight-prices');
    loadPriceSamples();
    const quote = { p: 4200, ch: 0.05, hi: 4210, lo: 4000, cur: 'JPY', ts: Date.now() };
    app.tvq['TSE:6758'] = {
      ...quote,
      tradedAt: recordQuoteAndInferTradeTime('TSE:6758', [4200, 4210, 4000]),
    } as TradingViewQuote;
    savePriceSamplesIfDue();
    return getStockChangeFractionSinceMidnight(sony);
  };
  expect(await look('2024-04-26T20:00')).toBeCloseTo(0.05);
  // The 29th is a public holiday in Japan.
  expect(await look('2024-04-29T09:00')).toBe(0);
});

it('after a weekend, silver’s Sunday closes at Friday’s last trade, whatever today’s first quote suggests', async () => {
  vi.setSystemTime(at('2024-03-04T06:00Z'));
  const { app } = await startTestApp(holding([deposit]));
  const { yahoo } = await import('../../market/shares/yahoo');
  const { getUnconvertedStockPriceAtDayEnd } = await import('./midnight-prices');
  const { fetchStockMidnightPrices } = await import('./fetch-midnight-prices');
  const silver = createCoin('SILVER', { source: 'tv', tv: 'TVC:SILVER', cur: 'USD', sym: null });
  const trades = [at('2024-03-01T21:45Z'), at('2024-03-04T00:00Z'), at('2024-03-04T05:45Z')];
  vi.mocked(yahoo.history).mockResolvedValue(trades.map((t, n) => [t, 50 + n, 0, 0, 50 + n, null]));
  app.tvq['TVC:SILVER'] = {
    p: 52,
    ch: 0.04,
    open: 51.9,
    cur: 'USD',
    ts: Date.now(),
    tradedAt: Date.now(),
  } as TradingViewQuote;
  await fetchStockMidnightPrices([{ stock: silver, day: '2024-03-03' }]);
  expect(getUnconvertedStockPriceAtDayEnd(silver, '2024-03-03')?.p).toBeCloseTo(50);
});
