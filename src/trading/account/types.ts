/** The records of a paper account. Money is in dollars, and every price is taken as a dollar price. */
export type Side = 'buy' | 'sell';
export type OrderType = 'market' | 'limit' | 'stop';
/** Take profit, stop loss. */
export type BracketRole = 'tp' | 'sl';
export type MarginMode = 'isolated' | 'cross';
export type AccountKind = 'demo' | 'replay';
export type AccountChange = 'fund' | 'deposit' | 'margin' | 'fee' | 'cancel' | 'fill' | 'order' | 'modify' | 'reset';

/** A price that isn't above 0 is unknown. */
export type MaybePrice = number | null | undefined;
export type GetPrice = (key: string) => MaybePrice;

export interface Position {
  /** Above 0 a long, below 0 a short. A flat entry stays for its `realized`. */
  qty: number;
  avg: number;
  /** Results less fees, since the last reset. */
  realized: number;
  title?: string;
  lev?: number;
  /** When it was opened or last added to. */
  at?: number;
  /** It has stood in cross mode, so its margin doesn't bound its loss. */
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
  /** What an entry order attaches when it fills; 0 for none. */
  tp?: number;
  sl?: number;
  status: 'open' | 'filled' | 'cancelled';
  at: number;
  /** When its price was last changed. */
  movedAt?: number;
  lev?: number;
  /** A take profit or a stop loss; orders with one `oco` cancel each other. */
  reduce?: boolean;
  oco?: string;
  role?: BracketRole;
  /** A market order for the whole position. */
  closing?: boolean;
  liq?: boolean;
  filledAt?: number;
  fillPrice?: number;
  why?: 'funds';
  /** The drawn line that it follows. */
  draw?: string;
  /** Where it is shown while it is dragged. Never saved. */
  _drag?: number;
}

export interface Fill {
  /** That of its order, which fills once: every device on which a price fills it makes the same. */
  id: string;
  key: string;
  title: string;
  side: Side;
  type: OrderType;
  qty: number;
  price: number;
  fee: number;
  /** Before the fee. */
  pnl: number;
  at: number;
  lev?: number;
  liq?: boolean;
}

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

/** One share became so many. */
export interface SplitNote {
  key: string;
  /** What was made before counted in the old units. */
  at: number;
  ratio: number;
}

export interface PaperRecord {
  /** All that was paid in, less all that was taken out. */
  start: number;
  /** What of the latter was won money: the deposit is as much larger. */
  taken?: number;
  /** The deposit plus results less fees. */
  cash: number;
  /** Per cent of a trade's value. */
  fee?: number;
  pos: Record<string, Position>;
  /** Oldest first. */
  orders: Order[];
  /** Newest first, as are the moves. */
  fills: Fill[];
  funded?: boolean;
  lev?: number;
  mode?: MarginMode;
  moves?: MoneyMove[];
  /** When a person last did something here, or a bot for them: what a price alone brings about gives way to that elsewhere. */
  byHand?: number;
  /** Of the fills that are no longer kept. */
  earlier?: FillTotals;
  /** Those that all of the record counts with. */
  splits?: SplitNote[];
}

export interface OrderRequest {
  key: string;
  title?: string;
  side: Side;
  type?: OrderType;
  qty?: number | null;
  /** The margin to commit, in place of a quantity. */
  usd?: number | null;
  /** Of this order alone; the account's when not given. */
  lev?: number;
  price?: MaybePrice;
  tp?: MaybePrice;
  sl?: MaybePrice;
  /** The price now. */
  mkt?: MaybePrice;
  t?: number;
  priceOf?: GetPrice;
}

export interface OrderResult {
  ok: boolean;
  /** Translated, ready for a toast. */
  error?: string;
  /** The account has no deposit yet. */
  fund?: boolean;
  order?: Order;
  fill?: Fill;
}

/** `cancelled`: how many orders could no longer be paid for; `unpaid` tells the person of each. */
export type Fills = Fill[] & { cancelled?: number; unpaid?: string[] };

export interface Summary {
  /** The deposit. */
  start: number;
  cash: number;
  equity: number;
  unrealized: number;
  realized: number;
  pnl: number;
  /** A fraction of the deposit. */
  pnlPct: number;
  used: number;
  free: number;
  lev: number;
  mode: MarginMode;
  funded: boolean;
}
