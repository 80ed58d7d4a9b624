/** Finds the strategy with the best result on a history, for a given risk level. */
import { clamp } from '../../../foundation/helpers';
import { sleep } from '../../../foundation/time/waiting';
import type { Candle } from '../../../market/types';
import { runBacktest, calculateBacktestStats } from './backtest';
import { type FixedSettings, listStrategiesToTest, RISK_LEVELS, parseRiskLevel } from './strategies';
import { type TradingTerms, getTradingTerms } from './trading-terms';
import {
  findSignalEntries,
  type SignalEntry,
  createPriceArrays,
  isStopBeforeLiquidation,
  type RoundTrip,
  simulateNonOverlappingRoundTrips,
} from './round-trips';
import type { CandleLiquidations, LiquidationStrategy, BacktestStats, BacktestResult } from './types';

const MAX_BLOCKING_MS = 30;

export interface OptimizedStrategy {
  /** The settings with the chosen strategy, or null if no strategy made at least `minTrades` trades. */
  cfg: (FixedSettings & LiquidationStrategy) | null;
  res: BacktestResult | null;
  tried: number;
  /**
   * The number of strategies that made at least `minTrades` trades and stayed within the risk level's maximum drawdown.
   */
  fits: number;
  minTrades: number;
}

type OnProgress = (done: number, total: number) => void;
type TestedStrategy = BacktestStats & { strategy: LiquidationStrategy };

interface StrategyGroup {
  /** Identifies the settings that decide when positions are opened. */
  rule: string;
  members: { strategy: LiquidationStrategy; terms: TradingTerms }[];
}

/**
 * Groups strategies whose positions open and close at the same candles and prices. They differ only in the size of
 * their positions, or in a leverage that doesn't affect when positions close. The trades of a group are simulated once.
 */
function groupByTrades(
  strategies: readonly LiquidationStrategy[],
  fixedSettings: FixedSettings,
): Iterable<StrategyGroup> {
  const groups = new Map<string, StrategyGroup>();
  for (const strategy of strategies) {
    const { thr: threshold, dir, logic, sl, tp, bars, lev } = strategy;
    const terms = getTradingTerms({ ...fixedSettings, ...strategy });
    const rule = `${threshold} ${dir} ${logic}`;
    const name = `${rule} ${isStopBeforeLiquidation(terms) ? sl : `${lev}×`} ${tp} ${bars}`;
    const group = groups.get(name) ?? { rule, members: [] };
    group.members.push({ strategy, terms });
    groups.set(name, group);
  }
  return groups.values();
}

const hasHigherReturn = (a: TestedStrategy, b: TestedStrategy): boolean =>
  a.ret > b.ret || (a.ret === b.ret && a.pf > b.pf);
const hasSmallerDrawdown = (a: TestedStrategy, b: TestedStrategy): boolean =>
  a.maxDd < b.maxDd || (a.maxDd === b.maxDd && a.ret > b.ret);

/**
 * Runs a backtest of each strategy and yields the progress after each. Returns the strategy with the highest return
 * within the risk level's maximum drawdown, or else the one with the smallest drawdown. Strategies that made too few
 * trades are ignored.
 */
function* testStrategies(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  riskName: string,
  fixedSettings: FixedSettings,
): Generator<[done: number, total: number], OptimizedStrategy> {
  const risk = parseRiskLevel(riskName);
  const strategies = listStrategiesToTest(liquidations, risk, fixedSettings);
  const minTrades = clamp(Math.floor(candles.length / 400), 3, 10);
  const prices = createPriceArrays(candles);
  const tested = new Map<LiquidationStrategy, BacktestStats>();
  let signals = { rule: '', entries: [] as SignalEntry[] };
  for (const { rule, members } of groupByTrades(strategies, fixedSettings)) {
    let trips: RoundTrip[] | null = null;
    for (const { strategy, terms } of members) {
      if (signals.rule !== rule) signals = { rule, entries: findSignalEntries(candles.length, liquidations, strategy) };
      trips ??= simulateNonOverlappingRoundTrips(prices, signals.entries, terms);
      tested.set(strategy, calculateBacktestStats(trips, terms));
      yield [tested.size, strategies.length];
    }
  }

  let best: TestedStrategy | null = null;
  let safest: TestedStrategy | null = null;
  let fittingCount = 0;
  for (const strategy of strategies) {
    const figures = tested.get(strategy);
    if (!figures || figures.n < minTrades) continue;
    const tried = { ...figures, strategy };
    if (!safest || hasSmallerDrawdown(tried, safest)) safest = tried;
    if (tried.maxDd > RISK_LEVELS[risk].maxDd) continue;
    fittingCount++;
    if (!best || hasHigherReturn(tried, best)) best = tried;
  }
  const winner = best ?? safest;
  const cfg = winner && { ...fixedSettings, ...winner.strategy, risk };
  return {
    cfg,
    res: cfg && runBacktest(candles, liquidations, cfg),
    tried: strategies.length,
    fits: fittingCount,
    minTrades,
  };
}

async function runInSlices(
  steps: ReturnType<typeof testStrategies>,
  onProgress: OnProgress,
): Promise<OptimizedStrategy> {
  for (let startedAt = performance.now(); ;) {
    const step = steps.next();
    if (step.done) return step.value;
    const [done, total] = step.value;
    if (done < total && performance.now() - startedAt < MAX_BLOCKING_MS) continue;
    onProgress(done, total);
    if (done < total) await sleep();
    startedAt = performance.now();
  }
}

/**
 * Finds the strategy with the highest return within the risk level's maximum drawdown, or else the one with the
 * smallest drawdown. If `onProgress` is given, the search runs in short slices, so that the page stays responsive. An
 * error thrown by `onProgress` cancels the search.
 */
export function findBestStrategy(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
): OptimizedStrategy;
export function findBestStrategy(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
  onProgress: OnProgress,
): Promise<OptimizedStrategy>;
export function findBestStrategy(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
  onProgress?: OnProgress,
): OptimizedStrategy | Promise<OptimizedStrategy> {
  const steps = testStrategies(candles, liquidations, risk, fixedSettings);
  if (onProgress) return runInSlices(steps, onProgress);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
