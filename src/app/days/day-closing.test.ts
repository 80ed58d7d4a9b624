// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Diary, Operation } from '../../diary/types';
import { addDays } from '../../foundation/time/days';
import type { TradingViewQuote } from '../../market/types';
import { startTestApp } from '../test-app-fixture';

const at = (text: string): number => new Date(text).getTime();
const SHARE = createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null });
const deposit = createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 });
const bitcoin = createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 });
const share = createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 1, price: 190 });

function holding(ops: Operation[], fields: Partial<Diary> = {}): Diary {
  const doc = createDiary({
    ops: structuredClone(ops),
    days: [createClosedDay('2024-03-04', { BTC: 50_230, AAPL: 190 })],
    ...fields,
  });
  const used = new Set(ops.map(({ asset }) => asset));
  doc.assets = [...doc.assets, { ...SHARE }, createCoin('GONE')].filter(({ id }) => used.has(id));
  Object.assign(doc.settings, { fxMode: 'cbr', curList: ['USD', 'RUB'] });
  return doc;
}

function pricesOf(doc: Diary): Record<string, Record<string, number | null>> {
  return Object.fromEntries(
    doc.days
      .slice(1)
      .map(({ d, assets }) => [d, Object.fromEntries(Object.entries(assets ?? {}).map(([id, { p }]) => [id, p]))]),
  );
}

