import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { isOlderThan } from '../../src/foundation/time/age';
import { MINUTE } from '../../src/foundation/time/durations';
import { aggregateSymbol } from '../../src/market/exchanges/exchanges';
import { getTimeframeLength } from '../../src/market/bars/timeframes';
import type { Candle, Timeframe } from '../../src/market/types';
import { within } from '../../src/market/requests/time-limits';
import { NonNegativeNumber, withQuerySchema, EpochMs } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import type { FetchSource } from '../outside/source';
import type { Settings } from '../settings';
import { withTimeout } from '../../src/foundation/time/waiting';
import { createJsonFetcher } from './json-fetcher';
import { CandleCache } from './candle-cache';
import type { CandleRange } from './candle-pages';
import { loadAverageQuotes } from './quotes';
import { ExchangeTickers } from './exchange-tickers';

const PAIRS_AT_ONCE = 100;
const AVERAGE_CANDLES = 2500;
const MEXC_CANDLES = 5000;
const DEFAULT_CANDLES = 1000;
/** Clients wait 12 seconds for candles, and would then take the whole server for unreachable. */
const CANDLES_MS = 11_000;

export interface MarketFeatures {
  /** Whether average prices are available. */
  avg: boolean;
  /** Whether candles of MEXC are available. */
  candles: boolean;
}

export interface MarketFeatureLookup {
  loadFeatures(): Promise<MarketFeatures>;
}

const SPAN = {
  tf: Type.Enum(['1m', '5m', '15m', '30m', '1h', '4h', '1D', '1W']),
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
};
const OF_AVERAGE = { ...SPAN, s: Type.String(), age: Type.Optional(NonNegativeNumber) };
const OF_MEXC = {
  ...SPAN,
  s: Type.String({ pattern: '^[A-Z0-9()]{2,25}$' }),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
};

/** Returns the requested range. Without a beginning it contains the latest candles before the end. */
function wanted({ tf, from, to }: { tf: Timeframe; from?: number; to?: number }, maxCandles: number): CandleRange {
  const candleMs = getTimeframeLength(tf);
  const end = Math.min(to || Infinity, Date.now() + 1);
  const range = { tf, from: from || end - maxCandles * candleMs, to: end };
  // The range isn't shortened, because the client would think that nothing was traded in the rest.
  if ((range.to - range.from) / candleMs > maxCandles + 1)
    throw new HttpError(400, 'bad_request', `At most ${maxCandles} candles`);
  return range;
}

const ABLE_MS = 5 * MINUTE;
const UNABLE_MS = MINUTE / 2;
const FIRST_WAIT_MS = 1500;

/**
 * Returns a function that tells which market data is currently available. It is checked in the background, so that
 * health requests are answered at once.
 */
function abilitiesOf(tickers: ExchangeTickers): () => Promise<MarketFeatures> {
  let features: MarketFeatures | undefined;
  let lastCheck: { at: number; result: Promise<MarketFeatures> } | undefined;
  const check = async () => {
    const lists = await tickers.all(ABLE_MS);
    features = { avg: [...lists.values()].some(Boolean), candles: Boolean(lists.get('mexc')) };
    return features;
  };
  return async () => {
    // Without a connection it is checked on every request after half a minute, because the page waits for the
    // connection.
    if (!lastCheck || isOlderThan(lastCheck.at, features?.avg === false ? UNABLE_MS : ABLE_MS))
      lastCheck = { at: Date.now(), result: check() };
    return features ?? (await within([lastCheck.result], FIRST_WAIT_MS))[0] ?? { avg: false, candles: false };
  };
}

/** Converts errors of a data source into error responses. */
async function orSource<T>(request: Promise<T>): Promise<T> {
  try {
    return await withTimeout(request, CANDLES_MS);
  } catch (error) {
    if (error instanceof HttpError) throw error;
    const isRefused = (error as { status?: number }).status === 400;
    throw isRefused
      ? new HttpError(400, 'bad_symbol', 'The exchange does not know this pair')
      : new HttpError(502, 'source', 'The exchange did not answer');
  }
}

function row({ t, o, h, l, c, v }: Candle) {
  return [t, o, h, l, c, v] as const;
}

/** Creates the paths for average prices and candles, which are loaded once for all clients. */
export function createMarketData(
  source: FetchSource,
  { unlimited }: Partial<Settings> = {},
): MarketFeatureLookup & { routes: FastifyPluginAsyncTypebox } {
  const tickers = new ExchangeTickers(createJsonFetcher(source), unlimited);
  const candles = new CandleCache(tickers);
  return {
    loadFeatures: abilitiesOf(tickers),
    routes: async (api) => {
      api.get('/avg/quotes', withQuerySchema({ s: Type.Optional(Type.String()) }), async ({ query }) => {
        const pairs = [...new Set((query.s ?? '').split(','))].filter((pair) => aggregateSymbol(null, pair) === pair);
        if (pairs.length > PAIRS_AT_ONCE) throw new HttpError(400, 'bad_request', `At most ${PAIRS_AT_ONCE} pairs`);
        return { quotes: await loadAverageQuotes(tickers, pairs) };
      });

      api.get('/avg/candles', withQuerySchema(OF_AVERAGE), async ({ query }) => {
        const pair = aggregateSymbol(null, query.s);
        if (!pair || pair !== query.s) throw new HttpError(400, 'bad_symbol', 'This pair has no average');
        const list = await orSource(candles.loadAverage(pair, wanted(query, AVERAGE_CANDLES), query.age));
        return { candles: list.map((candle) => [...row(candle), candle.sources ?? 1]) };
      });

      api.get('/candles', withQuerySchema(OF_MEXC), async ({ query }) => {
        const limit = Math.min(MEXC_CANDLES, query.limit ?? DEFAULT_CANDLES);
        const list = await orSource(candles.mexc(query.s, wanted(query, limit)));
        if (list.partial) throw new HttpError(502, 'source', 'The exchange did not answer in full');
        return { candles: list.map(row) };
      });
    },
  };
}
