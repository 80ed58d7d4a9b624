/**
 * The stored record of a paper account, and the types of its orders. Amounts are in dollars, and all prices count as
 * dollar prices.
 */
export type Side = 'buy' | 'sell';
export type OrderType = 'market' | 'limit' | 'stop';
/** `tp` is a take profit, `sl` a stop loss. */
export type BracketRole = 'tp' | 'sl';
export type MarginMode = 'isolated' | 'cross';
export type PaperAccountKind = 'demo' | 'replay';
export type PaperAccountChange =
  | 'fund'
  | 'deposit'
  | 'margin'
  | 'fee'
  | 'cancel'
  | 'fill'
  | 'order'
  | 'modify'
  | 'reset';

/** A price that may be missing. A market price of 0 is also treated as unknown. */
export type MaybePrice = number | null | undefined;
export type GetPrice = (key: string) => MaybePrice;

export interface Position {
  /**
   * The quantity: positive for a long position, negative for a short one. A closed position stays in the record with 0,
   * because `realized` is still needed.
   */
  qty: number;
  avg: number;
  /** The realised profit from this instrument less fees, in dollars, since the account's last reset. */
  realized: number;
  title?: string;
  lev?: number;
  /** When the position was opened or last increased, in milliseconds. */
  at?: number;
  /**
   * Set for a position that was open in cross margin mode when the account's leverage or margin mode was changed. Its
   * loss may exceed its margin, even if the account is now in isolated mode.
   */
  crossed?: boolean;
}

export interface Order {
  id: string;
  key: string;
  title: string;
  side: Side;
  type: OrderType;
  qty: number;
  price?: number | null;
  /** The price of the take profit that is created when the order fills; 0 means none. */
  tp?: number;
  /** The price of the stop loss that is created when the order fills; 0 means none. */
  sl?: number;
  status: 'open' | 'filled' | 'cancelled';
  at: number;
  /** When the order's price was last changed, in milliseconds. */
  movedAt?: number;
  lev?: number;
  /**
   * Whether the order is the take profit or stop loss of a position. Such an order can't open a position, and is
   * cancelled when the position has been closed.
   */
  reduce?: boolean;
  /**
   * The id shared by the take profit and the stop loss of a position. When one of the two fills, the other is
   * cancelled, or stays open for the rest if it covers more units.
   */
  oco?: string;
  role?: BracketRole;
  /** Whether this is a market order that closes the whole position. */
  closing?: boolean;
  liq?: boolean;
  filledAt?: number;
  fillPrice?: number;
  why?: 'funds';
  /** The id of the drawn line whose price the order follows. */
  draw?: string;
  /** The price at which the order is shown while it is dragged. It is never saved. */
  _drag?: number;
}

export interface Fill {
  /**
   * The id of the order that was filled. An order fills only once, so this id also identifies the fill, on every
   * device.
   */
  id: string;
  key: string;
  title: string;
  side: Side;
  type: OrderType;
  qty: number;
  price: number;
  fee: number;
  /** The profit or loss before the fee. */
  pnl: number;
  at: number;
  lev?: number;
  liq?: boolean;
}

/** A first deposit (`fund`), a later deposit (`in`) or a withdrawal (`out`). `v` is the amount in dollars. */
export interface MoneyMove {
  id: string;
  kind: 'fund' | 'in' | 'out';
  v: number;
  at: number;
}

export interface FillTotals {
  trades: number;
  fees: number;
}

/** A share split that was applied to an account: one unit became `ratio` units. */
export interface InstrumentSplit {
  key: string;
  /** When the split took effect, in milliseconds. Orders and fills from before this time are converted to new units. */
  at: number;
  ratio: number;
}

export interface PaperRecord {
  /**
   * All deposits less all withdrawals since the account's last reset, in dollars. Negative if more was withdrawn than
   * deposited.
   */
  start: number;
  /** The part of the withdrawals that was profit. It doesn't reduce the remaining deposit. */
  taken?: number;
  /** The balance: `start` plus realised profits less fees. */
  cash: number;
  /** The fee in percent of a trade's value. If it is missing, trades cost nothing. */
  fee?: number;
  pos: Record<string, Position>;
  /** The open orders and the recently finished ones, in the order in which they were added. */
  orders: Order[];
  /** The latest fills, newest first. Older fills are only counted in `earlier`. */
  fills: Fill[];
  funded?: boolean;
  lev?: number;
  mode?: MarginMode;
  /** The latest deposits and withdrawals, newest first. Older ones are removed. */
  moves?: MoneyMove[];
  /**
   * When the user or a bot last changed the account, in milliseconds. Orders that were filled later because the price
   * moved don't count. When the records of two devices are merged, a change by the user or a bot takes precedence over
   * such fills.
   */
  byHand?: number;
  /** The number and fees of older fills that were removed from `fills`. */
  earlier?: FillTotals;
  /** The splits that have been applied to this record, so that none is applied twice. */
  splits?: InstrumentSplit[];
}

export interface OrderRequest {
  key: string;
  title?: string;
  side: Side;
  type?: OrderType;
  qty?: number | null;
  /** The margin in dollars, as an alternative to `qty`. */
  usd?: number | null;
  /**
   * The leverage of the position that the order opens, by default the account's. A position that is already open keeps
   * its own.
   */
  lev?: number;
  price?: MaybePrice;
  tp?: MaybePrice;
  sl?: MaybePrice;
  /** The current market price. */
  mkt?: MaybePrice;
  t?: number;
  priceOf?: GetPrice;
}

export interface OrderResult {
  ok: boolean;
  /** The reason of a refusal, translated and ready to be shown. */
  error?: string;
  /** Whether the order was refused because the account has no deposit yet. */
  fund?: boolean;
  order?: Order;
  fill?: Fill;
}

/**
 * The fills that a price movement caused. `unpaid` has a message for each order that was cancelled because it could no
 * longer be paid for. `cancelled` is the number of these orders, and is set only for a single tick.
 */
export type FillsWithUnpaidOrders = Fill[] & { cancelled?: number; unpaid?: string[] };

export interface PaperAccountSummary {
  /** The deposited money that hasn't been withdrawn. Withdrawals take profits first. */
  start: number;
  cash: number;
  equity: number;
  unrealized: number;
  realized: number;
  pnl: number;
  /** The profit or loss as a fraction of the deposit. */
  pnlPct: number;
  used: number;
  free: number;
  lev: number;
  mode: MarginMode;
  funded: boolean;
}
