/**
 * On a device that several people use, alerts and the like lie where nobody expects them once there is no diary. What somebody left
 * there doesn't come into another one's account.
 */
import { app } from '../../app/app';
import { get } from '../../diary/opening/open-diary';
import { deepCopy } from '../../foundation/helpers';
import { hashCanonicalJson } from '../merge/canonical-json';
import { hasDiaryContent } from '../merge/backup-data';
import { extractNonDiaryData, extractNonDiaryChanges } from '../merge/merge';
import { getLiveBackupData } from './backup-object';
import { sync } from './live-sync';

/**
 * Only what the account holds: the rest would be nowhere else. Whatever else of the diary changes in the moment of a sign-out,
 * also by a copy that comes from another device, says nothing of it.
 */
export function captureLeftoverData(): Record<string, unknown> | undefined {
  if (!get() || !sync.status().rev) return undefined;
  const left = extractNonDiaryData(getLiveBackupData());
  const { hash, beside } = sync.session.state;
  return !sync.isAhead() || (hash && beside === hashCanonicalJson(left)) ? deepCopy(left) : undefined;
}

/** Where there is a diary, the next person sees it, and all goes with it. */
export function removeLeftoverData(left: Record<string, unknown>): void {
  const doc = get();
  if (!doc || hasDiaryContent(getLiveBackupData())) return;
  const { settings, ...lists } = extractNonDiaryChanges(left, { db: doc });
  Object.assign(doc, lists);
  Object.assign(doc.settings, { watchlist: undefined, paper: undefined }, settings);
  void app.afterDataChange();
}
