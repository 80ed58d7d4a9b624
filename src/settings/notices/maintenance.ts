/** Whether the servers are off for users: by the stored service state, or by a refusal that was just heard. */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { config } from '../conditions/copy';
import { type Maintenance, momentOf } from '../conditions/records';

const HEARD_COUNTS = 10 * MINUTE;

let heard: { at: EpochMilliseconds; text: string; until: EpochMilliseconds | null } | null = null;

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

/** A maintenance is on, and this account isn't let through. */
export function down(): boolean {
  return maintenance()?.bypass === false;
}

export function recordMaintenanceRefusal(body: unknown): void {
  const { text, until } = recordOrEmpty(body);
  heard = { at: Date.now(), text: stringOrEmpty(text), until: momentOf(until) };
}

/** Answers whether one was heard. */
export function clearMaintenanceRefusal(): boolean {
  const was = heard !== null;
  heard = null;
  return was;
}
