/** The fields of the operation form for each type of operation. */
import { engine } from '../../diary/engine';
import { isIncomingOperationType, type ManualOperationType, isLossOperation } from '../../diary/ledger/operations';
import type { OperationType } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { renderAssetIcon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isBuiltinStablecoinOption } from '../draft/built-in-stablecoins';
import { getAmountCurrencies } from '../draft/amount-currencies';
import {
  type TypedAmount,
  type AmountField,
  findAsset,
  getUnitsInLedger,
  isToday,
  isTrade,
} from '../draft/operation-draft';
import {
  type AmountFieldOptions,
  renderAutomaticValueBadge,
  type FormFields,
  renderButtonBesideLabel,
  renderOptionElements,
} from '../fields/form-fields';
import { getSelectableAssets, getSelectableBuiltinStablecoins } from '../draft/draft-defaults';
import type { OperationFormState } from '../fields/operation-form-state';
import {
  renderAssetOptions,
  type CategorySelectOptions,
  renderCategoryOptions,
  sortHeldAssetsFirst,
} from '../fields/select-options';
import {
  getDefaultFiatDepositCurrency,
  getFiatDepositCurrencyLabel,
  getFiatDepositCurrency,
  calculateMissingDepositExchangeRate,
  calculateUnitsReceivedForFiat,
} from '../draft/fiat-deposit';
import { createNumberFormatter, formatNumberForInput, formatPriceForInput } from '../fields/number-format';
import { calculateConvertedUnits } from '../draft/final-amounts';
import { getCashFundCategoryAtTime, listManuallyValuedCategories } from '../draft/payment';
import { getCategoryValueBeforeOperation } from '../draft/shortage';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { renderEarlierPurchaseHint, renderTradeAmountFields, renderFeeAndPaymentFields } from '../fields/trade-fields';
import { renderChoiceChips, renderSegmentedControl, renderSwitchRow } from '../../foundation/ui/choices';
import { formatQuantity } from '../../foundation/text/numbers';
import { formatMoney, getCurrencySign } from '../../foundation/text/money';

/**
 * The operation types that have a tab in the form for a new operation. The tab for `realloc` is hidden while categories
 * are switched off.
 */
const OPERATION_TABS = Object.keys({
  buy: true,
  sell: true,
  transfer: true,
  deposit: true,
  withdraw: true,
  income: true,
  loss: true,
  realloc: true,
  adjust: true,
} satisfies Record<ManualOperationType, true>) as ManualOperationType[];

export function renderOperationTypeTabs({ context, draft }: OperationFormState): Markup {
  if (context.edited) return html`<p><span class="badge">${T(engine.OP_TYPES[draft.type])}</span></p>`;
  const shown = OPERATION_TABS.filter((type) => context.catsOn || type !== 'realloc');
  return renderChoiceChips(
    shown.map((type) => [type, T(engine.OP_TYPES[type])] as const),
    draft.type,
    'tab',
  );
}

const renderCurrentValue = (v: string): Markup => html`<p class="hint">${T('Сейчас: {v}', { v })}</p>`;

const renderHint = (text: string): Markup => html`<p class="hint">${text}</p>`;

/** Renders the icon of the asset that is selected in a field, or nothing if no asset is selected. */
function renderAssetBadge({ context }: OperationFormState, id: string | undefined): MarkupPart {
  const asset =
    findAsset(context, id) ??
    (isBuiltinStablecoinOption(id) ? engine.BUILTIN.find((one) => id.endsWith(one.id)) : null);
  return asset && renderAssetIcon(asset, 'sm');
}

function renderAssetField(formState: OperationFormState, label: string, withNew = false): Markup {
  const { fields, context, draft } = formState;
  const cat = context.catsOn ? draft.cat : undefined;
  const offered = getSelectableAssets(context, draft.type);
  const sorted = isTrade(draft) ? offered : sortHeldAssetsFirst(context, offered, cat);
  const list = renderAssetOptions(
    { assets: sorted, builtins: getSelectableBuiltinStablecoins(context, draft.type), withNew },
    draft.asset,
  );
  return fields.select('asset', label, list, draft.asset, renderAssetBadge(formState, draft.asset));
}

function renderCategoryField({ fields, context, draft }: OperationFormState, list?: CategorySelectOptions): MarkupPart {
  return (
    context.catsOn && fields.select('cat', T('Категория'), renderCategoryOptions(context, draft.cat, list), draft.cat)
  );
}

