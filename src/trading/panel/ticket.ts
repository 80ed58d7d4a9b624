/** The panel's order ticket, for a chart that has no trading window. */
import { roundPrice } from '../../charts/model/short-numbers';
import type { Presses } from '../../charts/widgets/bar';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { moneyText } from '../../foundation/text/money';
import { fmtQty } from '../../foundation/text/numbers';
import { type Deal, filled, inUnit, quantityOf, shareOfFree } from '../account/amounts';
import { feeOf } from '../account/margin';
import { positive, significant } from '../account/record';
import { sideVerb, typeChoices, unitTexts } from '../account/texts';
import type { OrderType, Side } from '../account/types';
import type { Desk } from '../demo/desk';
import { refusalOf, toastOrder } from '../demo/toasts';
import { seg } from '../../foundation/ui/choices';
import { haptic } from '../../foundation/ui/elements';

const SHARES = [10, 25, 50, 100];
const SIDES: readonly Side[] = ['buy', 'sell'];

function bracket(field: NumberField, label: string): Markup {
  return field.field({ label, placeholder: '—' });
}

export class Ticket {
  private side: Side = 'buy';
  private type: OrderType = 'market';
  private unit: 'qty' | 'usd' = 'qty';
  private error = '';
  private readonly fields: Record<'price' | 'amount' | 'tp' | 'sl', NumberField>;

  constructor(
    private readonly desk: Desk,
    numbers: NumberFields,
  ) {
    this.fields = { price: numbers.add(null), amount: numbers.add(null), tp: numbers.add(null), sl: numbers.add(null) };
  }

  /** What its buttons change; the panel is drawn after each. */
  readonly presses: Presses = {
    ppside: (side) => (this.side = side as Side),
    pptype: (type) => this.setType(type as OrderType),
    ppunit: () => this.flipUnit(),
    ppshare: (share) => this.offer(shareOfFree(Number(share), this.unit, this.deal())),
  };

  private deal(): Deal {
    return this.desk.deal(this.type === 'market' ? this.desk.price : this.fields.price.value, this.side);
  }

  qty(deal = this.deal()): number {
    return quantityOf(this.fields.amount.value, this.unit, deal);
  }

  private offer(amount: number): void {
    if (amount > 0) this.fields.amount.set(amount);
  }

  private setType(type: OrderType): void {
    const { price } = this.fields;
    this.type = type;
    if (type !== 'market' && !positive(price.value) && this.desk.price) price.set(roundPrice(this.desk.price));
  }

  private flipUnit(): void {
    const deal = this.deal();
    const qty = this.qty();
    this.unit = this.unit === 'qty' ? 'usd' : 'qty';
    if (positive(deal.price)) this.offer(inUnit(qty, this.unit, deal));
  }

  /** Whether the account took the order. */
  submit(): boolean {
    const { side, type } = this;
    const { price, tp, sl } = this.fields;
    const brackets = { tp: filled(tp.value), sl: filled(sl.value) };
    const result = this.desk.send({ side, type, qty: this.qty(), price: price.value, ...brackets });
    this.error = result.ok ? '' : refusalOf(result);
    if (!result.ok) return false;
    haptic();
    toastOrder(this.desk.account, result);
    tp.set(null);
    sl.set(null);
    return true;
  }

  private cost(qty: number, { account, price }: Deal): string {
    if (!positive(price) || qty <= 0) return '';
    return [
      T('Позиция ≈ {v}', { v: moneyText(qty * price) }),
      T('маржа {v}', { v: moneyText((qty * price) / account.lev()) }),
      T('комиссия {v}', { v: moneyText(feeOf(account.d, qty, price)) }),
    ].join(' · ');
  }

  private order(qty: number, { account, price }: Deal): string {
    if (!account.funded()) return T('Сначала укажите депозит');
    const size = qty > 0 ? ` ${fmtQty(significant(qty, 6))}` : '';
    const level = this.type !== 'market' && positive(price) ? ` @ ${this.desk.fmt(price)}` : '';
    return sideVerb(this.side) + size + level;
  }

  markup(): Markup {
    const { price, amount, tp, sl } = this.fields;
    const deal = this.deal();
    const qty = this.qty();
    const unit = unitTexts(this.unit);
    const sides = SIDES.map((side) => [side, sideVerb(side)] as const);
    const shares = SHARES.map(
      (share) => html`<button type="button" class="chip" data-ppshare="${share}">${share}%</button>`,
    );
    const unitButton = html`<button type="button" class="btn" data-ppunit title="${T('Количество или сумма в долларах (USDT)')}">${unit.button}</button>`;
    const waiting = !deal.account.funded() && html`disabled`;
    return html`<form class="pp-ticket">${seg(sides, this.side, 'ppside')}${seg(typeChoices(), this.type, 'pptype')}
      <div ${this.type === 'market' && html`hidden`}>${price.field({ label: T('Цена') })}</div>
      <div class="pp-amount">${amount.field({ label: unit.field })}${unitButton}</div>
      <div class="pp-chips">${shares}</div>
      <div class="pp-pair">${bracket(tp, T('Тейк-профит'))}${bracket(sl, T('Стоп-лосс'))}</div>
      <p class="hint pp-cost">${this.cost(qty, deal)}</p>
      <button class="btn trade-${this.side}" ${waiting}>${this.order(qty, deal)}</button>
      <p class="form-error" aria-live="polite">${this.error}</p></form>`;
  }
}
