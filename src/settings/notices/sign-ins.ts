/** Notices on the overview about sign-ins on other devices, and texts that describe a session. */
import { showRequestError } from '../../account/client/show-request-error';
import { accountForms } from '../../account/account-forms';
import { server } from '../../account/server';
import { app } from '../../app/app';
import type { SignIn } from '../../account/session/recent-sign-ins';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import type { ResponseError } from '../../foundation/net';
import { html, type Markup } from '../../foundation/text/markup';
import { renderNoticeIcon } from './notice-sheets';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/**
 * Keys are the platform codes that arrive with a sign-in. A code that isn't listed here still gets
 * shown, because getPlatformName falls back to the code itself.
 */
const PLATFORMS = new Map([
  ['android', 'Android'],
  ['windows', 'Windows'],
  ['web', 'Браузер'],
  ['admin', 'Jovimar Info'],
  ['ios', 'iOS'],
]);

/**
 * The keys are compared with the whole `via` value. Sign-ins through an outside provider have the
 * form `oauth:name` and are handled by describeSignInMethod before this map is consulted.
 */
const SIGN_IN_METHODS = new Map([
  ['password', 'по паролю'],
  ['code', 'по паролю и коду из письма'],
  ['device', 'по паролю'],
  ['reset', 'после сброса пароля'],
  ['register', 'при регистрации'],
]);

/**
 * Joins the platform's display name and the version with a space and leaves out whichever is
 * missing. 'ios' with '17.2' gives "iOS 17.2", and a code outside PLATFORMS, such as 'abc' with
 * '1.0', gives "abc 1.0".
 */
export function getPlatformName(platform?: string | null, version?: string | null): string {
  // `known` is undefined only for a code that is present but not in the map. A missing or empty
  // code gets the text for an unknown app instead, so the result is never blank.
  const known = platform ? PLATFORMS.get(platform) : 'Неизвестное приложение';
  return [known ? T(known) : platform, version].filter(Boolean).join(' ');
}

/** Describes how the user signed in, for example by password or with a code. */
export function describeSignInMethod(via?: string | null): string {
  // The pattern is anchored at both ends, so 'oauth:abc' yields 'abc', while 'oauth:' or a name
  // with a hyphen yields undefined and goes on to the map lookup.
  const provider = /^oauth:(\w+)$/.exec(via ?? '')?.[1];
  // If accountForms has no display name for the provider, its raw name from `via` is shown.
  if (provider) return T('через {p}', { p: accountForms.oauthName(provider) || provider });
  return T(SIGN_IN_METHODS.get(via ?? '') ?? '');
}

/** Formats a time in the time zone of the settings. Returns an empty text for an invalid time. */
export function formatSignInTime(time?: string | null): string {
  // Date.parse returns NaN for an empty string, so a missing time takes the same path as an
  // unreadable one.
  const at = Date.parse(time ?? '');
  return Number.isNaN(at) ? '' : `${formatDate(getDayOfMoment(at), 'numfull')} ${formatTime(at, false)}`;
}

/**
 * The `data-` attributes are the contract with handleNewSignInClick: `data-signin` carries the id
 * of the session, and `data-itsme` and `data-endsession` tell the two buttons apart. Renaming one
 * here without the other breaks the click.
 */
function renderSignInStrip({ id, platform, version, via, created, ip }: SignIn): Markup {
  return html`<section class="card strip" data-signin="${id}">${renderNoticeIcon('shield', 'warn')}
    <div class="strip-t"><b>${T('Новый вход в аккаунт — это вы?')}</b><small>${renderDotSeparatedText([getPlatformName(platform, version), describeSignInMethod(via), formatSignInTime(created), ip])}</small></div>
    <div class="strip-acts"><button type="button" class="btn sm" data-itsme>${icon('check')}${T('Это я')}</button>
      <button type="button" class="btn sm danger" data-endsession>${icon('close')}${T('Завершить сеанс')}</button></div></section>`;
}

export function renderNewSignIns(): Markup {
  return html`${server.newSignIns().map(renderSignInStrip)}`;
}

/**
 * Asks for confirmation, then ends the session on the server. Declining returns before any request
 * is made. The caller doesn't wait for the result, so request failures are handled here rather
 * than passed on.
 */
async function endSession(id: string): Promise<void> {
  const text = T(
    'Устройство выйдет из аккаунта; чтобы войти снова, ему понадобится код из письма. Если это были не вы, смените пароль.',
  );
  if (!(await askToConfirm(T('Завершить сеанс?'), text, T('Завершить'), true))) return;
  try {
    await server.endSession(id);
    toast(T('Сеанс завершён'), 'ok');
  } catch (error) {
    // With `no_session` there is nothing left to end, so the sign-in is marked as seen, just as
    // the "it's me" button does. Other errors are shown to the user, and the sign-in isn't marked
    // as seen here.
    if ((error as ResponseError).code === 'no_session') server.signInSeen(id);
    else showRequestError(error);
  }
}

/** Handles a click inside a notice about a new sign-in. Returns false if the click was elsewhere. */
export function handleNewSignInClick(event: Event): boolean {
  // The id is read from the enclosing strip, so a click on a button, its icon or the text all find
  // the same session.
  const id = findClosestTarget(event, '[data-signin]')?.dataset['signin'];
  if (id === undefined) return false;
  // The buttons are tested before the fallback, because they lie inside the strip too. A click
  // anywhere else in the strip opens the security settings.
  if (findClosestTarget(event, '[data-itsme]')) server.signInSeen(id);
  else if (findClosestTarget(event, '[data-endsession]')) void endSession(id);
  else app.go('set-security');
  return true;
}
