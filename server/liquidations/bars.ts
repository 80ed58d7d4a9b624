/** The liquidations of one coin for a chart, added up by candle and side. */
import { createEventLoopYielder } from '../database/event-loop-yielder';
import type { LiquidationFilter, Side } from './liquidation';
import type { LiquidationStore } from './record/liquidation-store';
import { RecordedLiquidationSearch } from './record/liquidation-search';

const MAX_CANDLES = 20_000;
const BARS_PER_STEP = 1000;

interface LiquidationBar {
  t: number;
  side: Side;
  usd: number;
  /** The average price, weighted by size. */
  price: number;
  n: number;
}

export async function loadLiquidationBars(
  store: LiquidationStore,
  filter: LiquidationFilter,
  candleMs: number,
): Promise<LiquidationBar[]> {
  const from = Math.max(filter.from, Math.min(filter.to, Date.now()) - MAX_CANDLES * candleMs);
  const search = new RecordedLiquidationSearch(store.db, { ...filter, from });
  const selectBars = search.select<LiquidationBar>(
    'at - at % :length AS t, side, sum(usd) AS usd, sum(usd * price) / sum(usd) AS price, count(*) AS n',
    'GROUP BY t, side',
  );
  // The liquidations of one candle can be in several slices of the search, so the sums of these slices are added up.
  const found = new Map<number, LiquidationBar>();
  for await (const slice of search.slices()) {
    for (const bar of selectBars(slice, { length: candleMs })) {
      const key = bar.side === 'long' ? bar.t : bar.t + 1;
      const existing = found.get(key);
      if (existing) {
        bar.price = (bar.price * bar.usd + existing.price * existing.usd) / (bar.usd + existing.usd);
        bar.usd += existing.usd;
        bar.n += existing.n;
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
export async function serializeLiquidationBarsToJson(
  bars: readonly LiquidationBar[],
  recordedSince: number | undefined,
): Promise<Buffer> {
  const yieldToOthers = createEventLoopYielder();
  const parts = [`{"since":${recordedSince ?? null},"bars":[`];
  for (let from = 0; from < bars.length; from += BARS_PER_STEP) {
    parts.push((from ? ',' : '') + JSON.stringify(bars.slice(from, from + BARS_PER_STEP)).slice(1, -1));
    await yieldToOthers();
  }
  return Buffer.from(`${parts.join('')}]}`);
}
