/**
 * Fields of a trade that the operation form and the asset form have in common: quantity, price, sum, fee and payment.
 */
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isProbablyEarlierPurchase } from '../draft/bought-earlier';
import type { OperationDraft, OperationContext } from '../draft/operation-draft';
import { renderAutomaticValueBadge, type SelectOption, renderOptionElements } from './form-fields';
import type { OperationFormState } from './operation-form-state';
import { getCalculatedAmountField, type TradeAmountField } from '../draft/trade-amounts';
import { NEW_CATEGORY_OPTION } from './select-options';
import {
  createNumberFormatter,
  formatNumberForInput,
  type NumberFormatter,
  formatPriceForInput,
} from './number-format';
import { EXTERNAL_FUNDS, type PaymentSource, isPaidWithPortfolioAsset, getPaymentCategory } from '../draft/payment';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { formatNumber } from '../../foundation/text/numbers';

/**
 * Returns a hint that asks for the day of purchase, if a purchase is dated today but its price is far from the market
 * price.
 */
export function renderEarlierPurchaseHint(context: OperationContext, draft: OperationDraft): MarkupPart {
  return (
    isProbablyEarlierPurchase(context, draft) && html`<p class="hint">${T('Купили раньше? Укажите день покупки.')}</p>`
  );
}

interface EquationOptions {
  labels: Record<TradeAmountField, string>;
  /** The button beside each field's label, for example one that fills in the market price. */
  more?: Partial<Record<TradeAmountField, MarkupPart>>;
  /** The placeholder of an empty price field. */
  price?: string;
}

/** Renders quantity, price and sum as one equation. */
export function renderTradeAmountFields(
  { fields, draft, typedFields: order }: OperationFormState,
  { labels, more = {}, price }: EquationOptions,
): Markup {
  const derived = getCalculatedAmountField(order);
  const amount = (key: TradeAmountField, format: NumberFormatter, placeholder?: string): Markup => {
    const auto = key === derived;
    return fields.amount(key, labels[key], draft[key], {
      format,
      placeholder,
      auto,
      more: [more[key], renderAutomaticValueBadge(auto)],
    });
  };
  return html`<div class="eq">${amount('qty', formatNumberForInput)}<i>×</i>${amount('price', formatPriceForInput, price)}<i>=</i>${amount('sum', createNumberFormatter(2))}</div>`;
}

/** Lets the user choose whether the fee is in the trade's currency or in the asset itself. */
function renderFeeUnitSwitch(draft: OperationDraft, ticker: string): Markup {
  const inAsset = draft.feeIn === 'asset';
  const money = isPaidWithPortfolioAsset(draft) ? getAssetTickerOrId(draft.fund) : '$';
  const units = [
    ['money', money, !inAsset],
    ['asset', ticker || T('актив'), inAsset],
  ] as const;
  const buttons = units.map(
    ([unit, text, on]) =>
      html`<button type="button" class="${on && 'active'}" aria-pressed="${String(on)}" data-unit="${unit}">${text}</button>`,
  );
  return html`<span class="unit-sw" role="group">${buttons}</span>`;
}

function renderPaymentField(
  { fields, context, draft, paymentSources: pays }: OperationFormState,
  paymentOptionText: string,
): Markup {
  const { catsOn } = context;
  const isSale = draft.type === 'sell';
  const text = ({ cat, coin, units }: PaymentSource): string => {
    const [t, b] = [getAssetTickerOrId(coin), formatNumber(units)];
    if (catsOn) return `${T(cat ?? '')} · ${t} (${b})`;
    return T(isSale ? 'Зачислить в {t} ({b})' : paymentOptionText, { t, b });
  };
  const choices: SelectOption[] = pays.map((choice, place) => ({ value: `p${place}`, text: text(choice) }));
  if (isSale && catsOn) choices.push({ value: NEW_CATEGORY_OPTION, text: `＋ ${T('Новая категория…')}` });
  choices.push({
    value: EXTERNAL_FUNDS,
    text: T(isSale ? 'Вывести из портфеля' : 'Внешние средства (пополнение портфеля)'),
  });
  const paymentCategory = getPaymentCategory(context, draft);
  const chosenIndex = pays.findIndex(({ cat, coin }) => coin === draft.fund && (!catsOn || cat === paymentCategory));
  const value = isPaidWithPortfolioAsset(draft) ? `p${chosenIndex}` : EXTERNAL_FUNDS;
  return fields.select(
    'pay',
    T(isSale ? 'Куда зачислить' : 'Источник средств'),
    renderOptionElements(choices, value),
    value,
  );
}

/**
 * Renders the fields for the fee and the payment. `paymentOptionText` is the template for each asset that can pay for a
 * purchase, such as "Списать {t} ({b})" with ticker and balance. It is used only while categories are switched off.
 */
export function renderFeeAndPaymentFields(
  formState: OperationFormState,
  ticker: string,
  paymentOptionText = 'Списать {t} ({b})',
): Markup {
  const { fields, draft } = formState;
  const format = createNumberFormatter(draft.feeIn === 'asset' ? 8 : 4);
  const fee = fields.amount('fee', T('Комиссия'), draft.fee, { format, more: renderFeeUnitSwitch(draft, ticker) });
  return html`<div class="src">${fee}${renderPaymentField(formState, paymentOptionText)}</div>`;
}