/**
 * Options with which the category field lists the categories that hold the selected asset, and how many units each of
 * them holds.
 */
const getHoldingCategoryOptions = ({ draft }: OperationFormState): CategorySelectOptions => ({
  onlyHoldingAsset: draft.asset,
  unitsOfAsset: draft.asset,
});

/** Renders fields side by side. A single field gets the full width. */
function renderSideBySide(...parts: MarkupPart[]): Markup {
  const presentFields = parts.filter(Boolean);
  return presentFields.length > 1 ? html`<div class="two">${presentFields}</div>` : html`${presentFields}`;
}

function renderTradeFields(formState: OperationFormState): Markup {
  const { draft } = formState;
  const isSale = draft.type === 'sell';
  const labels = { qty: T('Количество'), price: T('Цена, $'), sum: T('Сумма, $') };
  return html`
    ${renderSideBySide(renderAssetField(formState, T('Актив'), true), renderCategoryField(formState, isSale ? getHoldingCategoryOptions(formState) : { withNew: true }))}
    ${renderTradeAmountFields(formState, { labels, more: { qty: isSale && renderButtonBesideLabel('all', T('Всё')), price: renderButtonBesideLabel('market', T('Рынок')) } })}
    ${renderFeeAndPaymentFields(formState, getAssetTickerOrId(draft.asset))}`;
}

const MOVEMENT_TEXTS = {
  deposit: { qty: 'Количество', hint: 'Внешнее пополнение не считается доходом.' },
  withdraw: { qty: 'Количество', hint: 'Вывод из портфеля не считается убытком.' },
  income: { qty: 'Получено', hint: 'Стейкинг, проценты, дивиденды: количество увеличится, сумма войдёт в доходность.' },
  loss: {
    qty: 'Потеряно',
    hint: 'Комиссия, ликвидация, убыток бота, потеря на бирже: количество уменьшится, сумма войдёт в доходность со знаком минус (это не вывод).',
  },
};

function renderCoinAmountFields(
  { fields, context, draft }: OperationFormState,
  type: keyof typeof MOVEMENT_TEXTS,
): Markup {
  const text = MOVEMENT_TEXTS[type];
  const market = formatPriceForInput(context.price(draft.asset ?? '')) || '—';
  return html`<div class="two">
      ${fields.amount('qty', T(text.qty), draft.qty, { more: isLossOperation({ type }) && renderButtonBesideLabel('all', T('Всё')) })}
      ${fields.amount('price', T('Цена, $'), draft.price, { format: formatPriceForInput, placeholder: market, hint: T('для учёта'), more: renderButtonBesideLabel('market', T('Рынок')) })}</div>
    ${renderHint(T(text.hint))}`;
}

/** Renders an amount field. While the field is empty, it shows `result`, which is calculated from other fields. */
function renderComputedAmount(
  fields: FormFields,
  key: AmountField,
  label: string,
  value: TypedAmount,
  result: string,
  options: AmountFieldOptions = {},
): Markup {
  const isEmpty = value == null;
  return fields.amount(key, label, value, {
    ...options,
    placeholder: result,
    auto: isEmpty,
    more: [options.more, renderAutomaticValueBadge(isEmpty)],
  });
}

function renderFiatDepositFields({ fields, draft }: OperationFormState, cur: string): Markup {
  const names = { s: getCurrencySign(cur), t: getAssetTickerOrId(draft.asset) };
  const rate = calculateMissingDepositExchangeRate(draft);
  const rateField = fields.amount('rubRate', T('Курс, {s} за 1 {t}', names), draft.rubRate, {
    format: formatPriceForInput,
    placeholder: formatPriceForInput(rate) || '0',
    auto: rate !== null,
    more: [renderButtonBesideLabel('rate', T('Рынок')), renderAutomaticValueBadge(rate !== null)],
  });
  return html`<div class="two">
      ${fields.amount('rub', T('Сумма, {s}', names), draft.rub, { format: createNumberFormatter(2), hint: T('всего списано') })}
      ${rateField}
      ${fields.amount('rubFee', T('Комиссия, {s}', names), draft.rubFee, { format: createNumberFormatter(2) })}
      ${renderComputedAmount(fields, 'qty', T('Получено, {t}', names), draft.qty, formatNumberForInput(calculateUnitsReceivedForFiat(draft), 6) || T('авто'))}</div>
    ${renderHint(T('Получено = (сумма − комиссия) ÷ курс. Впишите сумму и курс — или сумму и сколько пришло на самом деле: курс посчитается сам. В учёт пополнение идёт в долларах по цене монеты, а сумма в валюте и курс сохраняются — по ним считается валютная переоценка.'))}`;
}

