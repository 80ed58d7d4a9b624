import { engine } from '../../diary/engine';
import { isLossOperation } from '../../diary/ledger/operations';
import type { Day, OperationType } from '../../diary/types';
import {
  isPositiveAmount,
  type TypedAmount,
  type AmountField,
  type OperationDraft,
  isAmountField,
  isTrade,
} from '../draft/operation-draft';
import { readTypedNumberOrNaN } from './form-fields';
import {
  getCalculatedAmountField,
  isTradeAmountField,
  fillInCalculatedAmount,
  type LastTypedFields,
  getLastTypedFieldsAfterChange,
} from '../draft/trade-amounts';
import { hasValidDayFormat, isTypedTime, LAST_MINUTE_OF_DAY } from '../draft/operation-time';
import { EXTERNAL_FUNDS, type PaymentSource } from '../draft/payment';
import { getToday } from '../../foundation/time/days';

const BRINGS_UNITS_FROM_OUTSIDE: ReadonlySet<OperationType> = new Set(['deposit', 'income']);

/**
 * Holds what the user has entered in an operation's form, and the price that the form has filled in. Other defaults
 * aren't kept here, but calculated again whenever the form is rendered.
 */
export class OperationFormValues {
  /**
   * Whether the form fills in the price, because the user hasn't entered one. Such a price is replaced when the asset
   * or the day changes.
   */
  isAutomaticPrice: boolean;
  /** Whether the exchange rate of a deposit is that of the market, which is only valid for its day. */
  private isMarketRate = false;
  /** The time of day at which the operation is entered, or at which a stored operation of today was entered. */
  private entryTime: string;
  /** The time of day that the form suggested last. If the field has another one, the user has entered it. */
  private suggestedTime: string;
  /** The day on which the form was opened. A form on a phone often stays open until the next morning. */
  private readonly openedOn = getToday();
  /** The stored price, asset and day of the operation that is being edited. Undefined for a new operation. */
  private stored?: Pick<OperationDraft, 'asset' | 'd' | 'price'> & { ownPrice: boolean };

  constructor(
    public typed: OperationDraft,
    private lastTypedFields: LastTypedFields,
  ) {
    const { price, found, time } = typed;
    this.entryTime = time;
    this.suggestedTime = time;
    this.isAutomaticPrice = price == null ? isTrade(typed) || isLossOperation(typed) : price === found;
  }

  /**
   * Starts the edit of a stored operation. `hasAutomaticPrice` is true if the app filled in the operation's price, and
   * false if the user typed it.
   */
  beginEdit(hasAutomaticPrice: boolean): void {
    const { asset, d, price, t, time } = this.typed;
    const hasEntryTime = d === getToday() && t && !isTypedTime(t);
    this.entryTime = (hasEntryTime && time) || engine.hhmm(Date.now());
    this.suggestedTime = this.suggestTime();
    this.isAutomaticPrice = hasAutomaticPrice;
    this.stored = { asset, d, price, ownPrice: hasAutomaticPrice };
  }

  get hasStoredPrice(): boolean {
    return this.stored?.price != null && this.stored.price === this.typed.price;
  }

  get typedFields(): LastTypedFields {
    return this.lastTypedFields;
  }

  /** The entered operation. For a trade, the user types two of quantity, price and sum, and the third is calculated. */
  get draft(): OperationDraft {
    return this.getDraftAtPrice(null);
  }

  /**
   * Returns the entered operation. If a trade has no price yet, its missing amount is calculated with `marketPrice`.
   */
  getDraftAtPrice(marketPrice: number | null): OperationDraft {
    const { typedFields: order } = this;
    const typed = { ...this.typed, found: (this.isAutomaticPrice && this.typed.price) || undefined };
    return isTrade(typed)
      ? { ...typed, ...fillInCalculatedAmount(order, { ...typed, price: typed.price ?? marketPrice }) }
      : typed;
  }

  /** Stores what the user has typed in a field. */
  write(key: string, field: HTMLInputElement): void {
    if (isAmountField(key)) this.setAmount(key, readTypedNumberOrNaN(field));
    else if (key === 'd') this.chooseDay(field.value);
    else Object.assign(this.typed, { [key]: field.value });
  }

