import { isPositiveAmount, type TypedAmount, isNonNegativeAmount } from './operation-draft';

/** Quantity × price = sum. The two fields that were typed last determine the third. */
export type TradeAmountField = 'sum' | 'qty' | 'price';
export type TradeAmounts = Partial<Record<TradeAmountField, TypedAmount>>;

/** Which of quantity, price and sum were typed last: at most two of them, in the order in which they were typed. */
export type LastTypedFields = readonly TradeAmountField[];

const TRADE_AMOUNT_FIELDS: LastTypedFields = ['sum', 'qty', 'price'];

export function isTradeAmountField(fieldName: string): fieldName is TradeAmountField {
  return (TRADE_AMOUNT_FIELDS as readonly string[]).includes(fieldName);
}

/**
 * Returns which of quantity, price and sum is calculated from the two others, because it isn't among the fields that
 * were typed last.
 */
export function getCalculatedAmountField(typedFields: LastTypedFields): TradeAmountField {
  return TRADE_AMOUNT_FIELDS.find((key) => !typedFields.includes(key)) ?? 'sum';
}

/**
 * Returns quantity, price and sum. One of them is calculated from the two others, and is null if one of those is
 * missing.
 */
export function fillInCalculatedAmount(typedFields: LastTypedFields, { qty, price, sum }: TradeAmounts): TradeAmounts {
  switch (getCalculatedAmountField(typedFields)) {
    case 'sum':
      return { qty, price, sum: isNonNegativeAmount(qty) && isPositiveAmount(price) ? qty * price : null };
    case 'qty':
      return { qty: isNonNegativeAmount(sum) && isPositiveAmount(price) ? sum / price : null, price, sum };
    case 'price':
      return { qty, price: isPositiveAmount(qty) && isPositiveAmount(sum) ? sum / qty : null, sum };
  }
}

/**
 * Returns in `order` which of quantity, price and sum the user typed last, after `changedField` was changed. If the
 * user has emptied this field, `order` doesn't contain it. `gone` is then the field that was calculated from the old
 * value and must be emptied as well.
 */
export function getLastTypedFieldsAfterChange(
  typedFields: LastTypedFields,
  changedField: TradeAmountField,
  value: TypedAmount,
): { order: LastTypedFields; gone?: TradeAmountField } {
  const others = typedFields.filter((key) => key !== changedField);
  const newOrder = [...others, changedField].slice(-2);
  return value == null ? { order: others, gone: getCalculatedAmountField(newOrder) } : { order: newOrder };
}