beforeEach(() => {
  vi.useFakeTimers({ now: at('2024-03-05T23:59:40') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

describe('when a day ends while the app runs', () => {
  it('yesterday closes at its last prices and exchange rates, however long the closing takes', async () => {
    const doc = holding([deposit, bitcoin, share]);
    const { app, market, closed, changes } = await startTestApp(doc);
    market.hourlyRise = 10;
    market.rates = [
      { d: '2024-03-05', v: 91 },
      { d: '2024-03-06', v: 95 },
    ];
    await app.tvTick();
    void app.tick(true);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(doc.live).toMatchObject({ d: '2024-03-05', prices: { AAPL: 200 } });

    market.sharePrice = 260;
    market.delay = 20_000;
    await vi.advanceTimersByTimeAsync(12_000);
    await app.tvTick();
    // Today's figures are still updated while yesterday is being closed.
    expect([app.closing, app.live?.d, app.live?.a['AAPL']?.p]).toEqual([true, '2024-03-06', 260]);
    expect(changes()).toBe(0);

    await vi.advanceTimersByTimeAsync(60_000);
    expect(closed).toEqual([['2024-03-05']]);
    expect(changes()).toBe(1);
    expect(pricesOf(doc)).toEqual({ '2024-03-05': { BTC: 50_230, AAPL: 200 } });
    expect(doc.days.at(-1)).toMatchObject({ src: 'auto', fx: 91, btcPx: 50_230 });
    // Today's candle opens at yesterday's close, not at the close of the day before.
    expect(doc.live).toMatchObject({ d: '2024-03-06', ohlc: { o: 1000 + 50_230 + 200 } });
  });

  it('yesterday closes later if the market can’t be reached at midnight, still at the share’s last price of that day', async () => {
    const doc = holding([deposit, bitcoin, share]);
    const { app, engine, market, changes } = await startTestApp(doc);
    await app.tvTick();
    delete market.prices['BTC'];
    void app.tick(true);
    await vi.advanceTimersByTimeAsync(60_000);
    market.sharePrice = 260;
    await app.tvTick();
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect([engine.missingDays(), changes(), doc.live?.d]).toEqual([['2024-03-05'], 0, '2024-03-06']);

    market.prices['BTC'] = 51_000;
    await vi.advanceTimersByTimeAsync(10_000);
    expect(pricesOf(doc)).toEqual({ '2024-03-05': { BTC: 51_000, AAPL: 200 } });
    expect(doc.live?.ended).toBeUndefined();
    expect(doc.live?.ohlc?.o).toBe(1000 + 51_000 + 200);
  });
});

it.each(['Asia/Kolkata', 'Asia/Kathmandu'])(
  'in %s, where midnight falls within an hourly candle, a day closes right after midnight at its last price',
  async (zone) => {
    vi.stubEnv('TZ', zone);
    vi.setSystemTime(at('2024-03-06T00:00:05'));
    const doc = holding([deposit, bitcoin]);
    const { app, ex, market } = await startTestApp(doc);
    const { getMidnightPrice } = await import('./day-change');
    market.hourlyRise = 10;
    for (const time of ['00:00:05', '02:00']) {
      vi.setSystemTime(at(`2024-03-06T${time}`));
      await app.closeMissing();
      await app.fillDayPrices();
      expect(pricesOf(doc)).toEqual({ '2024-03-05': { BTC: 50_230 } });
      expect(doc.days.at(-1)).not.toHaveProperty('awaits');
      expect(getMidnightPrice(ex.marketKey('mexc', 'BTCUSDT'))).toBe(50_230);
    }
  },
);

it('a day that closed too early because the clock was ahead is reopened, and closes when it is over', async () => {
  const doc = holding([deposit, share]);
  const { app, engine, market } = await startTestApp(doc);
  vi.setSystemTime(at('2024-03-06T12:00'));
  await app.tvTick();
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(engine.lastClosed()?.d).toBe('2024-03-05');

  vi.setSystemTime(at('2024-03-05T12:00'));
  market.sharePrice = 210;
  await app.tvTick();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([engine.lastClosed()?.d, app.live?.d, app.live?.pnl]).toEqual(['2024-03-04', '2024-03-05', 20]);

  vi.setSystemTime(at('2024-03-06T00:00:10'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(pricesOf(doc)).toEqual({ '2024-03-05': { AAPL: 210 } });
});

it('offline, a share in euros closes at its last dollar price, which is corrected once the euro’s exchange rate is known', async () => {
  vi.setSystemTime(at('2024-03-06T09:00'));
  const ended = { '2024-03-05': { AAPL: 250, __EUR: 0.8 } };
  const heardAt = { '2024-03-05': { AAPL: at('2024-03-05T22:00') } };
  const live = { d: '2024-03-06', prices: {}, ended, heardAt, ts: 0, fx: null, btcPx: null, fxs: null };
  const doc = holding([deposit, share], { live });
  doc.assets = doc.assets.map((asset) => (asset.id === 'AAPL' ? { ...asset, cur: 'EUR' } : asset));
  const { app, market } = await startTestApp(doc);
  await app.closeMissing();
  app.refreshLive();
  expect([pricesOf(doc), app.live?.pnl]).toEqual([{ '2024-03-05': { AAPL: 250 } }, 0]);
  market.rates = [{ d: '2024-03-05', v: 0.64 }];
  await app.backfillFx();
  await app.closeMissing();
  expect(pricesOf(doc)).toEqual({ '2024-03-05': { AAPL: 312.5 } });
});

it('offline, a day stores bitcoin’s last known price, which is corrected to the midnight price once hourly prices arrive', async () => {
  vi.setSystemTime(at('2024-03-07T09:00'));
  const live = { d: '2024-03-05', prices: { __BTC: 48_000 }, ts: 0, fx: null, btcPx: 48_000, fxs: null };
  const doc = holding([deposit], { live });
  doc.settings.curList = ['USD', 'BTC'];
  const { QZ, app, engine, market } = await startTestApp(doc);
  Object.assign(market, { hourlyRise: 10, isReachable: false });
  const bitcoins = () => ['2024-03-05', '2024-03-06'].map((day) => engine.view(day)?.btcPx);
  await app.closeMissing();
  await app.fillDayPrices();
  expect(bitcoins()).toEqual([48_000, 48_000]);

  market.isReachable = true;
  await QZ.series?.ensureHourly();
  await app.fillDayPrices();
  expect(bitcoins()).toEqual([50_230, 50_230]);
  expect(doc.days.at(-1)).not.toHaveProperty('awaits');
});

describe('after the app was closed for a week', () => {
  const week = ['05', '06', '07', '08', '09', '10', '11'].map((day) => `2024-03-${day}`);
  const lastSeen = { d: '2024-03-05', prices: { AAPL: 205 }, ts: 0, fx: null, btcPx: null, fxs: null };

  it.each<[name: string, ops: Operation[], seen: Record<string, number>, later: Record<string, number>]>([
    [
      'coins close by their hours, a share at its last price of the day itself',
      [deposit, bitcoin, share],
      { BTC: 50_230, AAPL: 205 },
      { BTC: 50_230 },
    ],
    ['a portfolio of shares alone has its days too', [deposit, share], { AAPL: 205 }, {}],
    ['cash needs no price', [deposit], {}, {}],
  ])('%s', async (_, ops, seen, later) => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const doc = holding(ops, { live: structuredClone(lastSeen) });
    const { app, market, closed, rateRequests } = await startTestApp(doc);
    market.hourlyRise = 10;
    // The bank sets no rate on the weekend of the 9th.
    market.rates = ['04', '05', '06', '07', '08', '11'].map((day) => ({ d: `2024-03-${day}`, v: 80 + Number(day) }));
    await app.closeMissing();
    expect(closed).toEqual([week]);
    const prices = pricesOf(doc);
    expect([prices['2024-03-05'], prices['2024-03-11']]).toEqual([seen, later]);
    expect(doc.days.slice(1).map(({ fx }) => fx)).toEqual([85, 86, 87, 88, 88, 88, 91]);
    expect(rateRequests()).toBe(1);
    await app.closeMissing();
    expect(closed).toHaveLength(1);
  });

  it.each([
    ['until they are closed', true],
    ['until that has failed', false],
  ])('while days are missing, today’s income isn’t shown %s', async (_, reachable) => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const { app, engine, market } = await startTestApp(holding([deposit, bitcoin]));
    Object.assign(market, { isReachable: reachable, delay: 1000 });
    app.refreshLive();
    expect(app.catchingUp).toBe(true);
    void app.tick(true);
    await vi.advanceTimersByTimeAsync(60_000);
    expect([app.catchingUp, engine.missingDays().length > 0]).toEqual([false, !reachable]);
  });

  it('today’s income isn’t shown after an attempt that closed only some missing days, since the next may close the others', async () => {
    const doc = holding([deposit, bitcoin]);
    const { app, engine, market } = await startTestApp(doc);
    void app.tick(true);
    await vi.advanceTimersByTimeAsync(15_000);
    vi.setSystemTime(at('2024-03-09T09:00'));
    market.isReachable = false;
    const tried = async (): Promise<[number, boolean]> => {
      await app.closeMissing();
      app.refreshLive();
      return [engine.missingDays().length, app.catchingUp];
    };
    expect([await tried(), await tried()]).toEqual([
      [3, true],
      [3, true],
    ]);
    // If closing days has failed offline, the app stops waiting for them after ten seconds.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await tried()).toEqual([3, false]);
  });

  it('missing days close without an exchange rate if the bank doesn’t respond soon', async () => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const { app, closed } = await startTestApp(holding([deposit, bitcoin]));
    const { cbr } = await import('../../market/rates/cbr');
    vi.mocked(cbr.dynamic).mockImplementation(() => new Promise(() => {}));
    app.refreshLive();
    void app.tick(true);
    await vi.advanceTimersByTimeAsync(30_000);
    expect([closed, app.catchingUp]).toEqual([[week], false]);
  });

  it('each day gets the rate of the currency’s own central bank, and the market’s rate only where the bank has none', async () => {
    vi.setSystemTime(at('2024-03-08T09:00'));
    const doc = holding([deposit]);
    Object.assign(doc.settings, { curList: ['USD', 'KZT'], fxLive: { KZT: { cb: { value: 440, src: 'yahoo' } } } });
    const { app, market } = await startTestApp(doc);
    const { cb } = await import('../../market/rates/cb');
    market.rates = [{ d: '2024-03-01', v: 499 }];
    vi.mocked(cb.onDate).mockImplementation(async (_code, day) => {
      if (day === '2024-03-07') throw new Error('silent');
      return { value: 450 + Number(day.slice(-2)), date: day, src: 'nbk' };
    });
    await app.closeMissing();
    // The bank dates a rate with the day after the one on which it was set.
    expect(doc.days.slice(1).map(({ fxs }) => fxs?.['KZT'])).toEqual([456, 499, 458]);
  });

  it('east of London, yesterday’s market exchange rate is final once that day has ended in London', async () => {
    vi.stubEnv('TZ', 'Asia/Vladivostok');
    vi.setSystemTime(at('2024-03-06T00:01'));
    const doc = holding([deposit]);
    Object.assign(doc.settings, { curList: ['USD', 'EUR'] });
    const { app, market } = await startTestApp(doc);
    const euros: unknown[] = [];
    for (const [time, v] of Object.entries({ '00:01': 0.92, '09:59': 0.93, '10:00': 0.94, '19:00': 0.95 })) {
      vi.setSystemTime(at(`2024-03-06T${time}`));
      market.rates = [{ d: '2024-03-05', v }];
      await app.closeMissing();
      await app.backfillFx();
      euros.push(doc.days.at(-1)?.fxs?.['EUR']);
    }
    expect(euros).toEqual([0.92, 0.92, 0.94, 0.94]);
  });

  it('exchange rates of a long past are requested together, also in another currency', async () => {
    vi.setSystemTime(at('2024-06-30T09:00'));
    const doc = holding([deposit], { days: [] });
    Object.assign(doc.settings, { curList: ['USD', 'KZT'] });
    const { app, market, rateRequests } = await startTestApp(doc);
    market.rates = Array.from({ length: 12 }, (_, week) => ({ d: addDays('2024-03-04', 10 * week), v: 450 + week }));
    await app.closeMissing();
    // The tenge's central bank returns one day per request, so only the last month is requested at first.
    expect([doc.days.length, doc.days.at(-1)?.fxs?.['KZT'], rateRequests()]).toEqual([118, 461, 2 + 31]);
  });

  it('a day in long holidays gets the last exchange rate from before them', async () => {
    vi.setSystemTime(at('2026-01-13T09:00'));
    const doc = holding([createOperation('2026-01-11', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })], {
      days: [],
    });
    const { app, market } = await startTestApp(doc);
    market.rates = [
      { d: '2025-12-31', v: 78 },
      { d: '2026-01-13', v: 79 },
    ];
    await app.closeMissing();
    expect(doc.days.map(({ fx }) => fx)).toEqual([78, 78]);
  });

  it('while the bank refuses requests, past days get the market’s exchange rates, which the bank’s rates replace later', async () => {
    vi.setSystemTime(at('2024-05-01T09:00'));
    const doc = holding([deposit], { days: [] });
    const { app } = await startTestApp(doc);
    const { cb } = await import('../../market/rates/cb');
    const { cbr } = await import('../../market/rates/cbr');
    vi.mocked(cbr.dynamic).mockRejectedValueOnce(new Error('HTTP 403'));
    vi.mocked(cb.closes).mockResolvedValue([{ d: '2024-04-29', v: 93 }]);
    await app.closeMissing();
    expect(doc.days.at(-1)?.fx).toBe(93);
    vi.mocked(cbr.dynamic).mockResolvedValue([{ d: '2024-04-30', v: 92 }]);
    await app.backfillFx();
    expect(doc.days.at(-1)?.fx).toBe(92);
  });

  it('days that an incomplete response leaves without an exchange rate get it from a later response', async () => {
    vi.setSystemTime(at('2024-05-01T09:00'));
    const { app, market, engine } = await startTestApp(holding([deposit], { days: [] }));
    market.rates = [{ d: '2024-03-04', v: 91 }];
    await app.closeMissing();
    const rates = () =>
      ['2024-03-18', '2024-03-19', '2024-04-30'].map((day) => engine.get()?.days.find(({ d }) => d === day)?.fx);
    expect(rates()).toEqual([91, null, null]);
    market.rates = [...market.rates, { d: '2024-03-19', v: 92 }, { d: '2024-04-27', v: 93 }];
    await app.backfillFx();
    expect(rates()).toEqual([91, 92, 93]);
  });

  it('while the bank refuses requests, rates come from its mirror, and a day without a rate gets the one before it', async () => {
    vi.setSystemTime(at('2024-03-13T09:00'));
    const doc = holding([createOperation('2024-03-10', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })], {
      days: [],
    });
    const { app } = await startTestApp(doc);
    const { cbr } = await import('../../market/rates/cbr');
    const span = vi.mocked(cbr.dynamic).mockRejectedValue(new Error('HTTP 403'));
    vi.mocked(cbr.onDate).mockImplementation(async (day) => {
      if (['2024-03-10', '2024-03-11'].includes(day)) throw new Error('HTTP 404');
      return Number(day.slice(-2));
    });
    await app.closeMissing();
    expect(doc.days.map(({ fx }) => fx)).toEqual([9, 12, 13]);

    // A missing exchange rate is requested less and less often.
    vi.mocked(cbr.onDate).mockRejectedValue(new Error('HTTP 404'));
    doc.days = doc.days.map((day) => ({ ...day, fx: null }));
    span.mockClear();
    for (let minute = 0; minute < 20; minute++) {
      await app.backfillFx();
      vi.advanceTimersByTime(60_000);
    }
    expect(span).toHaveBeenCalledTimes(8);
  });

  it('a day stays open while no exchange has a price for a coin held on it', async () => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const doc = holding([deposit, createOperation('2024-03-04', 'deposit', { asset: 'GONE', qty: 1, price: 5 })]);
    const { app, engine, changes, rateRequests } = await startTestApp(doc);
    await app.closeMissing();
    expect([engine.missingDays(), changes(), rateRequests()]).toEqual([week, 0, 0]);
  });

  it.each<[name: string, answer: () => Promise<[]>, days: number]>([
    [
      'closes beside a coin that no exchange lists any more',
      () => Promise.reject(Object.assign(new Error('?'), { code: 'bad_symbol' })),
      7,
    ],
    ['closes beside one that nobody trades any more', () => Promise.resolve([]), 7],
    ['waits for one that nobody can be asked about', () => Promise.reject(new Error('offline')), 0],
  ])('a share’s day %s', async (_, answer, days) => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const doc = holding([
      deposit,
      share,
      createOperation('2024-03-04', 'deposit', { asset: 'GONE', qty: 1, price: 5 }),
    ]);
    const { app, engine, ex } = await startTestApp(doc);
    vi.mocked(ex.klinesRange).mockImplementation(answer);
    await app.closeMissing();
    expect(engine.missingDays()).toHaveLength(7 - days);
    expect(engine.lastClosed()).toMatchObject({ usd: 1195 });
    expect([engine.lastClosed()?.a?.['GONE']?.p, engine.lastClosed()?.d]).toEqual([5, addDays('2024-03-04', days)]);
  });

  it('a day has no exchange rate while the bank doesn’t respond, and gets it later', async () => {
    vi.setSystemTime(at('2024-03-06T09:00'));
    const doc = holding([deposit], { days: [] });
    Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: { at: Date.now(), sell: { rate: 110 } } });
    const { app, market } = await startTestApp(doc);
    await app.closeMissing();
    expect(doc.days.map(({ fx }) => fx)).toEqual([null, null]);
    market.rates = [
      { d: '2024-03-01', v: 90 },
      { d: '2024-03-05', v: 100 },
    ];
    expect(await app.backfillFx()).toBe(2);
    expect(doc.days.map(({ fx }) => fx)).toEqual([expect.closeTo(99), expect.closeTo(110)]);
  });
});

