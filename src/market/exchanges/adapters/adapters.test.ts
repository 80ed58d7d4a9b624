import { describe, expect, it, vi } from 'vitest';
import { createExchangeAdapters } from './index';
import type { ExchangeId } from '../exchanges';

const NOW = Date.UTC(2025, 5, 2, 12);
const T = NOW - 60_000;
const S = T / 1000;

interface Case {
  symbol: string;
  /**
   * The response for each path, in the exchange's documented format. All exchanges report the same market: the price is
   * 11 and was 10 a day ago, and the only candle has open 10, high 12, low 9, close 11 and volume 5.
   */
  answers: Record<string, unknown>;
  /**
   * An error message of the exchange. The tests return it like a successful response, because some exchanges send their
   * errors with HTTP status 200.
   */
  refusal: unknown;
  /** The names of the fields with the last price and with the volume of a day. */
  traded?: [price: string, volume: string];
  noOpen?: true;
  noTime?: true;
  /** The parameters that a request for the candles of [T, NOW) must have. */
  asks: Record<string, unknown>;
}

const row = [T, '10', '12', '9', '11', '5', NOW - 1, '55'];
const textRow = row.map(String);

/** The test case for both Binance and MEXC, which use the same format. */
const spot: Case = {
  symbol: 'BTCUSDT',
  answers: {
    '/api/v3/ticker/24hr': { symbol: 'BTCUSDT', lastPrice: '11', openPrice: '10' },
    '/api/v3/klines': [row],
    '/api/v3/ticker/price': [{ symbol: 'BTCUSDT', price: '11' }],
  },
  refusal: { code: -1121, msg: 'Invalid symbol.' },
  noOpen: true,
  noTime: true,
  asks: { interval: '1m', startTime: T, endTime: NOW, limit: 1000 },
};

