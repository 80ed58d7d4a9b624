/**
 * A simulated trading account with margin, whose state is a stored record. A method that refuses a request throws no
 * error: its result says so, usually with the reason.
 */
import { MONEY_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { formatMoney } from '../../foundation/text/money';
import { closeEntirePosition, executeOrder } from './fill';
import {
  findInsufficientFundsError,
  getFreeFunds,
  isLossLimitedToMargin,
  getPositionLiquidationPrice,
  getProfitAtPrice,
  getAccountSummary,
  getUsedMargin,
} from './margin';
import { notifyPaperAccountListeners } from './account-events';
import {
  type BracketPrices,
  createOrderFromRequest,
  findBracketError,
  normalizeQuantity,
  setTakeProfitAndStopLoss,
  findPositionBracketError,
} from './orders';
import {
  getUnwithdrawnDeposit,
  isNumberInSupportedRange,
  isLeverage,
  getLeverage,
  getMarginMode,
  applyDepositOrWithdrawal,
  addDepositOrWithdrawalToHistory,
  getOpenOrders,
  findOpenPosition,
  getOpenPositions,
  isPositiveNumber,
  getBuyOrSellSign,
} from './record';
import { shouldApplySplit, applySplitToAccount, createInstrumentSplit } from './splits';
import { type TickOutcome, type PriceTick, applyPriceToOrdersAndPosition } from './tick';
import { getUnaffordableOrderText } from './texts';
import type * as Paper from './types';
import type { Fill, Order, MaybePrice, GetPrice, OrderResult } from './types';

function createRefusal(error: string): OrderResult {
  return { ok: false, error };
}

function getTimeOrNow(time: number | undefined): number {
  return isNumberInSupportedRange(time) ? time : Date.now();
}

/** A paper account. Its methods save each change with `persist` and then notify listeners; only `fill` does neither. */
export class PaperAccount {
  /**
   * `d` is the account's record, which is changed in place. `livePrice` returns an instrument's current price; cross
   * margin needs the prices of all open positions.
   */
  constructor(
    readonly d: Paper.PaperRecord,
    readonly persist: () => void = () => {},
    readonly kind: Paper.PaperAccountKind = 'demo',
    private readonly livePrice?: GetPrice,
  ) {}

  /**
   * Saves a change made by the user or a bot, with its time in `byHand`. This time always increases, even if the
   * previous one was set by a device whose clock is ahead.
   */
  private recordUserChange(change: Paper.PaperAccountChange): OrderResult {
    this.d.byHand = Math.max(Date.now(), (this.d.byHand ?? 0) + 1);
    return this.saveAndNotify(change);
  }

  private saveAndNotify(change: Paper.PaperAccountChange): OrderResult {
    this.persist();
    notifyPaperAccountListeners(this, change);
    return { ok: true };
  }

  position(key: string): Paper.Position | null {
    return findOpenPosition(this.d, key);
  }

  positions(): [key: string, position: Paper.Position][] {
    return getOpenPositions(this.d);
  }

  openOrders(key?: string): Order[] {
    return getOpenOrders(this.d, key);
  }

  /**
   * Returns whether the account has had a deposit since it was created or last reset, even if all money has been
   * withdrawn.
   */
  funded(): boolean {
    return this.d.funded !== false;
  }

  /** Returns the deposited money that hasn't been withdrawn. Withdrawals take profits first. */
  getDeposit(): number {
    return getUnwithdrawnDeposit(this.d);
  }

  /** Returns the leverage of new positions whose order doesn't set another one. An open position keeps its own. */
  lev(): number {
    return getLeverage(this.d);
  }

  mode(): Paper.MarginMode {
    return getMarginMode(this.d);
  }

  /** Returns the sum of the fees of the stored fills. */
  fees(): number {
    return sum(this.d.fills, ({ fee }) => fee);
  }

  /** Returns the number of fills and their fees since the last reset, including fills that are no longer stored. */
  totals(): Paper.FillTotals {
    const { fills, earlier } = this.d;
    return { trades: fills.length + (earlier?.trades ?? 0), fees: this.fees() + (earlier?.fees ?? 0) };
  }

  /** Returns the margin of all open positions. */
  used(): number {
    return getUsedMargin(this.d);
  }

  /** Returns the funds that are available for new trades and withdrawals. */
  free(priceOf?: GetPrice): number {
    return getFreeFunds(this.d, priceOf);
  }

  /**
   * Returns the price at which the position is liquidated. Null if there is no position, or if no price would liquidate
   * it.
   */
  liqPrice(key: string, priceOf?: GetPrice): number | null {
    return getPositionLiquidationPrice(this.d, key, priceOf);
  }

  /** Returns why a trade can't be paid for, or an empty text if it can. */
  afford(key: string, side: Paper.Side, qty: number, price: number, priceOf?: GetPrice): string {
    return findInsufficientFundsError(this.d, { key, side, qty, price }, this.free(priceOf));
  }

  unrealized(key: string, price: MaybePrice): number {
    return getProfitAtPrice(this.position(key), price);
  }

  summary(priceOf?: GetPrice): Paper.PaperAccountSummary {
    return getAccountSummary(this.d, priceOf);
  }

  /**
   * Returns why the position's take profit or stop loss can't have this price, or an empty text if it can. `mkt` is the
   * market price.
   */
  wrongSide(key: string, role: Paper.BracketRole, price: number, mkt: number): string {
    return findPositionBracketError(this.d, key, role, price, mkt);
  }

  setMargin(lev?: number | null, mode?: string | null): void {
    if (this.mode() === 'cross') for (const [, position] of this.positions()) position.crossed = true;
    if (isLeverage(lev)) this.d.lev = lev;
    if (mode === 'cross' || mode === 'isolated') this.d.mode = mode;
    this.recordUserChange('margin');
  }

  /** Sets the fee in percent of a trade's value. Returns false if it isn't between 0 and 1. */
  setFee(rate: number): boolean {
    if (!isNumberInSupportedRange(rate) || rate < 0 || rate > 1) return false;
    this.d.fee = rate;
    return this.recordUserChange('fee').ok;
  }

  fund(amount: number): OrderResult {
    if (!isPositiveNumber(amount)) return createRefusal(T('Введите сумму больше нуля'));
    if (this.funded()) return this.deposit(amount);
    Object.assign(this.d, { start: amount, cash: amount, funded: true });
    addDepositOrWithdrawalToHistory(this.d, 'fund', amount);
    return this.recordUserChange('fund');
  }

  /**
   * Deposits an amount, or withdraws a negative one. A withdrawal is refused while the current price of a cross-margin
   * position is unknown, because its loss could use up the whole balance.
   */
  deposit(amount: number, priceOf?: GetPrice): OrderResult {
    const { d: record } = this;
    if (!isNumberInSupportedRange(amount) || amount === 0) return createRefusal(T('Введите сумму больше нуля'));
    if (!this.funded()) return amount > 0 ? this.fund(amount) : createRefusal(T('Сначала укажите депозит'));
    if (
      amount < 0 &&
      this.positions().some(([key, held]) => !isLossLimitedToMargin(record, held) && !isPositiveNumber(priceOf?.(key)))
    )
      return createRefusal(T('Нет текущей цены'));
    const maxWithdrawal = this.free(priceOf);
    if (-amount > maxWithdrawal + MONEY_EPSILON)
      return createRefusal(T('Можно вывести не больше свободных средств: {v}', { v: formatMoney(maxWithdrawal) }));
    applyDepositOrWithdrawal(record, amount);
    addDepositOrWithdrawalToHistory(record, amount > 0 ? 'in' : 'out', Math.abs(amount));
    return this.recordUserChange('deposit');
  }

  /**
   * Deletes all positions, orders and fills, and the history of deposits. The deposit becomes `start`, by default the
   * present one. The fee, leverage and margin mode stay.
   */
  reset(start?: number): void {
    const newDeposit = start === 0 || isPositiveNumber(start) ? start : this.getDeposit();
    const emptyRecord = {
      start: newDeposit,
      cash: newDeposit,
      funded: newDeposit > 0,
      pos: {},
      orders: [],
      fills: [],
      moves: [],
    };
    Object.assign(this.d, emptyRecord);
    delete this.d.earlier;
    delete this.d.taken;
    delete this.d.splits;
    if (newDeposit > 0) addDepositOrWithdrawalToHistory(this.d, 'fund', newDeposit);
    this.recordUserChange('reset');
  }

  /** Executes an order without saving the record or notifying listeners. */
  fill(order: Order, price: number, t?: number): Fill {
    return executeOrder(this.d, order, price, getTimeOrNow(t), this.livePrice);
  }

  /**
   * Places an order. It is executed immediately if it is a market order, or if the current price has already reached
   * the order's price.
   */
  place(request: Paper.OrderRequest): OrderResult {
    if (!this.funded()) return { ...createRefusal(T('Сначала укажите депозит в панели под графиком')), fund: true };
    const order = createOrderFromRequest(this.d, request, getTimeOrNow(request.t));
    if (typeof order === 'string') return createRefusal(order);
    const { mkt } = request;
    this.d.orders.push(order);
    if (order.type !== 'market' || !isPositiveNumber(mkt)) return this.fillIfReached(order, mkt, order.at, 'order');
    const newFill = this.fill(order, mkt, order.at);
    return { ...this.recordUserChange('fill'), order, fill: newFill };
  }

  /**
   * Changes the price or quantity of an open order. If the market price `mkt` has already reached the order's price,
   * the order is executed immediately.
   */
  modify(
    id: string,
    { price, qty }: { price?: MaybePrice; qty?: number | null },
    mkt?: MaybePrice,
    t?: number,
  ): OrderResult {
    const order = this.openOrders().find((open) => open.id === id);
    if (!order) return createRefusal(T('Не удалось выставить ордер'));
    if (price != null && !isPositiveNumber(price)) return createRefusal(T('Введите цену больше нуля'));
    if (qty != null && normalizeQuantity(qty) === 0) return createRefusal(T('Введите количество больше нуля'));
    // The new price must suit the order's own take profit and stop loss, as it had to when the order was placed.
    const refusal = order.role
      ? price && isPositiveNumber(mkt) && this.wrongSide(order.key, order.role, price, mkt)
      : findBracketError(order, getBuyOrSellSign(order.side), price);
    if (refusal) return createRefusal(refusal);
    const at = getTimeOrNow(t);
    if (price != null) Object.assign(order, { price, movedAt: at });
    if (qty != null) order.qty = normalizeQuantity(qty);
    return this.fillIfReached(order, mkt, at, 'modify');
  }

  /**
   * Processes the current price after a pending order was placed or changed, and saves the change. If the price has
   * already reached the order's price, the order is executed.
   */
  private fillIfReached(
    order: Order,
    marketPrice: MaybePrice,
    at: number,
    change: Paper.PaperAccountChange,
  ): OrderResult {
    const outcome = isPositiveNumber(marketPrice)
      ? this.processTick(order.key, { price: marketPrice, hi: marketPrice, lo: marketPrice, at })
      : null;
    this.recordUserChange(change);
    const newFill = outcome?.filled.get(order);
    const unpaid = outcome?.unpaid.get(order);
    return unpaid ? createRefusal(unpaid) : { ok: true, order, ...(newFill && { fill: newFill }) };
  }

  /**
   * Sets the take profit and stop loss of a position. The price 0 removes an order, and a missing price leaves it
   * unchanged.
   */
  bracket(key: string, changes: BracketPrices, mkt?: MaybePrice, t?: number): OrderResult {
    const refusal = setTakeProfitAndStopLoss(this.d, key, changes, mkt, getTimeOrNow(t));
    return refusal ? createRefusal(refusal) : this.recordUserChange('order');
  }

  cancel(id: string): boolean {
    const order = this.openOrders().find((open) => open.id === id);
    if (!order) return false;
    order.status = 'cancelled';
    return this.recordUserChange('cancel').ok;
  }

  /** Closes a position at a price. Returns null if there is no position or no price. */
  close(key: string, price: MaybePrice, t?: number): Fill | null {
    const position = this.position(key);
    if (!position || !isPositiveNumber(price)) return null;
    const newFill = closeEntirePosition(this.d, key, position, { price, at: getTimeOrNow(t) }, this.livePrice);
    this.recordUserChange('fill');
    return newFill;
  }

  /**
   * Applies the splits of a share, given in order of their dates. Returns false if none of them affects the account, or
   * if all were applied before.
   */
  applySplits(key: string, splits: readonly (readonly [day: number, ratio: number])[]): boolean {
    const missingSplits = splits
      .map((split) => createInstrumentSplit(key, split))
      .filter((split) => shouldApplySplit(this.d, split));
    for (const split of missingSplits) applySplitToAccount(this.d, split);
    return missingSplits.length > 0 && this.saveAndNotify('modify').ok;
  }

  /**
   * Processes a new price, which may fill orders or liquidate the position. `hi` and `lo` are the highest and lowest
   * prices since the previous call. `quotedAt` is when the price was received: orders and positions that are newer
   * aren't affected by it.
   */
  tick(
    key: string,
    price: MaybePrice,
    hi?: MaybePrice,
    lo?: MaybePrice,
    t?: number,
    quotedAt?: number,
  ): Paper.FillsWithUnpaidOrders {
    if (!isPositiveNumber(price)) return [];
    const range = { hi: isPositiveNumber(hi) ? hi : price, lo: isPositiveNumber(lo) ? lo : price };
    const { fills, unpaid } = this.processTick(key, { price, ...range, at: getTimeOrNow(t), quotedAt });
    if (unpaid.size === 0) return fills;
    return Object.assign(fills, {
      cancelled: unpaid.size,
      unpaid: Array.from(unpaid, (entry) => getUnaffordableOrderText(...entry)),
    });
  }

  private processTick(key: string, priceTick: PriceTick): TickOutcome {
    const outcome = applyPriceToOrdersAndPosition(this.d, key, priceTick, this.livePrice);
    if (outcome.fills.length + outcome.unpaid.size > 0) this.saveAndNotify('fill');
    return outcome;
  }
}
