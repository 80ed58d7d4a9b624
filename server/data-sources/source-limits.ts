/**
 * The rate limits of data sources, and how much each request counts there. They apply to the server's address, which
 * all clients share. Where a data source doesn't document its limit, an estimate is used.
 */
import { DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';

export const BINANCE_FUTURES_HOST = 'fapi.binance.com';

/** The hosts that have an entry in `LIMITS_BY_SOURCE`. All others share `UNKNOWN_HOST_LIMITS`. */
const HOSTS_BY_SOURCE = { ...DATA_SOURCE_HOSTS, binanceFutures: BINANCE_FUTURES_HOST };

type GetWeight = (query: URLSearchParams) => number;

/** How a data source bans the server: the HTTP status of its responses during the ban, and how long the ban lasts. */
interface DataSourceBan {
  /** The HTTP status of the responses during a ban. */
  status: number;
  /** How long the ban lasts, if the response doesn't say so. */
  forMs?: number;
  /**
   * Whether the ban applies to all clients. Otherwise it first applies only to the client whose request was refused,
   * because an unusual request may have caused it.
   */
  isForAll?: true;
}

export interface DataSourceRateLimits {
  /** The total weight of the requests that the data source allows within `spanMs` milliseconds. */
  maxWeight: number;
  spanMs: number;
  /** Whether each path has a rate limit of its own. */
  isPerPath?: true;
  /** The weight of a request by its path. Other paths have the weight `otherPathsWeight`. */
  weights?: Readonly<Record<string, number | GetWeight>>;
  /**
   * The weight of requests whose path isn't in `weights`. By default 1. A high value is used where such requests may be
   * expensive.
   */
  otherPathsWeight?: number;
  /** How the data source bans the server's address; null if it does so only in the usual ways (`USUAL_BANS`). */
  ban: DataSourceBan | null;
}

/**
 * Returns the requested number of rows. If the parameter was sent twice, the larger one counts, because it isn't known
 * which one the data source uses.
 */
function readRowLimit(query: URLSearchParams, defaultLimit: number): number {
  return Math.max(...(query.has('limit') ? query.getAll('limit').map(Number) : [defaultLimit]));
}

/**
 * Returns a function that determines a request's weight from its parameter `limit`, the number of requested rows.
 * Without this parameter, `defaultLimit` rows are assumed. The weight is `maxWeight` if there are more rows than in the
 * last of the `steps`, or if `limit` isn't a number.
 */
function weighByRowLimit(
  defaultLimit: number,
  steps: readonly (readonly [upTo: number, weight: number])[],
  maxWeight: number,
): GetWeight {
  return (query) => steps.find(([upTo]) => readRowLimit(query, defaultLimit) <= upTo)?.[1] ?? maxWeight;
}

/**
 * Requests for a single pair have the weight `pairWeight`. Requests for several or all pairs have the weight
 * `listWeight`.
 */
function weighByPair(pairWeight: number, listWeight: number): GetWeight {
  return (query) => (query.get('symbol') && !query.has('symbols') ? pairWeight : listWeight);
}

const BINANCE_BAN: DataSourceBan = { status: 418, isForAll: true };

const BINANCE: DataSourceRateLimits = {
  maxWeight: 6000,
  spanMs: MINUTE,
  weights: {
    '/api/v3/ping': 1,
    '/api/v3/time': 1,
    '/api/v3/klines': 2,
    '/api/v3/uiKlines': 2,
    '/api/v3/avgPrice': 2,
    '/api/v3/aggTrades': 4,
    '/api/v3/exchangeInfo': 20,
    '/api/v3/trades': 25,
    '/api/v3/ticker/price': weighByPair(2, 4),
    '/api/v3/ticker/bookTicker': weighByPair(2, 4),
    '/api/v3/ticker/24hr': weighByPair(2, 80),
    '/api/v3/depth': weighByRowLimit(
      100,
      [
        [100, 5],
        [500, 25],
        [1000, 50],
      ],
      250,
    ),
  },
  otherPathsWeight: 250,
  ban: BINANCE_BAN,
};

const MEXC: DataSourceRateLimits = {
  maxWeight: 500,
  spanMs: 10 * SECOND,
  isPerPath: true,
  weights: {
    '/api/v3/ping': 1,
    '/api/v3/time': 1,
    '/api/v3/klines': 1,
    '/api/v3/aggTrades': 1,
    '/api/v3/depth': 1,
    '/api/v3/trades': 5,
    '/api/v3/ticker/price': weighByPair(1, 2),
    '/api/v3/ticker/24hr': weighByPair(1, 40),
  },
  otherPathsWeight: 40,
  ban: null,
};

const KUCOIN: DataSourceRateLimits = {
  maxWeight: 2000,
  spanMs: 30 * SECOND,
  weights: {
    '/api/v1/market/candles': 3,
    '/api/v1/market/histories': 3,
    '/api/v1/market/orderbook/level1': 2,
  },
  otherPathsWeight: 15,
  ban: null,
};

const OKX: DataSourceRateLimits = {
  maxWeight: 20,
  spanMs: 2 * SECOND,
  isPerPath: true,
  weights: {
    '/api/v5/market/trades': 0.2,
    '/api/v5/market/candles': 0.5,
    '/api/v5/market/history-candles': 1,
    '/api/v5/market/ticker': 1,
    '/api/v5/market/tickers': 1,
  },
  otherPathsWeight: 2,
  ban: null,
};

const BITGET: DataSourceRateLimits = {
  maxWeight: 20,
  spanMs: SECOND,
  isPerPath: true,
  weights: {
    '/api/v2/spot/market/tickers': 1,
    '/api/v2/spot/market/candles': 1,
    '/api/v2/spot/market/history-candles': 1,
  },
  ban: null,
};

const GATE: DataSourceRateLimits = {
  maxWeight: 200,
  spanMs: 10 * SECOND,
  isPerPath: true,
  weights: { '/api/v4/spot/tickers': 1, '/api/v4/spot/candlesticks': 1 },
  ban: null,
};

/** Yahoo doesn't document its limit. It reacts more to short bursts than to many requests. */
const YAHOO: DataSourceRateLimits = { maxWeight: 100, spanMs: 5 * SECOND, ban: null };

/**
 * The rate limit that is assumed for most data sources that don't document theirs. The server needs far fewer requests
 * than this, because it requests the same data only once for all open pages.
 */
const createDefaultLimits = (): DataSourceRateLimits => ({ maxWeight: 300, spanMs: MINUTE, ban: null });

/** The limits of each data source. TypeScript reports a missing one. Hosts with the same object share one limit. */
const LIMITS_BY_SOURCE: Readonly<Record<keyof typeof HOSTS_BY_SOURCE, DataSourceRateLimits>> = {
  binance: BINANCE,
  binanceFutures: { maxWeight: 2400, spanMs: MINUTE, otherPathsWeight: 20, ban: BINANCE_BAN },
  mexc: MEXC,
  kucoin: KUCOIN,
  okx: OKX,
  bybit: { maxWeight: 600, spanMs: 5 * SECOND, ban: { status: 403, forMs: 10 * MINUTE } },
  bitget: BITGET,
  gate: GATE,
  bingx: { maxWeight: 500, spanMs: 10 * SECOND, ban: null },
  htx: { maxWeight: 10, spanMs: SECOND, ban: null },
  mexcSite: createDefaultLimits(),
  yahoo: YAHOO,
  yahoo2: YAHOO,
  tvScan: { maxWeight: 1200, spanMs: MINUTE, ban: null },
  tvSearch: { maxWeight: 1200, spanMs: MINUTE, ban: null },
  tvLogo: { maxWeight: 12_000, spanMs: MINUTE, ban: null },
  cbr: createDefaultLimits(),
  cbrMirror: createDefaultLimits(),
  nbrb: createDefaultLimits(),
  nbk: createDefaultLimits(),
  nbu: createDefaultLimits(),
  cbu: createDefaultLimits(),
  nbkr: createDefaultLimits(),
  nbt: createDefaultLimits(),
  cba: createDefaultLimits(),
  cbar: createDefaultLimits(),
  nbg: createDefaultLimits(),
  bnm: createDefaultLimits(),
  nbp: createDefaultLimits(),
  cnb: createDefaultLimits(),
  tcmb: createDefaultLimits(),
  ecb: createDefaultLimits(),
};

/**
 * The limits of hosts that aren't in `HOSTS_BY_SOURCE`, such as those from which the server loads the market datasets.
 */
const UNKNOWN_HOST_LIMITS = createDefaultLimits();

const LIMITS_BY_HOST = new Map<string, DataSourceRateLimits>(
  Object.entries(HOSTS_BY_SOURCE).map(([name, host]) => [host, LIMITS_BY_SOURCE[name as keyof typeof HOSTS_BY_SOURCE]]),
);

export function getDataSourceRateLimits({ host }: URL): DataSourceRateLimits {
  return LIMITS_BY_HOST.get(host) ?? UNKNOWN_HOST_LIMITS;
}

/**
 * Statuses that mean a ban at every data source: 418 after too many requests, and 451 where the service isn't available
 * in the server's country. The latter lasts long, because data sources rarely change such rules.
 */
const USUAL_BANS: readonly DataSourceBan[] = [{ status: 418 }, { status: 451, forMs: HOUR }];

/** Returns the kind of ban that a response of a data source reports; undefined if it reports none. */
export function detectDataSourceBan(url: URL, status: number): DataSourceBan | undefined {
  return [getDataSourceRateLimits(url).ban, ...USUAL_BANS].find((ban) => ban?.status === status) ?? undefined;
}

export function getMaxRequestWeightPerMinute(url: URL): number {
  const { maxWeight, spanMs } = getDataSourceRateLimits(url);
  return (maxWeight * MINUTE) / spanMs;
}

/**
 * Returns the path if the data source limits each path separately; otherwise an empty text. Unknown paths share one
 * limit, because clients can make them up.
 */
export function getPathWithOwnRateLimit(url: URL): string {
  const { weights = {}, isPerPath } = getDataSourceRateLimits(url);
  return isPerPath && Object.hasOwn(weights, url.pathname) ? url.pathname : '';
}

export function getRateLimitWeight(url: URL): number {
  const { weights = {}, otherPathsWeight = 1 } = getDataSourceRateLimits(url);
  const weight = Object.hasOwn(weights, url.pathname) ? weights[url.pathname] : undefined;
  return typeof weight === 'function' ? weight(url.searchParams) : (weight ?? otherPathsWeight);
}
