/** The card with the devices on which the account is signed in, and the time after which unused sessions end. */
import { renderSettingContentRow, renderSettingRow, renderSettingIcon } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { showRequestError } from '../client/show-request-error';
import { getRequestErrorCode } from '../server-error';
import {
  endOtherSessions,
  endSession,
  type SessionEntry,
  fetchSessions,
  setSessionLifetime,
} from '../session/protection';
import { listNewSignIns, markSignInAsSeen } from '../session/recent-sign-ins';
import { renderHintParagraph } from '../sheets/form-parts';
import { getOAuthProviderName } from '../sheets/oauth-providers';
import {
  renderButtonWithIcon,
  type SecurityCard,
  joinTextsWithDots,
  renderTitleWithBadge,
  SecurityCardDataLoader,
} from './cards';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { renderSegmentedControl } from '../../foundation/ui/choices';

/**
 * Draws the session list and carries out the changes a user can make to it: ending one session,
 * ending all others and choosing the inactivity limit. `sessionsData` holds the last response, and
 * `rows` draws from it. Ending sessions asks for confirmation, sends the request and then reloads
 * the list, whereas a new limit is patched into the held data before the request.
 */
const LIFETIMES = new Map([
  [7, '1 неделя'],
  [30, '1 месяц'],
  [90, '3 месяца'],
  [180, '6 месяцев'],
  [365, '1 год'],
]);

/**
 * A server may offer a number of days that has no label here: 30 gives "1 месяц", but 45 falls
 * back to the pattern and gives "45 дн."
 */
function formatLifetime(days: number): string {
  return T(LIFETIMES.get(days) ?? '{n} дн.', { n: days });
}

function sessionRow({ id, current, platform, version, via, ip, created, lastUsed }: SessionEntry): Markup {
  // Read at each render and possibly undefined, hence the optional chaining below and the empty
  // title as a fallback.
  const { notice } = QZ;
  const seen = current ? T('онлайн') : T('был активен {t}', { t: notice?.when(lastUsed) });
  // A missing platform is tested as an empty string and gets the globe. The pattern is
  // case-sensitive and matches anywhere in the value.
  const row = {
    lead: renderSettingIcon(/android|ios/.test(platform ?? '') ? 'phone' : 'globe', current),
    title: renderTitleWithBadge(notice?.platformName(platform, version) ?? '', current && T('это устройство')),
    note: html`${joinTextsWithDots(notice?.viaText(via), ip, seen)}<br>${T('Вход: {t}', { t: notice?.when(created) })}`,
  };
  // The current session gets no button, so this list can't end the session it is viewed from. The
  // other buttons carry the session's id.
  return renderSettingRow(
    row,
    !current && html`<button type="button" class="btn sm" data-sesend="${id}">${T('Завершить')}</button>`,
  );
}

function rows(): MarkupPart {
  if (!sessionsData.data) return sessionsData.placeholderMarkup();
  // The defaults cover fields that the response lacks: no sessions becomes an empty list, and
  // without `ttls` the choices are 7, 30, 90, 180 and 365 days.
  const { sessions: list = [], ttl, ttls = [...LIFETIMES.keys()] } = sessionsData.data;
  // An empty list and a list with just the current session both lead to the hint instead of the
  // button.
  const others = list.some(({ current }) => !current)
    ? renderButtonWithIcon(html`data-sesothers`, 'logout', T('Завершить все другие сеансы'), 'danger')
    : renderHintParagraph(T('Других сеансов нет — аккаунт открыт только на этом устройстве.'));
  const choice = renderSegmentedControl(
    ttls.map((days) => [days, formatLifetime(days)]),
    ttl,
    'sesttl',
  );
  const note = T(
    'Устройство, которое столько времени не открывало приложение, выйдет из аккаунта само. О каждом входе по паролю или через Google, Яндекс ID, {p} приходит письмо на почту аккаунта.',
    { p: getOAuthProviderName('mailru') },
  );
  return [
    list.map(sessionRow),
    renderSettingContentRow(others),
    renderSettingContentRow(
      html`<b class="sec-label">${T('Завершать сеансы, неактивные')}</b>${choice}${renderHintParagraph(note)}`,
      'sesttl',
    ),
  ];
}

export const sessionsCard: SecurityCard = { key: 'sessions', title: 'Активные сеансы', rows };
export const sessionsData = new SecurityCardDataLoader(
  fetchSessions,
  [sessionsCard],
  'Список сеансов появится, когда обновится сервер приложения',
);

/**
 * Loads the account's sessions if they aren't loaded yet, or if the loaded list lacks a new sign-in that the user was
 * notified of.
 */
export function loadSessionsIfNeeded(): void {
  const listed = sessionsData.data?.sessions;
  // If ids A and B are listed and the new sign-ins are B and C, C has no match and the list is
  // loaded again. With B alone, or with nothing loaded yet, `loadIfMissing` decides.
  if (listed && listNewSignIns().some(({ id }) => !listed.some((session) => session.id === id)))
    void sessionsData.load();
  else sessionsData.loadIfMissing();
}

export async function confirmAndEndSession(id: string): Promise<void> {
  const text = T(
    'Устройство выйдет из аккаунта; чтобы войти снова, ему понадобится код из письма. Если это были не вы, смените пароль.',
  );
  if (!(await askToConfirm(T('Завершить сеанс?'), text, T('Завершить'), true))) return;
  try {
    await endSession(id);
    toast(T('Сеанс завершён'), 'ok');
  } catch (error) {
    // `no_session` means that the session is already gone, which is what the user wanted, so the
    // code goes on to the reload without an error. Other errors are shown and leave the list as it
    // is.
    if (getRequestErrorCode(error) !== 'no_session') return showRequestError(error);
    // An id that stays among the new sign-ins but is absent from the server's list would make
    // `loadSessionsIfNeeded` reload on each call.
    markSignInAsSeen(id);
  }
  // Skipped if the list was never loaded, since there is nothing outdated to replace.
  if (sessionsData.data) await sessionsData.load();
}

export async function confirmAndEndOtherSessions(): Promise<void> {
  const text = T(
    'Все остальные устройства выйдут из аккаунта; чтобы войти снова, им понадобится код из письма. Это устройство останется в аккаунте.',
  );
  if (!(await askToConfirm(T('Завершить все другие сеансы?'), text, T('Завершить'), true))) return;
  // `showRequestError` is the second argument of `then`, so it handles a failure of the request
  // itself but not one of the reload in the first callback.
  await endOtherSessions().then(({ ended = 0 }) => {
    toast(T('Завершено сеансов: {n}', { n: ended }), 'ok');
    return sessionsData.load();
  }, showRequestError);
}

/** Changes the time after which unused sessions end. The choice is shown at once and undone if the request fails. */
export async function changeSessionInactivityTimeout(days: number): Promise<void> {
  // Must be read before the update below overwrites it. It is undefined if no data is loaded.
  const before = sessionsData.data?.ttl;
  sessionsData.update({ ttl: days });
  try {
    const { ended = 0 } = await setSessionLifetime(days);
    const chosen = T('Неактивные сеансы завершатся через: {t}', { t: formatLifetime(days) });
    toast(joinTextsWithDots(chosen, ended > 0 && T('завершено сейчас: {n}', { n: ended })), 'ok');
    // A shorter limit can end sessions at once, and just then does the list differ from the one
    // shown.
    if (ended > 0) await sessionsData.load();
  } catch (error) {
    showRequestError(error);
    sessionsData.update({ ttl: before });
  }
}
