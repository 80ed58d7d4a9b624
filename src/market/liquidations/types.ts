/** The data of liquidations from the app's server. Amounts are in dollars. */
export type PositionSide = 'long' | 'short';

export interface Liquidation {
  /**
   * Increases with each recorded liquidation, so that a client can request only those after the last one that it has
   * received.
   */
  id: number;
  at: number;
  /** The coin as the contract names it, such as "1000PEPE". */
  sym: string;
  side: PositionSide;
  usd: number;
  price: number;
  ex: string;
}

export interface LiquidationFeed {
  /** The liquidations, newest first. If the request has the parameter `after`, they come oldest first. */
  items: Liquidation[];
  /** The id of the newest liquidation on the server, even if the filter excludes it. */
  last: number;
  /** The server's time, because the device's clock may be wrong. */
  now?: number;
  more?: boolean;
  /**
   * Whether the server can't continue from the requested id, because the id is too old or comes from another database.
   * The list must then be loaded again.
   */
  gap?: boolean;
  total?: number;
  /** Whether there are more liquidations than `total`, because the server stopped counting. */
  totalCapped?: boolean;
}

export interface LiquidationTotals {
  usd: number;
  long: number;
  short: number;
}

export type ExchangeColumnRow = [t: number, ex: string, long: number, short: number];

export interface LiquidationSummary extends LiquidationTotals {
  n: number;
  /**
   * The largest liquidation. If the server has already deleted it because of its age, only its main fields are known:
   * `hour` is set, the price is missing, and the liquidation can't be opened on a chart.
   */
  biggest?: (Omit<Liquidation, 'id'> & { hour?: unknown }) | null;
  byEx?: Record<string, LiquidationTotals | undefined>;
  top?: (LiquidationTotals & { sym: string; n: number })[];
  status?: Record<string, { connected?: boolean; error?: string | null } | undefined>;
  since?: number | null;
  keepDays?: number;
}

/**
 * A summary of liquidations with totals for each column of a chart. The server returns it for requests with the
 * parameter `step`. Columns without liquidations may be missing.
 */
export interface SummaryByTime extends LiquidationSummary {
  from: number;
  to: number;
  step: number;
  buckets?: [t: number, long: number, short: number][];
  bx?: ExchangeColumnRow[];
}
