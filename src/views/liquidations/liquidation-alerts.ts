/** Lists the user's alerts about liquidations and edits them. */
import { explainWhoChecksBackgroundAlerts } from '../../app/kit/background-alerts';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { FormFields } from '../../forms/fields/form-fields';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getTickerOfTypedCoin } from '../../market/exchanges/find-coins';
import { LIQUIDATION_EXCHANGE_OPTIONS } from '../../market/liquidations/texts';
import {
  openFormSheet,
  renderSelectOptions,
  renderPositionSideOptions,
  readFormField,
  readAmountField,
} from '../markets/kit/form-sheet';
import { bindClickHandlers } from '../markets/kit/page-session';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { renderToggleSwitch } from '../../foundation/ui/choices';
import { toast } from '../../foundation/ui/toasts';
import { formatRelativeTime } from '../../foundation/time/date-text';

export function listLiquidationAlerts(): StoredAlertRule[] {
  return QZ.alerts?.list().filter(({ type }) => type === 'liq') ?? [];
}

function renderAlertForm(
  fields: FormFields,
  { sym: ticker, min = 1e6, side = 'any', ex = 'any' }: Partial<StoredAlertRule>,
): Markup {
  const note = T(
    'Приходит на каждую подходящую ликвидацию (несколько за минуту — одним уведомлением). Когда приложение закрыто, Android проверяет ленту в фоне: со «Следить постоянно» — каждые полминуты, без него — раз в несколько минут.',
  );
  const coin = fields.text(
    'sym',
    T('Актив'),
    ticker ?? '',
    'BTC',
    html`autocapitalize="characters"`,
    T('пусто — любой'),
  );
  const exchange = fields.select(
    'ex',
    T('Биржа'),
    renderSelectOptions([['any', T('Все биржи')], ...LIQUIDATION_EXCHANGE_OPTIONS]),
    ex || 'any',
  );
  return html`${coin}${fields.amount('min', T('Размер ликвидации от, $'), min || null)}
    <div class="two">${fields.select('side', T('Позиция'), renderPositionSideOptions('any'), side)}${exchange}</div><p class="hint">${explainWhoChecksBackgroundAlerts(note)}</p>`;
}

/**
 * Opens the form for the liquidation alert with this ID, or for a new one. `onChange` is called after the alert was
 * saved or deleted.
 */
export function openLiquidationAlertForm(id?: string | null, onChange?: () => void): void {
  const rule = listLiquidationAlerts().find((one) => one.id === id);

  function save(sheet: Sheet): void {
    const min = readAmountField(sheet, 'min');
    if (!min) return void toast(T('Укажите размер ликвидации'), 'err');
    const side = (['long', 'short'] as const).find((one) => one === readFormField(sheet, 'side')) ?? 'any';
    const coin = readFormField(sheet, 'sym').trim();
    const ticker = getTickerOfTypedCoin(coin);
    // An empty coin means any coin, so an invalid one must not be saved as empty.
    if (coin && !ticker) return void toast(T('Укажите тикер'), 'err');
    const conditions = { sym: ticker, min, side, ex: readFormField(sheet, 'ex') || 'any' } as const;
    QZ.alerts?.saveRule(rule?.id, { type: 'liq', repeat: 'each', ...conditions }, { keepSwitch: true });
    sheet.close();
    onChange?.();
  }

  function remove(sheet: Sheet): void {
    if (rule) QZ.alerts?.remove(rule.id);
    sheet.close();
    onChange?.();
  }

  openFormSheet(
    rule ? T('Уведомление о ликвидациях') : T('Новое уведомление о ликвидациях'),
    (fields) => renderAlertForm(fields, rule ?? {}),
    [
      ...(rule ? [{ text: T('Удалить'), cls: 'danger', icon: 'trash', onClick: remove }] : []),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
  );
}

function renderAlertRow(rule: StoredAlertRule): Markup {
  const text = QZ.alerts?.describe(rule);
  const lastFiredText = rule.lastFired
    ? T('сработало {t}', { t: formatRelativeTime(rule.lastFired) })
    : T('ещё не срабатывало');
  return html`<div class="liq-rule" data-rule="${rule.id}"><span class="op-ic">${icon('zap')}</span>
    <button type="button"><span class="row-t">${text}</span><span class="row-s">${lastFiredText}</span></button>${renderToggleSwitch(rule.enabled, 'switch', text)}</div>`;
}

function renderAlertList(): Markup {
  const rules = listLiquidationAlerts();
  if (rules.length > 0) return html`${rules.map(renderAlertRow)}`;
  return html`<p class="sub">${T('Уведомление придёт, когда случится ликвидация с вашими условиями: например, BTC от 1 млн $ на любой бирже.')}</p>`;
}

/** Opens the list of liquidation alerts. `onChange` is called when the list opens and after every change. */
export function openLiquidationAlerts(onChange?: () => void): void {
  const { body } = openSheet({
    title: T('Уведомления о ликвидациях'),
    buttons: [
      { text: T('Добавить'), icon: 'plus', cls: 'primary', onClick: () => openLiquidationAlertForm(null, refresh) },
    ],
  });

  function refresh(): void {
    reconcileHtml(body, renderAlertList());
    onChange?.();
  }

  bindClickHandlers(body, {
    rule(id, _, { target }) {
      const toggle = target instanceof Element && target.closest('[data-switch]');
      if (!toggle) return openLiquidationAlertForm(id, refresh);
      QZ.alerts?.switchRule(id, !toggle.classList.contains('on'));
      refresh();
    },
  });
  refresh();
}
