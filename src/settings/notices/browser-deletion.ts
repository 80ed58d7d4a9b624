/** Safari deletes a website's data if the site isn't opened for a week. Without an account, the diary would be lost. */
import { hasDiaryContent } from '../../account/merge/backup-data';
import { server } from '../../account/server';
import { pf } from '../../app/pf';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { hasSafariEngine } from '../../foundation/is-safari';

export const getDeletionWarning = (): string => T('Браузер может удалить дневник, если не открывать его неделю');

/**
 * Whether Safari may delete a diary that isn't stored in an account. False if the diary has no content yet, and for an
 * app on the home screen, whose data Safari keeps.
 */
export function canBrowserDeleteOnlyDiaryCopy(): boolean {
  const { standalone } = navigator as Navigator & { standalone?: boolean };
  if (!hasSafariEngine() || native.available || server.signedIn()) return false;
  if (standalone || matchMedia('(display-mode: standalone)').matches) return false;
  const db = engine.get();
  return pf.count() > 1 || (db !== null && hasDiaryContent({ db }));
}
