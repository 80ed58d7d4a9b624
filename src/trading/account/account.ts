/** A simulated margin account over one paper record. A refusal is a result, never a throw, and changes nothing. */
import { MONEY_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { moneyText } from '../../foundation/text/money';
import { closeWhole, fill } from './fill';
import { afford, free, isBounded, liqPrice, resultAt, summary, used } from './margin';
import { notifyListeners } from './account-events';
import { type Brackets, entryOrder, firstRefusal, quantity, setBrackets, wrongSide } from './orders';
import {
  depositOf,
  finite,
  isLeverage,
  levOf,
  modeOf,
  moveMoney,
  noteMove,
  openOrders,
  positionOf,
  positions,
  positive,
  signOf,
} from './record';
import { isMissed, putSplit, splitNote } from './splits';
import { type Outcome, type Stretch, tick } from './tick';
import { unpaidText } from './texts';
import type * as Paper from './types';
import type { Fill, Order, Price, PriceOf, Result } from './types';

function refuse(error: string): Result {
  return { ok: false, error };
}

function moment(t: number | undefined): number {
  return finite(t) ? t : Date.now();
}

export class Account {
  /** `d` is changed in place. `livePrice` values the other positions that stand for a loss in cross mode. */
  constructor(
    readonly d: Paper.PaperRecord,
    readonly persist: () => void = () => {},
    readonly kind: Paper.AccountKind = 'demo',
    private readonly livePrice?: PriceOf,
  ) {}

  /** Its moments only grow, whichever device's clock goes ahead. */
  private changed(change: Paper.Change): Result {
    this.d.byHand = Math.max(Date.now(), (this.d.byHand ?? 0) + 1);
    return this.told(change);
  }

  private told(change: Paper.Change): Result {
    this.persist();
    notifyListeners(this, change);
    return { ok: true };
  }

  position(key: string): Paper.Position | null {
    return positionOf(this.d, key);
  }

  positions(): [key: string, position: Paper.Position][] {
    return positions(this.d);
  }

  openOrders(key?: string): Order[] {
    return openOrders(this.d, key);
  }

  funded(): boolean {
    return this.d.funded !== false;
  }

  /** The deposit. */
  paidIn(): number {
    return depositOf(this.d);
  }

  /** Of the next trades; a position keeps its own. */
  lev(): number {
    return levOf(this.d);
  }

  mode(): Paper.MarginMode {
    return modeOf(this.d);
  }

  /** Of the fills that are kept. */
  fees(): number {
    return sum(this.d.fills, ({ fee }) => fee);
  }

  /** Of all fills since the last reset. */
  totals(): Paper.Totals {
    const { fills, earlier } = this.d;
    return { trades: fills.length + (earlier?.trades ?? 0), fees: this.fees() + (earlier?.fees ?? 0) };
  }

  used(): number {
    return used(this.d);
  }

  free(priceOf?: PriceOf): number {
    return free(this.d, priceOf);
  }

  liqPrice(key: string, priceOf?: PriceOf): number | null {
    return liqPrice(this.d, key, priceOf);
  }

  afford(key: string, side: Paper.Side, qty: number, price: number, priceOf?: PriceOf): string {
    return afford(this.d, { key, side, qty, price }, this.free(priceOf));
  }

  unrealized(key: string, price: Price): number {
    return resultAt(this.position(key), price);
  }

  summary(priceOf?: PriceOf): Paper.Summary {
    return summary(this.d, priceOf);
  }

  wrongSide(key: string, role: Paper.Role, price: number, mkt: number): string {
    return wrongSide(this.d, key, role, price, mkt);
  }

  setMargin(lev?: number | null, mode?: string | null): void {
    if (this.mode() === 'cross') for (const [, position] of this.positions()) position.crossed = true;
    if (isLeverage(lev)) this.d.lev = lev;
    if (mode === 'cross' || mode === 'isolated') this.d.mode = mode;
    this.changed('margin');
  }

  /** In per cent. */
  setFee(rate: number): boolean {
    if (!finite(rate) || rate < 0 || rate > 1) return false;
    this.d.fee = rate;
    return this.changed('fee').ok;
  }

  fund(amount: number): Result {
    if (!positive(amount)) return refuse(T('Введите сумму больше нуля'));
    if (this.funded()) return this.deposit(amount);
    Object.assign(this.d, { start: amount, cash: amount, funded: true });
    noteMove(this.d, 'fund', amount);
    return this.changed('fund');
  }

  /** A negative amount is withdrawn: not while nobody knows what a position has lost for which the whole account stands. */
  deposit(amount: number, priceOf?: PriceOf): Result {
    const { d } = this;
    if (!finite(amount) || amount === 0) return refuse(T('Введите сумму больше нуля'));
    if (!this.funded()) return amount > 0 ? this.fund(amount) : refuse(T('Сначала укажите депозит'));
    if (amount < 0 && this.positions().some(([key, held]) => !isBounded(d, held) && !positive(priceOf?.(key))))
      return refuse(T('Нет текущей цены'));
    const most = this.free(priceOf);
    if (-amount > most + MONEY_EPSILON)
      return refuse(T('Можно вывести не больше свободных средств: {v}', { v: moneyText(most) }));
    moveMoney(d, amount);
    noteMove(d, amount > 0 ? 'in' : 'out', Math.abs(amount));
    return this.changed('deposit');
  }

  /** With the same deposit unless another is given; fee, leverage and margin mode stay. */
  reset(start?: number): void {
    const deposit = start === 0 || positive(start) ? start : this.paidIn();
    const anew = { start: deposit, cash: deposit, funded: deposit > 0, pos: {}, orders: [], fills: [], moves: [] };
    Object.assign(this.d, anew);
    delete this.d.earlier;
    delete this.d.taken;
    delete this.d.splits;
    if (deposit > 0) noteMove(this.d, 'fund', deposit);
    this.changed('reset');
  }

  /** Neither persists nor tells. */
  fill(order: Order, price: number, t?: number): Fill {
    return fill(this.d, order, price, moment(t), this.livePrice);
  }

  place(request: Paper.OrderRequest): Result {
    if (!this.funded()) return { ...refuse(T('Сначала укажите депозит в панели под графиком')), fund: true };
    const order = entryOrder(this.d, request, moment(request.t));
    if (typeof order === 'string') return refuse(order);
    const { mkt } = request;
    this.d.orders.push(order);
    if (order.type !== 'market' || !positive(mkt)) return this.stand(order, mkt, order.at, 'order');
    const made = this.fill(order, mkt, order.at);
    return { ...this.changed('fill'), order, fill: made };
  }

  modify(id: string, { price, qty }: { price?: Price; qty?: number | null }, mkt?: Price, t?: number): Result {
    const order = this.openOrders().find((open) => open.id === id);
    if (!order) return refuse(T('Не удалось выставить ордер'));
    if (price != null && !positive(price)) return refuse(T('Введите цену больше нуля'));
    if (qty != null && quantity(qty) === 0) return refuse(T('Введите количество больше нуля'));
    // An entry must fit its own take profit and stop loss, as when it was placed.
    const refusal = order.role
      ? price && positive(mkt) && this.wrongSide(order.key, order.role, price, mkt)
      : firstRefusal(order, signOf(order.side), price);
    if (refusal) return refuse(refusal);
    const at = moment(t);
    if (price != null) Object.assign(order, { price, movedAt: at });
    if (qty != null) order.qty = quantity(qty);
    return this.stand(order, mkt, at, 'modify');
  }

  /** A pending order meets the price now at once. */
  private stand(order: Order, mkt: Price, at: number, change: Paper.Change): Result {
    const outcome = positive(mkt) ? this.meet(order.key, { price: mkt, hi: mkt, lo: mkt, at }) : null;
    this.changed(change);
    const made = outcome?.filled.get(order);
    const unpaid = outcome?.unpaid.get(order);
    return unpaid ? refuse(unpaid) : { ok: true, order, ...(made && { fill: made }) };
  }

  bracket(key: string, changes: Brackets, mkt?: Price, t?: number): Result {
    const refusal = setBrackets(this.d, key, changes, mkt, moment(t));
    return refusal ? refuse(refusal) : this.changed('order');
  }

  cancel(id: string): boolean {
    const order = this.openOrders().find((open) => open.id === id);
    if (!order) return false;
    order.status = 'cancelled';
    return this.changed('cancel').ok;
  }

  close(key: string, price: Price, t?: number): Fill | null {
    const position = this.position(key);
    if (!position || !positive(price)) return null;
    const made = closeWhole(this.d, key, position, { price, at: moment(t) }, this.livePrice);
    this.changed('fill');
    return made;
  }

  /** Those of a share, by their days, the oldest first. Answers whether one was news. */
  split(key: string, splits: readonly (readonly [day: number, ratio: number])[]): boolean {
    const missed = splits.map((split) => splitNote(key, split)).filter((split) => isMissed(this.d, split));
    for (const split of missed) putSplit(this.d, split);
    return missed.length > 0 && this.told('modify').ok;
  }

  /** `hi` and `lo`: the extremes since the tick before. Orders and positions newer than `quotedAt` are left alone. */
  tick(key: string, price: Price, hi?: Price, lo?: Price, t?: number, quotedAt?: number): Paper.Fills {
    if (!positive(price)) return [];
    const range = { hi: positive(hi) ? hi : price, lo: positive(lo) ? lo : price };
    const { fills, unpaid } = this.meet(key, { price, ...range, at: moment(t), quotedAt });
    if (unpaid.size === 0) return fills;
    return Object.assign(fills, { cancelled: unpaid.size, unpaid: Array.from(unpaid, (one) => unpaidText(...one)) });
  }

  private meet(key: string, stretch: Stretch): Outcome {
    const outcome = tick(this.d, key, stretch, this.livePrice);
    if (outcome.fills.length + outcome.unpaid.size > 0) this.told('fill');
    return outcome;
  }
}
