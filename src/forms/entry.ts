import type { OpType } from '../diary/types';
import type { Amount, Draft } from './draft';
import { derivedOf, isLinked, linked, type Order, retype } from './linked-sum';

export function isTrade({ type }: Pick<Draft, 'type'>): boolean {
  return type === 'buy' || type === 'sell';
}

/** What a person has entered of an operation. Whatever was left open is made anew each time it is shown. */
export class Entry {
  /** The price is the form's own: it follows the asset, and is none of an earlier day's. */
  ownPrice: boolean;

  constructor(public typed: Draft, private typedLast: Order) {
    this.ownPrice = (isTrade(typed) || typed.type === 'loss') && typed.price == null;
  }

  get order(): Order {
    return this.typedLast;
  }

  /** With the field that quantity, price and sum make of the others. */
  get draft(): Draft {
    return isTrade(this.typed) ? { ...this.typed, ...linked(this.order, this.typed) } : this.typed;
  }

  set(key: keyof Draft, value: Amount): void {
    Object.assign(this.typed, { [key]: value });
    if (key === 'price') this.ownPrice = false;
    if (!isLinked(key)) return;
    // Without a sum on the page nothing is made from the others.
    const trade = isTrade(this.typed);
    const { order, gone } = retype(trade ? this.order : this.order.filter((one) => one !== 'sum'), key, value);
    this.typedLast = order;
    if (!gone || !trade) return;
    this.typed[gone] = null;
    if (gone === 'price') this.ownPrice = false;
  }

  setMarketPrice(price: number | null): void {
    this.set('price', price);
    this.ownPrice = true;
  }

  /** A price that the form looks for by itself, and hasn't found yet. */
  get wantsPrice(): boolean {
    return this.ownPrice && this.typed.price == null && !(isTrade(this.typed) && derivedOf(this.order) === 'price');
  }

  /** The price belongs to the type before; the quantity and the money stay. */
  chooseType(type: OpType): void {
    const { qty } = this.draft;
    // Dollars of one type are units of another.
    this.typed = { ...this.typed, type, qty, price: null, value: undefined, toQty: undefined };
    this.typedLast = qty == null ? this.order.filter((key) => key !== 'price') : ['qty'];
    this.ownPrice = type === 'loss';
  }
}
