/** Safari deletes what a site keeps once nobody has opened it for a week, and a guest's diary lies nowhere else. */
import { entryForms } from '../../account/entry';
import { hasDiary } from '../../account/merge/copy';
import { server } from '../../account/server';
import { pf } from '../../app/pf';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { inSafari } from '../../foundation/safari';
import { html, type Part } from '../../foundation/text/markup';
import { pressedIn } from '../../foundation/ui/presses';
import { isDismissed } from '../conditions/events';
import { closeButton, noticeSign } from './sheets';

const ID = 'safari-deletes';

export const deletionText = (): string => T('Браузер может удалить дневник, если не открывать его неделю');

/** An app on the home screen is spared. */
export function mayBeDeleted(): boolean {
  const { standalone } = navigator as Navigator & { standalone?: boolean };
  if (!inSafari() || native.available || server.signedIn()) return false;
  if (standalone || matchMedia('(display-mode: standalone)').matches) return false;
  const db = engine.get();
  return pf.count() > 1 || (db !== null && hasDiary({ db }));
}

export function safariHtml(): Part {
  return (
    mayBeDeleted() &&
    !isDismissed(ID) &&
    html`<section class="card strip">${noticeSign('shield', 'warn')}
    <div class="strip-t"><b>${deletionText()}</b><small>${T('Без аккаунта данные хранятся только на этом устройстве.')}</small></div>
    <div class="strip-acts"><button type="button" class="btn sm primary" data-account>${T('Аккаунт')}</button>
      <button type="button" class="btn sm" data-backup>${T('Резервная копия')}</button></div>${closeButton(ID)}</section>`
  );
}

/** Whether the press was for one of the two ways. A file doesn't put the notice away: later entries aren't in it. */
export function safariClick(event: Event): boolean {
  if (pressedIn(event, '[data-account]')) entryForms.authSheet();
  else if (pressedIn(event, '[data-backup]')) void QZ.forms?.backup?.();
  else return false;
  return true;
}
