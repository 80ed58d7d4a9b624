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
function alike(strategies: readonly Strategy[], base: FixedSettings): Iterable<Group> {
  const groups = new Map<string, Group>();
  for (const strategy of strategies) {
    const { thr, dir, logic, sl, tp, bars, lev } = strategy;
    const terms = getTradingTerms({ ...base, ...strategy });
    const rule = `${thr} ${dir} ${logic}`;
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
  pts: readonly Candle[],
  liq: readonly CandleLiquidations[],
  level: string,
  base: FixedSettings,
): Generator<[done: number, total: number], OptimizedStrategy> {
  const risk = parseRiskLevel(level);
  const strategies = grid(liq, risk, base);
  const minTrades = clamp(Math.floor(pts.length / 400), 3, 10);
  const prices = pricesOf(pts);
  const tested = new Map<Strategy, TestFigures>();
  let signals = { rule: '', entries: [] as SignalEntry[] };
  for (const { rule, members } of alike(strategies, base)) {
    let trips: RoundTrip[] | null = null;
    for (const { strategy, terms } of members) {
      if (signals.rule !== rule) signals = { rule, entries: findEntries(pts.length, liq, strategy) };
      trips ??= simulateRoundTrips(prices, signals.entries, terms);
      tested.set(strategy, settle(trips, terms));
      yield [tested.size, strategies.length];
    }
  }

  let best: Tried | null = null;
  let calmest: Tried | null = null;
  let fits = 0;
  for (const strategy of strategies) {
    const figures = tested.get(strategy);
    if (!figures || figures.n < minTrades) continue;
    const tried = { ...figures, strategy };
    if (!calmest || fallsLess(tried, calmest)) calmest = tried;
    if (tried.maxDd > RISK[risk].maxDd) continue;
    fits++;
    if (!best || earnsMore(tried, best)) best = tried;
  }
  const winner = best ?? calmest;
  const cfg = winner && { ...base, ...winner.strategy, risk };
  return { cfg, res: cfg && backtest(pts, liq, cfg), tried: strategies.length, fits, minTrades };
}

async function inSlices(steps: ReturnType<typeof search>, progress: Progress): Promise<OptimizedStrategy> {
  for (let began = performance.now(); ;) {
    const step = steps.next();
    if (step.done) return step.value;
    const [done, total] = step.value;
    if (done < total && performance.now() - began < SLICE_MS) continue;
    progress(done, total);
    if (done < total) await pause();
    began = performance.now();
  }
}

/**
 * Finds the best strategy. With `onProgress` it works in short slices, so that the page stays responsive. An error
 * thrown by `onProgress` cancels it.
 */
export function optimize(
  pts: readonly Candle[],
  liq: readonly CandleLiquidations[],
  risk: string,
  base: FixedSettings,
): OptimizedStrategy;
export function optimize(
  pts: readonly Candle[],
  liq: readonly CandleLiquidations[],
  risk: string,
  base: FixedSettings,
  progress: Progress,
): Promise<OptimizedStrategy>;
export function optimize(
  pts: readonly Candle[],
  liq: readonly CandleLiquidations[],
  risk: string,
  base: FixedSettings,
  progress?: Progress,
): OptimizedStrategy | Promise<OptimizedStrategy> {
  const steps = search(pts, liq, risk, base);
  if (progress) return inSlices(steps, progress);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
