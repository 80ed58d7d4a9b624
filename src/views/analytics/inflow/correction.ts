/**
 * A form that corrects how much of an operation or of an imported report counts as inflow, or adds an amount to the
 * inflow. The correction changes no other figure of the diary.
 */
import { getOperationTitle } from '../../../app/kit/operations/texts';
import { saveDiaryNow } from '../../../app/save';
import { engine } from '../../../diary/engine';
import type { FlowItem } from '../../../diary/ledger/flows';
import { sumpf } from '../../../app/sumpf';
import type { Day, InflowEdits } from '../../../diary/types';
import { refuseManualEntryIfLocked } from '../../../forms/manual-entry';
import { hasValidDayFormat } from '../../../forms/draft/operation-time';
import { type NumberField, NumberFields } from '../../../forms/fields/number-field';
import { createNumberFormatter } from '../../../forms/fields/number-format';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { SheetButton } from '../../../foundation/ui/sheets/sheets';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';
import { $, createElementFromMarkup } from '../../../foundation/ui/elements';
import { getToday } from '../../../foundation/time/days';
import { formatDate } from '../../../foundation/time/date-text';
import { formatMoney } from '../../../foundation/text/money';
import { createUniqueId } from '../../../foundation/helpers';

const HALF_A_CENT = 0.005;
const TITLES = { baseline: 'Поправка итога Excel', manual: 'Поправка притока', excel: 'День из Excel-отчёта', op: '' };

type ApplyEdit = (edits: InflowEdits) => void;

export function getInflowTitle({ op, kind }: FlowItem): string {
  return op ? getOperationTitle(op) : T(TITLES[kind]);
}

function createItemEdit({ key, orig }: FlowItem, dollars: number): ApplyEdit {
  return ({ items }) => {
    if (Math.abs(dollars - orig) < HALF_A_CENT) delete items[key];
    else items[key] = dollars;
  };
}

function createManualEdit(id: string | undefined, fields: { d: Day; v: number; note: string }): ApplyEdit {
  return ({ extra }) => {
    const existing = extra.find((one) => one.id === id);
    if (existing) Object.assign(existing, fields);
    else extra.push({ id: createUniqueId(), ...fields, t: Date.now() });
  };
}

function renderAmountField(amount: NumberField): Markup {
  const label = T('Сумма в «Притоке», $');
  return html`<div class="field"><div class="field-l"><label for="${amount.id}">${label}</label><small>${T('минус — вывод')}</small></div>${amount.renderInput({ label, money: '$' })}</div>`;
}

function renderItemFields(item: FlowItem, amount: NumberField): Markup {
  const originalText = T('Сначала было: {v}', { v: formatMoney(item.orig, 'USD') });
  return html`<p class="sub">${getInflowTitle(item)} · ${formatDate(item.d)}<br>${originalText}</p>${renderAmountField(amount)}`;
}

function renderManualFields(day: Day, note: string, amount: NumberField): Markup {
  return html`<label class="field"><span class="field-l">${T('Дата')}</span><span class="in">
      <input type="date" name="day" value="${day}" max="${getToday()}">${icon('calendar')}</span></label>
    ${renderAmountField(amount)}
    <label class="field"><span class="field-l">${T('Комментарий')}</span><span class="in">
      <input name="note" autocomplete="off" value="${note}" placeholder="${T('необязательно')}"></span></label>`;
}

/**
 * Opens the form that corrects an inflow item. If `item` is undefined, the form adds a new correction, whose date is
 * `defaultDay` until the user changes it.
 */
export function openInflowCorrectionSheet(item: FlowItem | undefined, defaultDay: Day, onSaved: () => void): void {
  // A combined portfolio takes its corrections from its members whenever it is rebuilt, so a correction made here would
  // be lost.
  if (sumpf.isSum() && refuseManualEntryIfLocked()) return;
  const computedItem = item?.kind === 'manual' ? undefined : item;
  const form = createElementFromMarkup(html`<div class="form"></div>`);
  const numberFields = new NumberFields(form, draw);
  const amount = numberFields.add(item?.flow ?? null, createNumberFormatter(2));
  const readField = (name: string): string => $<HTMLInputElement>(`[name="${name}"]`, form)?.value.trim() ?? '';

  function draw(): void {
    const fields = computedItem
      ? renderItemFields(computedItem, amount)
      : renderManualFields(item?.d ?? defaultDay, item?.note ?? '', amount);
    const scope = T(
      'Меняется только карточка «Приток денежных средств»: операции, история и доходность остаются как есть.',
    );
    numberFields.draw(html`${fields}<p class="hint">${scope}</p>`);
  }

  function commit(edit: ApplyEdit): void {
    edit(engine.inflowEdits());
    sheet.close();
    void saveDiaryNow(T('Приток исправлен'));
    onSaved();
  }

  function saveForm(): void {
    const v = amount.value;
    const d = readField('day');
    if (v === null || !Number.isFinite(v)) toast(T('Укажите сумму'), 'err');
    else if (computedItem) commit(createItemEdit(computedItem, v));
    else if (!hasValidDayFormat(d) || d > getToday()) toast(T('Укажите дату'), 'err');
    else commit(createManualEdit(item?.id, { d, v, note: readField('note') }));
  }

  function remove(): void {
    commit((edits) => (edits.extra = edits.extra.filter(({ id }) => id !== item?.id)));
  }

  const possibleButtons: (SheetButton | false | undefined)[] = [
    item && !computedItem && { text: T('Удалить'), cls: 'danger', icon: 'trash', onClick: remove },
    computedItem?.edited && {
      text: T('Как было'),
      icon: 'refresh',
      onClick: () => commit(createItemEdit(computedItem, computedItem.orig)),
    },
    computedItem && {
      text: T('Не учитывать'),
      icon: 'close',
      onClick: () => commit(({ items }) => (items[computedItem.key] = 0)),
    },
    { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: saveForm },
  ];
  const buttons = possibleButtons.filter((button) => typeof button === 'object');
  draw();
  const sheet = openSheet({
    title: T(computedItem ? 'Сумма в «Притоке»' : 'Поправка притока'),
    body: form,
    buttons,
    stack: buttons.length > 2,
  });
}