function renderDepositCurrencyChoice({ context, draft }: OperationFormState): Markup {
  const stored = context.edited && getFiatDepositCurrency(context.edited.stored);
  const national = getFiatDepositCurrency(draft) ?? stored ?? getDefaultFiatDepositCurrency();
  const paidIn = renderSegmentedControl(
    [
      ['', T('Монетами')],
      [national, getFiatDepositCurrencyLabel(national)],
    ],
    getFiatDepositCurrency(draft) ?? '',
    'cur',
  );
  return html`<div class="field"><div class="field-l">${T('Чем пополняете')}</div>${paidIn}</div>`;
}

function renderMovementFields(formState: OperationFormState, type: keyof typeof MOVEMENT_TEXTS): Markup {
  const cur = getFiatDepositCurrency(formState.draft);
  const isIncoming = isIncomingOperationType(type);
  return html`${type === 'deposit' && renderDepositCurrencyChoice(formState)}
    ${renderSideBySide(renderAssetField(formState, T(cur ? 'Что купили' : 'Актив'), isIncoming), renderCategoryField(formState, isIncoming ? { withNew: true } : getHoldingCategoryOptions(formState)))}
    ${cur ? renderFiatDepositFields(formState, cur) : renderCoinAmountFields(formState, type)}`;
}

const CONVERSION_HINTS = {
  today:
    'Продажа и покупка одной операцией: например, BTC → USDT или USDT → ETH. «Зачислить» считается по текущим ценам — впишите, сколько пришло на самом деле, если иначе.',
  earlier: 'Один актив меняется на другой одной операцией, например BTC → USDT.',
};

function transfer(formState: OperationFormState): Markup {
  const { fields, context, draft } = formState;
  const others = getSelectableAssets(context, 'transfer').filter(({ id }) => id !== draft.asset);
  const received = renderAssetOptions({ assets: others, builtins: context.builtins, withNew: true }, draft.toAsset);
  return html`${renderSideBySide(renderAssetField(formState, T('Отдаю')), fields.select('toAsset', T('Получаю'), received, draft.toAsset, renderAssetBadge(formState, draft.toAsset)))}
    ${renderCategoryField(formState, getHoldingCategoryOptions(formState))}
    <div class="two">${fields.amount('qty', T('Списать'), draft.qty, { more: renderButtonBesideLabel('all', T('Всё')) })}
      ${renderComputedAmount(fields, 'toQty', T('Зачислить'), draft.toQty, formatNumberForInput(calculateConvertedUnits(context, draft), 6) || T('авто'))}</div>
    ${renderHint(T(isToday(context, draft.d) ? CONVERSION_HINTS.today : CONVERSION_HINTS.earlier))}`;
}

function renderCategoryNames(cats: readonly string[], value: string | undefined): Markup {
  return renderOptionElements(
    cats.map((name) => ({ value: name, text: T(name) })),
    value,
    value && T(value),
  );
}

function realloc({ fields, context, draft }: OperationFormState): Markup {
  const { cats, before } = context;
  const full = cats.filter(
    (name) =>
      name === draft.fromCat || Object.values(before.alloc[name]?.a ?? {}).some((units) => units > UNIT_EPSILON),
  );
  const fromAndTo = renderSideBySide(
    fields.select('fromCat', T('Из категории'), renderCategoryNames(full, draft.fromCat), draft.fromCat),
    fields.select('toCat', T('В категорию'), renderCategoryNames(cats, draft.toCat), draft.toCat),
  );
  return html`${fromAndTo}
    ${fields.amount('value', T('Сумма, $'), draft.value, { format: createNumberFormatter(2) })}
    ${renderHint(T('Например, перевели 100 $ из «Валютного фонда» в «Торговый бот». Общая стоимость портфеля не меняется.'))}`;
}

