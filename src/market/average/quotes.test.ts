import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Namespace } from '../../foundation/qz';
import { MINUTE } from '../../foundation/time/durations';
import type { ExchangeId } from '../exchanges/exchanges';
import type { Candle } from '../types';

const NOW = Date.UTC(2025, 5, 2, 12);
const NONE = 'Нет доступных сопоставимых котировок';
const never = () => new Promise<never>(() => {});
const timeout = () => later(null, 10_000).then(() => Promise.reject(new Error('Нет соединения')));
const later = <T>(value: T, ms: number) => new Promise<T>((answer) => setTimeout(answer, ms, value));

/**
 * Loads the market modules again, without cached data. Every simulated exchange lists BTC and ten other coins at a
 * price of 100.
 */
async function start() {
  vi.resetModules();
  const [{ ex }, { QZ }, { store }, { net }] = await Promise.all([
    import('../ex'),
    import('../../foundation/qz'),
    import('../../foundation/store'),
    import('../../foundation/net'),
  ]);
  vi.spyOn(store, 'loadAux').mockReturnValue(null);
  const saved = vi.spyOn(store, 'saveAux').mockReturnValue(true);
  delete QZ.server;
  const venues = Object.fromEntries(
    ex.LIST.map(([id]) => {
      const bases = ['BTC', ...Array.from({ length: 10 }, (_, i) => `C${i}`)];
      const adapter = ex.adapters[id];
      return [
        id,
        {
          symbols: vi
            .spyOn(adapter, 'symbols')
            .mockImplementation(async () => bases.map((base) => ({ sym: ex.symFor(id, base), p: 100 }))),
          ticker: vi.spyOn(adapter, 'ticker').mockImplementation(async () => ({ p: 100, open: 80 })),
          klines: vi.spyOn(adapter, 'klines').mockImplementation(async (_symbol, _tf, from, to) => minutes(from, to)),
        },
      ];
    }),
  ) as Record<ExchangeId, Record<'symbols' | 'ticker' | 'klines', ReturnType<typeof vi.fn>>>;
  return { ex, QZ, net, venues, saved };
}

function minutes(from: number, to: number, price = 100): Candle[] {
  return Array.from({ length: Math.ceil((to - from) / MINUTE) }, (_, i) => ({
    t: from + i * MINUTE,
    o: price,
    h: price,
    l: price,
    c: price,
    v: 1,
  }));
}

/** Returns how long a promise took by the fake clock, with its value or error. */
async function timed<T>(promise: Promise<T>): Promise<{ ms: number; value?: T; error?: string }> {
  const begun = Date.now();
  const outcome = promise.then(
    (value) => ({ ms: Date.now() - begun, value }),
    (error: Error) => ({ ms: Date.now() - begun, error: error.message }),
  );
  await vi.advanceTimersByTimeAsync(30_000);
  return outcome;
}

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.restoreAllMocks());