  setAmount(key: AmountField, value: TypedAmount): void {
    this.typed[key] = value;
    if (key === 'rubRate') this.isMarketRate = false;
    if (!isTradeAmountField(key)) return;
    // Only trades have a sum, so nothing is calculated for other operations.
    const trade = isTrade(this.typed);
    const { order, gone: clearedField } = getLastTypedFieldsAfterChange(
      trade ? this.typedFields : this.typedFields.filter((one) => one !== 'sum'),
      key,
      value,
    );
    this.lastTypedFields = order;
    if (clearedField && trade) this.typed[clearedField] = null;
    // A price that the user has typed, or that follows from quantity and sum, isn't automatic.
    if (key === 'price' || (trade && [clearedField, getCalculatedAmountField(order)].includes('price')))
      this.isAutomaticPrice = false;
  }

  setMarketPrice(price: number | null): void {
    this.setAmount('price', price);
    this.isAutomaticPrice = true;
  }

  setMarketRate(rate: number): void {
    this.setAmount('rubRate', rate);
    this.isMarketRate = true;
  }

  /**
   * Sets the market price after the asset or the day has changed. Null means that the price isn't known yet. When the
   * user returns to the asset and the day of the stored operation, its stored price is used again.
   */
  resetPrice(price: number | null): void {
    const { stored, typed } = this;
    this.setMarketPrice(price);
    if (!stored || stored.asset !== typed.asset || stored.d !== typed.d) return;
    typed.price = stored.price;
    this.isAutomaticPrice = stored.ownPrice;
  }

  /** Whether the form must look up the asset's market price, because the user hasn't entered a price. */
  get needsPrice(): boolean {
    return this.isAutomaticPrice && this.typed.price == null;
  }

  /** Changes the operation's type. The price is removed, while the quantity and the selected payment source stay. */
  chooseType(type: OperationType): void {
    const { qty } = this.draft;
    // The value is removed, because it is in dollars for one type and in units for another.
    this.typed = { ...this.typed, type, qty, price: null, value: undefined, toQty: undefined };
    this.updateSuggestedTime();
    this.lastTypedFields = qty == null ? this.typedFields.filter((key) => key !== 'price') : ['qty'];
    this.isAutomaticPrice = isLossOperation({ type });
  }

  /**
   * Changes whether the fee is in units of the traded asset or in money, and converts the entered fee at the price of
   * the trade.
   */
  chooseFeeUnit(inAsset: boolean): void {
    const { fee, price, feeIn } = this.draft;
    if (inAsset === (feeIn === 'asset')) return;
    if (isPositiveAmount(fee) && isPositiveAmount(price)) this.typed.fee = inAsset ? fee / price : fee * price;
    if (inAsset) this.typed.feeIn = 'asset';
    else delete this.typed.feeIn;
  }

  /**
   * Sets which asset and category pay for a purchase or receive the money of a sale. Without an argument the money
   * comes from outside the portfolio, or leaves it.
   */
  choosePaymentSource(choice?: PaymentSource): void {
    if (choice) Object.assign(this.typed, { fund: choice.coin, payCat: choice.cat });
    else this.typed.fund = EXTERNAL_FUNDS;
  }

  chooseDay(day: Day): void {
    this.typed.d = day;
    this.updateSuggestedTime();
    if (this.isMarketRate) this.setAmount('rubRate', null);
    // An automatic price is only valid for its day.
    if (this.isAutomaticPrice && hasValidDayFormat(day)) this.resetPrice(null);
  }

  /** Suggests a time of day after the day or the type has changed. A time that the user has entered stays. */
  private updateSuggestedTime(): void {
    const isEntered = this.typed.time !== this.suggestedTime;
    this.suggestedTime = this.suggestTime();
    if (!isEntered) this.typed.time = this.suggestedTime;
  }

  /**
   * Returns the time of day that an operation has unless the user enters another one. An operation of an earlier day
   * comes last on that day, so that it can use what was bought or deposited then. What brings new coins or money keeps
   * the time of its entry, because other operations of that day may use them.
   */
  private suggestTime(): string {
    const { d, type } = this.typed;
    const today = getToday();
    if (d < today) return BRINGS_UNITS_FROM_OUTSIDE.has(type) ? this.entryTime : LAST_MINUTE_OF_DAY;
    return this.openedOn === today ? this.entryTime : engine.hhmm(Date.now());
  }

  chooseNow(): void {
    this.typed.time = engine.hhmm(Date.now());
    if (this.typed.d > getToday()) this.typed.d = getToday();
  }
}
