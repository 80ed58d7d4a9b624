/** The fields of the operation form for each type of operation. */
import { engine } from '../../diary/engine';
import { isIncomingType, type ManualOperationType, isLossOperation } from '../../diary/ledger/operations';
import type { OperationType } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { coin } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isBuiltin } from '../draft/built-in';
import { getAmountCurrencies } from '../draft/amount-currencies';
import { type Amount, type AmountKey, findAsset, heldIn, isToday, isTrade } from '../draft/draft';
import {
  type AmountFieldOptions,
  renderAutoBadge,
  type FormFields,
  renderLabelButton,
  options,
} from '../fields/fields';
import { getSelectableAssets, getSelectableBuiltins } from '../draft/defaults';
import type { OperationFormState } from '../fields/operation-form-state';
import {
  assetOptions,
  type CategorySelectOptions,
  renderCategoryOptions,
  sortHeldFirst,
} from '../fields/select-options';
import { depCur, depCurLabel, fiatOf, calculateDepositRate, calculateDepositUnits } from '../draft/fiat-deposit';
import { decimals, fmtIn, fmtPx } from '../fields/number-format';
import { calculateConversion } from '../draft/final-amounts';
import { getManualCategoriesAtTime } from '../draft/payment';
import { getCategoryValueBefore } from '../draft/shortage';
import { tickerOf } from '../draft/tickers';
import { renderEarlierPurchaseHint, renderTradeEquation, renderFeeAndPayment } from '../fields/trade-fields';
import { chips, seg, switchRow } from '../../foundation/ui/choices';
import { fmtQty } from '../../foundation/text/numbers';
import { formatMoney, curSym } from '../../foundation/text/money';

