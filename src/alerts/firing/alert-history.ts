/** The alert history, newest first, and the number on the bell icon. */
import { updateBell } from '../../app/frame/bell';
import { save, saveDiaryNow } from '../../app/save';
import type { AlertLogEntry, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { uid } from '../../foundation/helpers';
import { isoDate } from '../../foundation/time/days';
import { hashText } from '../rules/hash';
import { findAlertRule } from '../rules/rule-list';
import { myMoves } from '../rules/held-asset-moves';

const MAX_ENTRIES = 100;

/** Returns the alert history of the open diary itself, not a copy. Without an open diary the list is empty. */
export function log(): AlertLogEntry[] {
  const doc = engine.get();
  return doc ? ((doc.alertLog ??= []) as AlertLogEntry[]) : [];
}

/** Rules of these types can fire several times on a day. */
const REPEATABLE_TYPES = new Set<AlertType>(['jump', 'draw', 'liq']);

/**
 * Types of rules on market events. Several devices may report the same event some minutes apart, so such duplicates are
 * recognised by the text of the alert.
 */
const MARKET_EVENT_TYPES = new Set<AlertType>(['mkDiff', 'mkEtf']);

type NewHistoryEntry = Omit<AlertLogEntry, 'id' | 'read'>;

/**
 * Creates the id of a history entry. All devices that fire the same rule for the same reason create the same id.
 * Returns null for a market event that is already in the history. Must be called before the rule is marked as fired,
 * because the id may contain the time of the previous firing.
 */
function createEntryId(
  { id, type, repeat, lastFired = 0 }: StoredAlertRule,
  { t, body }: NewHistoryEntry,
): string | null {
  const usedIds = new Set(log().map((entry) => entry.id));
  const day = isoDate(new Date(t));
  if (MARKET_EVENT_TYPES.has(type)) {
    const eventId = `${id}-${hashText(day.slice(0, 4) + body).toString(36)}`;
    return usedIds.has(eventId) ? null : eventId;
  }
  let entryId = `${id}-${repeat === 'once' || REPEATABLE_TYPES.has(type) ? lastFired.toString(36) : day}`;
  while (usedIds.has(entryId)) entryId += '+';
  return entryId;
}

/**
 * Adds an entry to the history, unless it reports a market event that is already there. Returns whether it was added.
 * `rule` is null when the background job reports a rule that has been deleted since.
 */
export function addToAlertHistory(rule: StoredAlertRule | null, entry: NewHistoryEntry): boolean {
  const id = rule ? createEntryId(rule, entry) : uid();
  if (id === null) return false;
  log().unshift({ id, ...entry, read: false });
  log().splice(MAX_ENTRIES);
  return true;
}

/** Whether the entry reports a sharp move. If this isn't stored in the entry, the type of its rule decides. */
export function isVol({ vol, alert }: Pick<AlertLogEntry, 'vol' | 'alert'>): boolean {
  if (vol !== undefined || !alert) return Boolean(vol);
  const rule = findAlertRule(alert);
  if (rule) return rule.type === 'jump' || rule.type === 'myMoves';
  const setting = myMoves();
  return setting !== null && alert.startsWith(`${setting.id}_`);
}

/** The number of unread entries in the alert history. Entries on sharp moves don't count. */
export function unread(): number {
  return log().filter((entry) => !entry.read && !isVol(entry)).length;
}

/** Marks all entries of the alert history as read and updates the bell icon. */
export function markRead(): void {
  if (log().every(({ read }) => read)) return;
  for (const entry of log()) entry.read = true;
  save();
  updateBell();
}

/** Deletes the whole alert history and saves the change at once. */
export function clearLog(): void {
  log().splice(0);
  void saveDiaryNow();
  updateBell();
}
