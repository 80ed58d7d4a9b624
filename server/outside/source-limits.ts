/**
 * What a source bears from one address, which is this server's for everybody who asks through it, and what a question
 * weighs there: as the source itself says, or else with some caution.
 */
import { HOSTS } from '../../src/foundation/network/hosts';
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';

export const BINANCE_FUTURES_HOST = 'fapi.binance.com';

/** All that guests may have the server ask. */
const ASKED = { ...HOSTS, binanceFutures: BINANCE_FUTURES_HOST };

type Weigh = (query: URLSearchParams) => number;

/** How a source shuts out the address of this server, and with it everybody who asks through it. */
interface Ban {
  /** The status by which it says so. */
  status: number;
  /** For how long, where it doesn't tell. */
  forMs?: number;
  /** It means whatever is asked, and for whom. Else the question alone may have called for it. */
  isForAll?: true;
}

export interface SourceLimits {
  /** What the questions of so many milliseconds may weigh: by so much it counts. */
  maxWeight: number;
  spanMs: number;
  /** It counts each path by itself. */
  isPerPath?: true;
  /** By path. Without it each question weighs one. */
  weights?: Readonly<Record<string, number | Weigh>>;
  /** Of a path that isn't named there: nobody in the app asks for it, so it is taken for a dear one. */
  others?: number;
  /** None where it has no way of its own (`USUAL_BANS`). */
  ban: Ban | null;
}

/** Of a parameter that was sent twice the larger counts: who knows which one the source reads. */
function limitOf(query: URLSearchParams, usual: number): number {
  return Math.max(...(query.has('limit') ? query.getAll('limit').map(Number) : [usual]));
}

/** By how many rows are asked for; a limit that can't be read may mean the most. */
function byLimit(usual: number, steps: readonly (readonly [upTo: number, weight: number])[], beyond: number): Weigh {
  return (query) => steps.find(([upTo]) => limitOf(query, usual) <= upTo)?.[1] ?? beyond;
}

/** One pair, or the whole list. */
function ofPair(one: number, all: number): Weigh {
  return (query) => (query.get('symbol') && !query.has('symbols') ? one : all);
}

const BINANCE_BAN: Ban = { status: 418, isForAll: true };

const BINANCE: SourceLimits = {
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
    '/api/v3/ticker/price': ofPair(2, 4),
    '/api/v3/ticker/bookTicker': ofPair(2, 4),
    '/api/v3/ticker/24hr': ofPair(2, 80),
    '/api/v3/depth': byLimit(
      100,
      [
        [100, 5],
        [500, 25],
        [1000, 50],
      ],
      250,
    ),
  },
  others: 250,
  ban: BINANCE_BAN,
};

const MEXC: SourceLimits = {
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
    '/api/v3/ticker/price': ofPair(1, 2),
    '/api/v3/ticker/24hr': ofPair(1, 40),
  },
  others: 40,
  ban: null,
};

const KUCOIN: SourceLimits = {
  maxWeight: 2000,
  spanMs: 30 * SECOND,
  weights: {
    '/api/v1/market/candles': 3,
    '/api/v1/market/histories': 3,
    '/api/v1/market/orderbook/level1': 2,
  },
  others: 15,
  ban: null,
};

const OKX: SourceLimits = {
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
  others: 2,
  ban: null,
};

const BITGET: SourceLimits = {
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

const GATE: SourceLimits = {
  maxWeight: 200,
  spanMs: 10 * SECOND,
  isPerPath: true,
  weights: { '/api/v4/spot/tickers': 1, '/api/v4/spot/candlesticks': 1 },
  ban: null,
};

/** It tells no limit, and minds haste more than it minds much. */
const YAHOO: SourceLimits = { maxWeight: 100, spanMs: 5 * SECOND, ban: null };

/** It tells no limit. This is far above what all open pages together ask, since their questions are alike. */
const bank = (): SourceLimits => ({ maxWeight: 300, spanMs: MINUTE, ban: null });

/** A source without a row doesn't build. Hosts with the same record are one source. */
const PATIENCE: Readonly<Record<keyof typeof ASKED, SourceLimits>> = {
  binance: BINANCE,
  binanceFutures: { maxWeight: 2400, spanMs: MINUTE, others: 20, ban: BINANCE_BAN },
  mexc: MEXC,
  kucoin: KUCOIN,
  okx: OKX,
  bybit: { maxWeight: 600, spanMs: 5 * SECOND, ban: { status: 403, forMs: 10 * MINUTE } },
  bitget: BITGET,
  gate: GATE,
  bingx: { maxWeight: 500, spanMs: 10 * SECOND, ban: null },
  htx: { maxWeight: 10, spanMs: SECOND, ban: null },
  mexcSite: bank(),
  yahoo: YAHOO,
  yahoo2: YAHOO,
  tvScan: { maxWeight: 1200, spanMs: MINUTE, ban: null },
  tvSearch: { maxWeight: 1200, spanMs: MINUTE, ban: null },
  tvLogo: { maxWeight: 12_000, spanMs: MINUTE, ban: null },
  cbr: bank(),
  cbrMirror: bank(),
  nbrb: bank(),
  nbk: bank(),
  nbu: bank(),
  cbu: bank(),
  nbkr: bank(),
  nbt: bank(),
  cba: bank(),
  cbar: bank(),
  nbg: bank(),
  bnm: bank(),
  nbp: bank(),
  cnb: bank(),
  tcmb: bank(),
  ecb: bank(),
};

/** On the made-up market the page asks for a list here that it else fetches by itself. */
const UNNAMED = bank();

const BY_HOST = new Map<string, SourceLimits>(
  Object.entries(ASKED).map(([name, host]) => [host, PATIENCE[name as keyof typeof ASKED]]),
);

export function getSourceLimits({ host }: URL): SourceLimits {
  return BY_HOST.get(host) ?? UNNAMED;
}

/** Asked too often, and not served in this country, which no source changes soon. */
const USUAL_BANS: readonly Ban[] = [{ status: 418 }, { status: 451, forMs: HOUR }];

/** What a source's answer shuts this server out by, if it does. */
export function detectBan(url: URL, status: number): Ban | undefined {
  return [getSourceLimits(url).ban, ...USUAL_BANS].find((ban) => ban?.status === status) ?? undefined;
}

export function getLimitPerMinute(url: URL): number {
  const { maxWeight: most, spanMs } = getSourceLimits(url);
  return (most * MINUTE) / spanMs;
}

/** What is counted by itself there. Strangers make up paths: those that nobody in the app asks for are one. */
export function getLimitedPath(url: URL): string {
  const { weights = {}, isPerPath: eachPath } = getSourceLimits(url);
  return eachPath && Object.hasOwn(weights, url.pathname) ? url.pathname : '';
}

export function getRequestWeight(url: URL): number {
  const { weights = {}, others = 1 } = getSourceLimits(url);
  const weight = Object.hasOwn(weights, url.pathname) ? weights[url.pathname] : undefined;
  return typeof weight === 'function' ? weight(url.searchParams) : (weight ?? others);
}
