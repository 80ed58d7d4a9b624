/**
 * The HTTP routes for prices and candles averaged over the crypto exchanges, and for the candles of MEXC. Also checks
 * which of this data is available.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { isOlderThan } from '../../src/foundation/time/age';
import { MINUTE } from '../../src/foundation/time/durations';
import { getCommonPairSymbol } from '../../src/market/exchanges/exchanges';
import { EXCHANGE_TIMEFRAMES, getTimeframeLengthMs } from '../../src/market/bars/timeframes';
import type { Candle, Timeframe } from '../../src/market/types';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import { NonNegativeNumber, createQueryValidationOptions, EpochMs } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import type { DataSourceFetcher } from '../data-sources/source';
import type { Settings } from '../settings';
import { withTimeout } from '../../src/foundation/time/waiting';
import { createJsonFetcher } from './json-fetcher';
import { CandleCache } from './candle-cache';
import type { CandleRange } from './candle-page-cache';
import { loadAverageQuotes } from './average-quotes';
import { ExchangeTickers } from './exchange-tickers';

const MAX_PAIRS = 100;
const MAX_AVERAGE_CANDLES = 2500;
const MAX_MEXC_CANDLES = 5000;
const DEFAULT_CANDLES = 1000;
/**
 * The timeout for candles. It is shorter than the 12 seconds that clients usually wait, because a client that gets no
 * response takes the whole server for unreachable.
 */
const CANDLES_TIMEOUT_MS = 11_000;

export interface MarketFeatures {
  /** Whether the server can calculate average prices, for which at least one exchange must be reachable. */
  avg: boolean;
  /** Whether candles of MEXC are available. */
  candles: boolean;
}

export interface MarketFeatureLookup {
  loadFeatures(): Promise<MarketFeatures>;
}

const RANGE_FIELDS = {
  tf: Type.Enum(EXCHANGE_TIMEFRAMES),
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
};
const AVERAGE_CANDLES_FIELDS = { ...RANGE_FIELDS, s: Type.String(), age: Type.Optional(NonNegativeNumber) };
const MEXC_CANDLES_FIELDS = {
  ...RANGE_FIELDS,
  s: Type.String({ pattern: '^[A-Z0-9()]{2,25}$' }),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
};

/**
 * Returns the requested range. If the request has no beginning, the range contains the latest `maxCandles` candles
 * before its end. Throws if the range has more than `maxCandles` candles.
 */
function toCandleRange(
  { tf, from, to }: { tf: Timeframe; from?: number; to?: number },
  maxCandles: number,
): CandleRange {
  const candleMs = getTimeframeLengthMs(tf);
  const end = Math.min(to || Infinity, Date.now() + 1);
  const range = { tf, from: from || end - maxCandles * candleMs, to: end };
  // The range isn't shortened, because the client would think that nothing was traded in the rest.
  if ((range.to - range.from) / candleMs > maxCandles + 1)
    throw new HttpError(400, 'bad_request', `At most ${maxCandles} candles`);
  return range;
}

const AVAILABLE_CHECK_MS = 5 * MINUTE;
const UNAVAILABLE_CHECK_MS = MINUTE / 2;
const MAX_FIRST_CHECK_MS = 1500;

/**
 * Returns a function that tells which market data is currently available. The check runs in the background, so that
 * health requests are answered at once. Only the first ones wait for it, for a moment at most.
 */
function createFeatureCheck(tickers: ExchangeTickers): () => Promise<MarketFeatures> {
  let features: MarketFeatures | undefined;
  let lastCheck: { at: number; result: Promise<MarketFeatures> } | undefined;
  const check = async () => {
    const lists = await tickers.loadAllPairs(AVAILABLE_CHECK_MS);
    features = { avg: [...lists.values()].some(Boolean), candles: Boolean(lists.get('mexc')) };
    return features;
  };
  return async () => {
    // While no exchange can be reached, the result is only valid for half a minute, because the page waits for the
    // connection.
    if (!lastCheck || isOlderThan(lastCheck.at, features?.avg === false ? UNAVAILABLE_CHECK_MS : AVAILABLE_CHECK_MS))
      lastCheck = { at: Date.now(), result: check() };
    return (
      features ?? (await getResultsWithin([lastCheck.result], MAX_FIRST_CHECK_MS))[0] ?? { avg: false, candles: false }
    );
  };
}

/** Waits for a data source, but not longer than the timeout, and converts its errors into error responses. */
async function convertSourceErrors<T>(request: Promise<T>): Promise<T> {
  try {
    return await withTimeout(request, CANDLES_TIMEOUT_MS);
  } catch (error) {
    if (error instanceof HttpError) throw error;
    const isRefused = (error as { status?: number }).status === 400;
    throw isRefused
      ? new HttpError(400, 'bad_symbol', 'The exchange does not know this pair')
      : new HttpError(502, 'source', 'The exchange did not answer');
  }
}

function toCandleRow({ t, o, h, l, c, v }: Candle) {
  return [t, o, h, l, c, v] as const;
}

/** Creates the HTTP routes for average prices and candles, which are loaded once for all clients. */
export function createPriceAndCandleApi(
  source: DataSourceFetcher,
  { unlimited }: Partial<Settings> = {},
): MarketFeatureLookup & { routes: FastifyPluginAsyncTypebox } {
  const tickers = new ExchangeTickers(createJsonFetcher(source), unlimited);
  const candles = new CandleCache(tickers);
  return {
    loadFeatures: createFeatureCheck(tickers),
    routes: async (api) => {
      api.get('/avg/quotes', createQueryValidationOptions({ s: Type.Optional(Type.String()) }), async ({ query }) => {
        const pairs = [...new Set((query.s ?? '').split(','))].filter(
          (pair) => getCommonPairSymbol(null, pair) === pair,
        );
        if (pairs.length > MAX_PAIRS) throw new HttpError(400, 'bad_request', `At most ${MAX_PAIRS} pairs`);
        return { quotes: await loadAverageQuotes(tickers, pairs) };
      });

      api.get('/avg/candles', createQueryValidationOptions(AVERAGE_CANDLES_FIELDS), async ({ query }) => {
        const pair = getCommonPairSymbol(null, query.s);
        if (!pair || pair !== query.s) throw new HttpError(400, 'bad_symbol', 'This pair has no average');
        const list = await convertSourceErrors(
          candles.loadAverage(pair, toCandleRange(query, MAX_AVERAGE_CANDLES), query.age),
        );
        return { candles: list.map((candle) => [...toCandleRow(candle), candle.sources ?? 1]) };
      });

      api.get('/candles', createQueryValidationOptions(MEXC_CANDLES_FIELDS), async ({ query }) => {
        const limit = Math.min(MAX_MEXC_CANDLES, query.limit ?? DEFAULT_CANDLES);
        const list = await convertSourceErrors(candles.loadMexc(query.s, toCandleRange(query, limit)));
        if (list.partial) throw new HttpError(502, 'source', 'The exchange did not answer in full');
        return { candles: list.map(toCandleRow) };
      });
    },
  };
}
