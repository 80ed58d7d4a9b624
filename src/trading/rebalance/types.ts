import type { BotTimeframe } from './timeframes';

export interface Weighted {
  /** The default exchange's pair against USDT. */
  sym: string;
  ticker: string;
  /** Relative to the others of its category. */
  w: number;
}

export interface Category {
  name: string;
  /** A fraction of the portfolio. */
  target: number;
  assets: Weighted[];
}

export interface Strategy {
  cats: Category[];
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

export interface RebalanceSettings extends Required<Strategy> {
  tf: BotTimeframe;
  from: string;
  /** Empty: through today. */
  to: string;
}

export type Series = [moment: number, value: number][];
/** By pair, oldest first. */
export type Closes = Readonly<Record<string, Series | undefined>>;
/** A day, which stands for its close, or the time at which a shorter candle opens. */
export type Step = string | number;

export interface Trade {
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
  equity: Series;
  /** The same first purchases, never touched again. */
  hold: Series;
  trades: Trade[];
  fees: number;
  final: number;
  holdFinal: number;
  /** The last shares, by the name of the category or the fund. */
  alloc: Record<string, number>;
  capital: number;
}
