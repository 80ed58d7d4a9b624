import { isOlderThan } from '../../foundation/time/age';

/** The prices of 24 hours ago from single tickers, because complete lists often lack them. */
const opens = new Map<string, { open: number; at: number }>();

export function storePrice24HoursAgo(ex: string, sym: string, open: number): void {
  opens.set(`${ex}:${sym}`, { open, at: Date.now() });
}

export function getPrice24HoursAgo(ex: string, sym: string, maxAgeMs: number): number | null {
  const kept = opens.get(`${ex}:${sym}`);
  return kept && !isOlderThan(kept.at, maxAgeMs) ? kept.open : null;
}
