import { isOlderThan } from '../../foundation/time/age';

/**
 * The prices of 24 hours ago that exchanges report for single pairs, by "<exchange>:<symbol>". The complete price lists
 * of some exchanges lack these prices.
 */
const pricesByVenue = new Map<string, { open: number; at: number }>();

export function storePrice24HoursAgo(exchange: string, symbol: string, price: number): void {
  pricesByVenue.set(`${exchange}:${symbol}`, { open: price, at: Date.now() });
}

export function getPrice24HoursAgo(exchange: string, symbol: string, maxAgeMs: number): number | null {
  const cached = pricesByVenue.get(`${exchange}:${symbol}`);
  return cached && !isOlderThan(cached.at, maxAgeMs) ? cached.open : null;
}
