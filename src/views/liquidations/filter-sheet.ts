import type { FormFields } from '../../forms/fields/form-fields';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { liq } from '../../market/liq';
import {
  updateLiquidationFilterWithoutSaving,
  getLiquidationFilter,
  resetLiquidationFilterKeepingSummaryPeriod,
} from '../../market/liquidations/filter';
import { loadStoredLiquidatedCoins } from '../../market/liquidations/requests';
import type { LiquidationSummary } from '../../market/liquidations/types';
import { toast } from '../../foundation/ui/toasts';
import {
  openFormSheet,
  renderSelectOptions,
  renderPositionSideOptions,
  readFormField,
  readAmountField,
} from '../markets/kit/form-sheet';

function renderCoinOptions(selectedCoin: string, summary: LiquidationSummary | null): Markup {
  const known = [...loadStoredLiquidatedCoins(), ...(summary?.top ?? []).map(({ sym }) => sym)];
  const coins = new Set(selectedCoin && !known.includes(selectedCoin) ? [selectedCoin, ...known] : known);
  return renderSelectOptions([['', T('Все активы')], ...[...coins].map((sym) => [sym, sym] as const)]);
}

function renderFilterForm(fields: FormFields, summary: LiquidationSummary | null): Markup {
  const { sym, ex, side, min, from, to } = getLiquidationFilter();
  const exchanges = renderSelectOptions([['', T('Все биржи')], ...liq.EXS]);
  return html`<div class="two">${fields.select('sym', T('Актив'), renderCoinOptions(sym, summary), sym)}
      ${fields.select('ex', T('Биржа'), exchanges, ex.length < liq.EXS.length ? ex[0] : '')}</div>
    <div class="two">${fields.select('side', T('Позиция'), renderPositionSideOptions('all'), side)}
      ${fields.amount('min', T('Размер от, $'), min || null, { placeholder: T('любой') })}</div>
    <div class="two">${fields.day('from', T('Дата ликвидации'), from, T('с'))}${fields.day('to', T('по'), to)}</div>`;
}

/**
 * Applies the entered values to the filter of the liquidations page. Returns false and changes nothing if the amount
 * isn't a number.
 */
function saveFilterForm(sheet: Sheet): boolean {
  const min = readAmountField(sheet, 'min');
  if (Number.isNaN(min)) {
    toast(T('Укажите сумму числом'), 'err');
    return false;
  }
  const days = [readFormField(sheet, 'from'), readFormField(sheet, 'to')];
  const [from, to] = days.every(Boolean) ? days.toSorted() : days;
  updateLiquidationFilterWithoutSaving({
    sym: readFormField(sheet, 'sym'),
    ex: [readFormField(sheet, 'ex')],
    side: readFormField(sheet, 'side'),
    min,
    from,
    to,
  });
  return true;
}

export function openLiquidationFilter(summary: LiquidationSummary | null, onApply: () => void): void {
  function finish(sheet: Sheet): void {
    sheet.close();
    onApply();
  }

  function reset(sheet: Sheet): void {
    resetLiquidationFilterKeepingSummaryPeriod();
    finish(sheet);
  }

  function save(sheet: Sheet): void {
    if (saveFilterForm(sheet)) finish(sheet);
  }

  openFormSheet(T('Фильтры ликвидаций'), (fields) => renderFilterForm(fields, summary), [
    { text: T('Сбросить'), onClick: reset },
    { text: T('Применить'), cls: 'primary', onClick: save },
  ]);
}
