import { engine } from '../../diary/engine';
import { isLossOperation } from '../../diary/ledger/operations';
import type { Day, OperationType } from '../../diary/types';
import {
  isPositiveAmount,
  type Amount,
  type AmountKey,
  type OperationDraft,
  isAmountKey,
  isTrade,
} from '../draft/draft';
import { readTypedNumber } from './fields';
import {
  derivedOf,
  isLinkedField,
  withDerivedField,
  type LastTypedFields,
  updateTypedFields,
} from '../draft/linked-sum';
import { isValidDay } from '../draft/moment';
import { EXTERNAL_FUNDS, type PaymentSource } from '../draft/payment';
import { dayNow } from '../../foundation/time/days';

/** What a person has entered of an operation. Whatever was left open is made anew each time it is shown. */
export class OperationInput {
  /** The price is the form's own: it follows the asset, and is none of an earlier day's. */
  isAutomaticPrice: boolean;
  /** Of an edit: a price belongs to its asset and its day. */
  private stored?: Pick<OperationDraft, 'asset' | 'd' | 'price'> & { ownPrice: boolean };

  constructor(
    public typed: OperationDraft,
    private typedLast: LastTypedFields,
  ) {
    const { price, found } = typed;
    this.isAutomaticPrice = price == null ? isTrade(typed) || isLossOperation(typed) : price === found;
  }

  /** What stands there is stored; `ownPrice`: with a price that a form had found. */
  beginEdit(ownPrice: boolean): void {
    const { asset, d, price } = this.typed;
    this.isAutomaticPrice = ownPrice;
    this.stored = { asset, d, price, ownPrice };
  }

  get hasStoredPrice(): boolean {
    return this.stored?.price != null && this.stored.price === this.typed.price;
  }

  get order(): LastTypedFields {
    return this.typedLast;
  }

  /** With the field that quantity, price and sum make of the others. */
  get draft(): OperationDraft {
    return this.getDraftAtPrice(null);
  }

  /** The same for somebody who leaves the price open and pays this one. */
  getDraftAtPrice(market: number | null): OperationDraft {
    const { order } = this;
    const typed = { ...this.typed, found: (this.isAutomaticPrice && this.typed.price) || undefined };
    return isTrade(typed)
      ? { ...typed, ...withDerivedField(order, { ...typed, price: typed.price ?? market }) }
      : typed;
  }

  /** Takes what stands in a field. */
  write(key: string, field: HTMLInputElement): void {
    if (isAmountKey(key)) this.set(key, readTypedNumber(field));
    else if (key === 'd') this.chooseDay(field.value);
    else Object.assign(this.typed, { [key]: field.value });
  }

  set(key: AmountKey, value: Amount): void {
    this.typed[key] = value;
    if (!isLinkedField(key)) return;
    // Without a sum on the page nothing is made from the others.
    const trade = isTrade(this.typed);
    const { order, gone } = updateTypedFields(
      trade ? this.order : this.order.filter((one) => one !== 'sum'),
      key,
      value,
    );
    this.typedLast = order;
    if (gone && trade) this.typed[gone] = null;
    // Neither typed prices nor those that quantity and sum give are the form's own.
    if (key === 'price' || (trade && [gone, derivedOf(order)].includes('price'))) this.isAutomaticPrice = false;
  }

  setMarketPrice(price: number | null): void {
    this.set('price', price);
    this.isAutomaticPrice = true;
  }

  /** For another asset or day. Back at what is stored, its price stands there again. */
  resetPrice(price: number | null): void {
    const { stored, typed } = this;
    this.setMarketPrice(price);
    if (!stored || stored.asset !== typed.asset || stored.d !== typed.d) return;
    typed.price = stored.price;
    this.isAutomaticPrice = stored.ownPrice;
  }

  /** A price that the form looks for by itself, and hasn't found yet. */
  get needsPrice(): boolean {
    return this.isAutomaticPrice && this.typed.price == null;
  }

  /** The price belongs to the type before; the quantity and the money stay. */
  chooseType(type: OperationType): void {
    const { qty } = this.draft;
    // Dollars of one type are units of another.
    this.typed = { ...this.typed, type, qty, price: null, value: undefined, toQty: undefined };
    this.typedLast = qty == null ? this.order.filter((key) => key !== 'price') : ['qty'];
    this.isAutomaticPrice = isLossOperation({ type });
  }

  /** The fee in the other unit, at the price of the trade. */
  chooseFeeUnit(inAsset: boolean): void {
    const { fee, price, feeIn } = this.draft;
    if (inAsset === (feeIn === 'asset')) return;
    if (isPositiveAmount(fee) && isPositiveAmount(price)) this.typed.fee = inAsset ? fee / price : fee * price;
    if (inAsset) this.typed.feeIn = 'asset';
    else delete this.typed.feeIn;
  }

  /** Without a choice the money comes from outside, or goes there. */
  choosePay(choice?: PaymentSource): void {
    if (choice) Object.assign(this.typed, { fund: choice.coin, payCat: choice.cat });
    else this.typed.fund = EXTERNAL_FUNDS;
  }

  chooseDay(day: Day): void {
    this.typed.d = day;
    // The price of one day says nothing of another.
    if (this.isAutomaticPrice && isValidDay(day)) this.resetPrice(null);
  }

  chooseNow(): void {
    this.typed.time = engine.hhmm(Date.now());
    if (this.typed.d > dayNow()) this.typed.d = dayNow();
  }
}
