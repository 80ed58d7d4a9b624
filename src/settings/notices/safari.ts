/** The notice for users who keep a diary in Safari without an account. */
import { accountForms } from '../../account/account-forms';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { isDismissed } from '../conditions/events';
import { deletionText, isDeletionPossible } from './deletion';
import { renderCloseButton, renderNoticeIcon } from './sheets';

const ID = 'safari-deletes';

export function safariHtml(): MarkupPart {
  return (
    isDeletionPossible() &&
    !isDismissed(ID) &&
    html`<section class="card strip">${renderNoticeIcon('shield', 'warn')}
    <div class="strip-t"><b>${deletionText()}</b><small>${T('Без аккаунта данные хранятся только на этом устройстве.')}</small></div>
    <div class="strip-acts"><button type="button" class="btn sm primary" data-account>${T('Аккаунт')}</button>
      <button type="button" class="btn sm" data-backup>${T('Резервная копия')}</button></div>${renderCloseButton(ID)}</section>`
  );
}

/**
 * Returns whether the click was on one of the notice's buttons. The notice stays after a backup, because the backup
 * won't contain later operations.
 */
export function handleSafariNoticeClick(event: Event): boolean {
  if (closestTarget(event, '[data-account]')) accountForms.authSheet();
  else if (closestTarget(event, '[data-backup]')) void QZ.forms?.backup?.();
  else return false;
  return true;
}
