/**
 * The cards of the security page for the authenticator and for end-to-end encryption. Both show data from the same
 * server response.
 */
import { renderSettingContentRow, renderSettingRow } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { hasServerAddress } from '../client/server-addresses';
import { isUserSignedIn } from '../client/account-record';
import { fetchAccountSecurity } from '../session/account-changes';
import { renderHintParagraph } from '../sheets/form-parts';
import {
  renderButtonWithIcon,
  renderButtonRow,
  type SecurityCard,
  renderTitleWithBadge,
  SecurityCardDataLoader,
} from './cards';
import { renderToggleSwitch } from '../../foundation/ui/choices';

/**
 * Builds the rows of two cards from the shared `securityData` loader. Each row function first
 * deals with the states that have no usable data, then draws a title with a badge, a note and a
 * control. The controls carry only markers such as `data-sectotpon` or `sece2e`; clicks are not
 * handled here. The authenticator sheets write a changed `totp` back through
 * `securityData.update`.
 */
function totpRows(): MarkupPart {
  const title = T('Аутентификатор');
  // The order matters: without a server address or a signed-in user the loader isn't consulted, so
  // the user sees what to do first instead of a loading placeholder.
  if (!hasServerAddress())
    return renderSettingContentRow(renderHintParagraph(T('Нужен сервер приложения — в этой сборке он не настроен.')));
  if (!isUserSignedIn())
    return [
      renderSettingRow({
        title,
        note: T('Войдите в аккаунт, чтобы защитить его кодом из приложения-аутентификатора.'),
      }),
      renderButtonRow(renderButtonWithIcon(html`data-secacc`, 'user', T('Войти в аккаунт'))),
    ];
  // `totp` is optional in the response, so even loaded data can end in the placeholder.
  const totp = securityData.data?.totp;
  if (!totp) return securityData.placeholderMarkup();
  const note = totp.on
    ? T('Для входа в аккаунт нужен код из приложения-аутентификатора. Резервных кодов осталось: {n}.', {
        n: totp.recoveryLeft ?? 0,
      })
    : T(
        'Вход в аккаунт и смена пароля будут требовать код из Google Authenticator, Яндекс Ключа или другого приложения — даже если кто-то узнает пароль.',
      );
  const action = totp.on
    ? renderButtonWithIcon(html`data-sectotpoff`, 'shield', T('Отключить аутентификатор'), 'danger')
    : renderButtonWithIcon(html`data-sectotpon`, 'shield', T('Подключить аутентификатор'), 'primary');
  return [
    renderSettingRow({ title: renderTitleWithBadge(title, totp.on && T('включён')), note }),
    renderButtonRow(action),
  ];
}

function e2eRows(): MarkupPart {
  // After a failed load this returns false, which leaves the card without rows; `totpRows` is then
  // the one that asks the loader for its placeholder.
  if (!securityData.data) return !securityData.error && securityData.placeholderMarkup();
  const on = securityData.data.e2e;
  // Tests the type and not the truth of the value: false means switched off and must reach the
  // toggle, while undefined means that the server doesn't support the feature.
  if (typeof on !== 'boolean')
    return renderSettingContentRow(
      renderHintParagraph(T('Сквозное шифрование копии появится, когда обновится сервер приложения.')),
    );
  const title = T('Сквозное шифрование копии');
  const note = on
    ? T(
        'Копию данных в аккаунте открывает только ваш пароль: сервер не хранит ключ к ней и прочитать её не может. Забудете пароль — сброс по почте вернёт аккаунт, но не копию.',
      )
    : T(
        'Сервер хранит запасной ключ к копии (тоже зашифрованным), чтобы «Забыли пароль?» вернул и данные. Включите — и ключ будет только у вас: копию не прочитает никто, даже владелец сервера.',
      );
  return [
    renderSettingRow(
      { title: renderTitleWithBadge(title, on && T('включено')), note },
      renderToggleSwitch(on, 'sece2e', title),
    ),
    renderSettingContentRow(
      renderHintParagraph(
        T('Копия всегда шифруется на устройстве (AES-256-GCM) — на сервер она уходит уже зашифрованной.'),
      ),
    ),
  ];
}

export const totpCard: SecurityCard = { key: 'totp', title: 'Защита аккаунта', rows: totpRows };
export const e2eCard: SecurityCard = { key: 'e2e', title: 'Копия данных', rows: e2eRows };
/**
 * The loader takes the cards, so they are created first. The row functions refer to this constant
 * too, which works because they read it when called; calling them before this line has run would
 * throw.
 */
export const securityData = new SecurityCardDataLoader(fetchAccountSecurity, [totpCard, e2eCard]);
