import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { candles as Candles } from './candles';
import type { Candle, CandleRow, Instrument, QuoteItem } from './types';

const LENGTH = {
  '1m': 60_000,
  '5m': 300_000,
  '1h': 3_600_000,
  '4h': 14_400_000,
  '1D': 86_400_000,
  '1W': 604_800_000,
} as { '1h': number; [tf: string]: number | undefined };
const at = (text: string): number => Date.parse(`${text}Z`);

/**
 * A simulated market with a trade every minute. The last price of an unfinished candle is the time at which the candle
 * was requested.
 */
const market = vi.hoisted(() => ({
  host: true,
  server: true,
  /** The time of the first trade. */
  listed: 0,
  calls: [] as { key: string; tf: string; from: number; to: number }[],
  answer: null as ((call: { key: string; tf: string; from: number; to: number }) => unknown) | null,
  blocked: new Set<string>(),
  tv: null as ((sym: string, tf: string, bars: number) => CandleRow[] | { error: string }) | null,
  yahoo: null as ((sym: string, tf: string, from: number, to: number) => CandleRow[]) | null,
  files: new Map<string, string>(),
  Unlisted: class extends Error {},
}));

vi.mock('../foundation/native', () => ({
  native: {
    get available() {
      return market.host;
    },
  },
}));
vi.mock('../foundation/store', () => ({
  store: {
    loadAux: (name: string) => JSON.parse(market.files.get(name) ?? 'null'),
    saveAux: (name: string, value: unknown) => Boolean(market.files.set(name, JSON.stringify(value))),
    clearAux: (name: string) => market.files.delete(name),
  },
}));
vi.mock('../diary/engine', () => ({ engine: { get: () => null } }));
vi.mock('./shares/tv', () => ({
  tv: {
    history: async ([job]: { sym: string; tf: string; bars: number }[]) => ({
      h: job && market.tv ? market.tv(job.sym, job.tf, job.bars) : { error: 'no feed' },
    }),
  },
}));
vi.mock('./shares/yahoo', () => ({
  YahooSymbolNotFoundError: market.Unlisted,
  yahoo: {
    nameOf: (symbol: string) => symbol,
    history: async (sym: string, tf: string, from: number, to: number) => {
      if (!market.yahoo) throw new Error('Yahoo');
      return market.yahoo(sym, tf, from, to);
    },
  },
}));
vi.mock('./ticks', () => ({
  ticks: {
    supports: ({ src, sym }: Instrument) => src !== 'tv' && sym.endsWith('USDT'),
    seconds: async () => [],
    history: async () => [{ t: 5500, p: 7 }],
    timeBars: (trades: { t: number; p: number }[]) => trades.map(({ t, p }) => ({ t, o: p, h: p, l: p, c: p, v: 1 })),
  },
}));
vi.mock('./ex', () => ({
  ex: {
    srvOn: () => market.server,
    blocked: (id: string) => market.blocked.has(id),
    block: (id: string) => market.blocked.add(id),
    geoErr: (error: { status?: number }) => error.status === 451,
    klinesRange: async (key: string, tf: string, from: number, to: number) => {
      const call = { key, tf, from, to };
      market.calls.push(call);
      return market.answer?.(call) ?? trade(call);
    },
  },
}));

/**
 * Returns the simulated market's candles. The close of a candle is the time of its end or, if the candle isn't
 * finished, the time of the request.
 */
function trade({ tf, from, to }: { tf: string; from: number; to: number }): Candle[] {
  const step = LENGTH[tf] ?? 0;
  const list: Candle[] = [];
  for (let t = Math.ceil(Math.max(from, market.listed) / step) * step; t < to && t <= Date.now(); t += step) {
    list.push({ t, o: t, h: Math.min(t + step, Date.now()), l: t, c: Math.min(t + step, Date.now()), v: 1 });
  }
  return list;
}

