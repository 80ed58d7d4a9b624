/** The liquidations of one coin for a chart, added up by candle and side. */
import { createYielder } from '../database/yielder';
import type { LiquidationFilter, Side } from './liquidation';
import type { LiquidationStore } from './record/liquidation-store';
import { LiquidationSearch } from './record/search';

const BUCKETS = 20_000;
const WRITTEN_AT_ONCE = 1000;

interface Bar {
  t: number;
  side: Side;
  usd: number;
  /** The average price, weighted by size. */
  price: number;
  n: number;
}

export async function bars(record: LiquidationStore, filter: LiquidationFilter, length: number): Promise<Bar[]> {
  const from = Math.max(filter.from, Math.min(filter.to, Date.now()) - BUCKETS * length);
  const search = new LiquidationSearch(record.db, { ...filter, from });
  const barsIn = search.select<Bar>(
    'at - at % :length AS t, side, sum(usd) AS usd, sum(usd * price) / sum(usd) AS price, count(*) AS n',
    'GROUP BY t, side',
  );
  // The liquidations of one candle can be in two slices of the search.
  const found = new Map<number, Bar>();
  for await (const slice of search.slices()) {
    for (const bar of barsIn(slice, { length })) {
      const key = bar.side === 'long' ? bar.t : bar.t + 1;
      const known = found.get(key);
      if (known) {
        bar.price = (bar.price * bar.usd + known.price * known.usd) / (bar.usd + known.usd);
        bar.usd += known.usd;
        bar.n += known.n;
      }
      found.set(key, bar);
    }
  }
  return [...found.values()].toSorted((a, b) => a.t - b.t);
}

/**
 * Returns the response as JSON. It is created in steps, because 40,000 entries at once would block the server. It is
 * sent as a buffer, which needs less memory than the entries while a slow client reads it.
 */
export async function barsToJson(found: readonly Bar[], since: number | undefined): Promise<Buffer> {
  const pause = createYielder();
  const parts = [`{"since":${since ?? null},"bars":[`];
  for (let from = 0; from < found.length; from += WRITTEN_AT_ONCE) {
    parts.push((from ? ',' : '') + JSON.stringify(found.slice(from, from + WRITTEN_AT_ONCE)).slice(1, -1));
    await pause();
  }
  return Buffer.from(`${parts.join('')}]}`);
}
