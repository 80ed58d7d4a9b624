/** What the app's server tells of positions that were closed by force. Sizes are in dollars. */
export type PositionSide = 'long' | 'short';

export interface Liquidation {
  /** Rises in the order of recording: the feed's cursor. */
  id: number;
  at: number;
  /** As the contract names the coin: "1000PEPE". */
  sym: string;
  side: PositionSide;
  usd: number;
  price: number;
  ex: string;
}

export interface LiquidationFeed {
  /** Newest first; asked with `after`, oldest first. */
  items: Liquidation[];
  /** The newest id that the server holds. */
  last: number;
  /** The server's moment of the answer: the device's clock may be wrong. */
  now?: number;
  more?: boolean;
  /** The cursor lies too far behind to walk up from. */
  gap?: boolean;
  total?: number;
  /** The server stopped counting: there are more. */
  totalCapped?: boolean;
}

export interface LiquidationTotals {
  usd: number;
  long: number;
  short: number;
}

export type ExchangeColumn = [t: number, ex: string, long: number, short: number];

export interface LiquidationSummary extends LiquidationTotals {
  n: number;
  /** With `hour` it is known from the hourly totals only. */
  biggest?: (Omit<Liquidation, 'id'> & { hour?: unknown }) | null;
  byEx?: Record<string, LiquidationTotals | undefined>;
  top?: (LiquidationTotals & { sym: string; n: number })[];
  status?: Record<string, { connected?: boolean; error?: string | null } | undefined>;
  since?: number | null;
  keepDays?: number;
}

/** A summary that was asked with a step. Empty columns may be missing. */
export interface SummaryByTime extends LiquidationSummary {
  from: number;
  to: number;
  step: number;
  buckets?: [t: number, long: number, short: number][];
  bx?: ExchangeColumn[];
}