const BTC: QuoteItem = { src: 'binance', sym: 'BTCUSDT', name: 'Bitcoin' };
const INDEX: QuoteItem = { src: 'tv', sym: 'SP:SPX', name: 'S&P', alt: ['TVC:SPX'], yf: '^GSPC' };

let candles: typeof Candles;
let quotes: QuoteItem[];

async function start(): Promise<void> {
  vi.resetModules();
  ({ candles } = await import('./candles'));
  const { QZ } = await import('../foundation/qz');
  delete QZ.paper;
  QZ.app = {
    quoteList: () => quotes,
    quotes: {},
    prices: {},
    tvq: {},
    paused: false,
    background: () => false,
  } as never;
}

beforeEach(async () => {
  vi.useFakeTimers({ now: at('2024-03-05T10:30:20') });
  Object.assign(market, { host: true, server: true, listed: 0, calls: [], answer: null, tv: null, yahoo: null });
  market.blocked.clear();
  market.files.clear();
  quotes = [BTC];
  await start();
});
afterEach(() => {
  vi.useRealTimers();
});

const text = (t: number): string => new Date(t).toISOString().slice(0, 16);
const asked = (tf: string): string[] =>
  market.calls.filter((call) => call.tf === tf).map(({ from, to }) => `${text(from)} ${text(to)}`);
const later = (ms: number): void => void vi.setSystemTime(Date.now() + ms);

