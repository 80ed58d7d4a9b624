/**
 * Removes a forgotten PIN if the user enters the password of the account. This works even if the server or another
 * device has ended the session. The only other way is to delete the app's data, which would lose all entries that exist
 * only on this device.
 */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getServerErrorText } from '../client/error-text';
import { getAccountEmailUnlessSignedOut, getAccountRecord, isUserSignedIn } from '../client/account-record';
import { isAccountSession, signInWithPassword } from '../session/sign-in';
import { renderCodeField, renderIntroParagraph, renderTotpField, renderEmailDeliveryHint } from '../sheets/form-parts';
import { removePin } from './pin-record';
import { $, setHtml } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

/**
 * The texts for a device that knows no account whose password could reset the PIN. They explain what the user can do
 * instead and, if the device was never signed in, why the PIN can't be reset. The security page shows them too, so that
 * users know this before they forget the PIN.
 */
export function explainPinResetWithoutAccount(): string[] {
  const why = T('Сбросить код можно, войдя в аккаунт, — но это устройство в аккаунт не входило.');
  const wayOut =
    native.available && !native.desktop
      ? T(
          'Остаётся очистить данные приложения: «Настройки» Android → «Приложения» → Jovimar → «Хранилище» → «Очистить данные». Записи дневника пропадут, если у вас нет резервной копии.',
        )
      : T('Остаётся удалить данные приложения и восстановить дневник из резервной копии.');
  return getAccountRecord().former ? [wayOut] : [why, wayOut];
}

function openNoAccountSheet(): void {
  openSheet({
    title: T('Забыли код?'),
    overLock: true,
    body: html`<div class="form">${explainPinResetWithoutAccount().map((text) => html`<p class="sub">${text}</p>`)}</div>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', onClick: (sheet) => sheet.close() }],
  });
}

function resetFormMarkup(mail: string): Markup {
  const [before, rest] = T('Введите пароль аккаунта {m} — код входа будет отключён, данные останутся.').split('{m}');
  return html`<div class="form lock-reset"><p class="sub">${before}<b>${mail}</b>${rest}</p>
    <label class="field"><span class="field-l">${T('Пароль')}</span>
      <span class="in"><input type="password" data-f="pw" autocomplete="current-password" maxlength="128"></span></label>
    <div data-code></div><div data-totp></div><div data-trouble role="alert"></div></div>`;
}

function emailCodeMarkup(mail: string): Markup {
  const sent = translateWithMarkup('Код отправлен на {m}. Он действует 10 минут.', { m: html`<b>${mail}</b>` });
  const field = renderCodeField('code', T('Код из письма'), 6);
  return html`<div class="au-stack">${[renderIntroParagraph(sent), field, renderEmailDeliveryHint()]}</div>`;
}

function showField(name: 'code' | 'totp', field: Markup, { body }: Sheet): void {
  const place = $(`[data-${name}]`, body);
  if (place && !place.firstChild) setInnerHtml(place, field);
  $(`[data-${name}] input`, body)?.focus();
}

/**
 * Returns true if the PIN was removed, or a message for the user if that failed. Returns false if the password or a
 * code is still missing. Throws if the server refuses the sign-in, for example because the password is wrong.
 */
async function resetPinByPassword(sheet: Sheet, mail: string): Promise<boolean | string> {
  const readField = (field: string): string => $<HTMLInputElement>(field, sheet.body)?.value.trim() ?? '';
  const password = $<HTMLInputElement>('[data-f=pw]', sheet.body)?.value;
  if (!password) return false;
  const wasSignedIn = isUserSignedIn();
  const outcome = await signInWithPassword(mail, password, readField('[data-f=code]'), readField('[data-f=totp]'));
  if (isAccountSession(outcome)) return removePin() || T('Не удалось сохранить на устройстве — код остался прежним');
  if (outcome.deleting) return T('Аккаунт удаляется — войдите в «Аккаунте», чтобы восстановить его.');
  if (outcome.totpRequired) showField('totp', renderTotpField(), sheet);
  else if (wasSignedIn)
    return T('Это устройство не доверено аккаунту — войдите заново в «Аккаунте» после сброса данных.');
  else showField('code', emailCodeMarkup(mail), sheet);
  return false;
}

export function openPinResetSheet(unlock: () => void): void {
  const mail = getAccountEmailUnlessSignedOut();
  if (!mail) return openNoAccountSheet();

  const reset = async (sheet: Sheet, button: HTMLButtonElement): Promise<void> => {
    const outcome = await disableWhilePending(button, resetPinByPassword(sheet, mail)).catch(getServerErrorText);
    const errorMarkup = typeof outcome === 'string' && html`<p class="warnbox">${icon('info')}${outcome}</p>`;
    setHtml($('[data-trouble]', sheet.body), html`${errorMarkup}`);
    if (outcome !== true) return;
    sheet.close();
    toast(T('Код входа отключён — задайте новый в «Настройки» → «Безопасность»'), 'ok', 4500);
    unlock();
  };
  openSheet({
    title: T('Сбросить код'),
    overLock: true,
    body: resetFormMarkup(mail),
    buttons: [
      { text: T('Сбросить код'), cls: 'primary', icon: 'lock', onClick: (sheet, button) => void reset(sheet, button) },
    ],
    onOpen: (sheet) => $('input', sheet.body)?.focus(),
  });
}
