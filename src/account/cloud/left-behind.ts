/**
 * On a device that several people use, alerts and the like lie in a diary without entries, where nobody expects them. They are those
 * of whoever was signed in, and don't go along into another one's account.
 */
import { app } from '../../app/app';
import { pf } from '../../app/pf';
import { get } from '../../diary/opening/open';
import { hasEntries } from '../merge/copy';
import { idsOfMade, withoutMade } from '../merge/left-behind';

/** Nothing where something was entered: that the next person sees, with all else. */
export function leftBehind(): string[] | undefined {
  const db = get();
  return db && pf.count() < 2 && !hasEntries({ db }) ? idsOfMade(db) : undefined;
}

export function dropLeftBehind(ids: readonly string[]): void {
  const doc = get();
  if (!doc) return;
  const { settings, ...lists } = withoutMade(doc, ids);
  Object.assign(doc, lists);
  Object.assign(doc.settings, settings);
  void app.afterDataChange();
}
