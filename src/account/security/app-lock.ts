/** The card of the security page with the settings for the app's PIN. */
import { renderSettingContentRow, renderSettingRow, renderSettingSwitch } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getAccountEmailUnlessSignedOut } from '../client/account-record';
import { lock } from '../lock';
import { explainPinResetWithoutAccount } from '../lock/reset-pin';
import { renderHintParagraph } from '../sheets/form-parts';
import { renderButtonWithIcon, type SecurityCard, redrawSecurityCard, redrawSecurityPage } from './cards';
import { toast } from '../../foundation/ui/toasts';
import { vibrate } from '../../foundation/ui/elements';
import { renderToggleSwitch, renderSegmentedControl } from '../../foundation/ui/choices';

const FINGERPRINT_NOTES = new Map([
  ['ok', 'Вместо кода — отпечаток пальца (или лицо, если телефон умеет)'],
  ['none', 'В телефоне не добавлен отпечаток: «Настройки» Android → «Безопасность»'],
  ['old', 'Нужен Android 10 или новее'],
]);

function fingerprintRow(): MarkupPart {
  const status = lock.bioStatus();
  const title = T('Вход по отпечатку');
  const note = T(FINGERPRINT_NOTES.get(status) ?? 'В телефоне нет сканера отпечатков');
  return (
    status !== 'off' &&
    renderSettingRow({ key: 'bio', title, note }, status === 'ok' && renderToggleSwitch(lock.bio(), 'secbio', title))
  );
}

function lockDelayRow(): MarkupPart {
  const delays = lock.AFTER.map(
    (seconds) => [seconds, seconds ? T('{n} мин', { n: seconds / 60 }) : T('Сразу')] as const,
  );
  const note = renderHintParagraph(
    T('Через сколько времени в фоне приложение снова спросит код. При запуске код спрашивается всегда.'),
  );
  return renderSettingContentRow(
    html`<b class="sec-label">${T('Блокировать')}</b>${renderSegmentedControl(delays, lock.after(), 'secafter')}${note}`,
    'lockafter',
  );
}

function forgottenPinRow(): Markup {
  if (!getAccountEmailUnlessSignedOut())
    return renderSettingContentRow(
      html`<b class="sec-label">${T('Забыли код?')}</b>${explainPinResetWithoutAccount().map(renderHintParagraph)}`,
    );
  return renderSettingContentRow(
    renderHintParagraph(
      T(
        'Код хранится только на этом устройстве: в копию данных и в аккаунт он не попадает. Забыли код — его сбросит пароль аккаунта.',
      ),
    ),
  );
}

function rows(): MarkupPart {
  const on = lock.on();
  const title = T('Код для входа');
  const note = on
    ? T('Код из {n} цифр спрашивается при запуске и после паузы', { n: lock.digits() })
    : T('Приложение откроется только после ввода кода из 4 или 6 цифр');
  const change = renderButtonWithIcon(html`data-secchange`, 'edit', T('Сменить'), 'sm');
  return [
    renderSettingSwitch({ key: 'pin', title, note }, on, 'secpin'),
    on && [renderSettingRow({ key: 'pinchange', title: T('Сменить код') }, change), fingerprintRow(), lockDelayRow()],
    forgottenPinRow(),
  ];
}

export const lockCard: SecurityCard = { key: 'lock', title: 'Вход в приложение', rows };

export const lockClickHandlers = {
  secpin(): void {
    vibrate();
    if (lock.on()) lock.disable(redrawSecurityPage);
    else lock.setup(redrawSecurityPage);
  },
  secchange: (): unknown => lock.change(redrawSecurityPage),
  async secbio(): Promise<void> {
    const wanted = !lock.bio();
    if (!(await lock.setBio(wanted)) && wanted) toast(T('Отпечаток не подтверждён'), 'err');
    redrawSecurityPage();
  },
  secafter(seconds: string): void {
    lock.setAfter(Number(seconds));
    redrawSecurityCard(lockCard);
  },
};
