/**
 * Simulates the part of the app's server that provides market data. The responses are computed from the true prices,
 * without delay.
 */
import { getCoinPriceSeries } from '../../server/simulated/coins';
import { generateCandles } from '../../server/simulated/service';
import type { Bar } from '../../server/simulated/price-generator';
import { getCoinPrice } from './prices';
import { getExchangerRate } from './exchanger-rates';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const MAX_CANDLES = 5000;
/** How far back minute candles are available. Computing older ones would take most of a simulation's time. */
export const MINUTE_CANDLES_MS = 7_200_000;

interface RequestTime {
  now: number;
  /** The start of the price history. Minute candles begin later. */
  beginning: number;
}

type QueryHandler = (query: URLSearchParams, when: RequestTime) => unknown;

function getCoin(pair: string): string {
  return pair.replace(/USDT$/, '');
}

function respondWithQuotes(query: URLSearchParams, { now }: RequestTime): unknown {
  const pairs = (query.get('s') ?? '').split(',');
  const rows = pairs.map((pair) => {
    const [p, open] = [now, now - DAY_MS].map((at) => getCoinPrice(getCoin(pair), at)) as [number, number];
    return [pair, { p, open, ch24: p / open - 1, v: [['binance', pair, p, true]], f: [] }];
  });
  return { quotes: Object.fromEntries(rows) as unknown };
}

interface CandleRow {
  bar: Bar;
  /** The candle as JSON. */
  text: string;
}

/**
 * Caches candles by coin and length, and then by start time, because the app requests all candles again at each start.
 */
const candleRows = new Map<string, Map<number, CandleRow>>();

function getCandleRow(coin: string, start: number, end: number): CandleRow {
  const name = `${coin} ${end - start}`;
  const known = candleRows.get(name)?.get(start);
  if (known) return known;
  const bar = getCoinPriceSeries(coin).bar(start, end);
  const row = { bar, text: JSON.stringify([start, bar.o, bar.h, bar.l, bar.c, bar.v, 9]) };
  // Only candles that end at a full hour are cached, because the others are rarely requested again.
  if (end % HOUR_MS === 0) candleRows.set(name, (candleRows.get(name) ?? new Map<number, CandleRow>()).set(start, row));
  return row;
}

function respondWithCandles(query: URLSearchParams, { now, beginning }: RequestTime): string {
  const tf = query.get('tf') ?? '';
  const coin = getCoin(query.get('s') ?? '');
  const told: string[] = [];
  const traded = {
    base: '',
    quote: 'USDT',
    sym: '',
    listed: tf === '1m' ? now - MINUTE_CANDLES_MS : beginning,
    at: (moment: number) => getCoinPrice(coin, moment),
    /**
     * Returns the prices of a candle, and adds the candle to the response. `generateCandles` calls this once for each
     * candle.
     */
    bar(start: number, end: number): Bar {
      const { bar, text } = getCandleRow(coin, start, end);
      told.push(text);
      return bar;
    },
  } as const;
  const [from, to] = ['from', 'to'].map((name) => Number(query.get(name)) || undefined);
  const span = { from, to: (to ?? now) - 1, limit: MAX_CANDLES, keep: 'oldest' } as const;
  generateCandles(traded, tf, span, now);
  return `{"candles":[${told.join()}]}`;
}

function respondWithExchangerRate(query: URLSearchParams, { now }: RequestTime): unknown {
  const rate = getExchangerRate(now);
  const offer = { exch: 'NordChange', reviews: 21_400 };
  return {
    t: now,
    buy: { ...offer, rate: rate * 1.01 },
    sell: { ...offer, rate },
    bank: { id: Number(query.get('bank')), name: 'Сбербанк' },
    pending: false,
  };
}

const RESPONSES: Readonly<Record<string, QueryHandler | undefined>> = {
  '/v1/health': () => ({ ok: true, mailOn: true, features: { avg: true, fxRates: true } }),
  '/v1/avg/quotes': respondWithQuotes,
  '/v1/avg/candles': respondWithCandles,
  '/v1/fx/rate': respondWithExchangerRate,
};

/** Returns the response to a request for market data or for the server's state, and null for all other requests. */
export function respondToMarketRequest(address: URL, when: RequestTime): { status: number; text: string } | null {
  const answer = RESPONSES[address.pathname]?.(address.searchParams, when);
  return answer === undefined
    ? null
    : { status: 200, text: typeof answer === 'string' ? answer : JSON.stringify(answer) };
}
