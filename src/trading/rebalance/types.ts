import type { BotTimeframe } from './timeframes';

export interface WeightedAsset {
  /** The default exchange's pair against USDT. */
  sym: string;
  ticker: string;
  /** Relative to the others of its category. */
  w: number;
}

export interface RebalanceCategory {
  name: string;
  /** A fraction of the portfolio. */
  target: number;
  assets: WeightedAsset[];
}

export interface RebalanceStrategy {
  cats: RebalanceCategory[];
  /** The cash: sales go there, and purchases leave it its target. */
  fund?: { name: string; target: number };
  /** In "pp" percentage points of the portfolio, in "rel" per cent of the category's own target. */
  threshold: number;
  mode: 'pp' | 'rel';
  /** Checked at every candle, or once a day, a week or a month. */
  freq: 'bar' | 'D' | 'W' | 'M';
  /** Per cent. */
  fee: number;
  capital: number;
}

export interface RebalanceSettings extends Required<RebalanceStrategy> {
  tf: BotTimeframe;
  from: string;
  /** Empty: through today. */
  to: string;
}

export type ValueHistory = [moment: number, value: number][];
/** By pair, oldest first. */
export type ClosesByPair = Readonly<Record<string, ValueHistory | undefined>>;
/** A day, which stands for its close, or the time at which a shorter candle opens. */
export type SimulationStep = string | number;

export interface RebalanceTrade {
  t: number;
  d: string;
  side: 'buy' | 'sell';
  sym: string;
  cat: string;
  /** Of a purchase with its fee, of a sale before it. */
  usd: number;
  price: number;
  start?: true;
}

export interface Simulation {
  equity: ValueHistory;
  /** The same first purchases, never touched again. */
  hold: ValueHistory;
  trades: RebalanceTrade[];
  fees: number;
  final: number;
  holdFinal: number;
  /** The last shares, by the name of the category or the fund. */
  alloc: Record<string, number>;
  capital: number;
}