const offer = (rate: number) => ({ at: Date.now(), sell: { rate }, buy: { rate: rate + 1 } });

/** Stores a new exchanger quote, as the app does when one arrives. */
function answer(
  engine: { keepHeard(): boolean; setFxLive(code: string, kind: 'best', rate: object): void },
  rate: number,
) {
  engine.keepHeard();
  engine.setFxLive('RUB', 'best', offer(rate));
}

describe('when rubles are converted at exchanger quotes', () => {
  const week = ['04', '05', '06', '07', '08', '09', '10', '11'];
  const official = week.map((day) => ({ d: `2024-03-${day}`, v: 80 + Number(day) }));

  it.each(['before', 'after'])(
    'the days of a backdated deposit get estimated exchanger rates, also when they close %s the exchangers respond',
    async (when) => {
      vi.setSystemTime(at('2024-03-12T09:00'));
      const doc = holding([deposit], { days: [] });
      doc.settings.fxMode = 'bestchange';
      const { app, market, rateRequests } = await startTestApp(doc);
      market.rates = official;
      const answer = () => Object.assign(doc.settings, { fxBest: offer(1.02 * 91) });
      if (when === 'after') answer();
      await app.closeMissing();
      answer();
      await app.backfillFx();
      expect(doc.days.map(({ fx }) => fx)).toEqual(official.map(({ v }) => expect.closeTo(1.02 * v)));
      expect(doc.days.some(({ fxBuy }) => fxBuy)).toBe(false);
      expect(rateRequests()).toBe(1);
    },
  );

  it('weekend days without an exchanger quote get the bank’s rate plus the difference that exchangers had to it', async () => {
    vi.setSystemTime(at('2024-03-08T12:00'));
    const doc = holding([{ ...deposit, d: '2024-03-07' }], {
      days: [createClosedDay('2024-03-07', {}, { fx: 90, fxBuy: 91 })],
    });
    Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: offer(102) });
    const { app, engine, market } = await startTestApp(doc);
    market.rates = [
      { d: '2024-03-08', v: 100 },
      { d: '2024-03-09', v: 101 },
      { d: '2024-03-12', v: 103 },
    ];
    app.prices['__BTC'] = { p: 1 };
    app.refreshLive();
    vi.setSystemTime(at('2024-03-11T09:00'));
    answer(engine, 106.05);
    app.refreshLive();
    await app.closeMissing();
    expect(doc.days.slice(1).map(({ fx, fxBuy }) => [fx, fxBuy])).toEqual([
      [102, 103],
      [expect.closeTo(1.02 * 101, 9), undefined],
      [expect.closeTo(1.05 * 101, 9), undefined],
    ]);
  });

  it('a diary without operations stores exchanger quotes too, since its first operation may be backdated', async () => {
    vi.setSystemTime(at('2024-03-07T12:00'));
    const doc = holding([], { days: [] });
    Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: offer(102) });
    const { app, engine, market } = await startTestApp(doc);
    market.rates = official;
    app.refreshLive();
    vi.setSystemTime(at('2024-03-09T09:00'));
    answer(engine, 106);
    app.refreshLive();
    await app.closeMissing();
    engine.addOp({ ...deposit, d: '2024-03-07' });
    await app.closeMissing();
    expect(doc.days.map(({ d, fxBuy }) => [d, fxBuy])).toEqual([
      ['2024-03-07', 103],
      ['2024-03-08', undefined],
    ]);
  });

  it('a day’s estimated exchange rate is updated once an exchanger quote of a nearer day is known', async () => {
    vi.setSystemTime(at('2024-03-12T09:00'));
    const doc = holding([deposit], { days: [] });
    Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: offer(1.02 * 92) });
    const { app, market, rateRequests } = await startTestApp(doc);
    market.rates = [...official, { d: '2024-03-12', v: 92 }];
    app.refreshLive();
    await app.closeMissing();
    // An exchanger quote that another device received on the 6th arrives now.
    doc.settings.heard = { '2024-03-06': { RUB: { rate: 1.05 * 86, buy: 92 } } };
    await app.closeMissing();
    await vi.advanceTimersByTimeAsync(1000);
    const beside = doc.days.map(({ fx }, i) => Number(fx) / (official[i]?.v ?? 0));
    expect(beside).toEqual([1.05, 1.05, 1.05, 1.05, 1.05, 1.02, 1.02, 1.02].map((one) => expect.closeTo(one)));
    expect(rateRequests()).toBe(2);
  });

  it('days that an earlier version stored at the bank’s rate get estimated exchanger rates, while manual rates stay', async () => {
    vi.setSystemTime(at('2024-03-08T09:00'));
    const days = official.slice(0, 4).map(({ d, v }) => createClosedDay(d, {}, { fx: v }));
    Object.assign(days[1] ?? {}, { fx: 77 });
    Object.assign(days[3] ?? {}, { fx: 1.02 * 87, fxBuy: 95 });
    const doc = holding([deposit], { days });
    Object.assign(doc.settings, { fxMode: 'bestchange', fxManual: 77, fxBest: offer(1.03 * 88) });
    const { app, market } = await startTestApp(doc);
    market.rates = official;
    await app.fillDayPrices();
    await app.backfillFx();
    expect(doc.days.map(({ fx }) => fx)).toEqual([1.02 * 84, 77, 1.02 * 86, 1.02 * 87].map((fx) => expect.closeTo(fx)));
  });

  it('a day that a page of an older version has closed is rechecked, also when all other days already were', async () => {
    vi.setSystemTime(at('2024-03-08T09:00'));
    const doc = holding([deposit], { days: [createClosedDay('2024-03-04', {}, { fx: 84, rules: 3 })] });
    const { app, market } = await startTestApp(doc);
    market.rates = official;
    await app.closeMissing();
    // The older version stored the rate of the 4th for the 5th.
    Object.assign(doc.days[1] ?? {}, { fx: 84, rules: undefined });
    vi.advanceTimersByTime(600_000);
    await app.fillDayPrices();
    await app.backfillFx();
    expect(doc.days.map(({ fx, rules }) => [fx, rules])).toEqual([84, 85, 86, 87].map((fx) => [fx, 3]));
  });

  it('yesterday gets yesterday’s exchanger quote, also when it closes after today’s quote has arrived', async () => {
    const doc = holding([deposit, share]);
    doc.settings.fxMode = 'bestchange';
    doc.settings.fxBest = offer(95);
    const { app, engine, market } = await startTestApp(doc);
    market.rates = official;
    await app.tvTick();
    vi.setSystemTime(at('2024-03-06T09:00'));
    answer(engine, 99);
    await app.tvTick();
    expect(doc.live?.d).toBe('2024-03-06');
    await app.closeMissing();
    expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', fx: 95, fxBuy: 96 });
  });

  it('a share quoted in rubles keeps its ruble price on a day that gets the official exchange rate', async () => {
    const doc = holding([deposit, share]);
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'RUB' });
    // This is tomorrow's rate, which the bank already publishes in the evening.
    Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 95, ts: Date.now() } });
    const { app, market } = await startTestApp(doc);
    Object.assign(market, { rates: official, sharePrice: 300, shareCurrency: 'RUB' });
    await app.tvTick();
    vi.setSystemTime(at('2024-03-08T09:00'));
    await app.tvTick();
    await app.closeMissing();
    const inRoubles = doc.days.slice(1).map(({ fx, assets }) => (fx ?? 0) * (assets?.['AAPL']?.p ?? 0));
    expect(inRoubles[0]).toBeCloseTo(300, 9);
    expect(doc.days[1]?.fx).toBe(85);
  });

  it('a share quoted in rubles gets its closing price only once its day has an exchange rate', async () => {
    const doc = holding([deposit, share]);
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'RUB' });
    Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 95, ts: Date.now() } });
    const { app, market } = await startTestApp(doc);
    Object.assign(market, { sharePrice: 300, shareCurrency: 'RUB' });
    await app.tvTick();
    vi.setSystemTime(at('2024-03-06T09:00'));
    await app.tvTick();
    await app.closeMissing();
    expect(doc.days[1]).toMatchObject({ fx: null, assets: {} });
    market.rates = official;
    vi.advanceTimersByTime(600_000);
    await app.backfillFx();
    await app.closeMissing();
    expect(doc.days[1]).toMatchObject({ fx: 85, assets: { AAPL: { p: expect.closeTo(300 / 85, 9) } } });
    expect(doc.live?.ended).toBeUndefined();
  });
});

