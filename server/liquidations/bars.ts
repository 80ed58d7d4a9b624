/** The liquidations of one coin as a chart shows them: one figure for each candle and side. */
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
  /** Weighted by size. */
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
  // A bar may lie in two slices.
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
 * The answer as JSON. It is written part by part, since forty thousand bars at once would hold the server up, but goes in one piece:
 * whoever doesn't read it has the server hold its bytes, and not the bars.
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
