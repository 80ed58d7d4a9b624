/**
 * On a device that several people use, alerts and the like lie where nobody expects them once there is no diary. What somebody left
 * there doesn't come into another one's account.
 */
import { app } from '../../app/app';
import { get } from '../../diary/opening/open';
import { deepCopy } from '../../foundation/helpers';
import { hasDiary } from '../merge/copy';
import { besideDiary, madeSince } from '../merge/merge';
import { diaryNow } from './backup-object';
import { sync } from './channel';

/** Only what the account holds: the rest would be nowhere else. */
export function leftBehind(): Record<string, unknown> | undefined {
  return get() && sync.status().rev && !sync.isAhead() ? deepCopy(besideDiary(diaryNow())) : undefined;
}

/** Where there is a diary, the next person sees it, and all goes with it. */
export function dropLeftBehind(left: Record<string, unknown>): void {
  const doc = get();
  if (!doc || hasDiary(diaryNow())) return;
  const { settings, ...lists } = madeSince(left, { db: doc });
  Object.assign(doc, lists);
  Object.assign(doc.settings, { watchlist: undefined, paper: undefined }, settings);
  void app.afterDataChange();
}
