/** Temporary failures of data sources. */
import type { SeededRandom } from '../life/seeded-random';
import type { Answer, Network } from '../device/line';

const HOUR = 3_600_000;

/** A part of the address that identifies the requests to each source. */
const SOURCES = {
  server: 'jovimar.test',
  exchangers: '/v1/fx/',
  averages: '/v1/avg/',
  tradingview: 'tradingview.com',
  yahoo: 'finance.yahoo.com',
  bank: 'cbr',
  binance: 'binance.com',
} as const;

/**
 * `silent`: no response. `late`: a very slow response. `refuses`: an error response. `halves`: half of the prices or
 * candles are missing. `lags`: old prices are repeated. `mistakes`: the prices of two coins are swapped.
 */
const WAYS = ['silent', 'late', 'refuses', 'halves', 'lags', 'mistakes'] as const;
/**
 * `alone`: only a single exchange has candles, and some of them belong to other coins of the same name. `asks`: the
 * server is still waiting for the exchangers.
 */
const OWN_WAYS = [
  ['averages', 'alone'],
  ['exchangers', 'asks'],
] as const;

export interface Trouble {
  from: number;
  to: number;
  source: keyof typeof SOURCES;
  way: (typeof WAYS)[number] | (typeof OWN_WAYS)[number][1];
}

function madeTrouble(chance: SeededRandom, from: number): Trouble {
  const length = chance.is(0.5) ? chance.between(0.2, 5) : chance.between(5, 100);
  const own = chance.is(0.25) && chance.of(OWN_WAYS);
  const [source, way] = own || [chance.of(Object.keys(SOURCES) as Trouble['source'][]), chance.of(WAYS)];
  return { from, to: from + length * HOUR, source, way };
}

/** Half of the scenarios have no failures. */
export function madeTroubles(chance: SeededRandom, start: number, days: number): Trouble[] {
  const times = chance.is(0.5) ? chance.whole(1, 6) : 0;
  return Array.from({ length: times }, () => madeTrouble(chance, start + chance.next() * days * 24 * HOUR));
}

/** Requests for current prices. Only these get old or swapped prices. */
const PRICES_NOW = /\/avg\/quotes|ticker|\/scan/i;

function halfOf(text: string): string {
  const answer = JSON.parse(text) as { candles?: unknown[]; quotes?: Record<string, unknown> };
  const { candles, quotes } = answer;
  if (candles) candles.splice(Math.floor(candles.length / 2));
  if (quotes) for (const pair of Object.keys(quotes).filter((_, place) => place % 2 === 1)) delete quotes[pair];
  return JSON.stringify(answer);
}

function mistaken(text: string): string {
  return text.replace(/\b(BTC|ETH)(?=[-_]?USDT\b)/g, (coin) => (coin === 'BTC' ? 'ETH' : 'BTC'));
}

/** The last number of a candle is how many exchanges it is based on. */
function toldByOne(text: string, address: string): string {
  const factor = /s=(?:SOL|TON)USDT/.test(address) ? 2.6 : 1;
  const { candles } = JSON.parse(text) as { candles: number[][] };
  const told = candles.map(([t = 0, o = 0, h = 0, l = 0, c = 0, v = 0]) => [
    t,
    ...[o, h, l, c].map((p) => p * factor),
    v,
    1,
  ]);
  return JSON.stringify({ candles: told });
}

const LATE_MS = 8000;
const STILL_ASKS = JSON.stringify({ t: null, buy: null, sell: null, give: null, pending: true, error: null });

function troubleOf(failures: readonly Trouble[], now: number, address: string): Trouble | undefined {
  return failures.find(({ from, to, source }) => from <= now && now < to && address.includes(SOURCES[source]));
}

/** Whether there were no failures in this time, of any source or of the given one. */
export function isQuiet(failures: readonly Trouble[], from: number, to = from, source?: Trouble['source']): boolean {
  return !failures.some(
    (trouble) => trouble.from <= to && from <= trouble.to && (!source || trouble.source === source),
  );
}

/** Whether the app may get wrong current prices. */
export function misleads(failures: readonly Trouble[], now: number): boolean {
  return failures.some(({ from, to, way }) => from <= now && now < to && ['lags', 'mistakes'].includes(way));
}

/** Adds the failures to a network. */
export function troubled(network: Network, failures: readonly Trouble[], now: () => number): Network {
  /** The last right response to each request for prices. */
  const before = new Map<string, Answer>();
  return async (request) => {
    const address = decodeURIComponent(request.url);
    const way = troubleOf(failures, now(), address)?.way;
    if (way === 'silent') throw new TypeError('Failed to fetch');
    if (way === 'refuses') return { status: 503, text: '{"error":"Unavailable"}' };
    const question = PRICES_NOW.test(address) && request.url + request.body;
    const old = way === 'lags' && question && before.get(question);
    if (old) return old;
    if (way === 'asks' && address.includes('/fx/rate')) return { status: 200, text: STILL_ASKS };
    const answer = await network(request);
    if (question && !way) before.set(question, answer);
    if (way === 'late') return { ...answer, late: LATE_MS };
    if (way === 'alone' && address.includes('/candles')) return { ...answer, text: toldByOne(answer.text, address) };
    if (question && way === 'mistakes') return { ...answer, text: mistaken(answer.text) };
    return way === 'halves' && answer.text.startsWith('{') ? { ...answer, text: halfOf(answer.text) } : answer;
  };
}