describe('keeping the archive up to date', () => {
  it('the newest candles are requested first, and older ones in parts at later runs', async () => {
    expect(await candles.sync()).toBe(3);
    expect(market.calls.map(({ key }) => key)).toEqual(Array(3).fill('aggregate:BTCUSDT'));
    expect(asked('1m')).toEqual(['2024-03-03T18:30 2024-03-05T10:30']);
    expect(asked('1h')).toEqual(['2023-11-26T10:30 2024-03-05T10:30']);
    expect(asked('1D')).toEqual(['2019-03-07T10:30 2024-03-05T10:30']);

    market.calls.length = 0;
    later(60_000);
    expect(await candles.sync()).toBe(3);
    // The second run requests the unfinished minute again, and an older part of the two series that aren’t complete
    // yet.
    expect(asked('1m')).toEqual(['2024-03-05T10:30 2024-03-05T10:31', '2024-03-02T02:31 2024-03-03T18:31']);
    expect(asked('1h')).toEqual(['2023-08-18T11:00 2023-11-26T11:00']);
    expect(asked('1D')).toEqual([]);
  });

  it('nothing older is requested once the beginning of a market’s history is known', async () => {
    market.listed = at('2024-03-04T00:00');
    await candles.sync();
    later(60_000);
    await candles.sync();
    market.calls.length = 0;
    later(60_000);
    await candles.sync();
    expect(asked('1m')).toEqual(['2024-03-05T10:31 2024-03-05T10:32']);
    expect(asked('1h')).toEqual([]);
  });

  it('a price far from all before that only one exchange reports is stored after it has lasted, and corrected when others respond', async () => {
    const stored: number[][] = [];
    for (const [hours, p, sources] of [
      [0, 220, 3],
      [50, 573, 1],
      [50, 573, 1],
      [1, 220, 3],
    ] as const) {
      later(hours * 3_600_000);
      market.answer = (call) => trade(call).map(({ t, v }) => ({ t, o: p, h: p, l: p, c: p, v, sources }));
      await candles.sync();
      const rows = candles.BASE.flatMap((tf) => candles.rows('aggregate:BTCUSDT', tf));
      stored.push([...new Set(rows.map(([, open]) => open))]);
    }
    expect(stored).toEqual([[220], [220], [573], [220]]);
  });

  it('a gap is requested once, and again only if the response was partial', async () => {
    const gap = [at('2024-03-05T09:00'), at('2024-03-05T09:05')] as const;
    const askedHole = async (): Promise<boolean> => {
      market.calls.length = 0;
      later(60_000);
      await candles.sync();
      return asked('1m').includes('2024-03-05T09:00 2024-03-05T09:05');
    };
    market.answer = (call) => trade(call).filter(({ t }) => t < gap[0] || t >= gap[1]);
    await candles.sync();
    candles.flush(true);
    await start();

    market.answer = ({ from }) => (from === gap[0] ? Object.assign([], { partial: true }) : null);
    expect([await askedHole(), await askedHole()]).toEqual([true, true]);
    market.answer = ({ from }) => (from === gap[0] ? [] : null);
    expect([await askedHole(), await askedHole()]).toEqual([true, false]);
    candles.flush(true);
    await start();
    expect(await askedHole()).toBe(false);
  });

  it('a failed series is requested again at the next run, and the error is reported', async () => {
    market.answer = ({ tf }) => (tf === '1m' ? Promise.reject(new Error('busy')) : null);
    expect(await candles.sync()).toBe(2);
    expect(candles.stats().err).toBe('1 / 3: busy');
    market.answer = null;
    market.calls.length = 0;
    later(60_000);
    await candles.sync();
    expect(asked('1m')).toHaveLength(1);
    expect(candles.stats().err).toBeNull();
  });

  it('the hourly candle that was unfinished at the last update is requested again', async () => {
    later(28 * 60_000);
    await candles.sync();
    market.calls.length = 0;
    later(4 * 60_000);
    await candles.sync();
    expect(asked('1h')).toContain('2024-03-05T10:00 2024-03-05T11:02');
    const [hour] = candles.rows('aggregate:BTCUSDT', '1h', at('2024-03-05T10:00'));
    expect(text(hour?.[4] ?? 0)).toBe('2024-03-05T11:00');
  });

  it('a stock’s candles are downloaded again after a split, since the stored prices are those of old shares', async () => {
    quotes = [{ src: 'tv', sym: 'NASDAQ:AAPL', name: 'Apple' }];
    const split = at('2024-03-06T00:00');
    market.host = false;
    market.yahoo = (_, tf, from, to) => {
      const units = Date.now() < split ? 10 : 1;
      return trade({ tf, from, to }).map(({ t }) => [t, 115 * units, 120 * units, 110 * units, 118 * units, 1]);
    };
    const opens = () => [...new Set(candles.rows('tv:NASDAQ:AAPL', '1D').map(([, open]) => open))];
    await candles.sync();
    expect(opens()).toEqual([1150]);
    const days = candles.rows('tv:NASDAQ:AAPL', '1D').length;
    vi.setSystemTime(split + 15 * 3_600_000);
    await candles.sync();
    expect(opens()).toEqual([115]);
    expect(candles.rows('tv:NASDAQ:AAPL', '1D').length).toBeGreaterThanOrEqual(days);
  });

  it('a stock’s candles are downloaded again also when the split is reported after the first day with new prices', async () => {
    quotes = [{ src: 'tv', sym: 'NASDAQ:AAPL', name: 'Apple' }];
    const split = at('2024-03-06T00:00');
    let told = false;
    market.host = false;
    market.yahoo = (_, tf, from, to) => {
      const rows = trade({ tf, from, to }).map(({ t }): CandleRow => {
        const p = t < split && !told ? 1150 : 115;
        return [t, p, p, p, p, 1];
      });
      return Object.assign(rows, told && tf === '1D' && { splits: [[split, 10]] });
    };
    const opens = () => [...new Set(candles.rows('tv:NASDAQ:AAPL', '1D').map(([, open]) => open))];
    await candles.sync();
    vi.setSystemTime(split + 15 * 3_600_000);
    await candles.sync();
    expect(opens()).toEqual([1150, 115]);
    told = true;
    later(3_600_000);
    await candles.sync();
    expect([opens(), candles.splits('tv:NASDAQ:AAPL')]).toEqual([[115], [[split, 10]]]);
  });

  it('in a native host, where TradingView reports no splits, Yahoo Finance is asked for them once', async () => {
    quotes = [{ src: 'tv', sym: 'NASDAQ:AAPL', name: 'Apple' }];
    market.tv = (_, tf, bars) => {
      const length = LENGTH[tf] ?? 0;
      const from = Date.now() - Math.min(bars, 20) * length;
      return trade({ tf, from, to: Date.now() }).map(({ t }) => [t, 1, 1, 1, 1, null]);
    };
    await candles.sync();
    const splits = [[at('2024-03-01T00:00'), 10]];
    let asked = 0;
    market.yahoo = () => {
      asked += 1;
      return Object.assign([], { splits });
    };
    for (let hour = 0; hour < 3; hour++) {
      later(3_600_000);
      await candles.sync();
    }
    expect([candles.splits('tv:NASDAQ:AAPL'), asked]).toEqual([splits, 1]);
  });

  it('a stock that Yahoo Finance doesn’t list counts as one without splits, but a failed request doesn’t', async () => {
    quotes = [{ src: 'tv', sym: 'MOEX:SBER', name: 'Сбербанк' }];
    market.tv = (_, tf, bars) => {
      const from = Date.now() - Math.min(bars, 20) * (LENGTH[tf] ?? 0);
      return trade({ tf, from, to: Date.now() }).map(({ t }) => [t, 1, 1, 1, 1, null]);
    };
    const known: boolean[] = [];
    const unlisted = (): never => {
      throw new market.Unlisted();
    };
    for (const answer of [null, unlisted]) {
      market.yahoo = answer;
      later(3_600_000);
      await candles.sync();
      known.push(candles.knowsSplits('tv:MOEX:SBER'));
    }
    expect(known).toEqual([false, true]);
  });

  it('candles of a stock that is only traded in the demo account change to new prices together with the split', async () => {
    const { QZ } = await import('../foundation/qz');
    QZ.paper = { shares: () => ['NASDAQ:AAPL'] } as never;
    const key = 'tv:NASDAQ:AAPL';
    const split = at('2024-03-06T00:00');
    const told = (): unknown[] => [candles.rows(key, '1D').at(-1)?.[1], candles.splits(key)];
    market.tv = (_, tf, bars) => {
      const from = Date.now() - Math.min(bars, 20) * (LENGTH[tf] ?? 0);
      const p = Date.now() < split ? 1150 : 115;
      return trade({ tf, from, to: Date.now() }).map(({ t }) => [t, p, p, p, p, null]);
    };
    market.yahoo = () => [];
    await candles.sync();
    expect([...told(), candles.rows(key, '1h')]).toEqual([1150, [], []]);

    // The new prices already show the split, but no data source reports it yet, so the stored candles stay unchanged.
    vi.setSystemTime(split + 14 * 3_600_000);
    await candles.sync();
    expect(told()).toEqual([1150, []]);

    vi.setSystemTime(split + 15 * 3_600_000);
    let whenAsked: unknown;
    market.yahoo = () => {
      whenAsked = told();
      return Object.assign([], { splits: [[split, 10]] });
    };
    await candles.sync();
    expect([whenAsked, told()]).toEqual([
      [1150, []],
      [115, [[split, 10]]],
    ]);
  });

  it('the update waits while a chart is loading', async () => {
    const chart = candles.fg(
      new Promise((done) => {
        setTimeout(done, 1000);
      }),
    );
    const run = candles.sync();
    await vi.advanceTimersByTimeAsync(900);
    expect(market.calls).toEqual([]);
    await vi.advanceTimersByTimeAsync(100);
    await chart;
    await vi.advanceTimersByTimeAsync(150);
    expect(await run).toBe(3);
  });
});

