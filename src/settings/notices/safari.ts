/** The notice for users who keep a diary in Safari without an account. */
import { accountForms } from '../../account/account-forms';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { isBannerDismissed } from '../conditions/events';
import { getDeletionWarning, canBrowserDeleteOnlyDiaryCopy } from './browser-deletion';
import { renderDismissButton, renderNoticeIcon } from './notice-sheets';

const NOTICE_ID = 'safari-deletes';

export function renderSafariNotice(): MarkupPart {
  return (
    canBrowserDeleteOnlyDiaryCopy() &&
    !isBannerDismissed(NOTICE_ID) &&
    html`<section class="card strip">${renderNoticeIcon('shield', 'warn')}
    <div class="strip-t"><b>${getDeletionWarning()}</b><small>${T('Без аккаунта данные хранятся только на этом устройстве.')}</small></div>
    <div class="strip-acts"><button type="button" class="btn sm primary" data-account>${T('Аккаунт')}</button>
      <button type="button" class="btn sm" data-backup>${T('Резервная копия')}</button></div>${renderDismissButton(NOTICE_ID)}</section>`
  );
}

/**
 * Handles a click on one of the notice's buttons. Returns false if the click was elsewhere. The notice stays after a
 * backup, because the backup won't contain later operations.
 */
export function handleSafariNoticeClick(event: Event): boolean {
  if (findClosestTarget(event, '[data-account]')) accountForms.authSheet();
  else if (findClosestTarget(event, '[data-backup]')) void QZ.forms?.backup?.();
  else return false;
  return true;
}
