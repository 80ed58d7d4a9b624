/** Simulates temporary failures of the data sources, such as missing, late or wrong responses. */
import type { SeededRandom } from '../life/seeded-random';
import type { PageResponse, Network } from '../device/page-network';

const HOUR_MS = 3_600_000;

/** A part of the address that identifies the requests to each source. */
const SOURCE_ADDRESSES = {
  server: 'jovimar.test',
  exchangers: '/v1/fx/',
  averages: '/v1/avg/',
  tradingview: 'tradingview.com',
  yahoo: 'finance.yahoo.com',
  bank: 'cbr',
  binance: 'binance.com',
} as const;

/**
 * How a data source can fail. `silent`: no response. `late`: a very slow response. `refuses`: an error response.
 * `halves`: half of the prices or candles are missing. `lags`: old prices are repeated. `mistakes`: the prices of two
 * coins are swapped.
 */
const FAILURE_KINDS = ['silent', 'late', 'refuses', 'halves', 'lags', 'mistakes'] as const;
/**
 * Failures that only one source can have. `alone`: the candles come from a single exchange, and some of them belong to
 * other coins of the same name. `asks`: the server has no ruble rate yet, because it is still waiting for the
 * exchangers.
 */
const SPECIAL_FAILURES = [
  ['averages', 'alone'],
  ['exchangers', 'asks'],
] as const;

export interface SourceFailure {
  from: number;
  to: number;
  source: keyof typeof SOURCE_ADDRESSES;
  way: (typeof FAILURE_KINDS)[number] | (typeof SPECIAL_FAILURES)[number][1];
}

function createRandomFailure(chance: SeededRandom, from: number): SourceFailure {
  const length = chance.is(0.5) ? chance.between(0.2, 5) : chance.between(5, 100);
  const own = chance.is(0.25) && chance.pick(SPECIAL_FAILURES);
  const [source, way] = own || [
    chance.pick(Object.keys(SOURCE_ADDRESSES) as SourceFailure['source'][]),
    chance.pick(FAILURE_KINDS),
  ];
  return { from, to: from + length * HOUR_MS, source, way };
}

/**
 * Returns the failures of a scenario, at random times within `days` days from `start` on. Half of the scenarios have
 * none.
 */
export function createRandomFailures(chance: SeededRandom, start: number, days: number): SourceFailure[] {
  const times = chance.is(0.5) ? chance.integer(1, 6) : 0;
  return Array.from({ length: times }, () => createRandomFailure(chance, start + chance.next() * days * 24 * HOUR_MS));
}

/**
 * Matches the addresses of requests for current prices. Old and swapped prices are returned only for these requests.
 */
const CURRENT_PRICE_REQUESTS = /\/avg\/quotes|ticker|\/scan/i;

function keepHalf(text: string): string {
  const answer = JSON.parse(text) as { candles?: unknown[]; quotes?: Record<string, unknown> };
  const { candles, quotes } = answer;
  if (candles) candles.splice(Math.floor(candles.length / 2));
  if (quotes) for (const pair of Object.keys(quotes).filter((_, place) => place % 2 === 1)) delete quotes[pair];
  return JSON.stringify(answer);
}

function swapCoins(text: string): string {
  return text.replace(/\b(BTC|ETH)(?=[-_]?USDT\b)/g, (coin) => (coin === 'BTC' ? 'ETH' : 'BTC'));
}

/**
 * Returns the response's candles as if they were based on a single exchange, which is what the 1 at the end of each
 * candle says. Two coins get the prices of other coins of the same name.
 */
function createSingleExchangeCandles(text: string, address: string): string {
  const factor = /s=(?:SOL|LINK)USDT/.test(address) ? 2.6 : 1;
  const { candles } = JSON.parse(text) as { candles: number[][] };
  const told = candles.map(([t = 0, o = 0, h = 0, l = 0, c = 0, v = 0]) => [
    t,
    ...[o, h, l, c].map((p) => p * factor),
    v,
    1,
  ]);
  return JSON.stringify({ candles: told });
}

const DELAY_MS = 8000;
const PENDING_RATE = JSON.stringify({ t: null, buy: null, sell: null, give: null, pending: true, error: null });

function findActiveFailure(
  failures: readonly SourceFailure[],
  now: number,
  address: string,
): SourceFailure | undefined {
  return failures.find(({ from, to, source }) => from <= now && now < to && address.includes(SOURCE_ADDRESSES[source]));
}

/**
 * Returns whether there were no failures between `from` and `to`. If `source` is given, failures of other sources are
 * ignored.
 */
export function hasNoFailures(
  failures: readonly SourceFailure[],
  from: number,
  to = from,
  source?: SourceFailure['source'],
): boolean {
  return !failures.some(
    (trouble) => trouble.from <= to && from <= trouble.to && (!source || trouble.source === source),
  );
}

/** Returns whether a data source returns old or swapped prices at the time `now`. */
export function areCurrentPricesWrong(failures: readonly SourceFailure[], now: number): boolean {
  return failures.some(({ from, to, way }) => from <= now && now < to && ['lags', 'mistakes'].includes(way));
}

/** Returns a network that behaves like `network`, except that a data source fails during its `failures`. */
export function withSourceFailures(network: Network, failures: readonly SourceFailure[], now: () => number): Network {
  /** The last correct response to each request for current prices. It is repeated while a source returns old prices. */
  const before = new Map<string, PageResponse>();
  return async (request) => {
    const address = decodeURIComponent(request.url);
    const way = findActiveFailure(failures, now(), address)?.way;
    if (way === 'silent') throw new TypeError('Failed to fetch');
    if (way === 'refuses') return { status: 503, text: '{"error":"Unavailable"}' };
    const question = CURRENT_PRICE_REQUESTS.test(address) && request.url + request.body;
    const old = way === 'lags' && question && before.get(question);
    if (old) return old;
    if (way === 'asks' && address.includes('/fx/rate')) return { status: 200, text: PENDING_RATE };
    const answer = await network(request);
    if (question && !way) before.set(question, answer);
    if (way === 'late') return { ...answer, late: DELAY_MS };
    if (way === 'alone' && address.includes('/candles'))
      return { ...answer, text: createSingleExchangeCandles(answer.text, address) };
    if (question && way === 'mistakes') return { ...answer, text: swapCoins(answer.text) };
    return way === 'halves' && answer.text.startsWith('{') ? { ...answer, text: keepHalf(answer.text) } : answer;
  };
}
