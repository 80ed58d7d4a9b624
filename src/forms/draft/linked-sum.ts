import { isPositiveAmount, type Amount, isNonNegativeAmount } from './draft';

/** Quantity × price = sum: the two that were typed last give the third. */
export type LinkedField = 'sum' | 'qty' | 'price';
export type LinkedAmounts = Partial<Record<LinkedField, Amount>>;

/** The fields typed last, the oldest first: two at most. */
export type LastTypedFields = readonly LinkedField[];

const ALL: LastTypedFields = ['sum', 'qty', 'price'];

export function isLinkedField(key: string): key is LinkedField {
  return (ALL as readonly string[]).includes(key);
}

/** The field that the others give. */
export function derivedOf(order: LastTypedFields): LinkedField {
  return ALL.find((key) => !order.includes(key)) ?? 'sum';
}

/** The trio with its derived field; empty when the others don't tell. */
export function withDerivedField(order: LastTypedFields, { qty, price, sum }: LinkedAmounts): LinkedAmounts {
  switch (derivedOf(order)) {
    case 'sum':
      return { qty, price, sum: isNonNegativeAmount(qty) && isPositiveAmount(price) ? qty * price : null };
    case 'qty':
      return { qty: isNonNegativeAmount(sum) && isPositiveAmount(price) ? sum / price : null, price, sum };
    case 'price':
      return { qty, price: isPositiveAmount(qty) && isPositiveAmount(sum) ? sum / qty : null, sum };
  }
}

/**
 * The order after a field was typed in or filled. One that was emptied no longer counts, and the field that it gave
 * is named: it has to go too.
 */
export function updateTypedFields(
  order: LastTypedFields,
  typed: LinkedField,
  value: Amount,
): { order: LastTypedFields; gone?: LinkedField } {
  const others = order.filter((key) => key !== typed);
  const now = [...others, typed].slice(-2);
  return value == null ? { order: others, gone: derivedOf(now) } : { order: now };
}
