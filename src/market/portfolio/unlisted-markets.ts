/**
 * Coins of the portfolio that no exchange lists. They are requested less and less often, and their missing prices don't
 * make a chart incomplete.
 */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { getValueAtPath } from '../../foundation/type-guards';
import type { MarketKey } from '../types';

const FIRST_BACK_OFF = MINUTE;
const MAX_BACK_OFF = 6 * HOUR;

const backOffs = new Map<MarketKey, { since: number; ms: number }>();

/** Whether the source responded that it doesn't know the pair. */
export function isUnknownPairError(error: unknown): boolean {
  return getValueAtPath(error, 'code') === 'bad_symbol' || getValueAtPath(error, 'status') === 400;
}

export function isMarketRequestPaused(key: MarketKey): boolean {
  const backOff = backOffs.get(key);
  return backOff !== undefined && !isOlderThan(backOff.since, backOff.ms);
}

/** Whether, according to the most recent response, no exchange lists the market. */
export const isMarketMarkedUnlisted = (key: MarketKey): boolean => backOffs.has(key);

/**
 * Records that no exchange lists a market. Each time a new request confirms this, the app waits twice as long before
 * the next one, up to `MAX_BACK_OFF`.
 */
export function markMarketUnlisted(key: MarketKey): void {
  if (isMarketRequestPaused(key)) return;
  const before = backOffs.get(key)?.ms;
  backOffs.set(key, { since: Date.now(), ms: before ? Math.min(MAX_BACK_OFF, 2 * before) : FIRST_BACK_OFF });
}

export function markMarketListed(key: MarketKey): void {
  backOffs.delete(key);
}