const CASES: Record<ExchangeId, Case> = {
  mexc: spot,
  binance: spot,
  bybit: {
    symbol: 'BTCUSDT',
    answers: {
      '/v5/market/tickers': {
        retCode: 0,
        retMsg: 'OK',
        time: NOW,
        result: {
          category: 'spot',
          list: [{ symbol: 'BTCUSDT', lastPrice: '11', prevPrice24h: '10', price24hPcnt: '0.1' }],
        },
      },
      '/v5/market/kline': {
        retCode: 0,
        retMsg: 'OK',
        time: NOW,
        result: { category: 'spot', symbol: 'BTCUSDT', list: [textRow] },
      },
    },
    traded: ['lastPrice', 'volume24h'],
    refusal: { retCode: 10001, retMsg: 'Not supported symbols', result: {}, time: NOW },
    asks: { category: 'spot', interval: '1', start: T, end: NOW - 1, limit: 1000 },
  },
  bitget: {
    symbol: 'BTCUSDT',
    answers: {
      '/api/v2/spot/market/tickers': {
        code: '00000',
        msg: 'success',
        requestTime: NOW,
        data: [{ symbol: 'BTCUSDT', lastPr: '11', open: '10', ts: String(NOW) }],
      },
      '/api/v2/spot/market/candles': { code: '00000', msg: 'success', requestTime: NOW, data: [textRow] },
    },
    traded: ['lastPr', 'baseVolume'],
    refusal: { code: '40034', msg: 'Parameter does not exist', requestTime: NOW, data: null },
    asks: { granularity: '1min', startTime: T, endTime: NOW - 1, limit: 1000 },
  },
  okx: {
    symbol: 'BTC-USDT',
    answers: {
      '/api/v5/market/ticker': {
        code: '0',
        msg: '',
        data: [{ instId: 'BTC-USDT', last: '11', open24h: '10', ts: String(NOW) }],
      },
      '/api/v5/market/history-candles': { code: '0', msg: '', data: [[...textRow.slice(0, 6), '55', '55', '1']] },
      '/api/v5/market/tickers': {
        code: '0',
        msg: '',
        data: [{ instId: 'BTC-USDT', last: '11', open24h: '10', ts: String(NOW) }],
      },
    },
    traded: ['last', 'vol24h'],
    refusal: { code: '50011', msg: 'Too Many Requests', data: [] },
    asks: { bar: '1m', after: NOW, before: T - 1, limit: 100 },
  },
  bingx: {
    symbol: 'BTC-USDT',
    answers: {
      '/openApi/spot/v1/ticker/24hr': {
        code: 0,
        timestamp: NOW,
        data: [{ symbol: 'BTC-USDT', lastPrice: 11, openPrice: 10, closeTime: NOW }],
      },
      '/openApi/spot/v2/market/kline': { code: 0, timestamp: NOW, data: [row.map(Number)] },
    },
    traded: ['lastPrice', 'volume'],
    refusal: { code: 100204, msg: 'symbol not exist', data: {} },
    asks: { interval: '1m', startTime: T, endTime: NOW - 1, limit: 1000, timestamp: NOW },
  },
  kucoin: {
    symbol: 'BTC-USDT',
    answers: {
      '/api/v1/market/stats': {
        code: '200000',
        data: { symbol: 'BTC-USDT', last: '11', changePrice: '1', changeRate: '0.1', time: NOW },
      },
      '/api/v1/market/candles': { code: '200000', data: [[String(S), '10', '11', '12', '9', '5', '55']] },
      '/api/v1/market/allTickers': {
        code: '200000',
        data: { time: NOW, ticker: [{ symbol: 'BTC-USDT', last: '11', changePrice: '1' }] },
      },
    },
    traded: ['last', 'vol'],
    refusal: { code: '400100', msg: 'Unsupported trading pair' },
    asks: { type: '1min', startAt: S, endAt: NOW / 1000 },
  },
  gate: {
    symbol: 'BTC_USDT',
    answers: {
      '/api/v4/spot/tickers': [{ currency_pair: 'BTC_USDT', last: '11', change_percentage: '10' }],
      '/api/v4/spot/candlesticks': [[String(S), '55', '11', '12', '9', '10', '5', 'true']],
    },
    traded: ['last', 'base_volume'],
    refusal: { label: 'INVALID_CURRENCY', message: 'Invalid currency' },
    noTime: true,
    asks: { interval: '1m', from: S, to: NOW / 1000 - 1 },
  },
  htx: {
    symbol: 'btcusdt',
    answers: {
      '/market/detail/merged': { status: 'ok', ts: NOW, tick: { close: 11, open: 10, amount: 5 } },
      '/market/history/kline': {
        status: 'ok',
        ts: NOW,
        data: [{ id: S, open: 10, close: 11, low: 9, high: 12, amount: 5, vol: 55 }],
      },
      '/market/tickers': { status: 'ok', ts: NOW, data: [{ symbol: 'btcusdt', close: 11, open: 10 }] },
    },
    traded: ['close', 'amount'],
    refusal: { status: 'error', 'err-code': 'invalid-parameter', 'err-msg': 'invalid symbol', data: null },
    asks: { period: '1min', size: 3 },
  },
};

function exchange(id: ExchangeId, answer: (path: string) => unknown) {
  vi.useFakeTimers({ now: NOW });
  const asked: URL[] = [];
  const adapters = createExchangeAdapters(async (address) => {
    const url = new URL(address);
    asked.push(url);
    return answer(url.pathname);
  });
  return { adapter: adapters[id], asked };
}

describe.each(Object.entries(CASES) as [ExchangeId, Case][])(
  '%s',
  (id, { symbol, answers, refusal, traded, noOpen, noTime, asks }) => {
    it('reads a price, candles and the list of all pairs', async () => {
      const { adapter, asked } = exchange(id, (path) => answers[path]);
      const { p, open } = await adapter.ticker(symbol);
      expect(p).toBe(11);
      expect(open).toBeCloseTo(10);
      expect(Object.values(Object.fromEntries(asked[0]?.searchParams ?? []))).toContain(symbol);

      expect(await adapter.klines(symbol, '1m', T, NOW)).toEqual([{ t: T, o: 10, h: 12, l: 9, c: 11, v: 5 }]);
      const query = Object.fromEntries(asked[1]?.searchParams ?? []);
      expect(query).toMatchObject(
        Object.fromEntries(Object.entries(asks).map(([name, value]) => [name, String(value)])),
      );

      const [pair, ...others] = await adapter.symbols();
      expect(others).toEqual([]);
      expect(pair).toMatchObject({ sym: symbol, p: 11, ...(noTime ? {} : { at: NOW }) });
      expect(pair?.open?.toFixed(9)).toBe(noOpen ? undefined : '10.000000000');
    });

    it.runIf(traded)('has no price for a pair that is no longer traded', async () => {
      const [price, volume] = traded ?? [];
      const { adapter } = exchange(id, (path) =>
        JSON.parse(
          JSON.stringify(answers[path]).replaceAll(`"${price}":`, `"${volume}":"0","${price}":`),
          (name, value) => (name === volume ? '0' : value),
        ),
      );
      await expect(adapter.ticker(symbol)).rejects.toThrow(symbol);
      expect((await adapter.symbols()).map(({ p }) => p)).toEqual([null]);
    });

    it.each([
      ['a refusal', refusal],
      ['an empty record', {}],
      ['a text', 'upstream error'],
      ['a record with nonsense', { code: 0, data: 7, result: null, tick: [] }],
    ])('fails on %s, which must not look like a period without trades', async (_, answer) => {
      const { adapter } = exchange(id, () => answer);
      await expect(adapter.ticker(symbol)).rejects.toThrow(Error);
      await expect(adapter.klines(symbol, '1m', T, NOW)).rejects.toThrow(Error);
      await expect(adapter.symbols()).rejects.toThrow(Error);
    });
  },
);

