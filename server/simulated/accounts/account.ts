/** A simulated spot account. Its balances are the result of its trades, deposits and withdrawals. */
import { MINUTE } from '../../../src/foundation/time/durations';
import { type Pair, findPairOnExchange, listPairsOnExchange } from '../coins';
import { formatPrice } from '../service';
import type { DemoExchange } from './demo-keys';

export type TradeSide = 'buy' | 'sell';

export interface AccountTrade {
  kind: 'fill' | 'convert';
  pair: Pair;
  side: TradeSide;
  qty: number;
  px: number;
  /** The fee, in the coin that the account receives. */
  fee: number;
  order: number;
}

export interface BalanceChange {
  /** "lent" and "returned" are transfers to and from another wallet of the same account. */
  kind: 'deposit' | 'withdrawal' | 'lent' | 'returned';
  code: string;
  qty: number;
  fee: number;
  /** The time in milliseconds until a deposit is credited, or a withdrawal is sent or refused. */
  takes?: number;
  refused?: boolean;
}

export type TransferStatus = 'waits' | 'credited' | 'done' | 'refused';

/**
 * An event of an account with its timestamp. The timestamp also serves as an id, because no two events of an account
 * have the same one.
 */
export type Timestamped<Event> = Event & { ts: number };

export interface Order {
  id: number;
  pair: Pair;
  side: TradeSide;
  qty: number;
  px: number;
  ts: number;
}

export interface Position {
  id: string;
  code: string;
  qty: number;
  /**
   * Set if the coins are staked for a fixed term. They aren't part of any balance then. `early` says whether they can
   * be redeemed before the term ends.
   */
  term?: { early: boolean };
}

export interface NewOrder {
  pair: Pair | undefined;
  side: TradeSide;
  /** The amount of coins. Undefined if the order gives the amount of money in `sum` instead. */
  qty?: number | undefined;
  sum?: number | undefined;
  limit?: number | undefined;
}

export type OrderRefusal = 'pair' | 'lot' | 'small' | 'funds' | 'gone';

const FEE = 0.001;
const MIN_ORDER_DOLLARS = 5;
const LOTS_PER_UNIT = 1e8;
/** How long a credited deposit can be used for trading but not be withdrawn. */
const WITHDRAWAL_HOLD = 30 * MINUTE;

const roundDownToLot = (units: number): number => Math.floor(units * LOTS_PER_UNIT + 1e-4) / LOTS_PER_UNIT;

export const getFeeCoin = ({ side, pair: { base, quote } }: AccountTrade): string => (side === 'buy' ? base : quote);

export class SpotAccount {
  /** All trades, oldest first. */
  readonly trades: Timestamped<AccountTrade>[] = [];
  readonly balanceChanges: Timestamped<BalanceChange>[] = [];
  readonly spot = new Map<string, number>();
  /**
   * The share of each coin that is in the funding account instead of the trading account, from 0 to 1; 0 if it is
   * missing. Only used for OKX, and not for USDC, which is always in the funding account.
   */
  readonly fundingShares = new Map<string, number>();
  orders: Order[] = [];
  positions: Position[] = [];
  private lastTimestamp = 0;
  /** Amounts that will be credited or refunded later. */
  private pendingCredits: { code: string; qty: number; at: number }[] = [];

  constructor(readonly exchange: DemoExchange) {}

  findTetherPair(code: string): Pair | undefined {
    return findPairOnExchange(this.exchange, this.exchange === 'okx' ? `${code}-USDT` : `${code}USDT`);
  }

  getPriceInDollars(code: string, now: number): number {
    return (
      listPairsOnExchange(this.exchange)
        .find(({ base }) => base === code)
        ?.at(now) ?? 1
    );
  }

  /** Returns how much of a coin is reserved for open orders. */
  getLockedAmount(code: string): number {
    const needs = ({ pair: { base, quote }, side, qty, px }: Order): number =>
      side === 'buy' ? (quote === code ? qty * px : 0) : base === code ? qty : 0;
    return this.orders.reduce((sum, order) => sum + needs(order), 0);
  }

  getFreeAmount(code: string): number {
    return (this.spot.get(code) ?? 0) - this.getLockedAmount(code);
  }