it('closing stops when another portfolio is opened meanwhile, and changes neither portfolio', async () => {
  vi.setSystemTime(at('2024-03-06T09:00'));
  const doc = holding([deposit, bitcoin]);
  const other = holding([deposit, bitcoin], { pfId: 'other' });
  const { app, engine, market, changes } = await startTestApp(doc);
  Object.assign(market, { hourlyRise: 10, delay: 1000 });
  for (const waitsFor of ['the hours', 'the rates']) {
    engine.set(doc);
    const closing = app.closeMissing();
    await vi.advanceTimersByTimeAsync(500);
    engine.set(other);
    await vi.advanceTimersByTimeAsync(5000);
    await closing;
    expect([waitsFor, doc.days.length, other.days.length, changes(), app.closing]).toEqual([waitsFor, 1, 1, 0, false]);
  }
});

it('a closing price taken offline is corrected later, also if another portfolio was open when the connection returned', async () => {
  vi.setSystemTime(at('2024-03-05T22:30'));
  const [doc, other] = [holding([deposit, bitcoin]), holding([deposit, bitcoin], { pfId: 'other' })];
  const { app, engine, market, QZ } = await startTestApp(doc);
  market.hourlyRise = 10;
  await QZ.series?.ensureHourly();
  vi.setSystemTime(at('2024-03-06T09:00'));
  market.isReachable = false;
  await app.closeMissing();
  await app.fillDayPrices();
  expect(pricesOf(doc)).toEqual({ '2024-03-05': { BTC: 50_220 } });

  market.isReachable = true;
  engine.set(other);
  await QZ.series?.ensureHourly();
  engine.set(doc);
  await app.fillDayPrices();
  expect(pricesOf(doc)).toEqual({ '2024-03-05': { BTC: 50_230 } });
  expect(doc.days.at(-1)).not.toHaveProperty('awaits');
});

