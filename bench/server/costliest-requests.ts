/** Finds the most expensive request of each path by trying values that its schema allows. */
import type { JsonSchema, Route } from '../../scripts/server-process';
import { listPairsOnExchange } from '../../server/simulated/coins';
import { createSeededRandomSource } from '../../server/simulated/random';
import { FEED_KINDS } from '../../src/account/client/community-kinds';
import { DAY, HOUR, SECOND } from '../../src/foundation/time/durations';

/**
 * Returns the path of a request, or the value of one of its parameters. Numbers and texts with a `#` are different for
 * each `turn`, so that fewer responses come from a cache.
 */
export type PathFactory = (turn: number) => string;

export interface MeasuredResponse {
  status: number;
  text: string;
  /** The processor time that the server has used for the request, in milliseconds. */
  cost: number;
}

const TRYING_MS = 4 * SECOND;
/**
 * Values to try for the parameters of a path. A `#` is replaced by a different number in each request. Ids and names
 * from the server's own responses are added later.
 */
const KNOWN_VALUES = [
  ...FEED_KINDS,
  'BTC',
  'BTCUSDT',
  'NOSUCH#,Nosuchcoin',
  listPairsOnExchange('mexc')
    .slice(0, 100)
    .map(({ base }) => `${base}USDT`)
    .join(','),
  'https://api.binance.com/api/v3/exchangeInfo?long=#',
];
/** How many ids and names are taken from one response at most, to be tried as values in later requests. */
const MAX_NAMES_PER_RESPONSE = 6;
const now = Date.now();
const NUMBERS = [0, 1, 1000, 5000, now, now - HOUR, now - 90 * DAY];

/**
 * The values for the parameters of a request, by name. The name of a path parameter begins with a colon, or is `*` for
 * a wildcard.
 */
type FieldValues = Record<string, PathFactory>;

function listPathParameters({ url }: Pick<Route, 'url'>): string[] {
  return url.match(/:\w+|\*/g) ?? [];
}

function createPath(url: string, values: FieldValues, turn: number): string {
  const left = new Map(Object.entries(values));
  const path = url.replace(/:\w+|\*/g, (place) => {
    const value = left.get(place)?.(turn) ?? '';
    left.delete(place);
    // A wildcard may contain several parts of a path.
    return place === '*' ? encodeURI(value) : encodeURIComponent(value);
  });
  const query = new URLSearchParams([...left].map(([name, value]) => [name, value(turn)]));
  return query.size > 0 ? `${path}?${query}` : path;
}

function listAllowedValues(
  { type, enum: values, pattern = '', ...field }: JsonSchema,
  words: readonly string[],
): PathFactory[] {
  if (values) return values.map((value) => () => String(value));
  if (type === 'string') {
    const { maxLength = Infinity } = field;
    return words
      .filter((word) => word.length <= maxLength && new RegExp(pattern).test(word))
      .map((word) => (turn) => word.replace('#', String(turn)));
  }
  const { minimum = 0, maximum = Number.MAX_SAFE_INTEGER } = field;
  return [minimum, ...NUMBERS, ...words.map(Number), maximum]
    .filter((number) => number >= minimum && number <= maximum)
    .map((number) => (turn) => String(number + turn <= maximum ? number + turn : number - turn));
}

/** Returns the ids, parts of paths and file names in a response. */
function findNamesIn(text: string): string[] {
  const found = [...text.matchAll(/"\w*id":"?([\w-]+)|"\/v1\/([^"]+)|src="\.?\/([^"]+)/gi)];
  return found.flatMap(([, id = '', path = '', file = '']) => [id, file, ...path.split('/')]).filter(Boolean);
}

/** Yields all combinations that have one value for each field. */
function* listCombinations([[name, values] = ['', []], ...others]: [string, PathFactory[]][]): Generator<FieldValues> {
  if (!name) return yield {};
  for (const value of values) for (const rest of listCombinations(others)) yield { [name]: value, ...rest };
}

export interface CostliestRequest {
  url: string;
  question: PathFactory;
  cost: number;
}

/**
 * Returns the most expensive request that was found for each GET path, measured by the server's processor time. After
 * the first successful request, random values are tried for up to `tryingMs` on each path. The cost is -1 if no request
 * succeeded.
 */
export async function findCostliestRequests(
  allRoutes: readonly Route[],
  sendRequest: (path: string) => Promise<MeasuredResponse>,
  tryingMs = TRYING_MS,
): Promise<CostliestRequest[]> {
  const routes = allRoutes.filter(({ methods }) => methods.includes('GET'));
  const words = new Set(KNOWN_VALUES);
  const random = createSeededRandomSource('stranger');
  const one = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)];
  let turn = 0;

  const found: CostliestRequest[] = [];
  // Simple paths come first, because their responses contain values for the others.
  for (const { url, query, required } of routes.toSorted(
    (a, b) => listPathParameters(a).length - listPathParameters(b).length,
  )) {
    const best: { values: FieldValues; cost: number } = { values: {}, cost: -1 };
    const attempt = async (values: FieldValues): Promise<void> => {
      const { status, text, cost } = await sendRequest(createPath(url, values, ++turn));
      if (status !== 200) return;
      for (const word of findNamesIn(text).slice(0, MAX_NAMES_PER_RESPONSE)) words.add(word);
      if (cost > best.cost) Object.assign(best, { values, cost });
    };

    const places = listPathParameters({ url }).map((place): [string, JsonSchema] => [place, { type: 'string' }]);
    const fields = [...places, ...Object.entries(query)].map(([name, field]): [string, PathFactory[]] => [
      name,
      listAllowedValues(field, [...words]),
    ]);
    const needed = fields.filter(([name]) => !(name in query) || required.includes(name));
    for (const values of listCombinations(needed)) {
      await attempt(values);
      if (best.cost >= 0) break;
    }
    const end = performance.now() + tryingMs;
    const tries = 2 * fields.flatMap(([, values]) => values).length;
    for (let tried = 0; tried < tries && performance.now() < end; tried++) {
      const [name, values] = one(fields) ?? ['', []];
      const { [name]: old, ...others } = best.values;
      const value = one([...values, undefined]);
      if (value ?? old) await attempt(value ? { ...others, [name]: value } : others);
    }
    found.push({ url, question: (n) => createPath(url, best.values, n), cost: best.cost });
  }
  return found;
}