/** The types that the user can choose for a new operation. */
const TABS = Object.keys({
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

export function tabs({ ground: context, draft }: OperationFormState): Markup {
  if (context.edited) return html`<p><span class="badge">${T(engine.OP_TYPES[draft.type])}</span></p>`;
  const shown = TABS.filter((type) => context.catsOn || type !== 'realloc');
  return chips(
    shown.map((type) => [type, T(engine.OP_TYPES[type])] as const),
    draft.type,
    'tab',
  );
}

const now = (v: string): Markup => html`<p class="hint">${T('Сейчас: {v}', { v })}</p>`;

const hint = (text: string): Markup => html`<p class="hint">${text}</p>`;

/** The icon of the asset that is selected in a list. */
function badge({ ground: context }: OperationFormState, id: string | undefined): MarkupPart {
  const asset = findAsset(context, id) ?? (isBuiltin(id) ? engine.BUILTIN.find((one) => id.endsWith(one.id)) : null);
  return asset && coin(asset, 'sm');
}

function assetField(formState: OperationFormState, label: string, withNew = false): Markup {
  const { fields, ground: context, draft } = formState;
  const cat = context.catsOn ? draft.cat : undefined;
  const offered = getSelectableAssets(context, draft.type);
  const sorted = isTrade(draft) ? offered : sortHeldFirst(context, offered, cat);
  const list = assetOptions(
    { assets: sorted, builtins: getSelectableBuiltins(context, draft.type), withNew },
    draft.asset,
  );
  return fields.select('asset', label, list, draft.asset, badge(formState, draft.asset));
}

function categoryField(
  { fields, ground: context, draft }: OperationFormState,
  list?: CategorySelectOptions,
): MarkupPart {
  return (
    context.catsOn && fields.select('cat', T('Категория'), renderCategoryOptions(context, draft.cat, list), draft.cat)
  );
}

/** Offers only the categories that hold the asset, with their units. */
const fromHolders = ({ draft }: OperationFormState): CategorySelectOptions => ({
  holding: draft.asset,
  units: draft.asset,
});

/** Renders fields side by side. A single field gets the full width. */
function two(...parts: MarkupPart[]): Markup {
  const presentFields = parts.filter(Boolean);
  return presentFields.length > 1 ? html`<div class="two">${presentFields}</div>` : html`${presentFields}`;
}

function trade(formState: OperationFormState): Markup {
  const { draft } = formState;
  const isSale = draft.type === 'sell';
  const labels = { qty: T('Количество'), price: T('Цена, $'), sum: T('Сумма, $') };
  return html`
    ${two(assetField(formState, T('Актив'), true), categoryField(formState, isSale ? fromHolders(formState) : { withNew: true }))}
    ${renderTradeEquation(formState, { labels, more: { qty: isSale && renderLabelButton('all', T('Всё')), price: renderLabelButton('market', T('Рынок')) } })}
    ${renderFeeAndPayment(formState, tickerOf(draft.asset))}`;
}

const MOVED = {
  deposit: { qty: 'Количество', hint: 'Внешнее пополнение не считается доходом.' },
  withdraw: { qty: 'Количество', hint: 'Вывод из портфеля не считается убытком.' },
  income: { qty: 'Получено', hint: 'Стейкинг, проценты, дивиденды: количество увеличится, сумма войдёт в доходность.' },
  loss: {
    qty: 'Потеряно',
    hint: 'Комиссия, ликвидация, убыток бота, потеря на бирже: количество уменьшится, сумма войдёт в доходность со знаком минус (это не вывод).',
  },
};

function inCoins({ fields, ground: context, draft }: OperationFormState, type: keyof typeof MOVED): Markup {
  const text = MOVED[type];
  const market = fmtPx(context.price(draft.asset ?? '')) || '—';
  return html`<div class="two">
      ${fields.amount('qty', T(text.qty), draft.qty, { more: isLossOperation({ type }) && renderLabelButton('all', T('Всё')) })}
      ${fields.amount('price', T('Цена, $'), draft.price, { format: fmtPx, placeholder: market, hint: T('для учёта'), more: renderLabelButton('market', T('Рынок')) })}</div>
    ${hint(T(text.hint))}`;
}

/** An amount that is calculated from others as long as the user hasn't typed one. */
function computed(
  fields: FormFields,
  key: AmountKey,
  label: string,
  value: Amount,
  result: string,
  options: AmountFieldOptions = {},
): Markup {
  const isEmpty = value == null;
  return fields.amount(key, label, value, {
    ...options,
    placeholder: result,
    auto: isEmpty,
    more: [options.more, renderAutoBadge(isEmpty)],
  });
}

function inNationalMoney({ fields, draft }: OperationFormState, cur: string): Markup {
  const names = { s: curSym(cur), t: tickerOf(draft.asset) };
  const rate = calculateDepositRate(draft);
  const rateField = fields.amount('rubRate', T('Курс, {s} за 1 {t}', names), draft.rubRate, {
    format: decimals(4),
    placeholder: fmtIn(rate, 4) || '0',
    auto: rate !== null,
    more: [renderLabelButton('rate', T('Рынок')), renderAutoBadge(rate !== null)],
  });
  return html`<div class="two">
      ${fields.amount('rub', T('Сумма, {s}', names), draft.rub, { format: decimals(2), hint: T('всего списано') })}
      ${rateField}
      ${fields.amount('rubFee', T('Комиссия, {s}', names), draft.rubFee, { format: decimals(2) })}
      ${computed(fields, 'qty', T('Получено, {t}', names), draft.qty, fmtIn(calculateDepositUnits(draft), 6) || T('авто'))}</div>
    ${hint(T('Получено = (сумма − комиссия) ÷ курс. Впишите сумму и курс — или сумму и сколько пришло на самом деле: курс посчитается сам. В учёт пополнение идёт в долларах по цене монеты, а сумма в валюте и курс сохраняются — по ним считается валютная переоценка.'))}`;
}

function depositKind({ draft }: OperationFormState): Markup {
  const national = fiatOf(draft) ?? depCur();
  const paidIn = seg(
    [
      ['', T('Монетами')],
      [national, depCurLabel(national)],
    ],
    fiatOf(draft) ?? '',
    'cur',
  );
  return html`<div class="field"><div class="field-l">${T('Чем пополняете')}</div>${paidIn}</div>`;
}

function moved(formState: OperationFormState, type: keyof typeof MOVED): Markup {
  const cur = fiatOf(formState.draft);
  const isIncoming = isIncomingType(type);
  return html`${type === 'deposit' && depositKind(formState)}
    ${two(assetField(formState, T(cur ? 'Что купили' : 'Актив'), isIncoming), categoryField(formState, isIncoming ? { withNew: true } : fromHolders(formState)))}
    ${cur ? inNationalMoney(formState, cur) : inCoins(formState, type)}`;
}

const CONVERSION = {
  today:
    'Продажа и покупка одной операцией: например, BTC → USDT или USDT → ETH. «Зачислить» считается по текущим ценам — впишите, сколько пришло на самом деле, если иначе.',
  earlier: 'Один актив меняется на другой одной операцией, например BTC → USDT.',
};

function transfer(formState: OperationFormState): Markup {
  const { fields, ground: context, draft } = formState;
  const others = getSelectableAssets(context, 'transfer').filter(({ id }) => id !== draft.asset);
  const received = assetOptions({ assets: others, builtins: context.builtins, withNew: true }, draft.toAsset);
  return html`${two(assetField(formState, T('Отдаю')), fields.select('toAsset', T('Получаю'), received, draft.toAsset, badge(formState, draft.toAsset)))}
    ${categoryField(formState, fromHolders(formState))}
    <div class="two">${fields.amount('qty', T('Списать'), draft.qty, { more: renderLabelButton('all', T('Всё')) })}
      ${computed(fields, 'toQty', T('Зачислить'), draft.toQty, fmtIn(calculateConversion(context, draft), 6) || T('авто'))}</div>
    ${hint(T(isToday(context, draft.d) ? CONVERSION.today : CONVERSION.earlier))}`;
}

function namesOf(cats: readonly string[], value: string | undefined): Markup {
  return options(
    cats.map((name) => ({ value: name, text: T(name) })),
    value,
    value && T(value),
  );
}

function realloc({ fields, ground: context, draft }: OperationFormState): Markup {
  const { cats, before } = context;
  const full = cats.filter(
    (name) =>
      name === draft.fromCat || Object.values(before.alloc[name]?.a ?? {}).some((units) => units > UNIT_EPSILON),
  );
  const fromAndTo = two(
    fields.select('fromCat', T('Из категории'), namesOf(full, draft.fromCat), draft.fromCat),
    fields.select('toCat', T('В категорию'), namesOf(cats, draft.toCat), draft.toCat),
  );
  return html`${fromAndTo}
    ${fields.amount('value', T('Сумма, $'), draft.value, { format: decimals(2) })}
    ${hint(T('Например, перевели 100 $ из «Валютного фонда» в «Торговый бот». Общая стоимость портфеля не меняется.'))}`;
}

function adjust(formState: OperationFormState): Markup {
  const { fields, ground: context, draft } = formState;
  const byCategory = context.catsOn && !(context.edited && !draft.cat);
  const label = byCategory
    ? T('Фактическое количество в «{c}»', { c: T(draft.cat ?? '') })
    : T('Фактическое количество');
  const inReturn = switchRow(
    !draft.asFlow,
    'flow',
    T('Учитывать в доходности'),
    T(
      draft.asFlow
        ? 'Разница считается пополнением или выводом по рыночной цене и попадёт в «Приток».'
        : 'Разница войдёт в доход или убыток дня и в среднюю цену покупки.',
    ),
  );
  return html`${two(byCategory && categoryField(formState), assetField(formState, T('Актив')))}
    ${fields.amount('value', label, draft.value, { note: now(`${fmtQty(heldIn(context.before, draft.asset, draft.cat))} ${tickerOf(draft.asset)}`) })}
    ${inReturn}`;
}

function valuation({ fields, ground: context, draft }: OperationFormState): Markup {
  const asIncome = switchRow(
    draft.income === true,
    'income',
    T('Разница — это доход'),
    T(
      'Разница меняет USDT в этой категории и входит в доходность дня. Выключено — она берётся из «Валютного фонда» или возвращается в него.',
    ),
  );
  return html`${fields.select('cat', T('Категория'), namesOf(getManualCategoriesAtTime(context, draft), draft.cat), draft.cat)}
    ${fields.amount('value', T('Новая стоимость, $'), draft.value, { format: decimals(2), note: now(formatMoney(getCategoryValueBefore(context, draft.cat))) })}
    ${asIncome}`;
}

const SOURCES = {
  fund: 'Разница взята из «Валютного фонда» или возвращена в него, итог портфеля не меняется.',
  income: 'Разница войдёт в доходность дня как прибыль или убыток.',
  ext: 'Разница считается пополнением или выводом и не влияет на доходность.',
};

function compose({ draft }: OperationFormState): Markup {
  const source = draft.source ?? 'fund';
  const partRows = Object.entries(draft.parts ?? {}).map(
    ([id, units]) => html`<div><dt>${tickerOf(id)}</dt><dd class="num">${fmtQty(units)}</dd></div>`,
  );
  const sources = seg(
    [
      ['fund', T('Валютный фонд')],
      ['income', T('Доход')],
      ['ext', T('Внешние')],
    ],
    source,
    'source',
  );
  return html`<dl class="slip">${partRows}</dl>
    <div class="field"><div class="field-l">${T('Откуда разница')}</div>${sources}</div>
    ${hint(T(SOURCES[source]))}
    ${hint(T('Состав «{c}» меняется на вкладке «Портфель». Удалите операцию, чтобы отменить изменение.', { c: T(draft.cat ?? '') }))}`;
}

const FIELDS: Record<OperationType, (formState: OperationFormState) => MarkupPart> = {
  buy: trade,
  sell: trade,
  transfer,
  deposit: (formState) => moved(formState, 'deposit'),
  withdraw: (formState) => moved(formState, 'withdraw'),
  income: (formState) => moved(formState, 'income'),
  loss: (formState) => moved(formState, 'loss'),
  realloc,
  adjust,
  valuation,
  compose,
  note: () => null,
};

export function renderOperationFields(formState: OperationFormState): Markup {
  const { fields, ground: context, draft } = formState;
  fields.money = getAmountCurrencies(context, draft);
  const own = FIELDS[draft.type](formState);
  const when = fields.when(draft.d, draft.time, { note: renderEarlierPurchaseHint(context, draft) });
  if (draft.type === 'note') {
    return html`<div class="two">${when}</div>${fields.area('note', T('Текст заметки'), draft.note, T('Что произошло…'))}`;
  }
  return html`${own}<div class="when">${when}${fields.text('note', T('Комментарий'), draft.note, T('необязательно'))}</div>`;
}
