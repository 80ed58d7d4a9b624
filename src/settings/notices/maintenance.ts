/**
 * Whether the server is closed for maintenance, according to the stored service state or to a request that it has just
 * refused.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { config } from '../conditions/copy';
import { type Maintenance, momentOf } from '../conditions/records';

const HEARD_COUNTS = 10 * MINUTE;

let heard: { at: EpochMilliseconds; text: string; until: EpochMilliseconds | null } | null = null;

/** The maintenance that is on now, or null. */
export function maintenance(): Maintenance | null {
  const stored = config()?.service?.maintenance ?? null;
  if (!heard || isOlderThan(heard.at, HEARD_COUNTS)) return stored;
  return {
    on: true,
    text: heard.text || stored?.text || '',
    until: heard.until || stored?.until || null,
    bypass: false,
  };
}

/** Whether a maintenance is on and this account can't use the server. */
export function down(): boolean {
  return maintenance()?.bypass === false;
}

export function recordMaintenanceRefusal(body: unknown): void {
  const { text, until } = recordOrEmpty(body);
  heard = { at: Date.now(), text: stringOrEmpty(text), until: momentOf(until) };
}

/** Forgets the refused request. Returns whether there was one. */
export function clearMaintenanceRefusal(): boolean {
  const was = heard !== null;
  heard = null;
  return was;
}
