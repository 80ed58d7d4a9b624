/** What only whole lists can tell: every venue of a pair with its price, and all pairs of the average. */
import { type AverageQuote, meanQuotes } from './average';
import { aggregateSymbol, isShare } from '../exchanges/exchanges';
import { keepAverage } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { recentOpen } from './recent-opens';
import type { PairEntry } from '../exchanges/one-exchange';
import { type SnapshotRow, snapshots } from '../exchanges/snapshots';

/** A pair that has no average. */
export interface Unsupported {
  symbol: string;
  listings: [];
  failures: [];
  unsupported: true;
}

/** A single ticker's price of 24 hours ago is newer than that of a whole list. */
const OPEN_MS = 120_000;

export async function listings(source: string | null | undefined, symbol: string): Promise<AverageQuote | Unsupported> {
  const pair = aggregateSymbol(source, symbol);
  if (!pair) return { symbol, listings: [], failures: [], unsupported: true };
  const shots = await snapshots();
  const rows = shots.flatMap((shot) => {
    const row = shot.rows.find(({ canonical }) => canonical === pair);
    // Exchanges go on naming pairs that they have closed.
    const traded = row && (row.stale || row.p !== null);
    return traded ? [{ ...row, open: recentOpen(row.ex, row.sym, OPEN_MS) ?? row.open }] : [];
  });
  const failures = shots.flatMap((shot) => (shot.error ? [shot.ex] : []));
  return keepAverage(pair, outlierExchanges.mean(pair, rows), failures, rows);
}

export async function averagePairs(): Promise<PairEntry[]> {
  const groups = new Map<string, SnapshotRow[]>();
  for (const row of (await snapshots()).flatMap((shot) => shot.rows)) {
    const group = groups.get(row.canonical);
    if (group) group.push(row);
    else groups.set(row.canonical, [row]);
  }
  return [...groups].map(([sym, rows]) => {
    const base = sym.slice(0, -4);
    const { p, venues } = meanQuotes(rows);
    return { sym, base, p, venues, stock: isShare(base) };
  });
}
