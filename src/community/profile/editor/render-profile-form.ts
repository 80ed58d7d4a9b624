/**
 * The markup of the profile editor's two steps: the form, and the code sent by e-mail. Fields are identified by
 * `data-f`.
 */
import { server } from '../../../account/server';
import {
  renderFormButtonRow,
  renderInfoNote,
  renderCodeField,
  renderIntroParagraph,
  renderWarningBox,
  renderEmailDeliveryHint,
} from '../../../account/sheets/form-parts';
import { translateWithMarkup, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { renderSwitchRow } from '../../../foundation/ui/choices';
import { renderAvatar } from '../../people/avatar';
import { MAX_LENGTH } from '../../rules/limits';
import { getRating } from '../../rules/ranks';
import type { ProfileRecord } from '../../rules/records';
import { MAX_FAVORITE_COINS } from '../../rules/tickers';
import { renderFavoriteCoinChips } from '../coins/favorite-coin-chips';
import { renderBanWarning, formatDay, renderTextAreaWithCounter } from '../shared-markup';
import { type ProfileChanges, type ProfileEdits, isNameLocked } from './profile-edits';
import { renderStickerAndHighlightPicker } from './look-picker';
import './profile-editor.css';

/**
 * The step in which the user confirms a new name with a code sent by e-mail. Until then, the other changes made in the
 * form aren't saved either.
 */
export interface NameConfirmation {
  changes: ProfileChanges;
  email: string;
  /** When the user may request another e-mail, in milliseconds since 1970. */
  resendAt: number;
}

function renderButton(action: string, sign: string, text: string, disabled = false): Markup {
  return html`<button type="button" class="btn sm" data-${action} ${disabled && 'disabled'}>${icon(sign)}${text}</button>`;
}

const renderLink = (action: string, text: string): Markup =>
  html`<button type="button" class="mini" data-${action}>${text}</button>`;

function renderNotes(
  { hidden, banned, appealAccepted }: ProfileRecord,
  reasonForOpening: string | undefined,
  hasDraft: boolean,
): MarkupPart {
  const draft = T('Здесь то, что вы ввели в прошлый раз, — оно ещё не сохранено.');
  return [
    reasonForOpening && renderInfoNote('info', reasonForOpening),
    hidden &&
      renderWarningBox(T('Фото и «о себе» скрыты после жалоб — их проверит команда. Имя и посты видны.'), 'eyeOff'),
    banned && renderBanWarning(banned.reason, renderLink('appeal', T('Обжаловать'))),
    !banned &&
      appealAccepted &&
      renderInfoNote('check', [T('Блокировка снята'), renderLink('appeal', T('Ответ команды'))]),
    hasDraft && renderInfoNote('edit', [draft, renderLink('revert', T('Вернуть сохранённое'))]),
  ];
}

function renderPhoto(saved: ProfileRecord, { nick, glow }: ProfileEdits): Markup {
  const name = nick.trim() || saved.nick || server.user()?.mail;
  const buttons = renderFormButtonRow(
    renderButton('photo', 'image', saved.avatar ? T('Другое фото') : T('Выбрать фото')),
    saved.avatar && renderButton('nophoto', 'trash', T('Убрать фото')),
  );
  return html`<div class="pv-photo">${renderAvatar(saved.avatar, name, 88, getRating(saved) < 0 ? null : glow)}${buttons}</div>`;
}

function getNameHint(saved: ProfileRecord): string {
  if (isNameLocked(saved)) return T('новое — после {d}', { d: formatDay(saved.nickChangeAfter) });
  return saved.nick
    ? T('сменить — раз в полгода, по коду из письма')
    : T('его видят все; сменить потом — раз в полгода');
}

function renderNameField(saved: ProfileRecord): Markup {
  const locked = isNameLocked(saved);
  return html`<label class="field"><span class="field-l">${T('Имя')}<span class="hint">${getNameHint(saved)}</span></span>
    <span class="in"><input data-f="nick" maxlength="24" aria-label="${T('Имя')}" placeholder="${T('например, Ivan_Trader')}"
      autocomplete="off" autocapitalize="none" autocorrect="off" spellcheck="false">${locked && icon('lock')}</span></label>`;
}

function renderDepositSwitch(isOn: boolean): Markup {
  const title = T('Показывать депозит');
  const note = T('Стоимость открытого портфеля видна в профиле. Обновляется, когда приложение открыто.');
  return renderSwitchRow(isOn, 'deposit', title, note);
}

export function renderProfileForm(
  saved: ProfileRecord,
  edits: ProfileEdits,
  reasonForOpening: string | undefined,
  hasDraft: boolean,
): Markup {
  const about = html`data-f="about" rows="3" placeholder="${T('Как инвестируете, что интересно, опыт…')}"`;
  const most = html`<span class="hint">${T('до {n}', { n: MAX_FAVORITE_COINS })}</span>`;
  return html`<div class="pv-stack pv-form" data-step="form"><div class="pv-part">${renderNotes(saved, reasonForOpening, hasDraft)}</div>
    ${renderPhoto(saved, edits)}${renderNameField(saved)}${renderTextAreaWithCounter(T('О себе'), edits.about.length, MAX_LENGTH.about, about)}
    <div class="pv-part"><h4 class="pv-label">${T('Любимые монеты')}${most}</h4>${renderFavoriteCoinChips(edits.tickers, true)}</div>
    ${saved.depositShow !== undefined && renderDepositSwitch(edits.depositShow)}${renderStickerAndHighlightPicker(saved, edits)}</div>`;
}

export function renderNameConfirmationForm(
  saved: ProfileRecord,
  { changes, email, resendAt }: NameConfirmation,
  isSending: boolean,
): Markup {
  const n = Math.ceil((resendAt - Date.now()) / 1000);
  const resend = n > 0 ? T('Новый код через {n} сек', { n }) : T('Отправить код ещё раз');
  const why = translateWithMarkup(
    'Имя меняется только по коду из письма — он отправлен на {m} и действует 10 минут. Следующая смена — через полгода.',
    { m: html`<b>${email}</b>` },
  );
  return html`<div class="pv-stack pv-form" data-step="code">${[
    renderInfoNote('user', T('Смена имени: «{a}» → «{b}»', { a: saved.nick ?? '', b: changes.nick ?? '' })),
    renderIntroParagraph(why),
    renderCodeField('code', T('Код из письма'), 6),
    renderFormButtonRow(
      renderButton('resend', 'refresh', resend, n > 0 || isSending),
      renderButton('back', 'edit', T('Назад'), isSending),
    ),
    renderEmailDeliveryHint(),
  ]}</div>`;
}
