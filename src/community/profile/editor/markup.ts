/** The editor's two steps: the form, and the code from the letter. A field is known by its `data-f`. */
import { server } from '../../../account/server';
import { actions, aside, digitsField, lead, warning, whereTheLetterIs } from '../../../account/sheets/pieces';
import { rich, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { switchRow } from '../../../foundation/ui/choices';
import { avatar } from '../../people/avatar';
import { LONGEST } from '../../rules/limits';
import { ratingOf } from '../../rules/ranks';
import type { ProfileRecord } from '../../rules/records';
import { FAV_MAX } from '../../rules/tickers';
import { favChips } from '../coins/chips';
import { banWarning, dayOf, textField } from '../pieces';
import { type Changes, type Edits, nameLocked } from './edits';
import { lookSection } from './look-picker';
import './editor.css';

/** A new name waits for the code from a letter; nothing is saved until then. */
export interface CodeStep {
  /**
   * Sent again together with the code, or without one to get another letter.
   */
  changes: Changes;
  /**
   * Empty if the server's answer didn't name an address.
   */
  email: string;
  /** From when another letter may be asked for. */
  resendAt: number;
}

/**
 * `action` becomes the name of a `data-` attribute and must match a handler in the editor's
 * `presses`, or the click has no effect.
 */
function button(action: string, sign: string, text: string, disabled = false): Markup {
  return html`<button type="button" class="btn sm" data-${action} ${disabled && 'disabled'}>${icon(sign)}${text}</button>`;
}

/**
 * Works like `button`, but is meant to stand inside a notice.
 */
const link = (action: string, text: string): Markup =>
  html`<button type="button" class="mini" data-${action}>${text}</button>`;

/**
 * Several notices can appear together, in this order. The ban and the accepted appeal exclude each
 * other: while a ban is in force, an earlier acceptance isn't mentioned.
 */
function notes({ hidden, banned, appealAccepted }: ProfileRecord, reason: string | undefined, drafted: boolean): Part {
  const draft = T('Здесь то, что вы ввели в прошлый раз, — оно ещё не сохранено.');
  return [
    reason && aside('info', reason),
    hidden && warning(T('Фото и «о себе» скрыты после жалоб — их проверит команда. Имя и посты видны.'), 'eyeOff'),
    banned && banWarning(banned.reason, link('appeal', T('Обжаловать'))),
    !banned && appealAccepted && aside('check', [T('Блокировка снята'), link('appeal', T('Ответ команды'))]),
    drafted && aside('edit', [draft, link('revert', T('Вернуть сохранённое'))]),
  ];
}

function photo(saved: ProfileRecord, { nick, glow }: Edits): Markup {
  // The typed name comes first, so the picture follows the input; without any name the account's
  // mail is used.
  const name = nick.trim() || saved.nick || server.user()?.mail;
  const buttons = actions(
    button('photo', 'image', saved.avatar ? T('Другое фото') : T('Выбрать фото')),
    saved.avatar && button('nophoto', 'trash', T('Убрать фото')),
  );
  // With a negative rating the chosen highlight is withheld, as in the preview of the look
  // section.
  return html`<div class="pv-photo">${avatar(saved.avatar, name, 88, ratingOf(saved) < 0 ? null : glow)}${buttons}</div>`;
}

/**
 * Three cases: a locked name shows the day from which it can change, a saved one the conditions
 * for changing it, and a first one a warning that it will be public.
 */
function nameHint(saved: ProfileRecord): string {
  if (nameLocked(saved)) return T('новое — после {d}', { d: dayOf(saved.nickChangeAfter) });
  return saved.nick
    ? T('сменить — раз в полгода, по коду из письма')
    : T('его видят все; сменить потом — раз в полгода');
}

/**
 * The input has no value in the markup; `Editor.draw` fills it by its `data-f`. A locked name is
 * read-only rather than disabled, so it can still be focused and copied.
 */
function nameField(saved: ProfileRecord): Markup {
  const locked = nameLocked(saved);
  return html`<label class="field"><span class="field-l">${T('Имя')}<span class="hint">${nameHint(saved)}</span></span>
    <span class="in"><input data-f="nick" maxlength="24" aria-label="${T('Имя')}" placeholder="${T('например, Ivan_Trader')}"
      autocomplete="off" autocapitalize="none" autocorrect="off" spellcheck="false" ${locked && 'readonly'}>${locked && icon('lock')}</span></label>`;
}

function depositRow(on: boolean): Markup {
  const title = T('Показывать депозит');
  const note = T('Стоимость открытого портфеля видна в профиле. Обновляется, когда приложение открыто.');
  return switchRow(on, 'deposit', title, note);
}

/**
 * The deposit row is left out if the profile has no `depositShow`, which means that the server
 * doesn't support it. The counter of the text uses the length as typed, including spaces at the
 * ends that `changesOf` trims.
 */
export function formHtml(saved: ProfileRecord, edits: Edits, reason: string | undefined, drafted: boolean): Markup {
  const about = html`data-f="about" rows="3" placeholder="${T('Как инвестируете, что интересно, опыт…')}"`;
  const most = html`<span class="hint">${T('до {n}', { n: FAV_MAX })}</span>`;
  return html`<div class="pv-stack pv-form" data-step="form"><div class="pv-part">${notes(saved, reason, drafted)}</div>
    ${photo(saved, edits)}${nameField(saved)}${textField(T('О себе'), edits.about.length, LONGEST.about, about)}
    <div class="pv-part"><h4 class="pv-label">${T('Любимые монеты')}${most}</h4>${favChips(edits.tickers, true)}</div>
    ${saved.depositShow !== undefined && depositRow(edits.depositShow)}${lookSection(saved, edits)}</div>`;
}

/**
 * Drawn again each second by the countdown in `Editor.draw`, as the remaining time is computed
 * here and not stored.
 */
export function codeHtml(saved: ProfileRecord, { changes, email, resendAt }: CodeStep, busy: boolean): Markup {
  // Rounded up, so that 100 ms still show as 1 second and the button isn't enabled too early. Zero
  // or less means that the wait is over.
  const n = Math.ceil((resendAt - Date.now()) / 1000);
  const resend = n > 0 ? T('Новый код через {n} сек', { n }) : T('Отправить код ещё раз');
  const why = rich(
    'Имя меняется только по коду из письма — он отправлен на {m} и действует 10 минут. Следующая смена — через полгода.',
    { m: html`<b>${email}</b>` },
  );
  // A new code needs both the end of the wait and no active request. Going back is blocked only
  // during a request, since it would discard the step whose code is being checked.
  return html`<div class="pv-stack pv-form" data-step="code">${[
    aside('user', T('Смена имени: «{a}» → «{b}»', { a: saved.nick ?? '', b: changes.nick ?? '' })),
    lead(why),
    digitsField('code', T('Код из письма'), 6),
    actions(button('resend', 'refresh', resend, n > 0 || busy), button('back', 'edit', T('Назад'), busy)),
    whereTheLetterIs(),
  ]}</div>`;
}
