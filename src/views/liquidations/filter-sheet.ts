import type { Fields } from '../../forms/fields/fields';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { liq } from '../../market/liq';
import { changeFilter, filt, resetFilter } from '../../market/liquidations/filter';
import { keptCoins } from '../../market/liquidations/requests';
import type { Summary } from '../../market/liquidations/types';
import { toast } from '../../foundation/ui/toasts';
import { formSheet, listOf, sides, typed, typedSize } from '../markets/kit/form';

function coinList(chosen: string, sum: Summary | null): Markup {
  const known = [...keptCoins(), ...(sum?.top ?? []).map(({ sym }) => sym)];
  const coins = new Set(chosen && !known.includes(chosen) ? [chosen, ...known] : known);
  return listOf([['', T('Все активы')], ...[...coins].map((sym) => [sym, sym] as const)]);
}

function content(fields: Fields, sum: Summary | null): Markup {
  const { sym, ex, side, min, from, to } = filt();
  const exchanges = listOf([['', T('Все биржи')], ...liq.EXS]);
  return html`<div class="two">${fields.select('sym', T('Актив'), coinList(sym, sum), sym)}
      ${fields.select('ex', T('Биржа'), exchanges, ex.length < liq.EXS.length ? ex[0] : '')}</div>
    <div class="two">${fields.select('side', T('Позиция'), sides('all'), side)}
      ${fields.amount('min', T('Размер от, $'), min || null, { placeholder: T('любой') })}</div>
    <div class="two">${fields.day('from', T('Дата ликвидации'), from, T('с'))}${fields.day('to', T('по'), to)}</div>`;
}

/** Whether it could be read. */
function take(sheet: Sheet): boolean {
  const min = typedSize(sheet, 'min');
  if (Number.isNaN(min)) {
    toast(T('Укажите сумму числом'), 'err');
    return false;
  }
  const days = [typed(sheet, 'from'), typed(sheet, 'to')];
  const [from, to] = days.every(Boolean) ? days.toSorted() : days;
  changeFilter({
    sym: typed(sheet, 'sym'),
    ex: [typed(sheet, 'ex')],
    side: typed(sheet, 'side'),
    min,
    from,
    to,
  });
  return true;
}

/** `apply` follows a change of the filter. */
export function filterSheet(sum: Summary | null, apply: () => void): void {
  function finish(sheet: Sheet): void {
    sheet.close();
    apply();
  }

  function reset(sheet: Sheet): void {
    resetFilter();
    finish(sheet);
  }

  function save(sheet: Sheet): void {
    if (take(sheet)) finish(sheet);
  }

  formSheet(T('Фильтры ликвидаций'), (fields) => content(fields, sum), [
    { text: T('Сбросить'), onClick: reset },
    { text: T('Применить'), cls: 'primary', onClick: save },
  ]);
}
