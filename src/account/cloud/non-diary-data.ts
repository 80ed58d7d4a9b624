/**
 * Alerts, favourites and a demo account that a user leaves on a shared device without a diary. They are removed before
 * the next user signs in, so that they don't get into another account.
 */
import { app } from '../../app/app';
import { get } from '../../diary/opening/open-diary';
import { deepCopy } from '../../foundation/helpers';
import { hashCanonicalJson } from '../merge/canonical-json';
import { hasDiaryContent } from '../merge/backup-data';
import { extractNonDiaryData, extractNonDiaryChanges } from '../merge/merge';
import { getLiveBackupData } from './backup-object';
import { synchroniser } from './live-sync';

/**
 * Returns a copy of that data when the user signs out, if the account has all of it. Otherwise it exists only here and
 * isn't removed later.
 */
export function copyNonDiaryDataOfLastUser(): Record<string, unknown> | undefined {
  if (!get() || !synchroniser.getStatus().rev) return undefined;
  const left = extractNonDiaryData(getLiveBackupData());
  const { hash, beside } = synchroniser.session.state;
  return !synchroniser.hasUnsentChanges() || (hash && beside === hashCanonicalJson(left)) ? deepCopy(left) : undefined;
}

/**
 * Removes what the last user left, but not what was changed since. If there is a diary, everything stays, because the
 * next user sees it anyway.
 */
export function removeNonDiaryDataOfLastUser(leftoverData: Record<string, unknown>): void {
  const doc = get();
  if (!doc || hasDiaryContent(getLiveBackupData())) return;
  const { settings, ...lists } = extractNonDiaryChanges(leftoverData, { db: doc });
  Object.assign(doc, lists);
  Object.assign(doc.settings, { watchlist: undefined, paper: undefined }, settings);
  void app.afterDataChange();
}
