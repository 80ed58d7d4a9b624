/** Defines the types of the liquidation bot: its settings, signal rules, price history and backtest results. */
import type { ChartTimeframe } from '../../../market/bars/timeframes';
import type { Candle } from '../../../market/types';

export type Side = 'buy' | 'sell';
export type RiskLevel = 'defensive' | 'neutral' | 'aggressive';
export type LiquidationBotMode = 'test' | 'sim' | 'demo';

/** The liquidated long (`l`) and short (`s`) positions of one candle in dollars, or null if there were none. */
export type CandleLiquidations = { l: number; s: number } | null;

export interface SignalRule {
  /**
   * How many dollars of long or of short positions must be liquidated within a candle to give a signal. With 0 there
   * are no signals. If the user has set no threshold, the bot therefore calculates one from past liquidations before it
   * starts.
   */
  thr: number;
  dir: 'long' | 'short' | 'both';
  /**
   * "revert" buys when long positions are liquidated and sells when short positions are. "follow" does the opposite.
   */
  logic: 'revert' | 'follow';
}

/** The settings that the optimisation chooses. Percentages are stored as such and not as fractions: 20 means 20%. */
export interface LiquidationStrategy extends SignalRule {
  lev: number;
  size: number;
  /** The stop loss in percent; 0 means none. */
  sl: number;
  tp: number;
  /** The number of candles after which a position is closed at the latest. */
  bars: number;
}

export interface LiquidationBotSettings extends LiquidationStrategy {
  dep: number;
  fee: number;
  risk: RiskLevel;
  mode: LiquidationBotMode;
  /**
   * The number of past days for which the bot loads the history. If this is 0, it loads the days from `from` to `to`.
   */
  days: number;
  /** The timeframe; if empty, that of the chart. */
  tf: ChartTimeframe | '';
  from: string;
  to: string;
  /**
   * If this is "venue", a backtest or a replay counts only the liquidations on the chart's exchange. Otherwise, it
   * counts those on all exchanges. Trading with the demo account always uses all exchanges.
   */
  scope?: string;
}

export interface LiquidationBotHistory {
  pts: Candle[];
  /** The liquidations of each candle in `pts`, with the same index. */
  liq: CandleLiquidations[];
  from: number;
  to: number;
  tf: ChartTimeframe;
  source: string;
}

export type ExitReason = 'tp' | 'sl' | 'liq' | 'time' | 'end';

export interface BacktestTrade {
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
  /** The profit or loss after the fees of entry and exit. */
  pnl: number;
  fee: number;
}

export interface BacktestStats {
  start: number;
  final: number;
  ret: number;
  n: number;
  wins: number;
  winRate: number;
  /**
   * The profit factor: the sum of the gains divided by the sum of the losses. Infinity if there were only gains, 0 if
   * there were no gains.
   */
  pf: number;
  /** The maximum drawdown as a positive fraction. */
  maxDd: number;
  fees: number;
  avg: number;
  longs: number;
  shorts: number;
  liqs: number;
}

export interface BacktestResult {
  trades: BacktestTrade[];
  equity: [t: number, dollars: number][];
  /**
   * `hold` is the return of buying at the first candle's opening price and never selling, for comparison with the bot.
   */
  stats: BacktestStats & { hold: number };
}