it('closed days get the missing closing prices of a backdated purchase', async () => {
  vi.setSystemTime(at('2024-03-07T09:00'));
  const days = ['04', '05', '06'].map((day) => createClosedDay(`2024-03-${day}`, { BTC: 50_000 }));
  const doc = holding(
    [deposit, bitcoin, createOperation('2024-03-05', 'buy', { asset: 'ETH', qty: 0.1, price: 1900, fund: 'USDT' })],
    { days },
  );
  const { app } = await startTestApp(doc);
  expect(await app.fillDayPrices()).toBe(2);
  expect(pricesOf(doc)['2024-03-06']).toEqual({ BTC: 50_000, ETH: 2000 });
  expect(await app.fillDayPrices()).toBe(0);
});

it('a backdated deposit without a price is no income, neither before its coin has a quote nor before closing prices arrive', async () => {
  vi.setSystemTime(at('2024-03-07T09:00'));
  const days = ['04', '05', '06'].map((day) => createClosedDay(`2024-03-${day}`, {}));
  const doc = holding([deposit, createOperation('2024-03-05', 'note', { asset: 'ETH' })], { days });
  const { app, engine, market } = await startTestApp(doc);
  market.delay = 60_000;
  const incomes = () => [...engine.views().slice(1), app.live].map((view) => view?.pnl);
  engine.addOp(createOperation('2024-03-05', 'deposit', { asset: 'ETH', qty: 1 }));
  app.refreshLive();
  expect(incomes()).toEqual([0, 0, 0]);
  app.prices['ETH'] = { p: 2000 };
  app.refreshLive();
  expect([incomes(), engine.view('2024-03-05')?.flow]).toEqual([[0, 0, 0], 2000]);
});

