/** The position that was closed by force. */
export type Side = 'long' | 'short';

/** A liquidation as an exchange tells it. */
export interface ReportedLiquidation {
  at: number;
  /** The coin as the contract names it: "1000PEPE". */
  sym: string;
  ex: string;
  side: Side;
  usd: number;
  price: number;
  /** The contract in the exchange's own spelling. */
  pair: string;
}

export interface Liquidation extends ReportedLiquidation {
  /** Rises in the order of recording, and never comes again. */
  id: number;
}

export interface LiquidationFilter {
  sym?: string | undefined;
  exchanges?: readonly string[] | undefined;
  side?: Side | undefined;
  /** Dollars. */
  min: number;
  /** Both ends belong to the span. */
  from: number;
  to: number;
}
