import { CoinSearchQuery } from '../../../market/exchanges/find-coins';

const MAX_TRADED = 40;

/**
 * Returns the offered coins whose ticker contains the query or whose name matches it, in the given order. Unless the
 * query is empty, they are followed by the best matches among the coins traded on exchanges.
 */
export function searchCoins(
  query: string,
  offeredTickers: readonly string[],
  tradedTickers: readonly string[],
): string[] {
  const coins = new CoinSearchQuery(query);
  const isMatch = (ticker: string): boolean => ticker.includes(query) || coins.matchesTicker(ticker);
  const found = offeredTickers.filter(isMatch);
  if (!query) return found;
  const getMatchOrder = (ticker: string): number => Number(!coins.matchesTicker(ticker));
  const tradedMatches = [...new Set(tradedTickers)]
    .filter((ticker) => isMatch(ticker) && !found.includes(ticker))
    .toSorted((a, b) => getMatchOrder(a) - getMatchOrder(b) || a.length - b.length || (a < b ? -1 : 1));
  return [...found, ...tradedMatches.slice(0, MAX_TRADED)];
}
