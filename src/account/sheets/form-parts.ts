/**
 * Markup for the fields and texts of the account's sheets. A field is identified by its `data-f` attribute, by which
 * `FormSheet` keeps the typed text.
 */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getCachedServerFeatures } from '../client/server-features';
import './sheets.css';

export function renderFormHeading(text: string): Markup {
  return html`<h3 class="title">${text}</h3>`;
}

export function renderIntroParagraph(text: MarkupPart): Markup {
  return html`<p class="au-lead">${text}</p>`;
}

export function renderHintParagraph(text: string): Markup {
  return html`<p class="hint">${text}</p>`;
}

export function renderInfoNote(iconName: string, text: MarkupPart): Markup {
  return html`<p class="au-aside">${icon(iconName)}<span>${text}</span></p>`;
}

export function renderWarningBox(text: MarkupPart, iconName = 'info'): Markup {
  return html`<p class="warnbox">${icon(iconName)}<span>${text}</span></p>`;
}

export function renderErrorBox(text: string): Markup {
  return html`<p class="warnbox au-error" role="alert">${icon('info')}<span>${text}</span></p>`;
}

export function renderTextWithSpinner(text: string): Markup {
  return html`<p class="au-wait"><span class="spinner"></span>${text}</p>`;
}

export function renderNumberedSteps(...lines: readonly string[]): Markup {
  return html`<ol class="au-steps">${lines.map((line) => html`<li>${line}</li>`)}</ol>`;
}

export function renderSmallButton(action: string, text: string, disabled = false): Markup {
  return html`<button type="button" class="btn sm" data-au="${action}" ${disabled && 'disabled'}>${text}</button>`;
}

export function renderFormButtonRow(...buttons: readonly MarkupPart[]): Markup {
  return html`<div class="au-actions">${buttons}</div>`;
}

function renderLabelledField(label: string, input: Markup, cls = ''): Markup {
  return html`<label class="field"><span class="field-l">${label}</span><span class="in ${cls}">${input}</span></label>`;
}

export function renderEmailField(label: string, autocomplete = 'email'): Markup {
  return renderLabelledField(
    label,
    html`<input data-f="mail" type="email" autocomplete="${autocomplete}" autocapitalize="none" autocorrect="off" spellcheck="false" maxlength="254" placeholder="name@example.com">`,
  );
}

interface PasswordFieldOptions {
  /** Whether the user chooses a new password instead of entering the current one. */
  isNew?: boolean;
  isVisible?: boolean;
  /** Whether the field has a button that shows and hides the password. */
  hasToggle?: boolean;
}

export function renderPasswordField(
  fieldName: string,
  label: string,
  { isNew, isVisible, hasToggle }: PasswordFieldOptions = {},
): Markup {
  const button =
    hasToggle &&
    html`<button type="button" class="icon-btn sm" data-au="show" aria-pressed="${String(Boolean(isVisible))}" aria-label="${T('Показать пароль')}">${icon(isVisible ? 'eyeOff' : 'eye')}</button>`;
  return renderLabelledField(
    label,
    html`<input data-f="${fieldName}" type="${isVisible ? 'text' : 'password'}" aria-label="${label}" autocomplete="${isNew ? 'new' : 'current'}-password" autocapitalize="none" autocorrect="off" spellcheck="false" maxlength="128">${button}`,
  );
}

/** Returns the fields for a new password (`pw`) and its repetition (`pw2`). */
export function renderNewPasswordFields(label: string, repeatLabel: string, isVisible: boolean): Markup[] {
  return [
    renderPasswordField('pw', label, { isNew: true, isVisible, hasToggle: true }),
    renderPasswordField('pw2', repeatLabel, { isNew: true, isVisible }),
  ];
}

/** Renders a field for a code of `codeLength` digits. In a `FormSheet` it accepts nothing else. */
export function renderCodeField(fieldName: string, label: string, codeLength: 6 | 8): Markup {
  return renderLabelledField(
    label,
    html`<input id="au-${fieldName}" data-f="${fieldName}" data-digits="${codeLength}" inputmode="numeric" autocomplete="one-time-code" placeholder="${codeLength === 8 ? '0000 0000' : '000000'}">`,
    'au-digits',
  );
}

export function renderEmailDeliveryHint(): Markup {
  if (!getCachedServerFeatures()?.lettersStay)
    return renderHintParagraph(T('Письма нет? Проверьте «Спам». Код приходит с адреса Jovimar.'));
  return renderInfoNote(
    'info',
    T(
      'Этот сервер не отправляет почту: письмо с кодом напечатано в терминале, где он запущен, и лежит в папке letters его данных.',
    ),
  );
}

/**
 * Renders the field for a code sent by email, with buttons to request another code and to change the address. `phrase`
 * is the text above the field, in which {m} stands for the address.
 */
export function renderEmailCodeField(address: string, phrase = 'Код отправлен на {m}. Он действует 10 минут.'): Markup {
  return html`${[
    renderIntroParagraph(translateWithMarkup(phrase, { m: html`<b>${address}</b>` })),
    renderCodeField('code', T('Код из письма'), 6),
    renderFormButtonRow(
      renderSmallButton('resend', T('Отправить код ещё раз')),
      renderSmallButton('other', T('Другая почта')),
    ),
    renderEmailDeliveryHint(),
  ]}`;
}

/**
 * Renders the field `totp`, which accepts an authenticator code of six digits or a recovery code, which also contains
 * letters.
 */
export function renderTotpField(value = '', note?: string): Markup {
  const title = T('Код аутентификатора');
  return html`<div class="au-stack">${renderFormHeading(title)}
    ${renderIntroParagraph(note ?? T('Аккаунт защищён аутентификатором. Введите 6 цифр из приложения-аутентификатора (Google Authenticator, Яндекс Ключ и т. п.).'))}
    <label class="in au-digits"><input id="au-totp" data-f="totp" aria-label="${title}" autocomplete="one-time-code" autocapitalize="none" autocorrect="off" spellcheck="false" maxlength="9" placeholder="000000" value="${value}"></label>
    ${renderHintParagraph(T('Нет доступа к аутентификатору? Введите один из резервных кодов (вида abcd-efgh), полученных при подключении.'))}</div>`;
}