const bitcoin = (): Instrument => candles.instrument('mexc', 'BTC_USDT');
const first = (list: readonly Candle[]): string => text(list[0]?.t ?? 0);
const last = (list: readonly Candle[]): string => text(list.at(-1)?.t ?? 0);

describe('a range of candles', () => {
  it('comes from the archive as far as that reaches, and the rest from the data source', async () => {
    await candles.sync();
    market.calls.length = 0;
    const recent = await candles.range(bitcoin(), '5m', Date.now() - 600 * 60_000);
    expect(market.calls).toEqual([]);
    expect([first(recent), last(recent)]).toEqual(['2024-03-05T00:30', '2024-03-05T10:30']);

    await candles.range(bitcoin(), '5m', at('2024-03-03T18:32'));
    expect(market.calls).toEqual([]);

    const long = await candles.range(bitcoin(), '5m', at('2024-03-03T12:00'));
    expect(asked('5m')).toEqual(['2024-03-03T12:00 2024-03-03T18:35']);
    expect([first(long), last(long), long.length]).toEqual(['2024-03-03T12:00', '2024-03-05T10:30', 559]);
  });

  it('never begins with a candle of which the archive has only a part', async () => {
    await candles.sync();
    const cached = candles.rangeCached(bitcoin(), '4h', at('2023-11-01T00:00'));
    expect(first(cached)).toBe('2023-11-26T12:00');
    market.answer = ({ tf }) => (tf === '4h' ? Promise.reject(new Error('offline')) : null);
    const offline = await candles.range(bitcoin(), '4h', at('2023-11-01T00:00'));
    expect(first(offline)).toBe('2023-11-26T12:00');
  });

  it('includes the first candle of a market that opened in the middle of it', async () => {
    market.listed = at('2024-03-04T06:00');
    await candles.sync();
    later(60_000);
    await candles.sync();
    expect(first(candles.rangeCached(bitcoin(), '4h', at('2024-03-01T00:00')))).toBe('2024-03-04T04:00');
  });

  it('requests the candle again that was unfinished at the archive’s last update', async () => {
    await candles.sync();
    later(3 * 3_600_000);
    market.calls.length = 0;
    const days = await candles.range(bitcoin(), '1D', at('2024-03-01T00:00'));
    expect(text(days.at(-1)?.h ?? 0)).toBe('2024-03-05T13:30');
    const hours = await candles.range(bitcoin(), '1h', at('2024-03-05T00:00'));
    expect(asked('1h')[0]).toBe('2024-03-05T10:00 2024-03-05T13:30');
    expect(hours.slice(-4).map(({ t, c }) => `${text(t)} ${text(c)}`)).toEqual([
      '2024-03-05T10:00 2024-03-05T11:00',
      '2024-03-05T11:00 2024-03-05T12:00',
      '2024-03-05T12:00 2024-03-05T13:00',
      '2024-03-05T13:00 2024-03-05T13:30',
    ]);
  });

  it('fails only when the archive has no candles of the range', async () => {
    market.answer = () => Promise.reject(new Error('offline'));
    await expect(candles.range(bitcoin(), '1h', at('2024-03-05T00:00'))).rejects.toThrow('offline');
    await candles.sync();
    market.answer = null;
    later(60_000);
    await candles.sync();
    market.answer = () => Promise.reject(new Error('offline'));
    expect(await candles.range(bitcoin(), '1h', at('2024-03-05T00:00'))).toHaveLength(12);
  });

  it('has candles from before the close while a market is closed', async () => {
    const friday = at('2024-03-01T21:00');
    market.tv = (_, tf, bars) => {
      const step = LENGTH[tf] ?? 0;
      const from = Math.max(Date.now() - bars * step, friday - 300 * step);
      const rows: CandleRow[] = [];
      for (let t = Math.ceil(from / step) * step; t < friday; t += step) rows.push([t, 1, 1, 1, 1, null]);
      return rows;
    };
    quotes = [INDEX];
    vi.setSystemTime(at('2024-03-02T10:00'));
    await candles.sync();
    const bars = await candles.range(candles.instrument('tv', 'SP:SPX'), '5m', at('2024-03-01T20:00'));
    expect([last(bars), bars.length]).toEqual(['2024-03-01T20:55', 60]);
  });

  it.each([
    ['1h', '2024-06-07T17:30 2024-06-07T18:30 2024-06-07T19:30'],
    ['4h', '2024-06-06T16:00 2024-06-07T12:00 2024-06-07T16:00'],
    ['1D', '2024-06-05T00:00 2024-06-06T00:00 2024-06-07T00:00'],
  ] as const)('of %s has each candle of a share once, although its sessions begin at half past', async (tf, times) => {
    const opening = at('2024-06-03T13:30');
    market.tv = (_, bar, count) => {
      const step = LENGTH[bar] ?? 0;
      const ofDay = (day: number): number[] =>
        Array.from({ length: Math.ceil((6.5 * 3_600_000) / step) }, (__, i) => opening + day * 86_400_000 + i * step);
      return [0, 1, 2, 3, 4]
        .flatMap(ofDay)
        .map((t): CandleRow => [t, 1, 1, 1, 1, null])
        .slice(-count);
    };
    quotes = [INDEX];
    vi.setSystemTime(at('2024-06-09T16:10'));
    await candles.sync();
    const bars = await candles.range(candles.instrument('tv', 'SP:SPX'), tf, at('2024-06-03T00:00'));
    expect(
      bars
        .slice(-3)
        .map(({ t }) => text(t))
        .join(' '),
    ).toBe(times);
  });

  it('has no hour for a share’s last trade, which Yahoo Finance adds as a row', async () => {
    market.host = false;
    market.yahoo = (_, tf) =>
      tf === '1h'
        ? [at('2024-06-03T13:30'), at('2024-06-03T14:30'), Date.now()].map((t): CandleRow => [t, 1, 1, 1, 1, 0])
        : [];
    quotes = [INDEX];
    vi.setSystemTime(at('2024-06-03T14:36:07'));
    await candles.sync();
    later(10 * 60_000);
    await candles.sync();
    const hours = await candles.range(candles.instrument('tv', 'SP:SPX'), '1h', at('2024-06-03T13:30'));
    expect(hours.map(({ t }) => text(t))).toEqual(['2024-06-03T13:30', '2024-06-03T14:30']);
  });

  it('includes a share’s new hour from its first trade on, and not only when the archive is updated', async () => {
    market.tv = (_, tf, bars) => {
      const step = LENGTH[tf] ?? 0;
      const rows: CandleRow[] = [];
      for (let t = at('2024-06-03T13:30'); t <= Date.now(); t += step) rows.push([t, 1, 1, 1, 1, null]);
      return rows.slice(-bars);
    };
    quotes = [INDEX];
    vi.setSystemTime(at('2024-06-03T17:25'));
    await candles.sync();
    later(6 * 60_000);
    const share = candles.instrument('tv', 'SP:SPX');
    const newest = async () => last(await candles.range(share, '1h', at('2024-06-03T13:30')));
    expect(await newest()).toBe('2024-06-03T16:30');
    const quote = { p: 1, ts: Date.now(), tradedAt: Date.now() };
    Object.assign((await import('../foundation/qz')).QZ.app?.tvq ?? {}, { [share.sym]: quote });
    expect(await newest()).toBe('2024-06-03T17:30');
  });
});