describe('the average computed on the device', () => {
  it('continues after the clock is set back, also with an exchange that was in its back-off', async () => {
    const { ex, venues } = await start();
    venues.okx.ticker.mockRejectedValue(new Error('away'));
    expect((await timed(ex.price('aggregate:BTCUSDT'))).value).toBe(100);
    for (const { ticker } of Object.values(venues)) ticker.mockResolvedValue({ p: 101, open: 80 });
    vi.setSystemTime(NOW - 60 * MINUTE);
    expect((await timed(ex.price('aggregate:BTCUSDT'))).value).toBe(101);
    expect(ex.aggregateInfo('BTCUSDT')?.venues).toContain('okx');
  });

  it('is computed although one exchange doesn’t respond, one is slow and one sends a wrong price', async () => {
    const { ex, venues } = await start();
    venues.binance.ticker.mockImplementation(timeout);
    venues.okx.ticker.mockImplementation(() => later({ p: 102, open: 80 }, 5000));
    venues.htx.ticker.mockResolvedValue({ p: 1e9, open: 1e9 });
    venues.gate.ticker.mockRejectedValue(new Error('HTTP 500'));

    const first = await timed(ex.price('aggregate:BTCUSDT'));
    expect(first.ms).toBe(6000);
    expect(first.value).toBeCloseTo((5 * 100 + 102) / 6);
    expect(ex.aggregateInfo('BTC-USDT')).toMatchObject({
      excluded: ['htx'],
      failures: ['binance', 'gate'],
      open: 80,
      count: 6,
      currency: 'USDT',
    });

    venues.okx.ticker.mockResolvedValue({ p: 100, open: 80 });
    expect(await timed(ex.price('aggregate:BTCUSDT'))).toMatchObject({ ms: 0, value: 100 });
    expect(venues.binance.ticker).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(60_000);
    venues.binance.ticker.mockResolvedValue({ p: 100, open: 80 });
    await timed(ex.price('aggregate:BTCUSDT'));
    expect(ex.aggregateInfo('BTCUSDT')?.failures).toEqual(['gate']);
  });

  it('ignores an exchange alone whose price was an outlier when others last responded', async () => {
    const app = await start();
    app.venues.htx.ticker.mockResolvedValue({ p: 262, open: 262 });
    expect(await app.ex.price('aggregate:BTCUSDT')).toBe(100);
    await vi.advanceTimersByTimeAsync(MINUTE);
    const hearHtxAlone = ({ venues }: typeof app) => {
      for (const { ticker, klines } of Object.values(venues)) {
        ticker.mockRejectedValue(new Error('HTTP 500'));
        klines.mockRejectedValue(new Error('HTTP 500'));
      }
      venues.htx.ticker.mockResolvedValue({ p: 262, open: 262 });
      venues.htx.klines.mockImplementation(async (_symbol, _tf, from, to) => minutes(from, to, 262));
    };
    hearHtxAlone(app);
    await expect(app.ex.price('aggregate:BTCUSDT')).rejects.toThrow(NONE);

    // After a restart the app still ignores the outlier, even if the server's average comes from this exchange alone.
    const files = new Map(app.saved.mock.calls.map(([name, file]) => [name, file]));
    const again = await start();
    hearHtxAlone(again);
    vi.mocked((await import('../../foundation/store')).store.loadAux).mockImplementation(
      (name) => (files.get(name) ?? null) as never,
    );
    serve(again.QZ, { avgQuotes: async () => ({ BTCUSDT: { p: 262, v: [['htx', 'btcusdt', 262, true]] } }) });
    await expect(again.ex.price('aggregate:BTCUSDT')).rejects.toThrow(NONE);
    delete again.QZ.server;
    await expect(again.ex.klinesRange('aggregate:BTCUSDT', '1m', NOW - 10 * MINUTE, NOW)).rejects.toThrow(NONE);

    await vi.advanceTimersByTimeAsync(MINUTE);
    again.venues.okx.ticker.mockResolvedValue({ p: 101, open: 80 });
    expect(await again.ex.price('aggregate:BTCUSDT')).toBe(101);
  });

  it('fails with a message when no exchange responds, also at the first start', async () => {
    const { ex, venues } = await start();
    await timed(ex.price('aggregate:BTCUSDT'));
    for (const { ticker } of Object.values(venues)) ticker.mockImplementation(never);
    expect(await timed(ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 6000, error: NONE });
    expect(await timed(ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 0, error: NONE });

    const offline = await start();
    for (const { symbols } of Object.values(offline.venues)) symbols.mockImplementation(never);
    expect(await timed(offline.ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 12_000, error: NONE });
  });

  it('knows the exchanges’ pairs as soon as there is a connection again, although their lists have just failed', async () => {
    const { ex, QZ, venues } = await start();
    for (const { symbols } of Object.values(venues)) symbols.mockRejectedValueOnce(new Error('offline'));
    const countPairs = async () => (await ex.symbols('aggregate')).length;
    expect(await countPairs()).toBe(0);
    QZ.emit('server:conn', true);
    expect(await countPairs()).toBe(11);
  });

  it('requests an exchange’s whole price list as soon as more than eight pairs are needed, but a single price for an open chart', async () => {
    const { ex, venues } = await start();
    ex.hot = { C9USDT: 1 };
    await ex.price('aggregate:BTCUSDT');
    await vi.advanceTimersByTimeAsync(20_000);
    for (const { symbols } of Object.values(venues)) symbols.mockClear();
    for (let i = 0; i < 9; i++) expect(await ex.price(`aggregate:C${i}USDT`)).toBe(100);
    expect(venues.bybit.ticker).toHaveBeenCalledTimes(8);
    expect(venues.bybit.symbols).toHaveBeenCalledTimes(1);
    await ex.price('aggregate:C9USDT');
    expect(venues.bybit.ticker).toHaveBeenLastCalledWith('C9USDT');
  });

  it('knows from the stored price lists which exchanges list a pair, without a request', async () => {
    const { ex, venues, saved } = await start();
    await ex.price('aggregate:BTCUSDT');
    await vi.advanceTimersByTimeAsync(4000);
    expect(saved).toHaveBeenCalledTimes(1);
    const file = saved.mock.lastCall?.[1];

    const again = await start();
    vi.mocked((await import('../../foundation/store')).store.loadAux).mockReturnValue(file as never);
    expect(await again.ex.where('okx', 'BTC-USDT')).toMatchObject({ p: 100, symbol: 'BTCUSDT', count: 9 });
    expect(again.venues.okx.symbols).not.toHaveBeenCalled();
    expect(venues.okx.ticker).toHaveBeenCalledTimes(1);
  });

  it('leaves out outdated price lists, and reports pairs that can’t be averaged as unsupported', async () => {
    const { ex, venues } = await start();
    venues.okx.symbols.mockResolvedValue([{ sym: 'BTC-USDT', p: 500, at: NOW - 180_000 }]);
    venues.bybit.symbols.mockRejectedValue(new Error('HTTP 403'));
    const quote = await ex.listings('binance', 'BTCUSDT');
    expect(quote).toMatchObject({ p: 100, count: 7, failures: ['bybit'] });
    expect(quote.listings.find(({ ex: id }) => id === 'okx')).toMatchObject({ p: null, included: false });
    expect(await ex.listings('binance', 'BTCUSDC')).toEqual({
      symbol: 'BTCUSDC',
      listings: [],
      failures: [],
      unsupported: true,
    });
    expect((await ex.symbols('aggregate'))[0]).toMatchObject({ sym: 'BTCUSDT', base: 'BTC', p: 100, stock: false });
  });
});