const read = (rows: unknown[]) => exchange('binance', () => rows).adapter.klines('BTCUSDT', '1m', 0, NOW);

describe('candle rows', () => {
  it('a missing or invalid volume is unknown, not 0', async () => {
    const volumes = ['', 'abc', '-1', undefined, '0'].map((v, i) => [i, 1, 1, 1, 1, v]);
    expect((await read(volumes)).map((candle) => candle.v)).toEqual([null, null, null, null, 0]);
  });

  it('rows with invalid numbers are left out, and the others are sorted by time', async () => {
    const rows = [
      [3, 1, 1, 1, 1, 1],
      [1, 1, 1, 1, 1, 1],
      [2, 1, '', 1, 1, 1],
      [4, 1, 1, 1, 'x', 1],
      [3, 7, 7, 7, 7, 1],
      null,
      'x',
    ];
    expect((await read(rows)).map(({ t, o }) => [t, o])).toEqual([
      [1, 1],
      [3, 7],
    ]);
  });
});

it('pairs that Binance has delisted are listed without a price, since their candles can still be requested', async () => {
  const [bitcoin, matic] = ['BTCUSDT', 'MATICUSDT'].map((symbol) => ({ symbol, price: '11' }));
  const { adapter, asked } = exchange('binance', () =>
    asked.at(-1)?.searchParams.has('symbolStatus') ? [bitcoin] : [bitcoin, matic],
  );
  const pairs = [
    { sym: 'BTCUSDT', p: 11 },
    { sym: 'MATICUSDT', p: null },
  ];
  expect([await adapter.symbols(), await adapter.symbols()]).toEqual([pairs, pairs]);
  await adapter.ticker('BTCUSDT').catch(() => {});
  const statuses = asked.map(({ searchParams }) => searchParams.get('symbolStatus'));
  expect(statuses).toEqual(['TRADING', null, 'TRADING', 'TRADING']);
});

it('a pair that MEXC has delisted has no price, although MEXC still returns the last one', async () => {
  const { adapter } = exchange('mexc', () => ({ symbol: 'XEMUSDT', lastPrice: '11', openPrice: '11', volume: '0' }));
  await expect(adapter.ticker('XEMUSDT')).rejects.toThrow('XEMUSDT');
});

it('candles that are too old for Gate aren’t requested', async () => {
  const { adapter, asked } = exchange('gate', () => []);
  const reach = 9990 * 60_000;
  expect(await adapter.klines('BTC_USDT', '1m', 0, NOW - reach)).toEqual([]);
  expect(asked).toEqual([]);
  await adapter.klines('BTC_USDT', '1m', 0, NOW);
  expect(asked[0]?.searchParams.get('from')).toBe(String((NOW - reach) / 1000));
});

it('the number of candles requested from HTX reaches back to the beginning of the range', async () => {
  const { adapter, asked } = exchange('htx', () => CASES.htx.answers['/market/history/kline']);
  expect(await adapter.klines('btcusdt', '1h', NOW - 9.5 * 3_600_000, NOW - 3_600_000)).toEqual([]);
  expect(asked[0]?.searchParams.get('size')).toBe('12');
});