/**
 * Starts the app with a share's archived closing prices: 204 on Monday, 4 March, 205 on Tuesday, and so on until
 * Friday. `syncedAt` is the time at which the archive was last updated.
 */
async function archived(doc: Diary, syncedAt: string) {
  vi.setSystemTime(at('2024-03-11T09:00'));
  const started = await startTestApp(doc);
  const { candleArchive } = await import('../../market/archive/device-archive');
  const rows = [4, 5, 6, 7, 8].map((n) => [Date.UTC(2024, 2, n), 1, 1, 1, 200 + n] as const);
  candleArchive.mergeRows('tv:NASDAQ:AAPL', '1D', rows);
  candleArchive.getSeries('tv:NASDAQ:AAPL', '1D').splits = [];
  const syncAt = (time: string) => {
    Object.assign(candleArchive.getSeries('tv:NASDAQ:AAPL', '1D'), { sync: Date.parse(time) });
    started.QZ.emit('candles');
  };
  syncAt(syncedAt);
  const closes = async () => {
    await started.app.closeMissing();
    await started.app.fillDayPrices();
    return doc.days.map(({ assets }) => assets?.['AAPL']?.p);
  };
  return { ...started, closes, syncAt };
}

describe('a share’s missing closing prices come from the archive’s daily candles', () => {
  it('a share that is backdated into closed days gets them at each day’s exchange rate', async () => {
    const days = [4, 5].map((n) => createClosedDay(`2024-03-0${n}`, {}, { fx: 25 * n }));
    const doc = holding([deposit, share], { days });
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'RUB' });
    const { app } = await archived(doc, '2024-03-11T00:00Z');
    expect(await app.fillDayPrices()).toBe(2);
    expect(doc.days.map(({ assets }) => assets?.['AAPL']?.p)).toEqual([204 / 100, 205 / 125]);
  });

  it('a share whose symbol the user has typed gets them in the currency of its quote', async () => {
    const days = [createClosedDay('2024-03-04', { AAPL: 204 }, { fx: 100 })];
    const { app, closes, market } = await archived(holding([deposit, share], { days }), '2024-03-11T00:00Z');
    market.shareCurrency = 'RUB';
    await app.tvTick();
    expect((await closes())[0]).toBe(204 / 100);
  });

  it('a price is converted at the day’s newest exchange rate, also if that changes while another share’s rate is requested', async () => {
    const days = [createClosedDay('2024-03-04', {}, { fx: 100, fxAway: { RUB: 3 } })];
    const doc = holding([deposit, share, { ...share, id: 'other', asset: 'VOD' }], { days });
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'RUB' });
    doc.assets.push({ ...SHARE, id: 'VOD', tv: 'LSE:VOD', cur: 'GBP' });
    doc.settings.fxMode = 'bestchange';
    const { app, engine, market } = await archived(doc, '2024-03-11T00:00Z');
    const { candleArchive } = await import('../../market/archive/device-archive');
    candleArchive.mergeRows('tv:LSE:VOD', '1D', [[Date.UTC(2024, 2, 4), 1, 1, 1, 80]]);
    Object.assign(candleArchive.getSeries('tv:LSE:VOD', '1D'), { sync: Date.parse('2024-03-11T00:00Z') });
    Object.assign(market, { rates: [{ d: '2024-03-04', v: 0.8 }], delay: 1000 });
    const filled = app.fillDayPrices();
    await vi.advanceTimersByTimeAsync(500);
    doc.settings.heard = { '2024-03-04': { RUB: { rate: 125, buy: 126 } } };
    engine.offerSeen();
    await vi.advanceTimersByTimeAsync(1000);
    expect(await filled).toBe(1);
    expect(days[0]?.assets).toMatchObject({ AAPL: { p: expect.closeTo(204 / 125) } });
  });

  it('the archive keeps a sold share’s candles until its closing prices are filled in', async () => {
    const sold = createOperation('2024-03-06', 'sell', { asset: 'AAPL', qty: 1, price: 206, fund: 'USDT' });
    const days = [4, 5, 6, 7, 8, 9].map((n) => createClosedDay(`2024-03-0${n}`, {}));
    const { closes, QZ } = await archived(holding([deposit, share, sold], { days }), '2024-03-11T00:00Z');
    const isKept = () => QZ.candles?.instruments().some(({ key }) => key === 'tv:NASDAQ:AAPL');
    expect(isKept()).toBe(true);
    expect((await closes()).slice(0, 3)).toEqual([204, 205, undefined]);
    expect(isKept()).toBe(false);
  });

  it('a new diary that holds only a share gets them, and a weekend has Friday’s price', async () => {
    const { closes } = await archived(holding([share], { days: [] }), '2024-03-11T00:00Z');
    expect(await closes()).toEqual([204, 205, 206, 207, 208, 208, 208]);
  });

  it('days missed while the app was closed get them, but a candle that was still open is rechecked later', async () => {
    const doc = holding([deposit, share]);
    const { closes, syncAt } = await archived(doc, '2024-03-08T18:00Z');
    // Friday and the weekend have the archive's last price until the exchange's day has ended.
    expect(await closes()).toEqual([204, 205, 206, 207, 208, 208, 208]);
    expect(doc.days.flatMap(({ d, awaits }) => (awaits ? d : []))).toEqual(['2024-03-08', '2024-03-09', '2024-03-10']);
    syncAt('2024-03-11T00:00Z');
    expect(await closes()).toEqual([204, 205, 206, 207, 208, 208, 208]);
    expect(doc.days.filter(({ awaits }) => awaits)).toEqual([]);
  });

  it.each([
    ['in the units of their day where the purchase is', 2040, [2040, 2050, 206, 207, 208, 208, 208]],
    ['in today’s where somebody entered those', 203, [204, 205, 206, 207, 208, 208, 208]],
    ['in those of the first close where it came without a price', 0, [2040, 2050, 206, 207, 208, 208, 208]],
    ['in those of before it where it was put in', null, [2040, 2050, 206, 207, 208, 208, 208]],
  ])('after a split, closing prices are %s', async (_, price, expected) => {
    const came = createOperation('2024-03-04', 'income', { asset: 'AAPL', qty: 1, price: price ?? 0 });
    const putIn = createOperation('2024-03-06', 'adjust', { asset: 'AAPL', value: 10, times: 10 });
    const days = price ? [] : [createClosedDay('2024-03-04', { AAPL: price === 0 ? 2040 : 204 })];
    const ops = price === null ? [came, putIn] : [came];
    const { closes } = await archived(holding(ops, { days }), '2024-03-11T00:00Z');
    const { candleArchive } = await import('../../market/archive/device-archive');
    candleArchive.getSeries('tv:NASDAQ:AAPL', '1D').splits = [[Date.UTC(2024, 2, 6), 10]];
    expect(await closes()).toEqual(expected);
  });

  it('a day before a split closes in the old units, also when the diary knows of the split before the archive does', async () => {
    vi.setSystemTime(at('2024-03-06T22:00'));
    const putIn = createOperation('2024-03-06', 'adjust', { asset: 'AAPL', value: 10, times: 10 });
    const doc = holding([deposit, share, putIn]);
    const { app } = await startTestApp(doc);
    app.tvq['NASDAQ:AAPL'] = { p: 19, ch: 0, cur: 'USD', ts: Date.now(), tradedAt: 0 } as TradingViewQuote;
    await app.closeMissing();
    await app.fillDayPrices();
    expect(pricesOf(doc)).toEqual({ '2024-03-05': { AAPL: 190 } });
  });

  it('past days of a share keep their value while its splits haven’t been requested yet', async () => {
    vi.stubEnv('TZ', 'Asia/Kolkata');
    const days = [4, 5, 6, 7, 8, 9].map((n) =>
      createClosedDay(`2024-03-0${n}`, { AAPL: 2000 + n }, { awaits: ['AAPL'] }),
    );
    const bought = createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 1, price: 2040 });
    vi.setSystemTime(at('2024-03-11T09:00'));
    const { app, engine } = await startTestApp(holding([bought], { days }));
    const { yahoo } = await import('../../market/shares/yahoo');
    const { candleArchive } = await import('../../market/archive/device-archive');
    // The archive has no daily candles yet, and the data source only returns 15-minute candles.
    const first = Date.UTC(2024, 2, 4);
    const quarters = Array.from({ length: 480 }, (_, n) => [first + n * 900_000, 204, 204, 204, 204, null]);
    vi.mocked(yahoo.history).mockImplementation(async (_, timeframe) => {
      if (timeframe !== '15m') throw new Error('silent');
      return quarters as never;
    });
    await app.fillDayPrices();
    expect(engine.views().map(({ usd }) => Math.round(usd / 100))).toEqual(Array(6).fill(20));
    candleArchive.getSeries('tv:NASDAQ:AAPL', '1D').splits = [[Date.UTC(2024, 2, 11), 10]];
    vi.advanceTimersByTime(600_000);
    await app.fillDayPrices();
    expect(days.slice(0, 4).map(({ d }) => engine.view(d)?.usd)).toEqual(Array(4).fill(2040));
  });

  it('days of a purchase older than the archive get prices in its units once the share’s price of that time is known', async () => {
    const bought = createOperation('2018-05-14', 'deposit', { asset: 'AAPL', qty: 1, price: 500 });
    const days = [4, 5, 6].map((n) => createClosedDay(`2024-03-0${n}`, {}));
    const { app } = await archived(holding([bought], { days }), '2024-03-11T00:00Z');
    const { candleArchive } = await import('../../market/archive/device-archive');
    const { yahoo } = await import('../../market/shares/yahoo');
    const split = [Date.UTC(2024, 2, 6), 10] as const;
    candleArchive.getSeries('tv:NASDAQ:AAPL', '1D').splits = [split];
    const filled = async () => {
      await app.fillDayPrices();
      return days.map(({ assets }) => assets?.['AAPL']?.p);
    };
    expect(await filled()).toEqual([undefined, undefined, 206]);
    // An earlier split, in 2020, had turned each share into four.
    const rows = [[Date.UTC(2018, 4, 14), 12, 13, 11, 12.6, 1]] as const;
    const splits = [[Date.UTC(2020, 7, 31), 4] as const, split];
    vi.mocked(yahoo.history).mockResolvedValue(Object.assign([...rows] as never, { splits }));
    vi.advanceTimersByTime(600_000);
    expect(await filled()).toEqual([2040, 2050, 206]);
  });

  it('closing prices are corrected when a split becomes known, and when the purchase is edited', async () => {
    const days = [4, 5, 6, 7, 8].map((n) => createClosedDay(`2024-03-0${n}`, { AAPL: 200 + n }));
    const bought = createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 1, price: 2040 });
    const doc = holding([bought], { days });
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'EUR' });
    const { app, engine, market, closes } = await archived(doc, '2024-03-11T00:00Z');
    const { candleArchive } = await import('../../market/archive/device-archive');
    candleArchive.getSeries('tv:NASDAQ:AAPL', '1D').splits = [[Date.UTC(2024, 2, 6), 10]];
    // The euro's exchange rate isn't known yet.
    expect((await closes()).slice(0, 3)).toEqual([204, 205, 206]);
    market.rates = [{ d: '2024-03-01', v: 1 }];
    vi.advanceTimersByTime(600_000);
    await app.backfillFx();
    expect((await closes()).slice(0, 3)).toEqual([2040, 2050, 206]);
    expect(await app.fillDayPrices()).toBe(0);
    engine.updateOp({ ...bought, qty: 10, price: 204 });
    expect((await closes()).slice(0, 3)).toEqual([204, 205, 206]);
  });
});