type ServerClient = NonNullable<Namespace['server']>;

function serve(QZ: { server?: ServerClient }, answers: Partial<ServerClient>) {
  const server = {
    enabled: () => true,
    hasAvg: () => true,
    avgQuotes: vi.fn<ServerClient['avgQuotes']>(async (pairs) =>
      Object.fromEntries(
        pairs.map((pair) => [
          pair,
          {
            p: 7,
            open: 5,
            ch24: 0.4,
            v: [
              ['mexc', pair, 7, true],
              ['elsewhere', pair, 9, true],
            ],
            f: ['htx'],
          },
        ]),
      ),
    ),
    ...answers,
  };
  QZ.server = server as unknown as ServerClient;
  return server;
}
const failure = (fields: { status?: number; code?: string }) => Object.assign(new Error('server'), fields);

describe("the server's average", () => {
  it('is fetched for up to a hundred pairs in one request, and cached for four seconds', async () => {
    const { ex, QZ, venues } = await start();
    const { avgQuotes } = serve(QZ, {});
    const keys = Array.from({ length: 250 }, (_, i) => `aggregate:X${i}USDT`);
    expect(await ex.prefetch([...keys, keys[0] ?? '', 'BTCUSDC'])).toBe(250);
    expect(vi.mocked(avgQuotes).mock.calls.map(([pairs]) => pairs.length)).toEqual([100, 100, 50]);
    expect(await ex.ticker24('aggregate:X7USDT')).toMatchObject({
      sym: 'aggregate:X7USDT',
      p: 7,
      ch24: 0.4,
      venues: ['mexc'],
      failures: ['htx'],
    });
    expect(avgQuotes).toHaveBeenCalledTimes(3);
    await vi.advanceTimersByTimeAsync(4000);
    await ex.price('aggregate:X7USDT');
    expect(avgQuotes).toHaveBeenCalledTimes(4);
    expect(venues.okx.ticker).not.toHaveBeenCalled();
  });

  it('is replaced by the device’s own for a pair that the server lacks, which isn’t requested again for a minute', async () => {
    const { ex, QZ } = await start();
    const avgQuotes = vi.fn<ServerClient['avgQuotes']>(async () => ({ BTCUSDT: { p: 0 } }));
    serve(QZ, { avgQuotes });
    expect(await ex.price('aggregate:BTCUSDT')).toBe(100);
    await ex.price('aggregate:BTCUSDT');
    expect(avgQuotes).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(60_000);
    await ex.price('aggregate:BTCUSDT');
    expect(avgQuotes).toHaveBeenCalledTimes(2);
  });

  it.each([
    ['a minute after a failure', failure({ status: 500 }), MINUTE],
    ['an hour where it has none', failure({ status: 404 }), 60 * MINUTE],
    ['a moment when it had no time', failure({ status: 429, code: 'too_many' }), 5000],
  ])('isn’t requested again for %s', async (_, error, rest) => {
    const { ex, QZ, net } = await start();
    serve(QZ, { avgQuotes: () => Promise.reject(error) });
    expect(await ex.price('aggregate:BTCUSDT')).toBe(100);
    await vi.advanceTimersByTimeAsync(rest - 1);
    expect(ex.srvOn()).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(ex.srvOn()).toBe(true);
    vi.spyOn(net.route, 'mode').mockReturnValue('direct');
    expect(ex.srvOn()).toBe(false);
  });

  it('isn’t replaced by the device’s own while the server’s relay, which that would use, is overloaded too', async () => {
    const { ex, QZ, net, venues } = await start();
    serve(QZ, { avgQuotes: () => Promise.reject(failure({ status: 429, code: 'too_many' })) });
    vi.spyOn(net, 'isCrowded').mockReturnValue(true);
    await expect(ex.price('aggregate:BTCUSDT')).rejects.toThrow(NONE);
    expect(venues.okx.ticker).not.toHaveBeenCalled();
  });

  it('is requested again soon after the server has restarted', async () => {
    const { ex, QZ } = await start();
    serve(QZ, { avgQuotes: () => Promise.reject(failure({})) });
    await ex.price('aggregate:BTCUSDT');
    QZ.emit('server:conn', false);
    expect(ex.srvOn()).toBe(false);
    QZ.emit('server:conn', true);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(ex.srvOn()).toBe(true);
  });
});

