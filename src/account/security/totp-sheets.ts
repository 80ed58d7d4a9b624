/** Sheets that turn the authenticator (two-factor codes) on and off. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { copyText } from '../../foundation/ui/clipboard';
import { qr } from '../qr';
import { disableAuthenticator, enableAuthenticator, startAuthenticatorSetup } from '../session/protection';
import { FormSheet } from '../sheets/form-sheet';
import {
  renderCodeField,
  renderIntroParagraph,
  renderPasswordField,
  renderNumberedSteps,
  renderTotpField,
} from '../sheets/form-parts';
import { validatePasswordNotEmpty } from '../sheets/validation';
import { renderButtonWithIcon } from './cards';
import { securityData } from './protection';
import { toast } from '../../foundation/ui/toasts';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';
import { hasFinePointer } from '../../foundation/ui/elements';

/**
 * Runs two sheets that change the account's authenticator. The setup sheet goes from the password
 * through a key to scan and a code to the recovery codes; its step follows from two variables that
 * the requests fill in. The other sheet has a single step, which takes a code from the app or a
 * recovery code. Both put the `totp` of the server's answer into `securityData`, so the card's
 * data changes without another fetch.
 */
const SAVE_CODES_TEXT =
  'Сохраните резервные коды — каждый срабатывает один раз, если телефона с аутентификатором не будет под рукой. Больше их не покажем.';

/**
 * `secret` is the key for typing by hand and may contain whitespace, which is removed wherever it
 * is shown or copied. `uri` is the setup link, used for the QR code and for opening an
 * authenticator app.
 */
interface TotpSecret {
  secret: string;
  uri: string;
}

/**
 * Returns the authenticator's setup link as a QR code, or null if the link is too long for one. The sheet also shows
 * the key as text.
 */
function qrCodeMarkup(uri: string): MarkupPart {
  try {
    return qr.svg(uri, { size: 200 });
  } catch {
    return null;
  }
}

function scanStep({ secret, uri }: TotpSecret): MarkupPart {
  // All three conditions must hold before the button that opens the link is drawn, so a link with
  // another scheme gets no such button and the instructions don't mention one.
  const onPhone = native.available && !native.desktop && uri.startsWith('otpauth://');
  // Regroups the key in fours for easier typing: "ABCDEFGHIJ" becomes "ABCD EFGH IJ". The
  // lookahead demands a further character, so "ABCDEFGH" becomes "ABCD EFGH" without a trailing
  // space.
  const key = secret.replace(/\s/g, '').replace(/.{4}(?=.)/g, '$& ');
  return [
    renderNumberedSteps(
      T('Установите приложение-аутентификатор: Google Authenticator, Яндекс Ключ, Microsoft Authenticator или другое.'),
      onPhone
        ? T(
            'Добавьте аккаунт: отсканируйте QR-код с другого устройства, нажмите «Открыть в аутентификаторе» на этом устройстве или введите ключ вручную.',
          )
        : T('Добавьте аккаунт: отсканируйте QR-код телефоном или введите ключ вручную.'),
      T('Введите 6 цифр, которые покажет приложение.'),
    ),
    html`<div class="sec-scan">${qrCodeMarkup(uri)}<div class="field"><span class="field-l">${T('Ключ')}</span>
      <code class="sec-key">${key}</code>${renderButtonWithIcon(html`data-au="key"`, 'copy', T('Копировать'), 'sm')}</div></div>`,
    onPhone && renderButtonWithIcon(html`data-au="open"`, 'shield', T('Открыть в аутентификаторе')),
    renderCodeField('code', T('Код из приложения'), 6),
  ];
}

function doneStep(codes: readonly string[]): MarkupPart {
  return [
    html`<p class="sec-done">${icon('check')}${T('Аутентификатор подключён')}</p>`,
    renderIntroParagraph(T(SAVE_CODES_TEXT)),
    html`<div class="sec-codes">${codes.map((code) => html`<code>${code}</code>`)}</div>`,
    renderButtonWithIcon(html`data-au="codes"`, 'copy', T('Скопировать коды')),
  ];
}

