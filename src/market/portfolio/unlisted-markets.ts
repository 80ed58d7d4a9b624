/** Coins of the portfolio that no exchange lists: nothing is missing of them, and they are asked for ever more seldom. */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { valueAtPath } from '../../foundation/type-guards';
import type { MarketKey } from '../types';

const FIRST_REST = MINUTE;
const LONGEST_REST = 6 * HOUR;

const rests = new Map<MarketKey, { since: number; ms: number }>();

/** The source answered, and doesn't know the pair. */
export function isUnknownPairError(error: unknown): boolean {
  return valueAtPath(error, 'code') === 'bad_symbol' || valueAtPath(error, 'status') === 400;
}

export function isBackingOff(key: MarketKey): boolean {
  const rest = rests.get(key);
  return rest !== undefined && !isOlderThan(rest.since, rest.ms);
}

/** By the last answer. */
export const isMarkedUnlisted = (key: MarketKey): boolean => rests.has(key);

/** Each further refusal doubles the rest. */
export function markUnlisted(key: MarketKey): void {
  if (isBackingOff(key)) return;
  const before = rests.get(key)?.ms;
  rests.set(key, { since: Date.now(), ms: before ? Math.min(LONGEST_REST, 2 * before) : FIRST_REST });
}

export function markListed(key: MarketKey): void {
  rests.delete(key);
}
