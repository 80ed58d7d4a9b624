/** Defines the types of the rebalancing simulation: its settings, trades and results. */
import type { RebalanceTimeframe } from './timeframes';

export interface WeightedAsset {
  /** The asset's pair with USDT on the default exchange, such as "BTCUSDT". */
  sym: string;
  ticker: string;
  /** The weight relative to the category's other assets. */
  w: number;
}

export interface RebalanceCategory {
  name: string;
  /** The target weight, as a fraction of the portfolio. */
  target: number;
  assets: WeightedAsset[];
}

export interface RebalanceStrategy {
  cats: RebalanceCategory[];
  /** The cash fund. It receives the money from sales, and rebalancing doesn't reduce it below its target weight. */
  fund?: { name: string; target: number };
  /**
   * How far a category may deviate from its target: in percentage points of the portfolio ("pp"), or in percent of the
   * target ("rel").
   */
  threshold: number;
  mode: 'pp' | 'rel';
  /** How often the portfolio is checked: at each candle, or once a day, week or month. */
  freq: 'bar' | 'D' | 'W' | 'M';
  /** The trading fee in percent of the traded amount. */
  fee: number;
  capital: number;
}

export interface RebalanceSettings extends Required<RebalanceStrategy> {
  tf: RebalanceTimeframe;
  from: string;
  /** The last day of the simulated period, or an empty text for today. */
  to: string;
}

export type ValueHistory = [moment: number, value: number][];
/** Closing prices by pair, oldest first. */
export type ClosingPricesByPair = Readonly<Record<string, ValueHistory | undefined>>;
/** A step of a simulation: a day, or the open time of a shorter candle in milliseconds. */
export type SimulationStep = string | number;

export interface RebalanceTrade {
  t: number;
  d: string;
  side: 'buy' | 'sell';
  sym: string;
  cat: string;
  /** The amount in dollars: for a purchase including the fee, for a sale before the fee is deducted. */
  usd: number;
  price: number;
  start?: true;
}

export interface Simulation {
  equity: ValueHistory;
  /** The portfolio's value over time if nothing were traded after the first purchases. */
  hold: ValueHistory;
  trades: RebalanceTrade[];
  fees: number;
  final: number;
  holdFinal: number;
  /** The weights at the end of the simulation, as fractions, by the name of the category or cash fund. */
  alloc: Record<string, number>;
  capital: number;
}
