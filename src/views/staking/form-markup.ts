/**
 * Renders the fields of the stake form. An empty group keeps its element, so that an update doesn't replace the other
 * groups.
 */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { renderLabelButton, options } from '../../forms/fields/fields';
import type { NumberField } from '../../forms/fields/number-field';
import { disambiguate, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderStakingCalculator } from './calculator';
import { type StakeEditor, listStakeableAssets, TERMS } from './editor';
import { renderProductList } from './products';
import { days, mark, qty } from './words';
import { seg, chips, toggle } from '../../foundation/ui/choices';

/**
 * The codes are the values compared with draft.payout, so they can't be renamed here alone. The
 * names stay untranslated in this constant and go through T on each render. N is the code that
 * opens the field for an interval in days.
 */
const PAY = [
  ['D', 'Ежедневно'],
  ['W', 'Еженедельно'],
  ['M', 'Ежемесячно'],
  ['Y', 'Ежегодно'],
  ['N', 'Свой'],
] as const;

/**
 * The caption is a plain span because the control can hold several buttons. A single input goes
 * through boxed, whose label element makes a click on the caption reach it.
 */
function choice(label: string, control: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}</span>${control}</div>`;
}

/**
 * isFixed only changes the look of the box. The caller must also make the control itself disabled
 * or readonly.
 */
function boxed(label: string, control: Markup, isFixed = false): Markup {
  return html`<label class="field"><span class="field-l">${label}</span><span class="in ${isFixed && 'auto'}">${control}</span></label>`;
}

/**
 * The label is tied to the input by id instead of wrapping it, so that an extra such as the button
 * for the whole amount stays outside the label and keeps its own click.
 */
function number(
  field: NumberField,
  label: string,
  { more: labelExtra, unit, under: hint }: { more?: MarkupPart; unit?: string; under?: MarkupPart } = {},
): Markup {
  return html`<div class="field"><div class="field-l"><label for="${field.id}">${label}</label>${labelExtra}</div>${field.renderInput({ label, unit })}${hint}</div>`;
}

/**
 * A new stake has no edit and so no choice to make here. The same fromToday flag selects the
 * highlighted mode and the hint, and it also locks the asset and the start date further down.
 */
function changes({ edit }: StakeEditor): MarkupPart {
  if (!edit?.working) return null;
  const modes = [
    ['today', T('С сегодняшнего дня')],
    ['fix', T('Исправить с начала')],
  ] as const;
  const effect = edit.fromToday
    ? T('Начисленное до сегодня остаётся по старым условиям, дальше — по новым. Изменение попадёт в историю.')
    : T('Весь стейкинг пересчитается с даты начала, как будто условия были такими сразу.');
  return choice(
    T('Изменения'),
    html`${seg(modes, edit.fromToday ? 'today' : 'fix', 'apply')}<p class="hint">${effect}</p>`,
  );
}

/**
 * With a change from today the asset is fixed, matching applyFromToday in the editor, which
 * restores the old one. The exchange stays selectable in both modes.
 */
function place({ draft, edit }: StakeEditor): Markup {
  const isFixed = Boolean(edit?.fromToday);
  const assets = listStakeableAssets().map(({ id, ticker }) => ({ value: id, text: ticker }));
  // The ticker of the current asset is passed separately because an edited stake may hold an asset
  // that is no longer among the stakeable ones.
  const list = options(assets, draft.asset, engine.asset(draft.asset)?.ticker);
  // A select has no readonly state in HTML, so it is disabled instead.
  const asset = html`${mark(draft.asset, 'sm')}<select data-f="asset" aria-label="${T('Актив')}" ${isFixed && html`disabled`}>${list}</select>${!isFixed && icon('chevD')}`;
  const exchange = html`<select data-f="ex" aria-label="${T('Биржа')}">${vc.exOptions(draft.ex, true)}</select>${icon('chevD')}`;
  return html`<div class="two">${boxed(T('Актив'), asset, isFixed)}${boxed(T('Биржа'), exchange)}</div>`;
}

function amounts(editor: StakeEditor, availableUnits: number): Markup {
  const { draft, apr } = editor;
  const hint = html`<p class="hint">${T('Доступно: {q}', { q: qty(availableUnits, draft.asset) })}</p>`;
  const yearlyLabel = html`<small>${T('годовых')}</small>`;
  // This input takes over the id of the rate field, so its label still works. It is rendered
  // without a value, which has to be set on the element afterwards.
  const readonlyRate = html`<div class="field"><div class="field-l"><label for="${apr.id}">${T('Процент')}</label>${yearlyLabel}</div>
    <div class="in auto"><input id="${apr.id}" class="num" readonly><span class="unit">%</span></div></div>`;
  // The rate becomes readonly only when a product has been chosen, not as soon as the exchange is
  // picked as the source. Until then draft.src is empty and the rate can be typed.
  return html`<div class="two">${number(editor.qty, T(disambiguate('Депозит', 'Сумма в стейкинге')), { more: renderLabelButton('all', T('Всё')), under: hint })}
    ${draft.src ? readonlyRate : number(apr, T('Процент'), { more: yearlyLabel, unit: '%' })}</div>`;
}

/**
 * Other exchanges get no switch, in line with the editor, which turns fromExchange off for them.
 * The product list appears below the switch only while the exchange is the source.
 */
function rateSource(editor: StakeEditor): MarkupPart {
  if (editor.draft.ex !== 'mexc') return null;
  const modes = [
    ['manual', T('Вручную')],
    ['mexc', T('С биржи')],
  ] as const;
  const { fromExchange } = editor;
  return [
    choice(T('Ставка'), seg(modes, fromExchange ? 'mexc' : 'manual', 'rate')),
    fromExchange && renderProductList(editor),
  ];
}

function termName(term: number): string {
  if (term === 0) return T('Бессрочно');
  return term === 365 ? T('1 год') : days(term);
}

/**
 * The highlighted chip follows isCustomTerm before the number of days. A stored term of 45 is not
 * in TERMS, so the own chip is lit and the day field shown; a term of 30 lights its own chip. An
 * empty day field counts as 0 days and therefore brings up the hint for endless staking instead of
 * the renewal switch.
 */
function lock(editor: StakeEditor): MarkupPart {
  const terms = [...TERMS.map((term) => [term, termName(term)] as const), ['own', T('Свой')] as const];
  const renewal = html`<div class="set"><span><b>${T('Автопродление')}</b><small>${T('Когда срок закончится, стейкинг начнётся заново на тот же срок')}</small></span>
    ${toggle(Boolean(editor.draft.autoRenew), 'renew', T('Автопродление'))}</div>`;
  const endlessHint = html`<p class="hint">${T('Бессрочный стейкинг не нужно продлевать: награды идут, пока вы его не завершите.')}</p>`;
  return [
    choice(T('Срок блокировки'), chips(terms, editor.isCustomTerm ? 'own' : editor.days, 'term')),
    editor.isCustomTerm && number(editor.term, T('Дней блокировки')),
    editor.days > 0 ? renewal : endlessHint,
  ];
}

/**
 * The interval field is shown only for the code N, though the editor keeps its value under the
 * other codes too.
 */
function payouts({ draft, every }: StakeEditor): MarkupPart {
  const periods = PAY.map(([code, name]) => [code, T(name)] as const);
  return [
    choice(T('Выплата процента'), chips(periods, draft.payout, 'payout')),
    draft.payout === 'N' && number(every, T('Каждые, дней')),
  ];
}

/**
 * A stake with no compound value is shown as simple interest.
 */
function interest({ draft }: StakeEditor): Markup {
  const kinds = [
    ['compound', T('Сложный процент')],
    ['simple', T('Фиксированный')],
  ] as const;
  return choice(T('Начисление'), seg(kinds, draft.compound ? 'compound' : 'simple', 'interest'));
}

/**
 * Neither input is given a value in the markup. The date is readonly under a change from today,
 * because past rewards depend on the start.
 */
function startAndNote({ edit }: StakeEditor): Markup {
  const isFixed = Boolean(edit?.fromToday);
  const start = html`<input type="date" data-f="start" ${isFixed && html`readonly`}>${!isFixed && icon('calendar')}`;
  const note = html`<input data-f="note" autocomplete="off" placeholder="${T('например, Bybit Earn')}">`;
  return html`<div class="two stk-start">${boxed(T('Дата начала'), start, isFixed)}${boxed(T('Комментарий'), note)}</div>`;
}

export function formMarkup(editor: StakeEditor): Markup {
  // The getter goes through the other running stakes on each read, so it is read once, and the
  // hint and the calculator share the same number.
  const { available: availableUnits } = editor;
  // A group that returns null still takes its place in this array, so the position of each wrapper
  // stays the same from one render to the next.
  const groups = [
    changes(editor),
    place(editor),
    amounts(editor, availableUnits),
    rateSource(editor),
    lock(editor),
    payouts(editor),
    interest(editor),
    startAndNote(editor),
    renderStakingCalculator(editor.record, availableUnits),
  ];
  return html`<div class="form stk-form">${groups.map((group) => html`<div class="stk-group">${group}</div>`)}</div>`;
}