it('BingX’s older URL for candles is used when the newer one fails', async () => {
  const older = { code: 0, data: [{ time: T, open: '10', high: '12', low: '9', close: '11', volume: '5' }] };
  const { adapter, asked } = exchange('bingx', (path) => (path.includes('/v1/') ? older : { code: 1 }));
  expect(await adapter.klines('BTC-USDT', '1m', T, NOW)).toEqual([{ t: T, o: 10, h: 12, l: 9, c: 11, v: 5 }]);
  expect(asked).toHaveLength(2);
});

describe('a coin with a new ticker', () => {
  const changedAt = Date.UTC(2026, 6, 1);
  const DAY = 24 * 3_600_000;

  it.each([
    ['htx', 'tonusdt', 'gramusdt'],
    ['okx', 'TON-USDT', 'GRAM-USDT'],
    ['bingx', 'TON-USDT', 'GRAMTON-USDT'],
    // The exchange's GRAM-USDT is another coin.
    ['bingx', 'GRAM-USDT', 'GRAMTON-USDT'],
  ] as const)('has the price of its new pair at %s: %s', async (id, symbol, requested) => {
    const { adapter, asked } = exchange(id, () => ({}));
    vi.setSystemTime(changedAt);
    await adapter.ticker(symbol).catch(() => {});
    expect(asked[0]?.href).toMatch(new RegExp(`=${requested}(&|$)`));
  });

  it('is listed with the same price under both tickers, even if the exchange still lists the closed pair', async () => {
    const { adapter } = exchange('mexc', () => [
      { symbol: 'TONUSDT', price: '1' },
      { symbol: 'GRAMUSDT', price: '2' },
      { symbol: 'KAIAUSDC', price: '3' },
    ]);
    const listPrices = async () => (await adapter.symbols()).map(({ sym, p }) => `${sym} ${p}`);
    vi.setSystemTime(changedAt - 1);
    expect(await listPrices()).toEqual(['TONUSDT 1', 'GRAMUSDT 1', 'KAIAUSDC 3']);
    vi.setSystemTime(changedAt);
    expect(await listPrices()).toEqual(['TONUSDT 2', 'GRAMUSDT 2', 'KAIAUSDC 3']);
  });

  /**
   * Reads daily candles from `first` to `last`, which count from the day of the change. An error as answer is thrown.
   */
  async function readDays(id: 'binance' | 'bitget', oldPair: unknown, newPair: unknown, first: number, last = 4) {
    const { adapter, asked } = exchange(id, () => {
      if (asked.at(-1)?.searchParams.get('symbol') !== 'TONUSDT') return newPair;
      if (oldPair instanceof Error) throw oldPair;
      return oldPair;
    });
    vi.setSystemTime(changedAt + 300 * DAY);
    return adapter.klines('TONUSDT', '1D', changedAt + first * DAY, changedAt + last * DAY);
  }
  const candle = (day: number, ...prices: number[]) => [changedAt + day * DAY, ...prices, 1].map(String);

  it('has the candles of both pairs, also if the exchange changed the ticker during a candle', async () => {
    const old = [candle(-9, 1, 1, 1, 1), candle(1, 1, 3, 1, 2)];
    const renamed = [candle(1, 2, 5, 2, 4), candle(3, 4, 4, 4, 4)];
    expect((await readDays('binance', old, renamed, -9)).map(({ o, h, l, c, v }) => [o, h, l, c, v])).toEqual([
      [1, 1, 1, 1, 1],
      [1, 5, 1, 4, 2],
      [4, 4, 4, 4, 1],
    ]);
  });

  it('has no candles from days on which its new ticker may still belong to another coin', async () => {
    const [old, renamed] = [1, 2].map((price) => ({
      code: '00000',
      data: [-3, -2, -1, 0, 1, 2, 3].map((day) => candle(day, price, price, price, price)),
    }));
    expect((await readDays('bitget', old, renamed, -3)).map(({ t, c }) => [(t - changedAt) / DAY, c])).toEqual([
      [-3, 1],
      [2, 2],
      [3, 2],
    ]);
  });

  it('has only newer candles if the exchange has deleted the old pair, but none while it is unreachable', async () => {
    const { refusal } = CASES.binance;
    expect(await readDays('binance', refusal, [candle(3, 4, 4, 4, 4)], -9)).toHaveLength(1);
    expect(await readDays('binance', refusal, [], -9, -3)).toEqual([]);
    await expect(readDays('binance', new Error('timeout'), [], -9)).rejects.toThrow('timeout');
  });
});
