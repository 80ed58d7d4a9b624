/** Safari deletes what a site keeps once nobody has opened it for a week, and a guest's diary lies nowhere else. */
import { hasDiaryContent } from '../../account/merge/backup-data';
import { server } from '../../account/server';
import { pf } from '../../app/pf';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { isSafari } from '../../foundation/is-safari';

export const deletionText = (): string => T('Браузер может удалить дневник, если не открывать его неделю');

/** An app on the home screen is spared. */
export function isDeletionPossible(): boolean {
  const { standalone } = navigator as Navigator & { standalone?: boolean };
  if (!isSafari() || native.available || server.signedIn()) return false;
  if (standalone || matchMedia('(display-mode: standalone)').matches) return false;
  const db = engine.get();
  return pf.count() > 1 || (db !== null && hasDiaryContent({ db }));
}
