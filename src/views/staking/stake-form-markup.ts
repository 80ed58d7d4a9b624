/**
 * Renders the stake form in groups of fields. A group without fields still gets an element, so that the other groups
 * keep their places and aren't replaced when the form is updated.
 */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { renderButtonBesideLabel, renderOptionElements } from '../../forms/fields/form-fields';
import type { NumberField } from '../../forms/fields/number-field';
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderStakingCalculator } from './staking-calculator';
import { type StakeEditorModel, listStakeableAssets, STAKE_TERMS } from './stake-editor';
import { renderStakingProductList } from './product-list';
import { formatDayCount, renderStakeLogo, formatUnits } from './stake-texts';
import { renderSegmentedControl, renderChoiceChips, renderToggleSwitch } from '../../foundation/ui/choices';

const PAYOUT_PERIODS = [
  ['D', 'Ежедневно'],
  ['W', 'Еженедельно'],
  ['M', 'Ежемесячно'],
  ['Y', 'Ежегодно'],
  ['N', 'Свой'],
] as const;

function renderChoice(label: string, control: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}</span>${control}</div>`;
}

function renderBoxedField(label: string, control: Markup, isFixed = false): Markup {
  return html`<label class="field"><span class="field-l">${label}</span><span class="in ${isFixed && 'auto'}">${control}</span></label>`;
}

function renderNumberField(
  field: NumberField,
  label: string,
  { more: labelExtra, unit, under: hint }: { more?: MarkupPart; unit?: string; under?: MarkupPart } = {},
): Markup {
  return html`<div class="field"><div class="field-l"><label for="${field.id}">${label}</label>${labelExtra}</div>${field.renderInput({ label, unit })}${hint}</div>`;
}

function renderChangeMode({ edit }: StakeEditorModel): MarkupPart {
  if (!edit?.isRunning) return null;
  const modes = [
    ['today', T('С сегодняшнего дня')],
    ['fix', T('Исправить с начала')],
  ] as const;
  const effect = edit.fromToday
    ? T('Начисленное до сегодня остаётся по старым условиям, дальше — по новым. Изменение попадёт в историю.')
    : T('Весь стейкинг пересчитается с даты начала, как будто условия были такими сразу.');
  return renderChoice(
    T('Изменения'),
    html`${renderSegmentedControl(modes, edit.fromToday ? 'today' : 'fix', 'apply')}<p class="hint">${effect}</p>`,
  );
}

function renderAssetAndExchange({ draft, edit }: StakeEditorModel): Markup {
  const isFixed = Boolean(edit?.fromToday);
  const assets = listStakeableAssets().map(({ id, ticker }) => ({ value: id, text: ticker }));
  const list = renderOptionElements(assets, draft.asset, engine.asset(draft.asset)?.ticker);
  const asset = html`${renderStakeLogo(draft.asset, 'sm')}<select data-f="asset" aria-label="${T('Актив')}" ${isFixed && html`disabled`}>${list}</select>${!isFixed && icon('chevD')}`;
  const exchange = html`<select data-f="ex" aria-label="${T('Биржа')}">${vc.exOptions(draft.ex, true)}</select>${icon('chevD')}`;
  return html`<div class="two">${renderBoxedField(T('Актив'), asset, isFixed)}${renderBoxedField(T('Биржа'), exchange)}</div>`;
}

function renderAmounts(editor: StakeEditorModel, availableUnits: number): Markup {
  const { draft, apr } = editor;
  const hint = html`<p class="hint">${T('Доступно: {q}', { q: formatUnits(availableUnits, draft.asset) })}</p>`;
  const yearlyLabel = html`<small>${T('годовых')}</small>`;
  const readonlyRate = html`<div class="field"><div class="field-l"><label for="${apr.id}">${T('Процент')}</label>${yearlyLabel}</div>
    <div class="in auto"><input id="${apr.id}" class="num" readonly><span class="unit">%</span></div></div>`;
  return html`<div class="two">${renderNumberField(editor.qty, T(choosePhraseForAmbiguousWord('Депозит', 'Сумма в стейкинге')), { more: renderButtonBesideLabel('all', T('Всё')), under: hint })}
    ${draft.src ? readonlyRate : renderNumberField(apr, T('Процент'), { more: yearlyLabel, unit: '%' })}</div>`;
}

function renderRateSource(editor: StakeEditorModel): MarkupPart {
  if (editor.draft.ex !== 'mexc') return null;
  const modes = [
    ['manual', T('Вручную')],
    ['mexc', T('С биржи')],
  ] as const;
  const { usesExchangeRate: fromExchange } = editor;
  return [
    renderChoice(T('Ставка'), renderSegmentedControl(modes, fromExchange ? 'mexc' : 'manual', 'rate')),
    fromExchange && renderStakingProductList(editor),
  ];
}

function formatTermOption(term: number): string {
  if (term === 0) return T('Бессрочно');
  return term === 365 ? T('1 год') : formatDayCount(term);
}

function renderTerm(editor: StakeEditorModel): MarkupPart {
  const terms = [...STAKE_TERMS.map((term) => [term, formatTermOption(term)] as const), ['own', T('Свой')] as const];
  const renewal = html`<div class="set"><span><b>${T('Автопродление')}</b><small>${T('Когда срок закончится, стейкинг начнётся заново на тот же срок')}</small></span>
    ${renderToggleSwitch(Boolean(editor.draft.autoRenew), 'renew', T('Автопродление'))}</div>`;
  const endlessHint = html`<p class="hint">${T('Бессрочный стейкинг не нужно продлевать: награды идут, пока вы его не завершите.')}</p>`;
  return [
    renderChoice(T('Срок блокировки'), renderChoiceChips(terms, editor.isCustomTerm ? 'own' : editor.termDays, 'term')),
    editor.isCustomTerm && renderNumberField(editor.term, T('Дней блокировки')),
    editor.termDays > 0 ? renewal : endlessHint,
  ];
}

function renderPayouts({ draft, every }: StakeEditorModel): MarkupPart {
  const periods = PAYOUT_PERIODS.map(([code, name]) => [code, T(name)] as const);
  return [
    renderChoice(T('Выплата процента'), renderChoiceChips(periods, draft.payout, 'payout')),
    draft.payout === 'N' && renderNumberField(every, T('Каждые, дней')),
  ];
}

function renderInterest({ draft }: StakeEditorModel): Markup {
  const kinds = [
    ['compound', T('Сложный процент')],
    ['simple', T('Фиксированный')],
  ] as const;
  return renderChoice(
    T('Начисление'),
    renderSegmentedControl(kinds, draft.compound ? 'compound' : 'simple', 'interest'),
  );
}

function renderStartAndNote({ edit }: StakeEditorModel): Markup {
  const isFixed = Boolean(edit?.fromToday);
  const start = html`<input type="date" data-f="start" ${isFixed && html`readonly`}>${!isFixed && icon('calendar')}`;
  const note = html`<input data-f="note" autocomplete="off" placeholder="${T('например, Bybit Earn')}">`;
  return html`<div class="two stk-start">${renderBoxedField(T('Дата начала'), start, isFixed)}${renderBoxedField(T('Комментарий'), note)}</div>`;
}

export function renderStakeForm(editor: StakeEditorModel): Markup {
  const { available: availableUnits } = editor;
  const groups = [
    renderChangeMode(editor),
    renderAssetAndExchange(editor),
    renderAmounts(editor, availableUnits),
    renderRateSource(editor),
    renderTerm(editor),
    renderPayouts(editor),
    renderInterest(editor),
    renderStartAndNote(editor),
    renderStakingCalculator(editor.record, availableUnits),
  ];
  return html`<div class="form stk-form">${groups.map((group) => html`<div class="stk-group">${group}</div>`)}</div>`;
}
