/**
 * The settings tab of the alerts board: the notification permission, continuous monitoring, and two rules that are
 * added with one click.
 */
import { renderSettingRow, renderSettingSwitch } from '../../app/kit/setting-rows';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { createNumberFormatter } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { hasSharpPortfolioMoveAlert, updateHeldAssetPriceAlert } from '../edits/presets';
import { getNotificationPermission } from '../firing/notification-permission';
import {
  isAndroidApp,
  isContinuousMonitoringAvailable,
  isContinuousMonitoringOn,
} from '../host-job/continuous-monitoring';
import { generateAlertRulesOfHeldAssets, findHeldAssetPriceAlert } from '../rules/held-asset-moves';
import { renderAlertActionButton } from './board-lists';
import { renderLabelledNumberField } from './rule-fields';
import { toast } from '../../foundation/ui/toasts';
import { renderToggleSwitch } from '../../foundation/ui/choices';

const MIN_PERCENT = 0.1;
const MAX_PERCENT = 100;

function renderPermissionRow(): MarkupPart {
  const title = T('Разрешите уведомления, чтобы получать оповещения, когда приложение закрыто.');
  return (
    getNotificationPermission() !== 'granted' &&
    renderSettingRow({ title }, renderAlertActionButton('allow', T('Разрешить'), 'sm primary'))
  );
}

function describeMonitoring(): string {
  if (!isContinuousMonitoringAvailable())
    return T('Постоянное слежение работает через сервер приложения — в этой сборке он не настроен.');
  if (isContinuousMonitoringOn())
    return T(
      'Приложение держит связь с сервером: цены криптовалют проверяются сразу, индексы и курс — раз в 5 минут. Отдельного уведомления о слежении нет — приходят только сами оповещения.',
    );
  const off = T(
    'Выключено, уведомления в шторке нет. Когда приложение закрыто, оповещения проверяются каждые несколько минут, а когда телефон спит — как разрешит Android (до 15 минут).',
  );
  // The server only checks the alerts of signed-in accounts.
  return QZ.server?.signedIn()
    ? `${off} ${T('Цены криптовалют сервер проверяет и сам — сработавшее не потеряется.')}`
    : off;
}

function renderMonitoringRow(): MarkupPart {
  const title = T('Следить постоянно');
  return (
    isAndroidApp() &&
    renderSettingRow(
      { title, note: describeMonitoring() },
      isContinuousMonitoringAvailable() && renderToggleSwitch(isContinuousMonitoringOn(), 'alert=watch', title),
    )
  );
}

function renderPortfolioMoveRow(): MarkupPart {
  const note = T('Оповещение, когда портфель вырос или просел на 2% за час. Порог и окно можно поменять.');
  return (
    !hasSharpPortfolioMoveAlert() &&
    renderSettingRow(
      { title: T('Рынок штормит'), note },
      renderAlertActionButton('storm', T('Добавить'), 'sm primary', 'plus'),
    )
  );
}

export class AlertSettingsTab {
  private readonly hourField: NumberField;
  private readonly dayField: NumberField;

  constructor(numbers: NumberFields) {
    this.hourField = numbers.add(null, createNumberFormatter(2));
    this.dayField = numbers.add(null, createNumberFormatter(2));
  }

  render(): Markup {
    const title = T('Резкие движения моих активов');
    const note = T('Уведомление, когда цена любого актива из портфеля резко меняется за 1 час или за 24 часа.');
    const moves = renderSettingSwitch({ title, note }, Boolean(findHeldAssetPriceAlert()?.enabled), 'alert=moves');
    return html`<div class="alert-setup">${renderPermissionRow()}${renderMonitoringRow()}${moves}${this.renderThresholds()}${renderPortfolioMoveRow()}</div>`;
  }

  /**
   * Saves the threshold in the field with this id, or shows an error if it is out of range. Returns false if the field
   * isn't one of the thresholds.
   */
  saveThreshold(fieldId: string): boolean {
    const field = [this.hourField, this.dayField].find((one) => one.id === fieldId);
    if (!field) return false;
    const value = field.value ?? NaN;
    field.set(null);
    if (!(value >= MIN_PERCENT && value <= MAX_PERCENT)) toast(T('Порог — от 0,1 до 100%'), 'err');
    else
      updateHeldAssetPriceAlert(
        true,
        field === this.hourField ? value : null,
        field === this.dayField ? value : null,
        T('Оповещение сохранено'),
      );
    return true;
  }

  private renderThresholds(): MarkupPart {
    const setting = findHeldAssetPriceAlert();
    if (!setting?.enabled) return null;
    if (!this.hourField.isTouched) this.hourField.set(setting.h1 ?? null);
    if (!this.dayField.isTouched) this.dayField.set(setting.h24 ?? null);
    const fields = [
      renderLabelledNumberField(this.hourField, T('За 1 час'), { unit: '%' }),
      renderLabelledNumberField(this.dayField, T('За 24 часа'), { unit: '%' }),
    ];
    const count = T('Сейчас: {n} активов · рост и падение', {
      n: new Set(generateAlertRulesOfHeldAssets().map(({ asset }) => asset)).size,
    });
    return html`<div class="alert-moves" data-noenter><div class="two">${fields}</div><p class="hint alert-now">${count}</p></div>`;
  }
}
