import { CoinSearch } from '../../../market/exchanges/find-coins';

const MOST_TRADED = 40;

/**
 * Returns the offered coins whose ticker contains the query or whose name matches it, in their order. They are followed
 * by the best matches among the coins traded on exchanges.
 */
export function searchCoins(query: string, offered: readonly string[], traded: readonly string[]): string[] {
  const coins = new CoinSearch(query);
  const fits = (ticker: string): boolean => ticker.includes(query) || coins.matchesTicker(ticker);
  const found = offered.filter(fits);
  if (!query) return found;
  const inside = (ticker: string): number => Number(!coins.matchesTicker(ticker));
  const further = [...new Set(traded)]
    .filter((ticker) => fits(ticker) && !found.includes(ticker))
    .toSorted((a, b) => inside(a) - inside(b) || a.length - b.length || (a < b ? -1 : 1));
  return [...found, ...further.slice(0, MOST_TRADED)];
}
