/** The journal's filter by type of operation: its options, and the check whether a record matches the selected one. */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { OperationType } from '../../../diary/types';

/**
 * The options of the journal's type filter, in the order in which they are shown. Each has a key and a Russian label.
 */
export const TYPE_FILTER: readonly (readonly [key: string, phrase: string])[] = Object.entries({
  buy: 'Покупки',
  sell: 'Продажи',
  transfer: 'Конвертации',
  deposit: 'Пополнения',
  withdraw: 'Выводы',
  income: 'Доходы',
  loss: 'Убытки',
  stake: 'Стейкинг',
  realloc: 'Перераспределения',
  adjust: 'Корректировки',
  compose: 'Изменения состава',
  valuation: 'Оценки',
  note: 'Заметки',
} satisfies Record<OperationType | 'stake', string>);

type Typed = { readonly type: string };

/** Whether a record has the type that was selected in the filter. The key "stake" stands for all records of stakes. */
export function isRecordOfSelectedType({ type }: Typed, key: string): boolean {
  return key === 'stake' ? type === 'stake-end' || type === 'stake-change' : type === key;
}

/**
 * The options of the type filter, with the number of records of each type. The selected type stays in the list even if
 * no record of it is left.
 */
export function renderTypeFilterOptions(records: readonly Typed[], selected?: string | null): Markup {
  const chosen = selected || 'all';
  const option = (key: string, label: string): Markup =>
    html`<option value="${key}" ${key === chosen && html`selected`}>${label}</option>`;
  const choices = TYPE_FILTER.map(([key, phrase]) => {
    const count = records.filter((record) => isRecordOfSelectedType(record, key)).length;
    return (count > 0 || key === chosen) && option(key, `${T(phrase)} (${count})`);
  });
  return html`${option('all', T('Все операции ({n})', { n: records.length }))}${choices}`;
}