  /**
   * Changes the balance by a deposit, withdrawal or transfer. A withdrawal reduces the balance immediately, even if it
   * is refused later.
   */
  changeBalance(move: BalanceChange, now: number): void {
    const { kind, code, qty, fee, takes = 0, refused } = move;
    const ts = this.createTimestamp(now);
    const isIncoming = kind === 'deposit' || kind === 'returned';
    if (!isIncoming) this.addUnits(code, -qty - fee);
    if (isIncoming || refused) this.pendingCredits.push({ code, qty: qty + fee, at: ts + takes });
    this.balanceChanges.push({ ...move, ts });
    this.creditPending(ts);
  }

  getTransferStatus({ kind, ts, takes = 0, refused }: Timestamped<BalanceChange>, now: number): TransferStatus {
    if (now < ts + takes) return 'waits';
    if (refused) return 'refused';
    return kind === 'deposit' && now < ts + takes + WITHDRAWAL_HOLD ? 'credited' : 'done';
  }

  creditPending(now: number): void {
    for (const { code, qty, at } of this.pendingCredits) if (at <= now) this.addUnits(code, qty);
    this.pendingCredits = this.pendingCredits.filter(({ at }) => at > now);
  }

  /**
   * Places an order and returns its id, or the reason for a refusal. An order without a limit, or with a limit that the
   * market has already reached, is filled immediately.
   */
  placeOrder(
    { pair: tradedPair, side, qty: wanted, sum = 0, limit }: NewOrder,
    now: number,
    kind: AccountTrade['kind'] = 'fill',
  ): number | OrderRefusal {
    if (!tradedPair) return 'pair';
    const market = Number(formatPrice(tradedPair.at(now)));
    const isWaiting = limit !== undefined && (side === 'buy' ? limit < market : limit > market);
    const px = isWaiting ? limit : market;
    const qty = wanted ?? roundDownToLot(sum / px);
    if (Math.abs(roundDownToLot(qty) - qty) > 1e-12 * Math.max(1, qty)) return 'lot';
    if (!(qty * px >= MIN_ORDER_DOLLARS * 0.999)) return 'small';
    if (
      side === 'buy'
        ? qty * px > this.getFreeAmount(tradedPair.quote)
        : qty > this.getFreeAmount(tradedPair.base) + 1e-9
    )
      return 'funds';
    const ts = this.createTimestamp(now);
    const order = { id: ts, pair: tradedPair, side, qty, px, ts };
    if (isWaiting) this.orders.push(order);
    else this.execute(order, ts, kind);
    return order.id;
  }

  cancelOrder(id: number): number | OrderRefusal {
    if (!this.orders.some((order) => order.id === id)) return 'gone';
    this.orders = this.orders.filter((order) => order.id !== id);
    return id;
  }

  /** Fills the open orders whose limit the market price has reached since they were placed. */
  fillReachedOrders(now: number): void {
    const reached = this.orders.filter(({ pair: tradedPair, side, px, ts }) => {
      const bar = now > ts && tradedPair.bar(ts, now);
      return bar && (side === 'buy' ? bar.l <= px : bar.h >= px);
    });
    this.orders = this.orders.filter((order) => !reached.includes(order));
    for (const order of reached) this.execute(order, this.createTimestamp(now), 'fill');
  }

  subscribe(position: Position): void {
    this.addUnits(position.code, -position.qty);
    this.positions.push(position);
  }

  /** Redeems `qty` coins of the position, or all of them. Returns the reason if the redemption is refused. */
  redeem(position: Position | undefined, qty = position?.qty ?? 0): OrderRefusal | undefined {
    if (!position || position.term?.early === false) return 'gone';
    if (qty > position.qty + 1e-9) return 'funds';
    position.qty -= qty;
    this.addUnits(position.code, qty);
    this.positions = this.positions.filter((one) => one.qty > 1e-9);
    return undefined;
  }

  private execute({ id, pair: tradedPair, side, qty, px }: Order, ts: number, kind: AccountTrade['kind']): void {
    const fee = kind === 'fill' ? roundDownToLot((side === 'buy' ? qty : qty * px) * FEE) : 0;
    const deal = { kind, pair: tradedPair, side, qty, px, fee, order: id, ts };
    const sign = side === 'buy' ? 1 : -1;
    this.addUnits(tradedPair.base, sign * qty);
    this.addUnits(tradedPair.quote, -sign * qty * px);
    this.addUnits(getFeeCoin(deal), -fee);
    this.trades.push(deal);
  }

  private addUnits(code: string, units: number): void {
    this.spot.set(code, (this.spot.get(code) ?? 0) + units);
  }

  private createTimestamp(now: number): number {
    return (this.lastTimestamp = Math.max(this.lastTimestamp + 1, Math.floor(now)));
  }
}