async function copyAndConfirm(text: string, done: string, ms?: number): Promise<void> {
  // The toast appears only if copying succeeded; otherwise this function reports nothing.
  if (await copyText(text)) toast(done, 'ok', ms);
}

export function openTotpSetupSheet(): FormSheet {
  // Together with `recoveryCodes` this gives the step: both null means the password, a secret
  // alone means scanning, and codes mean that setup is done. The secret stays set at the end, so
  // the codes have to be tested first.
  let totpSecret: TotpSecret | null = null;
  let recoveryCodes: string[] | null = null;

  async function requestSecret(form: FormSheet): Promise<void> {
    totpSecret = await startAuthenticatorSetup(form.value('pw'));
    // Focusing the field would open a phone's keyboard, which covers the QR code.
    if (hasFinePointer()) form.showStep();
  }

  async function enableTotp(form: FormSheet): Promise<void> {
    // Without `recovery` in the answer the list is empty but not null, so the sheet still moves on
    // to its last step.
    const { totp, recovery = [] } = await enableAuthenticator(form.value('code'));
    recoveryCodes = recovery;
    // Done before the check for a closed sheet, because the authenticator is on by now whether or
    // not the sheet is still open.
    securityData.update({ totp });
    // The server sends the recovery codes only once, so they are shown even if the user has closed the sheet.
    if (form.sheet.closed)
      void showMessageDialog(T('Аутентификатор подключён'), [T(SAVE_CODES_TEXT), ...recoveryCodes].join('\n'));
  }

  return new FormSheet({
    title: T('Подключить аутентификатор'),
    label({ isBusy }) {
      if (isBusy) return T('Проверяю…');
      if (recoveryCodes) return T('Готово');
      return totpSecret ? T('Подключить') : T('Далее');
    },
    body() {
      if (recoveryCodes) return doneStep(recoveryCodes);
      return totpSecret
        ? scanStep(totpSecret)
        : [
            renderIntroParagraph(T('Подтвердите паролем аккаунта, что это вы.')),
            renderPasswordField('pw', T('Пароль')),
          ];
    },
    onSubmit(form) {
      // On the last step the button just closes the sheet; without this early return the code
      // would be sent a second time.
      if (recoveryCodes) return form.sheet.close();
      if (!totpSecret)
        return form.showProblem(validatePasswordNotEmpty(form.value('pw'))) || form.run(() => requestSecret(form));
      // Only the length is checked on the device: five characters show the problem and send
      // nothing, while six go to the server, which decides whether the code is right.
      return (
        form.showProblem(form.value('code').length === 6 ? '' : T('Введите 6 цифр из приложения')) ||
        form.run(() => enableTotp(form))
      );
    },
    autoSubmitFields: ['code'],
    clickHandlers: {
      // The names of these handlers match the `data-au` values in the markup. They are defined
      // before any secret or codes exist, hence the optional chaining.
      open: () => native.sync('openUrl', totpSecret?.uri),
      // Copies the key without whitespace, unlike the grouped form on the screen.
      key: () => copyAndConfirm(totpSecret?.secret.replace(/\s/g, '') ?? '', T('Ключ скопирован')),
      codes: () =>
        copyAndConfirm(
          recoveryCodes?.join('\n') ?? '',
          T('Резервные коды скопированы — сохраните их в надёжном месте'),
          4000,
        ),
    },
  });
}

async function disableTotp(form: FormSheet): Promise<void> {
  // If the server refuses the code, the rejection skips the lines below: the sheet isn't closed
  // and the card's data still says that the authenticator is on.
  const { totp } = await disableAuthenticator(form.value('totp').trim());
  form.sheet.close();
  securityData.update({ totp });
  toast(T('Аутентификатор отключён'));
}

export function openTotpDisableSheet(): FormSheet {
  return new FormSheet({
    title: T('Отключить аутентификатор'),
    button: { danger: true },
    label: () => T('Отключить'),
    body: () => renderTotpField('', T('Введите код из приложения-аутентификатора или резервный код.')),
    // An empty or blank field sends nothing. There is no check for six characters as in the setup,
    // because a recovery code is accepted here too.
    onSubmit: (form) => form.value('totp').trim() && form.run(() => disableTotp(form)),
  });
}
