/** The side of the position that was liquidated. */
export type Side = 'long' | 'short';

/** A liquidation as it was received from an exchange, before it is stored and gets an id. */
export interface ReportedLiquidation {
  at: number;
  /** The coin as it is called in the contract, such as "1000PEPE". */
  sym: string;
  ex: string;
  side: Side;
  usd: number;
  price: number;
  /** The contract's name at the exchange, such as "BTC-USDT-SWAP". */
  pair: string;
}

export interface Liquidation extends ReportedLiquidation {
  /** The liquidation's id, which increases in the order of recording and is never reused. */
  id: number;
}

export interface LiquidationFilter {
  sym?: string | undefined;
  exchanges?: readonly string[] | undefined;
  side?: Side | undefined;
  /** The minimum size of a liquidation in dollars. */
  min: number;
  /** The beginning of the period in milliseconds since 1970. Both ends of the period are included. */
  from: number;
  to: number;
}
