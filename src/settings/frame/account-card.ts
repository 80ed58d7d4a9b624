/** The card on the settings' home page that shows the account, or the way to sign in. */
import { cloud } from '../../account/cloud';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { SIGNED_OUT_TEXTS, isSignedOutByServer } from '../notices/signed-out';
import { isSignedIn } from './groups';
import { getEnabledCloudSyncText } from './summaries';

/**
 * Shows one state at a time, and the order of the checks sets which one wins. If a conflict and an
 * error are reported together, the user reads about the conflict, which asks for a choice. The
 * usual sync summary appears only when none of the three is set.
 */
function renderSyncState(): Markup {
  const { conflict, newer, error } = cloud.status();
  if (conflict) return html`<span class="set-sync warn">${T('Не сохраняется: выберите, какие данные оставить')}</span>`;
  if (newer) return html`<span class="set-sync warn">${T('Копия изменилась на другом устройстве')}</span>`;
  if (error) return html`<span class="set-sync neg">${T('Не сохранилось: {e}', { e: error })}</span>`;
  return html`<span class="set-sync">${getEnabledCloudSyncText()}</span>`;
}

function renderSignedOutText(): Markup {
  if (isSignedOutByServer()) return html`<b>${SIGNED_OUT_TEXTS.what()}</b><small>${SIGNED_OUT_TEXTS.so()}</small>`;
  return html`<b>${T('Войти или создать аккаунт')}</b><small>${T('Реакции, посты и ответы в «Ruzer», синхронизация между устройствами')}</small>`;
}

/**
 * Returns null when the server isn't enabled, so the home page then has no card. Otherwise `user`
 * decides between the account and the invitation to sign in.
 */
export function renderAccountCard(): MarkupPart {
  if (!server.enabled()) return null;
  const user = isSignedIn() ? server.user() : null;
  // `||` also skips an empty nick, so the picture is then requested with the mail address as its
  // name. Without a user or a profile module the result is null or undefined, and `??` below falls
  // back to the icon.
  const photo = user && QZ.profile?.avatar(user.avatar, user.nick || user.mail || '', 64);
  const words = user
    ? html`<b class="ell">${user.nick || T('Без имени')}</b>${user.mail && html`<small class="ell">${user.mail}</small>`}${renderSyncState()}`
    : renderSignedOutText();
  return html`<div class="win set-account"><button type="button" class="card" data-s="account">
    ${photo ?? html`<span class="ava">${icon('user')}</span>`}<span class="stretch">${words}</span>
    <span class="link">${user ? T('Профиль') : T('Войти')}${icon('chevR')}</span></button></div>`;
}
