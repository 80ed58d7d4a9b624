const MOST_TRADED = 40;

/** The offered coins that hold `query`, in their order; then the likeliest of those that the exchanges trade. */
export function coinsFound(query: string, offered: readonly string[], traded: readonly string[]): string[] {
  const found = offered.filter((ticker) => ticker.includes(query));
  if (!query) return found;
  const inside = (ticker: string): number => Number(!ticker.startsWith(query));
  const further = [...new Set(traded)]
    .filter((ticker) => ticker.includes(query) && !found.includes(ticker))
    .toSorted((a, b) => inside(a) - inside(b) || a.length - b.length || (a < b ? -1 : 1));
  return [...found, ...further.slice(0, MOST_TRADED)];
}
