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

/** A fresh app; every exchange lists BTC, and ten more coins, at 100. */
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

/** How long a promise took, by the fake clock, and what came of it. */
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

describe('the average made on the device', () => {
  it('goes on after the clock is put back, also at an exchange that was resting', async () => {
    const { ex, venues } = await start();
    venues.okx.ticker.mockRejectedValue(new Error('away'));
    expect((await timed(ex.price('aggregate:BTCUSDT'))).value).toBe(100);
    for (const { ticker } of Object.values(venues)) ticker.mockResolvedValue({ p: 101, open: 80 });
    vi.setSystemTime(NOW - 60 * MINUTE);
    expect((await timed(ex.price('aggregate:BTCUSDT'))).value).toBe(101);
    expect(ex.aggregateInfo('BTCUSDT')?.venues).toContain('okx');
  });

  it('keeps coming with one exchange silent, one slow and one sending nonsense', async () => {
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

  it('takes no price from an exchange that meant another coin when it was last heard with others', async () => {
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

    // The next start knows it too, and doubts a server that has begun during the outage.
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

  it('says that there is no price when all exchanges are gone, at the first start too', async () => {
    const { ex, venues } = await start();
    await timed(ex.price('aggregate:BTCUSDT'));
    for (const { ticker } of Object.values(venues)) ticker.mockImplementation(never);
    expect(await timed(ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 6000, error: NONE });
    expect(await timed(ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 0, error: NONE });

    const offline = await start();
    for (const { symbols } of Object.values(offline.venues)) symbols.mockImplementation(never);
    expect(await timed(offline.ex.price('aggregate:BTCUSDT'))).toEqual({ ms: 12_000, error: NONE });
  });

  it('asks an exchange for its whole list once more than eight pairs are wanted, but never for an open chart', async () => {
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

  it('knows the venues from lists kept on the device, without a request', async () => {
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

  it('leaves out whole lists whose clock strays, and names what cannot be averaged', async () => {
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
  it('answers the pairs of a whole tick, a hundred a request, for four seconds', async () => {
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

  it('leaves to the device what it lacks, for a minute', async () => {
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
  ])('rests %s', async (_, error, rest) => {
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

  it('isn’t made on the device while the server, through which that would ask, has no time for this page', async () => {
    const { ex, QZ, net, venues } = await start();
    serve(QZ, { avgQuotes: () => Promise.reject(failure({ status: 429, code: 'too_many' })) });
    vi.spyOn(net, 'isCrowded').mockReturnValue(true);
    await expect(ex.price('aggregate:BTCUSDT')).rejects.toThrow(NONE);
    expect(venues.okx.ticker).not.toHaveBeenCalled();
  });

  it('is asked again soon after the server is back from a restart', async () => {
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

  it('come from the server while it answers in time, from the exchanges after that', async () => {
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

  it('turn to the exchanges at once for a pair that the server refuses, and let it work on', async () => {
    const { ex, QZ } = await start();
    serve(QZ, { avgCandles: () => Promise.reject(failure({ code: 'bad_symbol', status: 400 })) });
    expect(await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW))).toMatchObject({ ms: 0 });
    expect(ex.srvOn()).toBe(true);
    expect(await ex.klinesRange('aggregate:BTCUSDT', '1m', NOW, NOW)).toEqual([]);
  });

  it('in the background ask a busy server again and spare the exchanges', async () => {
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

  it("don't wait for the slowest exchange, nor ask one that needs many requests", async () => {
    const { ex, venues } = await start();
    venues.kucoin.klines.mockImplementation(never);
    const made = await timed(ex.klinesRange('aggregate:BTCUSDT', '1m', NOW - 1440 * MINUTE, NOW));
    expect(made).toMatchObject({ ms: 1200 });
    expect(made.value).toHaveLength(1440);
    expect(made.value?.[0]?.sources).toBe(7);
    expect(venues.okx.klines).not.toHaveBeenCalled();
  });

  it('say that nothing was traded only when no exchange failed, and only to the background', async () => {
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

  it('take an exchange that has closed the pair for one that answered', async () => {
    const { ex, venues } = await start();
    for (const { klines } of Object.values(venues)) klines.mockResolvedValue([]);
    venues.bybit.ticker.mockRejectedValue(Object.assign(new Error('-1220'), { status: 400 }));
    await ex.price('aggregate:BTCUSDT');
    const { failures, listings } = ex.aggregateInfo('BTCUSDT') ?? {};
    expect([failures, listings?.some((venue) => venue.ex === 'bybit')]).toEqual([[], false]);
    expect(await ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW, { bg: true })).toEqual([]);
  });

  it('are partial when nobody answered for the whole range', async () => {
    const { ex, venues } = await start();
    for (const { klines } of Object.values(venues)) klines.mockRejectedValue(new Error('HTTP 500'));
    venues.htx.klines.mockImplementation(async () => minutes(from, NOW));
    expect((await ex.klinesRange('aggregate:BTCUSDT', '1m', NOW - 2200 * MINUTE, NOW)).partial).toBe(true);
    expect((await ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW)).partial).toBeUndefined();
    venues.htx.klines.mockRejectedValue(new Error('HTTP 500'));
    await expect(ex.klinesRange('aggregate:BTCUSDT', '1m', from, NOW)).rejects.toThrow(NONE);
  });
});
