/** The alert history, newest first, and the number on the bell icon. */
import { updateBell } from '../../app/frame/bell';
import { saveDiaryLater, saveDiaryNow } from '../../app/save';
import type { AlertLogEntry, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { createUniqueId } from '../../foundation/helpers';
import { formatIsoDay } from '../../foundation/time/days';
import { hashText } from '../rules/hash';
import { findAlertRule } from '../rules/rule-list';
import { findHeldAssetPriceAlert } from '../rules/held-asset-moves';

const MAX_ENTRIES = 100;

/** Returns the alert history of the open diary itself, not a copy. Without an open diary the list is empty. */
export function getAlertHistory(): AlertLogEntry[] {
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
  const usedIds = new Set(getAlertHistory().map((entry) => entry.id));
  const day = formatIsoDay(new Date(t));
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
  const id = rule ? createEntryId(rule, entry) : createUniqueId();
  if (id === null) return false;
  getAlertHistory().unshift({ id, ...entry, read: false });
  getAlertHistory().splice(MAX_ENTRIES);
  return true;
}

/** Whether the entry reports a sharp move. If this isn't stored in the entry, the type of its rule decides. */
export function isSharpMoveAlert({ vol, alert }: Pick<AlertLogEntry, 'vol' | 'alert'>): boolean {
  if (vol !== undefined || !alert) return Boolean(vol);
  const rule = findAlertRule(alert);
  if (rule) return rule.type === 'jump' || rule.type === 'myMoves';
  const setting = findHeldAssetPriceAlert();
  return setting !== null && alert.startsWith(`${setting.id}_`);
}

/** The number of unread entries in the alert history. Entries on sharp moves don't count. */
export function countUnreadAlerts(): number {
  return getAlertHistory().filter((entry) => !entry.read && !isSharpMoveAlert(entry)).length;
}

/** Marks all entries of the alert history as read and updates the bell icon. */
export function markAlertsAsRead(): void {
  if (getAlertHistory().every(({ read }) => read)) return;
  for (const entry of getAlertHistory()) entry.read = true;
  saveDiaryLater();
  updateBell();
}

/** Deletes the whole alert history and saves the change at once. */
export function clearAlertHistory(): void {
  getAlertHistory().splice(0);
  void saveDiaryNow();
  updateBell();
}
