/**
 * The account page of the settings: the user, the state of the synchronisation, and buttons to restore data, to change
 * the email address or the password, to sign out and to delete the account.
 */
import {
  renderSettingContentRow,
  renderClickableSettingRow,
  renderSettingRow,
  renderSettingIcon,
} from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { type User, getSignedInUser } from '../client/account-record';
import { diarySynchroniser } from '../cloud/live-sync';
import { type AccountSecurity, fetchAccountSecurity } from '../session/account-changes';
import { openPasswordChangeSheet, openEmailChangeSheet } from '../sheets/email-and-password';
import { openAccountDeletionSheet } from '../sheets/account-deletion';
import { openSyncConflictSheet } from './conflict-choice';
import { openRecoveryCopiesSheet, openBackupRevisionsSheet } from './restore-sheets';
import { confirmAndSignOut } from './sign-out';
import { type AccountStateOrNone, describeSyncStatus } from './sync-status-text';
import { $, setText } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

const createActionAttribute = (name: string): Markup => html`data-acc="${name}"`;

function syncLine(accountState: AccountStateOrNone): Markup {
  const [text, tone] = describeSyncStatus(accountState);
  return html`<span class="sync-line ${tone}">${text}</span>`;
}

function userProfileRow(who: User): Markup {
  const { nick, mail = '', avatar, glow, role, created } = who;
  const photo = QZ.profile?.avatar(avatar, nick || mail, 44, glow);
  const name = nick ? QZ.profile?.nameHtml(nick, who) : mail;
  const joined = Date.parse(created ?? '');
  const since = Number.isFinite(joined) && T('с {d}', { d: formatDate(getDayOfMoment(joined)) });
  const note = [nick ? mail : T('Имя в «Ruzer» ещё не выбрано'), since].filter(Boolean).join(' · ');
  const title = html`${name}${role === 'admin' && html` <span class="badge">${T('команда')}</span>`}`;
  return renderClickableSettingRow({ key: 'accprofile', lead: photo, title, note }, createActionAttribute('profile'));
}

function syncStatusRows(accountState: AccountStateOrNone): MarkupPart {
  const { conflict, newer, errorCode } = diarySynchroniser.getStatus();
  const help = html`<button type="button" class="icon-btn" ${createActionAttribute('synchelp')} aria-label="${T('Что это?')}">${icon('info')}</button>`;
  const choice = html`<button type="button" class="btn primary" ${createActionAttribute('choice')}><span class="btn-t">${T('Выбрать, какие данные оставить')}</span></button>`;
  return [
    renderSettingRow(
      {
        key: 'accsync',
        lead: renderSettingIcon('cloud', true),
        title: T('Синхронизация'),
        note: syncLine(accountState),
      },
      help,
    ),
    (conflict || newer || errorCode === 'decrypt') && html`<div class="sync-choice">${choice}</div>`,
  ];
}

function settingsLinkRow(name: string, sign: string, title: string, note: string, key?: string): Markup {
  return renderClickableSettingRow(
    { ...(key && { key }), lead: renderSettingIcon(sign), title, note },
    createActionAttribute(name),
  );
}

function accountPageMarkup(accountState: AccountStateOrNone): Markup {
  const who = getSignedInUser();
  if (!who) return html``;
  const mailNote = who.mail ? T('Почта для входа — сменить') : T('Чтобы задать новый пароль, если забудете');
  const devices = accountState?.sessions
    ? T('Устройств со входом: {n}', { n: accountState.sessions })
    : T('Если устройство потеряно или чужое');
  const exitButtons = html`<div class="acc-ways"><button type="button" class="btn" ${createActionAttribute('logout')}>${icon('logout')}${T('Выйти')}</button>
    <button type="button" class="btn danger" ${createActionAttribute('delete')}>${T('Удалить аккаунт')}</button></div>`;
  return html`${[
    userProfileRow(who),
    syncStatusRows(accountState),
    settingsLinkRow(
      'restore',
      'refresh',
      T('Восстановить из аккаунта'),
      T('Три последние копии дневника'),
      'accrestore',
    ),
    settingsLinkRow('recoveries', 'download', T('Копии перед заменой'), T('Хранятся на этом устройстве')),
    settingsLinkRow('mail', 'mail', who.mail || T('Привязать почту'), mailNote, 'accmail'),
    settingsLinkRow(
      'password',
      'lock',
      T('Сменить пароль'),
      T('На других устройствах нужно будет войти заново'),
      'accpw',
    ),
    settingsLinkRow('everywhere', 'phone', T('Выйти на всех устройствах'), devices, 'accout'),
    renderSettingContentRow(exitButtons, 'accdel'),
  ]}`;
}

export function openSyncHelp(): void {
  const what = T(
    'Все портфели, операции и настройки автоматически синхронизируются между устройствами при подключении к интернету. При разных изменениях можно выбрать версию. В аккаунте хранятся три последние копии.',
  );
  const ownKey = T(
    'Копия шифруется на устройстве ключом, который открывается только вашим паролем: сервер её прочитать не может.',
  );
  const spareKey = T(
    'Копия шифруется на устройстве; запасной ключ к ней хранится на сервере, чтобы данные вернулись после сброса пароля по почте.',
  );
  const { body } = openSheet({
    title: T('Синхронизация'),
    body: html`<div class="form"><p class="sub">${what}</p><p class="sub">${getSignedInUser()?.mail ? spareKey : ownKey}</p></div>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', onClick: (sheet) => sheet.close() }],
  });
  // With end-to-end encryption a password reset can't restore the data, so the text must not promise it.
  const explainKey = ({ e2e }: AccountSecurity): unknown => e2e && setText($('p:last-child', body), ownKey);
  void fetchAccountSecurity().then(explainKey, () => {});
}

const ACTIONS = new Map<unknown, (done: () => void) => unknown>([
  ['synchelp', openSyncHelp],
  ['choice', openSyncConflictSheet],
  ['restore', openBackupRevisionsSheet],
  ['recoveries', openRecoveryCopiesSheet],
  ['password', openPasswordChangeSheet],
  ['mail', openEmailChangeSheet],
  ['profile', () => QZ.profile?.mine()],
  ['delete', openAccountDeletionSheet],
  ['logout', (done) => confirmAndSignOut(false, done)],
  ['everywhere', (done) => confirmAndSignOut(true, done)],
]);

/**
 * Handles a click on the account page. Returns false if the click hit none of the page's buttons. `done` is called
 * after a sign-out or after the account was deleted.
 */
function click(event: MouseEvent, done: () => void): boolean {
  const runAction = ACTIONS.get(findClosestTarget(event, '[data-acc]')?.dataset['acc']);
  runAction?.(done);
  return runAction !== undefined;
}

export const cloudAccountPage = { syncLine, html: accountPageMarkup, click };
