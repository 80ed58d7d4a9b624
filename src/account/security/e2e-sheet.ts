/** The sheet in which users switch end-to-end encryption of their account's copy on or off. */
import { T } from '../../foundation/i18n';
import { setEndToEndEncryption } from '../session/protection';
import { FormSheet } from '../sheets/form-sheet';
import { renderIntroParagraph, renderPasswordField, renderWarningBox } from '../sheets/form-parts';
import { validatePasswordNotEmpty } from '../sheets/validation';
import { securityData } from './protection';
import { toast } from '../../foundation/ui/toasts';

async function switchEndToEnd(shouldEnable: boolean, form: FormSheet): Promise<void> {
  const e2e = Boolean((await setEndToEndEncryption(shouldEnable, form.value('pw'))).e2e);
  form.sheet.close();
  securityData.update({ e2e });
  toast(
    e2e ? T('Сквозное шифрование включено: копию открывает только ваш пароль') : T('Сквозное шифрование выключено'),
    'ok',
    3500,
  );
}

export function openEndToEndEncryptionSheet(shouldEnable: boolean): FormSheet {
  const explanation = shouldEnable
    ? [
        renderIntroParagraph(
          T(
            'Сервер забудет запасной ключ к копии ваших данных. Открыть копию сможет только ваш пароль — на ваших устройствах. Ни сервер, ни его владелец, ни тот, кто получит его диск, её не прочитают.',
          ),
        ),
        renderWarningBox(
          T(
            'Если забудете пароль, «Забыли пароль?» вернёт аккаунт, но не копию: она будет удалена, а новой копией станут данные на устройстве. Запомните пароль или сохраните его в менеджере паролей.',
          ),
          'lock',
        ),
      ]
    : renderIntroParagraph(
        T(
          'Сервер снова будет хранить запасной ключ к копии (зашифрованным): если вы забудете пароль, сброс по почте вернёт и аккаунт, и данные.',
        ),
      );
  return new FormSheet({
    title: shouldEnable ? T('Включить сквозное шифрование') : T('Выключить сквозное шифрование'),
    button: { danger: !shouldEnable, enter: true, icon: 'lock' },
    label: () => (shouldEnable ? T('Включить') : T('Выключить')),
    body: () => [explanation, renderPasswordField('pw', T('Пароль аккаунта'))],
    onSubmit: (form) =>
      form.showProblem(validatePasswordNotEmpty(form.value('pw'))) ||
      form.run(() => switchEndToEnd(shouldEnable, form)),
  });
}
