import { CoinSearch } from '../../../market/exchanges/find-coins';

const MOST_TRADED = 40;

/** The offered coins that hold `query` or are called so, in their order; then the likeliest of those that the exchanges trade. */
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
