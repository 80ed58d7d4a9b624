import type { FastifyPluginAsync } from 'fastify';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { Refusal } from '../refusal';
import { coinOf, number, type Query } from './query';

export interface Liquidation {
  /** Rises in the order of recording. */
  id: number;
  at: number;
  sym: string;
  /** The position that was closed by force. */
  side: 'long' | 'short';
  usd: number;
  price: number;
  ex: string;
  pair: string;
}

export interface Wanted {
  from: number;
  to: number;
  newestFirst: boolean;
  coin?: string | undefined;
  exchanges?: readonly string[] | undefined;
  side?: string | undefined;
  /** Dollars. */
  min?: number;
  /** Only ids above the one and below the other. */
  after?: number;
  before?: number;
}

/** Liquidations are told only once: somebody has to write them down. */
export interface LiquidationRecord {
  since(): number;
  liquidations(wanted: Wanted): Iterable<Liquidation>;
}

const PAGE = 200;
const COUNTED_AT_MOST = 10_000;
const BUCKETS = 20_000;
const SHORTEST_BUCKET = MINUTE;
const LONGEST_BUCKET = DAY;
/** A cursor further back than this is not walked up from; whoever holds it begins with the newest anew. */
const WALK_MS = HOUR;

function filters(query: Query): Pick<Wanted, 'exchanges' | 'side' | 'min'> {
  return {
    exchanges: query['ex'] ? query['ex'].split(',') : undefined,
    side: query['side'] || undefined,
    min: number(query['min'], 0),
  };
}

function first<T>(items: Iterable<T>): T | undefined {
  for (const item of items) return item;
  return undefined;
}

function isFarBehind(record: LiquidationRecord, after: number, now: number): boolean {
  const reached = first(record.liquidations({ from: now - WALK_MS, to: now, newestFirst: false }));
  return reached !== undefined && after < reached.id;
}

/** Newest first; from a cursor on, oldest first. */
function feed(record: LiquidationRecord, query: Query) {
  const now = Date.now();
  const upwards = query['after'] !== undefined;
  const newest = first(record.liquidations({ from: record.since(), to: now, newestFirst: true }));
  const last = newest?.id ?? 0;
  if (upwards && isFarBehind(record, number(query['after'], 0), now)) return { items: [], last, more: true, gap: true };

  const limit = Math.max(1, Math.min(PAGE, number(query['limit'], PAGE)));
  const offset = number(query['offset'], 0);
  const counting = query['count'] === '1';
  const enough = counting ? COUNTED_AT_MOST : offset + limit + 1;
  const wanted: Wanted = {
    ...filters(query),
    coin: query['sym'] || undefined,
    from: number(query['from'], record.since()),
    to: number(query['to'], now),
    newestFirst: !upwards,
    after: number(query['after'], 0),
    before: number(query['before'], Infinity),
  };
  const items: Liquidation[] = [];
  let total = 0;
  for (const event of record.liquidations(wanted)) {
    total += 1;
    if (total > offset && items.length < limit) items.push(event);
    if (total >= enough) break;
  }
  return { items, last, more: total > offset + items.length, ...(counting && { total, totalCapped: total >= enough }) };
}

interface Bucket {
  t: number;
  side: 'long' | 'short';
  usd: number;
  price: number;
  n: number;
}

function buckets(record: LiquidationRecord, query: Query): Bucket[] {
  const length = number(query['tf'], SHORTEST_BUCKET);
  if (!(length >= SHORTEST_BUCKET && length <= LONGEST_BUCKET)) throw new Refusal(400, 'bad_request', 'Which length?');
  const to = Math.min(number(query['to'], Infinity), Date.now());
  const from = Math.max(number(query['from'], 0), record.since(), to - BUCKETS * length);
  const found = new Map<string, Bucket>();
  for (const event of record.liquidations({ ...filters(query), coin: coinOf(query), from, to, newestFirst: false })) {
    const t = Math.floor(event.at / length) * length;
    const key = `${t}/${event.side}`;
    const bucket = found.get(key) ?? { t, side: event.side, usd: 0, price: 0, n: 0 };
    // Weighted by size, without keeping the single events.
    bucket.price += ((event.price - bucket.price) * event.usd) / (bucket.usd + event.usd);
    bucket.usd += event.usd;
    bucket.n += 1;
    found.set(key, bucket);
  }
  return [...found.values()];
}

export function liquidations(record: LiquidationRecord): FastifyPluginAsync {
  return async (api) => {
    api.get<{ Querystring: Query }>('/liq', async ({ query }) => feed(record, query));
    api.get<{ Querystring: Query }>('/liq/bars', async ({ query }) => ({ bars: buckets(record, query) }));
  };
}
