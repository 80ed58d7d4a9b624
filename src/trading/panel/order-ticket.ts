/**
 * The order form in the trading panel. The panel has none if the chart has a trading window, where orders are placed.
 */
import { roundPrice } from '../../charts/model/short-numbers';
import type { ButtonHandlers } from '../../charts/widgets/chart-controls';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import { formatQuantity } from '../../foundation/text/numbers';
import {
  type IntendedTrade,
  replaceNonPositiveByNaN,
  convertQuantityToUnit,
  convertAmountToQuantity,
  convertFreeFundsPercentToAmount,
} from '../account/amounts';
import { getTradeFee } from '../account/margin';
import { isPositiveNumber, roundToSignificantDigits } from '../account/record';
import { getBuyOrSellVerb, getOrderTypeChoices, getAmountUnitLabels } from '../account/texts';
import type { OrderType, Side } from '../account/types';
import type { TradingService } from '../demo/trading-service';
import { describeOrderFailure, showOrderResultToast } from '../demo/order-toasts';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { vibrate } from '../../foundation/ui/elements';

const FUNDS_PERCENTS = [10, 25, 50, 100];
const SIDES: readonly Side[] = ['buy', 'sell'];

function renderBracketField(field: NumberField, label: string): Markup {
  return field.field({ label, placeholder: '—' });
}

export class OrderTicket {
  private side: Side = 'buy';
  private type: OrderType = 'market';
  private unit: 'qty' | 'usd' = 'qty';
  private error = '';
  private readonly fields: Record<'price' | 'amount' | 'tp' | 'sl', NumberField>;

  constructor(
    private readonly tradingService: TradingService,
    numberFields: NumberFields,
  ) {
    this.fields = {
      price: numberFields.add(null),
      amount: numberFields.add(null),
      tp: numberFields.add(null),
      sl: numberFields.add(null),
    };
  }

  /**
   * The click handlers of the order form's buttons. They don't redraw the form, because the trading panel does that
   * after each click.
   */
  readonly clickHandlers: ButtonHandlers = {
    ppside: (side) => (this.side = side as Side),
    pptype: (type) => this.setType(type as OrderType),
    ppunit: () => this.switchUnit(),
    ppshare: (share) =>
      this.setAmount(convertFreeFundsPercentToAmount(Number(share), this.unit, this.createIntendedTrade())),
  };

  private createIntendedTrade(): IntendedTrade {
    return this.tradingService.createIntendedTrade(
      this.type === 'market' ? this.tradingService.price : this.fields.price.value,
      this.side,
    );
  }

  qty(trade = this.createIntendedTrade()): number {
    return convertAmountToQuantity(this.fields.amount.value, this.unit, trade);
  }

  private setAmount(amount: number): void {
    if (amount > 0) this.fields.amount.set(amount);
  }

  private setType(type: OrderType): void {
    const { price } = this.fields;
    this.type = type;
    if (type !== 'market' && !isPositiveNumber(price.value) && this.tradingService.price)
      price.set(roundPrice(this.tradingService.price));
  }

  private switchUnit(): void {
    const trade = this.createIntendedTrade();
    const qty = this.qty();
    this.unit = this.unit === 'qty' ? 'usd' : 'qty';
    if (isPositiveNumber(trade.price)) this.setAmount(convertQuantityToUnit(qty, this.unit, trade));
  }

  /** Places the order that was entered in the form, and returns whether the account accepted it. */
  submit(): boolean {
    const { side, type } = this;
    const { price, tp, sl } = this.fields;
    const brackets = { tp: replaceNonPositiveByNaN(tp.value), sl: replaceNonPositiveByNaN(sl.value) };
    const result = this.tradingService.placeOrder({ side, type, qty: this.qty(), price: price.value, ...brackets });
    this.error = result.ok ? '' : describeOrderFailure(result);
    if (!result.ok) return false;
    vibrate();
    showOrderResultToast(this.tradingService.account, result);
    tp.set(null);
    sl.set(null);
    return true;
  }

  private getCostText(qty: number, { account, price }: IntendedTrade): string {
    if (!isPositiveNumber(price) || qty <= 0) return '';
    return [
      T('Позиция ≈ {v}', { v: formatMoney(qty * price) }),
      T('маржа {v}', { v: formatMoney((qty * price) / account.lev()) }),
      T('комиссия {v}', { v: formatMoney(getTradeFee(account.d, qty, price)) }),
    ].join(' · ');
  }

  private getButtonText(qty: number, { account, price }: IntendedTrade): string {
    if (!account.funded()) return T('Сначала укажите депозит');
    const size = qty > 0 ? ` ${formatQuantity(roundToSignificantDigits(qty, 6))}` : '';
    const level = this.type !== 'market' && isPositiveNumber(price) ? ` @ ${this.tradingService.fmt(price)}` : '';
    return getBuyOrSellVerb(this.side) + size + level;
  }

  render(): Markup {
    const { price, amount, tp, sl } = this.fields;
    const trade = this.createIntendedTrade();
    const qty = this.qty();
    const unit = getAmountUnitLabels(this.unit);
    const sides = SIDES.map((side) => [side, getBuyOrSellVerb(side)] as const);
    const percentButtons = FUNDS_PERCENTS.map(
      (share) => html`<button type="button" class="chip" data-ppshare="${share}">${share}%</button>`,
    );
    const unitButton = html`<button type="button" class="btn" data-ppunit title="${T('Количество или сумма в долларах (USDT)')}">${unit.button}</button>`;
    const disabledAttribute = !trade.account.funded() && html`disabled`;
    return html`<form class="pp-ticket">${renderSegmentedControl(sides, this.side, 'ppside')}${renderSegmentedControl(getOrderTypeChoices(), this.type, 'pptype')}
      <div ${this.type === 'market' && html`hidden`}>${price.field({ label: T('Цена') })}</div>
      <div class="pp-amount">${amount.field({ label: unit.field })}${unitButton}</div>
      <div class="pp-chips">${percentButtons}</div>
      <div class="pp-pair">${renderBracketField(tp, T('Тейк-профит'))}${renderBracketField(sl, T('Стоп-лосс'))}</div>
      <p class="hint pp-cost">${this.getCostText(qty, trade)}</p>
      <button class="btn trade-${this.side}" ${disabledAttribute}>${this.getButtonText(qty, trade)}</button>
      <p class="form-error" aria-live="polite">${this.error}</p></form>`;
  }
}
