/**
 * Uses the complete price lists of all exchanges to find one pair's price at each exchange, or to list all pairs with
 * their averages.
 */
import { type AverageQuote, averageQuotes } from './average';
import { getCommonPairSymbol, isTokenizedShare } from '../exchanges/exchanges';
import { createAndStoreAverageQuote } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { getPrice24HoursAgo } from './prices-24-hours-ago';
import type { MarketPair } from '../exchanges/one-exchange';
import { type ListedPrice, getAllExchangePriceLists } from '../exchanges/price-lists';

export interface UnsupportedPair {
  symbol: string;
  listings: [];
  failures: [];
  unsupported: true;
}

/**
 * The maximum age of a price of 24 hours ago that was requested for a single pair. When it is older or missing, the one
 * from the exchange's complete price list is used.
 */
const TICKER_MAX_AGE_MS = 120_000;

/**
 * Returns a pair's average with its price at every exchange that trades it. If the symbol isn't a pair that can be
 * averaged, the result is empty and has `unsupported` set.
 */
export async function fetchPairListings(
  source: string | null | undefined,
  symbol: string,
): Promise<AverageQuote | UnsupportedPair> {
  const pair = getCommonPairSymbol(source, symbol);
  if (!pair) return { symbol, listings: [], failures: [], unsupported: true };
  const snapshots = await getAllExchangePriceLists();
  const rows = snapshots.flatMap((snapshot) => {
    const row = snapshot.rows.find(({ canonical }) => canonical === pair);
    // Exchanges keep pairs in their lists that aren't traded any more. Such a pair has no price in a current list.
    const traded = row && (row.stale || row.p !== null);
    return traded ? [{ ...row, open: getPrice24HoursAgo(row.ex, row.sym, TICKER_MAX_AGE_MS) ?? row.open }] : [];
  });
  const failures = snapshots.flatMap((snapshot) => (snapshot.error ? [snapshot.ex] : []));
  return createAndStoreAverageQuote(pair, outlierExchanges.averageWithoutOutliers(pair, rows), failures, rows);
}

export async function fetchAveragePairs(): Promise<MarketPair[]> {
  const groups = new Map<string, ListedPrice[]>();
  for (const row of (await getAllExchangePriceLists()).flatMap((snapshot) => snapshot.rows)) {
    const group = groups.get(row.canonical);
    if (group) group.push(row);
    else groups.set(row.canonical, [row]);
  }
  return [...groups].map(([sym, rows]) => {
    const base = sym.slice(0, -4);
    const { p, venues } = averageQuotes(rows);
    return { sym, base, p, venues, stock: isTokenizedShare(base) };
  });
}
