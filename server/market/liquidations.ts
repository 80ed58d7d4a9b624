/*
 * Serves recorded liquidations over HTTP, as a feed of single events and as bars that sum them up
 * by time and side. Both routes turn the query into a `Wanted` with the same filters and read the
 * matching events one after another, so neither has to hold the whole result of a search. The feed
 * is paged by id: a client without a cursor gets the newest events, and can send the returned
 * `last` as `after` to get what was recorded later. Nothing is kept here between requests.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, type TObject, Type } from 'typebox';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { Amount, asked, Coin, Moment } from '../query';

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
  /** A record that takes long to search lets others be served meanwhile. */
  liquidations(wanted: Wanted): Iterable<Liquidation> | AsyncIterable<Liquidation>;
}

const PAGE = 200;
/**
 * Limits both the count and the offset. The main search of a feed request therefore reads at most
 * 10,000 events if it counts, and otherwise at most 10,000 + 200 + 1.
 */
const COUNTED_AT_MOST = 10_000;
const BUCKETS = 20_000;
const SHORTEST_BUCKET = MINUTE;
const LONGEST_BUCKET = DAY;
/** A cursor further back than this is not walked up from; whoever holds it begins with the newest anew. */
const WALK_MS = HOUR;

const FILTERS = {
  ex: Type.Optional(Type.String()),
  side: Type.Optional(Type.Enum(['long', 'short'])),
  min: Type.Optional(Amount),
  from: Type.Optional(Moment),
  to: Type.Optional(Moment),
};
const FEED = {
  ...FILTERS,
  sym: Type.Optional(Type.String()),
  after: Type.Optional(Amount),
  before: Type.Optional(Amount),
  offset: Type.Optional(Type.Integer({ minimum: 0, maximum: COUNTED_AT_MOST })),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
  count: Type.Optional(Type.String()),
};
const BARS = {
  ...FILTERS,
  sym: Coin,
  tf: Type.Optional(Type.Number({ minimum: SHORTEST_BUCKET, maximum: LONGEST_BUCKET })),
};

/** No span reaches beyond what is on record. */
function filters(record: LiquidationRecord, query: Static<TObject<typeof FILTERS>>) {
  const { ex, side, min = 0, from = 0, to = Infinity } = query;
  return { exchanges: ex?.split(','), side, min, from: Math.max(from, record.since()), to: Math.min(to, Date.now()) };
}

async function first(record: LiquidationRecord, wanted: Wanted): Promise<Liquidation | undefined> {
  // Leaving the loop also closes the iterator, so the search ends with the first match.
  for await (const event of record.liquidations(wanted)) return event;
  return undefined;
}

/**
 * Compares the cursor with the oldest event of the past hour. If that event has the id 500, the
 * cursor 499 is too far behind, but 500 isn't. After an hour without events, no cursor is.
 */
async function isFarBehind(record: LiquidationRecord, after: number, now: number): Promise<boolean> {
  const reached = await first(record, { from: now - WALK_MS, to: now, newestFirst: false });
  return reached !== undefined && after < reached.id;
}

/** Newest first; from a cursor on, oldest first. */
async function feed(record: LiquidationRecord, query: Static<TObject<typeof FEED>>) {
  const now = Date.now();
  const { after = 0, before = Infinity, offset = 0 } = query;
  const upwards = query.after !== undefined;
  // Searched without the client's filters, so `last` moves on even if none of the new events match
  // them.
  const newest = await first(record, { from: record.since(), to: now, newestFirst: true });
  const last = newest?.id ?? 0;
  if (upwards && (await isFarBehind(record, after, now))) return { items: [], last, more: true, gap: true };

  const limit = Math.min(PAGE, query.limit ?? PAGE);
  const counting = query.count === '1';
  // One event beyond the page proves that there are more. With offset 0 and limit 200, the 201st
  // is counted but not returned.
  const enough = counting ? COUNTED_AT_MOST : offset + limit + 1;
  const wanted: Wanted = { ...filters(record, query), coin: query.sym, newestFirst: !upwards, after, before };
  const items: Liquidation[] = [];
  let total = 0;
  for await (const event of record.liquidations(wanted)) {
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

async function buckets(record: LiquidationRecord, query: Static<TObject<typeof BARS>>): Promise<Bucket[]> {
  const { sym: coin, tf: length = SHORTEST_BUCKET } = query;
  const wanted = filters(record, query);
  // A span that is too long loses its beginning, not its end. One-minute bars reach back 20,000
  // minutes at most, almost 14 days.
  const from = Math.max(wanted.from, wanted.to - BUCKETS * length);
  const found = new Map<string, Bucket>();
  for await (const event of record.liquidations({ ...wanted, coin, from, newestFirst: false })) {
    const t = Math.floor(event.at / length) * length;
    const key = `${t}/${event.side}`;
    const bucket = found.get(key) ?? { t, side: event.side, usd: 0, price: 0, n: 0 };
    // Weighted by size, without keeping the single events.
    bucket.price += ((event.price - bucket.price) * event.usd) / (bucket.usd + event.usd);
    // Must come after the price, whose formula needs the sum without this event. $1,000 at 100 and
    // then $3,000 at 110 give 100 + 10 × 3,000 / 4,000 = 107.5.
    bucket.usd += event.usd;
    bucket.n += 1;
    found.set(key, bucket);
  }
  return [...found.values()];
}

export function liquidations(record: LiquidationRecord): FastifyPluginAsyncTypebox {
  return async (api) => {
    api.get('/liq', asked(FEED), async ({ query }) => feed(record, query));
    api.get('/liq/bars', asked(BARS), async ({ query }) => ({ bars: await buckets(record, query) }));
  };
}
