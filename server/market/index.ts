import type { FastifyPluginAsync } from 'fastify';
import { makeAdapters } from '../../src/market/exchanges/adapters';
import { aggregateSymbol } from '../../src/market/exchanges/exchanges';
import { lengthOf } from '../../src/market/bars/timeframes';
import type { Candle, Timeframe } from '../../src/market/types';
import { within } from '../../src/market/asking/waiting';
import { Refusal } from '../refusal';
import type { Source } from '../source';
import { withTimeLimit } from '../time-limit';
import { askOver } from './ask';
import { CandleLists, type Wanted } from './candles';
import { averages } from './quotes';
import { Venues } from './venues';

const TIMEFRAMES: readonly string[] = ['1m', '5m', '15m', '30m', '1h', '4h', '1D', '1W'] satisfies Timeframe[];
const PAIRS_AT_ONCE = 100;
const AVERAGE_CANDLES = 2500;
const MEXC_CANDLES = 5000;
const DEFAULT_CANDLES = 1000;
/** Clients wait 12 seconds for candles, and take a silent server for dead. */
const CANDLES_MS = 11_000;

export interface Able {
  /** The average of the exchanges. */
  avg: boolean;
  /** Candles of MEXC. */
  candles: boolean;
}

export interface Abilities {
  abilities(): Promise<Able>;
}

interface CandleQuery {
  s?: string;
  tf?: string;
  from?: string;
  to?: string;
  age?: string;
  limit?: string;
}

/** Without a beginning: the latest candles up to the end. */
function wanted({ tf = '', from, to }: CandleQuery, most: number): Wanted {
  if (!TIMEFRAMES.includes(tf)) throw new Refusal(400, 'bad_request', `No candles of "${tf}"`);
  const length = lengthOf(tf as Timeframe);
  const end = Math.min(Number(to) || Infinity, Date.now() + 1);
  const range = { tf: tf as Timeframe, from: Number(from) || end - most * length, to: end };
  // A list that was cut short would tell the client that nothing was traded in the rest.
  if ((range.to - range.from) / length > most + 1) throw new Refusal(400, 'bad_request', `At most ${most} candles`);
  return range;
}

const ABLE_MS = 300_000;
const FIRST_WAIT_MS = 1500;

/** What works now, looked up behind the scenes: whoever asks for the server's health gets it at once. */
function abilitiesOf(venues: Venues): () => Promise<Able> {
  let known: Able | undefined;
  let looked: { at: number; result: Promise<Able> } | undefined;
  const look = async () => {
    const lists = await venues.all(ABLE_MS);
    known = { avg: [...lists.values()].some(Boolean), candles: Boolean(lists.get('mexc')) };
    return known;
  };
  return async () => {
    if (!looked || Date.now() - looked.at > ABLE_MS) looked = { at: Date.now(), result: look() };
    return known ?? (await within([looked.result], FIRST_WAIT_MS))[0] ?? { avg: false, candles: false };
  };
}

/** A source's failure, unless the refusal says more. */
async function orSource<T>(answer: Promise<T>): Promise<T> {
  try {
    return await withTimeLimit(answer, CANDLES_MS);
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const refused = (error as { status?: number }).status === 400;
    throw refused
      ? new Refusal(400, 'bad_symbol', 'The exchange does not know this pair')
      : new Refusal(502, 'source', 'The exchange did not answer');
  }
}

function row({ t, o, h, l, c, v }: Candle) {
  return [t, o, h, l, c, v] as const;
}

/** The average of the exchanges and the candles of MEXC, made for every device at once. */
export function marketData(source: Source): Abilities & { routes: FastifyPluginAsync } {
  const venues = new Venues(makeAdapters(askOver(source)));
  const candles = new CandleLists(venues);
  return {
    abilities: abilitiesOf(venues),
    routes: async (api) => {
      api.get<{ Querystring: { s?: string } }>('/avg/quotes', async ({ query }) => {
        const pairs = [...new Set((query.s ?? '').split(','))].filter((pair) => aggregateSymbol(null, pair) === pair);
        if (pairs.length > PAIRS_AT_ONCE) throw new Refusal(400, 'bad_request', `At most ${PAIRS_AT_ONCE} pairs`);
        return { quotes: await averages(venues, pairs) };
      });

      api.get<{ Querystring: CandleQuery }>('/avg/candles', async ({ query }) => {
        const pair = aggregateSymbol(null, query.s);
        if (!pair || pair !== query.s) throw new Refusal(400, 'bad_symbol', 'This pair has no average');
        const age = query.age === undefined ? undefined : Math.max(0, Number(query.age) || 0);
        const list = await orSource(candles.average(pair, wanted(query, AVERAGE_CANDLES), age));
        return { candles: list.map((candle) => [...row(candle), candle.sources ?? 1]) };
      });

      api.get<{ Querystring: CandleQuery }>('/candles', async ({ query }) => {
        const symbol = query.s ?? '';
        if (!/^[A-Z0-9()]{2,25}$/.test(symbol)) throw new Refusal(400, 'bad_symbol', 'This is no pair of MEXC');
        const limit = Math.min(MEXC_CANDLES, Number(query.limit) || DEFAULT_CANDLES);
        const list = await orSource(candles.mexc(symbol, wanted(query, limit)));
        if (list.partial) throw new Refusal(502, 'source', 'The exchange did not answer in full');
        return { candles: list.map(row) };
      });
    },
  };
}
