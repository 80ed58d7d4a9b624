/**
 * Whether the server is closed for maintenance, according to the stored service state or to a request that it has just
 * refused.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { getServerOwnerSettings } from '../conditions/stored-conditions';
import { type Maintenance, parseTimestamp } from '../conditions/parse-conditions';

const MAX_REFUSAL_AGE = 10 * MINUTE;

let lastRefusal: { at: EpochMilliseconds; text: string; until: EpochMilliseconds | null } | null = null;

/**
 * The maintenance that is on now, or null. It is known from the stored service state, or from a request that the server
 * has just refused.
 */
export function getCurrentMaintenance(): Maintenance | null {
  const stored = getServerOwnerSettings()?.service?.maintenance ?? null;
  if (!lastRefusal || isOlderThan(lastRefusal.at, MAX_REFUSAL_AGE)) return stored;
  return {
    on: true,
    text: lastRefusal.text || stored?.text || '',
    until: lastRefusal.until || stored?.until || null,
    bypass: false,
  };
}

/** Whether a maintenance is on and this account can't use the server. */
export function isServerClosedForMaintenance(): boolean {
  return getCurrentMaintenance()?.bypass === false;
}

/** Stores the response to a request that the server has refused because of a maintenance. */
export function recordMaintenanceRefusal(responseBody: unknown): void {
  const { text, until } = recordOrEmpty(responseBody);
  lastRefusal = { at: Date.now(), text: stringOrEmpty(text), until: parseTimestamp(until) };
}

/** Forgets the response that `recordMaintenanceRefusal` has stored. Returns whether there was one. */
export function clearMaintenanceRefusal(): boolean {
  const was = lastRefusal !== null;
  lastRefusal = null;
  return was;
}