describe('candles of the average', () => {
  const from = NOW - 10 * MINUTE;
  const serverRows = minutes(from, NOW, 7).map(({ t, o, h, l, c, v }) => [t, o, h, l, c, v, 3] as const);
  type Rows = Awaited<ReturnType<ServerClient['avgCandles']>>;
  const rows = () => structuredClone(serverRows) as unknown as Rows;

  it('come from the server if it responds in time, otherwise from the exchanges', async () => {
    const { ex, QZ, venues } = await start();
    serve(QZ, { avgCandles: () => later(rows(), 2400) });
    const served = await timed(ex.klinesRange('aggregate:BTCUSDT', '60m', from, NOW));
    expect(served.ms).toBe(2400);
    expect(served.value?.[0]).toEqual({ t: from, o: 7, h: 7, l: 7, c: 7, v: 1, sources: 3 });
    expect(venues.okx.klines).not.toHaveBeenCalled();

    serve(QZ, { avgCandles: never });
    const onFirst = vi.fn<(candles: Candle[]) => void>();
    const made = await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW, { onFirst }));
    expect(made.ms).toBe(2500);
    expect(made.value?.[0]).toMatchObject({ c: 100, v: 9, sources: 9 });
    expect(onFirst).toHaveBeenCalledTimes(1);
  });

  it('come from the exchanges at once for a pair that the server refuses, and the server stays in use', async () => {
    const { ex, QZ } = await start();
    serve(QZ, { avgCandles: () => Promise.reject(failure({ code: 'bad_symbol', status: 400 })) });
    expect(await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW))).toMatchObject({ ms: 0 });
    expect(ex.srvOn()).toBe(true);
    expect(await ex.klinesRange('aggregate:BTCUSDT', '1m', NOW, NOW)).toEqual([]);
  });

  it('are requested in the background from a busy server again, not from the exchanges', async () => {
    const { ex, QZ, venues } = await start();
    const avgCandles = vi.fn<ServerClient['avgCandles']>().mockRejectedValue(failure({ code: 'busy', status: 503 }));
    serve(QZ, { avgCandles });
    expect(await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW, { bg: true }))).toEqual({
      ms: 9000,
      error: 'server',
    });
    expect(avgCandles).toHaveBeenCalledTimes(4);
    expect(avgCandles).toHaveBeenLastCalledWith('BTCUSDT', '1m', from, NOW, 45_000);
    expect(venues.okx.klines).not.toHaveBeenCalled();

    avgCandles
      .mockReset()
      .mockRejectedValueOnce(failure({ code: 'source' }))
      .mockResolvedValue(rows());
    const long = NOW - 2505 * MINUTE;
    const holed = await ex.klinesRange('aggregate:BTCUSDT', '1m', long, NOW, { bg: true });
    expect([holed.length, holed.partial]).toEqual([10, true]);
  });

  it('don’t wait for the slowest exchange, and skip exchanges that need many requests', async () => {
    const { ex, venues } = await start();
    venues.kucoin.klines.mockImplementation(never);
    const made = await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', NOW - 1440 * MINUTE, NOW));
    expect(made).toMatchObject({ ms: 1200 });
    expect(made.value).toHaveLength(1440);
    expect(made.value?.[0]?.sources).toBe(7);
    expect(venues.okx.klines).not.toHaveBeenCalled();
  });

  it('are an empty list only in the background and if no exchange failed, otherwise an error', async () => {
    const { ex, venues } = await start();
    for (const { klines } of Object.values(venues)) klines.mockResolvedValue([]);
    const ask = (options?: { bg: true }) => ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW, options);
    expect(await ask({ bg: true })).toEqual([]);
    await expect(ask()).rejects.toThrow(NONE);
    venues.bybit.klines.mockRejectedValue(new Error('HTTP 500'));
    await expect(ask({ bg: true })).rejects.toThrow(NONE);

    venues.bybit.ticker.mockRejectedValue(new Error('HTTP 500'));
    await ex.price('aggregate:BTCUSDT');
    await expect(ask({ bg: true })).rejects.toThrow(NONE);
  });

  it('are an empty list although one exchange has delisted the pair, since that is no failure', async () => {
    const { ex, venues } = await start();
    for (const { klines } of Object.values(venues)) klines.mockResolvedValue([]);
    venues.bybit.ticker.mockRejectedValue(Object.assign(new Error('-1220'), { status: 400 }));
    await ex.price('aggregate:BTCUSDT');
    const { failures, listings } = ex.aggregateInfo('BTCUSDT') ?? {};
    expect([failures, listings?.some((venue) => venue.ex === 'bybit')]).toEqual([[], false]);
    expect(await ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW, { bg: true })).toEqual([]);
  });

  it('are marked as partial when no exchange returned the whole range', async () => {
    const { ex, venues } = await start();
    for (const { klines } of Object.values(venues)) klines.mockRejectedValue(new Error('HTTP 500'));
    venues.htx.klines.mockImplementation(async () => minutes(from, NOW));
    expect((await ex.klinesRange('aggregate:BTCUSDT', '1m', NOW - 2200 * MINUTE, NOW)).partial).toBe(true);
    expect((await ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW)).partial).toBeUndefined();
    venues.htx.klines.mockRejectedValue(new Error('HTTP 500'));
    await expect(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW)).rejects.toThrow(NONE);
  });
});
