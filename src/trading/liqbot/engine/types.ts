import type { ChartTimeframe } from '../../../market/bars/timeframes';
import type { Candle } from '../../../market/types';

export type Side = 'buy' | 'sell';
export type RiskLevel = 'defensive' | 'neutral' | 'aggressive';
export type BotMode = 'test' | 'sim' | 'demo';

/** Dollars of longs and of shorts that were liquidated within one candle; null for a candle without any. */
export type CandleLiquidations = { l: number; s: number } | null;

export interface SignalRule {
  /** Dollars of one side in one candle; 0 is not set. */
  thr: number;
  dir: 'long' | 'short' | 'both';
  /** "revert" buys when longs are liquidated, "follow" sells then. */
  logic: 'revert' | 'follow';
}

/** What a pick chooses. Unlike elsewhere, 20 means 20 %. */
export interface Strategy extends SignalRule {
  lev: number;
  size: number;
  /** 0 is none. */
  sl: number;
  tp: number;
  /** How many candles a position may last. */
  bars: number;
}

export interface BotSettings extends Strategy {
  dep: number;
  fee: number;
  risk: RiskLevel;
  mode: BotMode;
  /** The last so many days; 0 takes `from` and `to`. */
  days: number;
  /** Empty: the chart's. */
  tf: ChartTimeframe | '';
  from: string;
  to: string;
  /** "venue": only the liquidations of the chart's exchange. */
  scope?: string;
}

export interface BotHistory {
  pts: Candle[];
  /** Index by index with the candles. */
  liq: CandleLiquidations[];
  from: number;
  to: number;
  tf: ChartTimeframe;
  source: string;
}

export type ExitReason = 'tp' | 'sl' | 'liq' | 'time' | 'end';

export interface TestTrade {
  side: Side;
  i0: number;
  t0: number;
  entry: number;
  i1: number;
  t1: number;
  exit: number;
  why: ExitReason;
  qty: number;
  margin: number;
  /** After both fees. */
  pnl: number;
  fee: number;
}

export interface TestFigures {
  start: number;
  final: number;
  ret: number;
  n: number;
  wins: number;
  winRate: number;
  /** Gains over losses. */
  pf: number;
  /** A positive fraction. */
  maxDd: number;
  fees: number;
  avg: number;
  longs: number;
  shorts: number;
  liqs: number;
}

export interface TestResult {
  trades: TestTrade[];
  equity: [t: number, dollars: number][];
  /** `hold`: the return of buying at the first open. */
  stats: TestFigures & { hold: number };
}