describe('data sources', () => {
  it('the average replaces an exchange that refuses the user’s country', async () => {
    const refused = Object.assign(new Error('no service here'), { status: 451 });
    market.answer = ({ key }) => (key.startsWith('okx') ? Promise.reject(refused) : null);
    const okx: Instrument = { src: 'okx', sym: 'BTC-USDT', key: 'okx:BTC-USDT' };
    expect(await candles.direct(okx, '1h', at('2024-03-05T09:00'))).toHaveLength(2);
    expect(okx.fallback).toBe('aggregate');
    await candles.direct(okx, '1h', at('2024-03-05T09:00'));
    expect(market.calls.map(({ key }) => key)).toEqual(['okx:BTC-USDT', 'aggregate:BTCUSDT', 'aggregate:BTCUSDT']);
    const usdc: Instrument = { src: 'okx', sym: 'BTC-USDC', key: 'okx:BTC-USDC' };
    await expect(candles.direct(usdc, '1h', at('2024-03-05T09:00'))).rejects.toBe(refused);
  });

  it('candles come from the server, or from the exchange if the server has none', async () => {
    const { QZ } = await import('../foundation/qz');
    const from = at('2024-03-05T09:00');
    let rows: CandleRow[] = [
      [from - LENGTH['1h'], 1, 1, 1, 1, 1],
      [from, 2, 2, 2, 2, 2],
    ];
    QZ.server = { enabled: () => true, featuresNow: () => ({ candles: true }), candles: async () => rows } as never;
    const usdc: Instrument = { src: 'mexc', sym: 'BTCUSDC', key: 'mexc:BTCUSDC' };
    expect(await candles.direct(usdc, '1h', from)).toEqual([{ t: from, o: 2, h: 2, l: 2, c: 2, v: 2 }]);
    expect(market.calls).toEqual([]);
    rows = [];
    expect(await candles.direct(usdc, '1h', from)).toHaveLength(2);
    delete QZ.server;
  });

  it('an index falls back to its other tickers, then to Yahoo Finance', async () => {
    quotes = [INDEX];
    const index = candles.instrument('tv', 'SP:SPX');
    const row: CandleRow = [at('2024-03-05T08:00'), 1, 1, 1, 1, null];
    market.tv = (sym) => (sym === 'TVC:SPX' ? [row] : { error: 'unknown' });
    expect(await candles.direct(index, '4h', at('2024-03-05T00:00'))).toHaveLength(1);
    expect(candles.via(index)).toBe('TVC:SPX');

    market.tv = null;
    market.yahoo = (_, tf) =>
      [0, 1, 2, 3, 4].map((i) => [at('2024-03-05T07:00') + i * (LENGTH[tf] ?? 0), i, i, i, i, 1]);
    const built = await candles.direct(index, '4h', at('2024-03-05T00:00'));
    expect(built.map(({ t, o, c, v }) => [text(t), o, c, v])).toEqual([
      ['2024-03-05T04:00', 0, 0, 1],
      ['2024-03-05T08:00', 1, 4, 4],
    ]);
    expect(candles.via(index)).toBe('YF:^GSPC');
  });

  it('months are built from daily candles and seconds from trades', async () => {
    const months = await candles.direct(bitcoin(), 'M1', at('2005-01-01T00:00'), at('2010-03-10T00:00'));
    expect(asked('1D')).toEqual(['2010-01-01T00:00 2010-03-10T00:00']);
    expect(months.map(({ v }) => v)).toEqual([31, 28, 9]);
    expect(await candles.direct(bitcoin(), 'M1', at('2005-01-01T00:00'), at('2009-03-10T00:00'))).toEqual([]);
    expect(await candles.direct(bitcoin(), '1s', 0, 10_000)).toHaveLength(1);
    const usdc: Instrument = { src: 'mexc', sym: 'BTCUSDC', key: 'mexc:BTCUSDC' };
    await expect(candles.direct(usdc, '1s', 0, 10_000)).rejects.toThrow('USDT');
  });
});

describe('the table of changes', () => {
  it('a change compares the price with the candle that ended one period ago', async () => {
    await candles.sync();
    const { QZ } = await import('../foundation/qz');
    Object.assign(QZ.app?.quotes ?? {}, { 'aggregate:BTCUSDT': { p: 2 * at('2024-03-05T09:30') } });
    const row = candles.analyze(bitcoin());
    expect(row.ch['1h']).toBe(1);
    expect(row.ch.Y4).toBeGreaterThan(0);
    expect(candles.analyze(bitcoin())).toBe(row);
    expect(candles.analyze({ src: 'mexc', sym: 'X', key: 'mexc:X' })).toMatchObject({ p: null, ch: {} });
  });

  it.each([
    [Array<number>(14).fill(1), null],
    [Array<number>(15).fill(1), 50],
    [Array.from({ length: 15 }, (_, i) => i), 100],
    [Array.from({ length: 15 }, (_, i) => -i), 0],
  ])('the relative strength index is computed', (closes, strength) => expect(candles.rsi(closes)).toBe(strength));
});
