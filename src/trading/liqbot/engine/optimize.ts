/** Finds the strategy with the best result on a history, for a given risk level. */
import { clamp } from '../../../foundation/helpers';
import { pause } from '../../../foundation/time/waiting';
import type { Candle } from '../../../market/types';
import { backtest, settle } from './backtest';
import { type FixedSettings, grid, RISK, parseRiskLevel } from './parameter-grid';
import { type TradingTerms, getTradingTerms } from './terms';
import {
  findEntries,
  type SignalEntry,
  pricesOf,
  isStopBeforeLiquidation,
  type RoundTrip,
  simulateRoundTrips,
} from './round-trips';
import type { CandleLiquidations, Strategy, TestFigures, TestResult } from './types';

const SLICE_MS = 30;

export interface OptimizedStrategy {
  /** Null if no strategy made enough trades. */
  cfg: (FixedSettings & Strategy) | null;
  res: TestResult | null;
  tried: number;
  /** The number of strategies that stayed within the risk level's maximum drawdown. */
  fits: number;
  minTrades: number;
}

type Progress = (done: number, total: number) => void;
type Tried = TestFigures & { strategy: Strategy };

interface Group {
  /** A key of the settings that decide about entries. */
  rule: string;
  members: { strategy: Strategy; terms: TradingTerms }[];
}

/**
 * Groups strategies that enter and exit at the same candles and differ only in the size of their positions. Their
 * trades are simulated once.
 */
function alike(strategies: readonly Strategy[], fixedSettings: FixedSettings): Iterable<Group> {
  const groups = new Map<string, Group>();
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

const earnsMore = (a: Tried, b: Tried): boolean => a.ret > b.ret || (a.ret === b.ret && a.pf > b.pf);
const fallsLess = (a: Tried, b: Tried): boolean => a.maxDd < b.maxDd || (a.maxDd === b.maxDd && a.ret > b.ret);

/** Tests all strategies and yields the progress after each one. */
function* search(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  riskName: string,
  fixedSettings: FixedSettings,
): Generator<[done: number, total: number], OptimizedStrategy> {
  const risk = parseRiskLevel(riskName);
  const strategies = grid(liquidations, risk, fixedSettings);
  const minTrades = clamp(Math.floor(candles.length / 400), 3, 10);
  const prices = pricesOf(candles);
  const tested = new Map<Strategy, TestFigures>();
  let signals = { rule: '', entries: [] as SignalEntry[] };
  for (const { rule, members } of alike(strategies, fixedSettings)) {
    let trips: RoundTrip[] | null = null;
    for (const { strategy, terms } of members) {
      if (signals.rule !== rule) signals = { rule, entries: findEntries(candles.length, liquidations, strategy) };
      trips ??= simulateRoundTrips(prices, signals.entries, terms);
      tested.set(strategy, settle(trips, terms));
      yield [tested.size, strategies.length];
    }
  }

  let best: Tried | null = null;
  let safest: Tried | null = null;
  let fittingCount = 0;
  for (const strategy of strategies) {
    const figures = tested.get(strategy);
    if (!figures || figures.n < minTrades) continue;
    const tried = { ...figures, strategy };
    if (!safest || fallsLess(tried, safest)) safest = tried;
    if (tried.maxDd > RISK[risk].maxDd) continue;
    fittingCount++;
    if (!best || earnsMore(tried, best)) best = tried;
  }
  const winner = best ?? safest;
  const cfg = winner && { ...fixedSettings, ...winner.strategy, risk };
  return {
    cfg,
    res: cfg && backtest(candles, liquidations, cfg),
    tried: strategies.length,
    fits: fittingCount,
    minTrades,
  };
}

async function inSlices(steps: ReturnType<typeof search>, onProgress: Progress): Promise<OptimizedStrategy> {
  for (let startedAt = performance.now(); ;) {
    const step = steps.next();
    if (step.done) return step.value;
    const [done, total] = step.value;
    if (done < total && performance.now() - startedAt < SLICE_MS) continue;
    onProgress(done, total);
    if (done < total) await pause();
    startedAt = performance.now();
  }
}

/**
 * Finds the best strategy. With `onProgress` it works in short slices, so that the page stays responsive. An error
 * thrown by `onProgress` cancels it.
 */
export function optimize(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
): OptimizedStrategy;
export function optimize(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
  onProgress: Progress,
): Promise<OptimizedStrategy>;
export function optimize(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  risk: string,
  fixedSettings: FixedSettings,
  onProgress?: Progress,
): OptimizedStrategy | Promise<OptimizedStrategy> {
  const steps = search(candles, liquidations, risk, fixedSettings);
  if (onProgress) return inSlices(steps, onProgress);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