function adjust(formState: OperationFormState): Markup {
  const { fields, context, draft } = formState;
  const byCategory = context.catsOn && !(context.edited && !draft.cat);
  // A correction that was stored with a category sets the quantity there, even while categories are switched off.
  const label = draft.cat ? T('Фактическое количество в «{c}»', { c: T(draft.cat) }) : T('Фактическое количество');
  const inReturn = renderSwitchRow(
    !draft.asFlow,
    'flow',
    T('Учитывать в доходности'),
    T(
      draft.asFlow
        ? 'Разница считается пополнением или выводом по рыночной цене и попадёт в «Приток».'
        : 'Разница войдёт в доход или убыток дня и в среднюю цену покупки.',
    ),
  );
  return html`${renderSideBySide(byCategory && renderCategoryField(formState), renderAssetField(formState, T('Актив')))}
    ${fields.amount('value', label, draft.value, { note: renderCurrentValue(`${formatQuantity(getUnitsInLedger(context.before, draft.asset, draft.cat))} ${getAssetTickerOrId(draft.asset)}`) })}
    ${inReturn}`;
}

function valuation({ fields, context, draft }: OperationFormState): Markup {
  const asIncome = renderSwitchRow(
    draft.income === true,
    'income',
    T('Разница — это доход'),
    T(
      'Разница меняет USDT в этой категории и входит в доходность дня. Выключено — она берётся из «Валютного фонда» или возвращается в него.',
    ),
  );
  return html`${fields.select('cat', T('Категория'), renderCategoryNames(listManuallyValuedCategories(context, draft), draft.cat), draft.cat)}
    ${fields.amount('value', T('Новая стоимость, $'), draft.value, { format: createNumberFormatter(2), note: renderCurrentValue(formatMoney(getCategoryValueBeforeOperation(context, draft.cat))) })}
    ${asIncome}`;
}

const DIFFERENCE_SOURCE_HINTS = {
  fund: 'Разница взята из «Валютного фонда» или возвращена в него, итог портфеля не меняется.',
  income: 'Разница войдёт в доходность дня как прибыль или убыток.',
  ext: 'Разница считается пополнением или выводом и не влияет на доходность.',
};

function compose({ context, draft }: OperationFormState): Markup {
  const choices = [
    ['fund', T('Валютный фонд')],
    ['income', T('Доход')],
    ['ext', T('Внешние')],
  ] as const;
  // The cash fund can't pay for its own change, so the ledger counts that money as coming from outside.
  const isCashFund = draft.cat === getCashFundCategoryAtTime(context, draft);
  const source = isCashFund && draft.source !== 'income' ? 'ext' : (draft.source ?? 'fund');
  const partRows = Object.entries(draft.changed ?? draft.parts ?? {}).map(
    ([id, units]) => html`<div><dt>${getAssetTickerOrId(id)}</dt><dd class="num">${formatQuantity(units)}</dd></div>`,
  );
  const sources = renderSegmentedControl(isCashFund ? choices.slice(1) : choices, source, 'source');
  return html`<dl class="slip">${partRows}</dl>
    <div class="field"><div class="field-l">${T('Откуда разница')}</div>${sources}</div>
    ${renderHint(T(DIFFERENCE_SOURCE_HINTS[source]))}
    ${renderHint(T('Состав «{c}» меняется на вкладке «Портфель». Удалите операцию, чтобы отменить изменение.', { c: T(draft.cat ?? '') }))}`;
}

const FIELDS_BY_TYPE: Record<OperationType, (formState: OperationFormState) => MarkupPart> = {
  buy: renderTradeFields,
  sell: renderTradeFields,
  transfer,
  deposit: (formState) => renderMovementFields(formState, 'deposit'),
  withdraw: (formState) => renderMovementFields(formState, 'withdraw'),
  income: (formState) => renderMovementFields(formState, 'income'),
  loss: (formState) => renderMovementFields(formState, 'loss'),
  realloc,
  adjust,
  valuation,
  compose,
  note: () => null,
};

export function renderOperationFields(formState: OperationFormState): Markup {
  const { fields, context, draft } = formState;
  fields.currencies = getAmountCurrencies(context, draft);
  const own = FIELDS_BY_TYPE[draft.type](formState);
  const when = fields.dayAndTime(draft.d, draft.time, { note: renderEarlierPurchaseHint(context, draft) });
  if (draft.type === 'note') {
    return html`<div class="two">${when}</div>${fields.textArea('note', T('Текст заметки'), draft.note, T('Что произошло…'))}`;
  }
  return html`${own}<div class="when">${when}${fields.text('note', T('Комментарий'), draft.note, T('необязательно'))}</div>`;
}
