/**
 * Handles alerts, favourites and a demo account that a user leaves behind on a shared device. If the device has no
 * diary, they are removed when another user signs in, so that they don't get into that user's account.
 */
import { app } from '../../app/app';
import { getOpenDiary } from '../../diary/opening/open-diary';
import { deepCopy } from '../../foundation/helpers';
import { hashCanonicalJson } from '../merge/canonical-json';
import { hasDiaryContent } from '../merge/backup-data';
import { extractNonDiaryData, extractNonDiaryDataChangedSince } from '../merge/merge';
import { getBackupDataWithoutCopying } from './backup-object';
import { diarySynchroniser } from './live-sync';

/**
 * Returns a copy of the alerts, favourites and demo account. The copy is stored when the session ends, so that this
 * data can be removed from the device when another user signs in. Returns undefined if the account doesn't have all of
 * this data, because the device then has the only copy.
 */
export function getNonDiaryDataIfSynced(): Record<string, unknown> | undefined {
  if (!getOpenDiary() || !diarySynchroniser.getStatus().rev) return undefined;
  const left = extractNonDiaryData(getBackupDataWithoutCopying());
  const { hash, beside } = diarySynchroniser.session.state;
  return !diarySynchroniser.hasUnsentChanges() || (hash && beside === hashCanonicalJson(left))
    ? deepCopy(left)
    : undefined;
}

/**
 * Removes the alerts, favourites and demo account that the previous user left behind, except what was changed after
 * that user had signed out. If there is a diary, nothing is removed, because the next user sees the diary anyway.
 */
export function removeLeftoverNonDiaryData(leftoverData: Record<string, unknown>): void {
  const doc = getOpenDiary();
  if (!doc || hasDiaryContent(getBackupDataWithoutCopying())) return;
  const { settings, ...lists } = extractNonDiaryDataChangedSince(leftoverData, { db: doc });
  Object.assign(doc, lists);
  Object.assign(doc.settings, { watchlist: undefined, paper: undefined }, settings);
  void app.afterDataChange();
}
