/**
 * The form for two kinds of alerts: about changes of bitcoin's mining difficulty and about ETF flows. The user can have
 * one alert of each kind.
 */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { FormFields } from '../../forms/fields/form-fields';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { openFormSheet, renderSelectOptions, readFormField, readAmountField } from './kit/form-sheet';
import { renderToolButton } from './kit/page-markup';
import { toast } from '../../foundation/ui/toasts';

type MarketAlertType = 'mkDiff' | 'mkEtf';

const FORM_TEXTS = {
  mkDiff: [
    'Уведомление о пересчёте сложности',
    'Придёт, когда сеть Bitcoin пересчитает сложность — раз в 2016 блоков, примерно раз в две недели.',
  ],
  mkEtf: [
    'Уведомление о притоках ETF',
    'Придёт, когда станет известен итог дня по спотовым Bitcoin-ETF в США — обычно вечером по Нью-Йорку или утром следующего дня.',
  ],
} as const;

function findMarketAlert(type: MarketAlertType): StoredAlertRule | undefined {
  return QZ.alerts?.list().find((rule) => rule.type === type);
}

export function renderMarketAlertButton(type: MarketAlertType): Markup {
  return renderToolButton('mkbell', 'bell', T('Уведомления'), findMarketAlert(type)?.enabled ?? false);
}

function renderFlowFields(fields: FormFields, rule: StoredAlertRule | undefined): Markup {
  const directionOptions = renderSelectOptions([
    ['any', T('Приток или отток')],
    ['in', T('Только приток')],
    ['out', T('Только отток')],
  ]);
  const amountField = fields.amount('min', T('От, млн $'), rule?.min || null, { placeholder: T('любой') });
  return html`<div class="two mk-when">${fields.select('dir', T('Когда'), directionOptions, rule?.dir ?? 'any')}${amountField}</div>`;
}

/**
 * Opens the form for the user's alert of this type, or for a new one. `onChange` is called after the alert was saved or
 * deleted.
 */
function form(type: MarketAlertType, onChange?: () => void): Sheet {
  const rule = findMarketAlert(type);
  const [title, lead] = FORM_TEXTS[type];

  function save(sheet: Sheet): void {
    const min = readAmountField(sheet, 'min');
    if (Number.isNaN(min)) return void toast(T('Укажите сумму числом'), 'err');
    const direction = (['in', 'out'] as const).find((way) => way === readFormField(sheet, 'dir')) ?? 'any';
    // With the first alert, the data published until now is marked as known, so that only newer data triggers a
    // notification.
    if (!findMarketAlert('mkDiff') && !findMarketAlert('mkEtf')) QZ.alerts?.mkForget();
    QZ.alerts?.saveRule(rule?.id, { type, repeat: 'each', dir: direction, min });
    sheet.close();
    void QZ.alerts?.mkTick();
    onChange?.();
  }

  function remove(sheet: Sheet): void {
    if (rule) QZ.alerts?.remove(rule.id, T('Уведомление выключено'));
    sheet.close();
    onChange?.();
  }

  return openFormSheet(
    T(title),
    (fields) => [html`<p class="sub">${T(lead)}</p>`, type === 'mkEtf' && renderFlowFields(fields, rule)],
    [
      ...(rule ? [{ text: T('Выключить'), cls: 'danger', onClick: remove }] : []),
      { text: rule ? T('Сохранить') : T('Включить'), cls: 'primary', onClick: save },
    ],
  );
}

export const marketAlertForms = { form };
QZ.mkAlerts = marketAlertForms;
