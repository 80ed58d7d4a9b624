import { above, type Amount, notNegative } from './draft';

/** Quantity × price = sum: the two that were typed last give the third. */
export type Linked = 'sum' | 'qty' | 'price';
export type Trio = Partial<Record<Linked, Amount>>;

/** The fields typed last, the oldest first: two at most. */
export type Order = readonly Linked[];

const ALL: Order = ['sum', 'qty', 'price'];

export function isLinkedField(key: string): key is Linked {
  return (ALL as readonly string[]).includes(key);
}

/** The field that the others give. */
export function derivedOf(order: Order): Linked {
  return ALL.find((key) => !order.includes(key)) ?? 'sum';
}

/** The trio with its derived field; empty when the others don't tell. */
export function withDerivedField(order: Order, { qty, price, sum }: Trio): Trio {
  switch (derivedOf(order)) {
    case 'sum':
      return { qty, price, sum: notNegative(qty) && above(price) ? qty * price : null };
    case 'qty':
      return { qty: notNegative(sum) && above(price) ? sum / price : null, price, sum };
    case 'price':
      return { qty, price: above(qty) && above(sum) ? sum / qty : null, sum };
  }
}

/**
 * The order after a field was typed in or filled. One that was emptied no longer counts, and the field that it gave
 * is named: it has to go too.
 */
export function retype(order: Order, typed: Linked, value: Amount): { order: Order; gone?: Linked } {
  const others = order.filter((key) => key !== typed);
  const now = [...others, typed].slice(-2);
  return value == null ? { order: others, gone: derivedOf(now) } : { order: now };
}
