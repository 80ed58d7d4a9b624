/**
 * Simulates a rebalancing strategy on past prices, and compares it with holding the same assets and with holding only
 * bitcoin.
 */
import { deepCopy } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { formatDate } from '../../foundation/time/date-text';
import { DAY } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { type SimulationPeriod, getSimulationPeriod } from './simulation-period';
import { loadClosingPrices } from './closing-prices';
import { simulateRebalancing, filterCategoriesWithTargetAndAssets } from './simulate';
import { type PerformanceStats, calculatePerformance } from './performance';
import {
  mapClosingPricesByStep,
  getStepDay,
  listSimulationDays,
  getStepTime,
  listSimulationSteps,
} from './simulation-steps';
import type { RebalanceTimeframe } from './timeframes';
import type {
  ClosingPricesByPair,
  RebalanceSettings,
  ValueHistory,
  Simulation,
  SimulationStep,
  RebalanceStrategy,
  RebalanceTrade,
} from './types';

const BITCOIN = 'BTCUSDT';
const MIN_STEPS = 30;

export const COMPARED_THRESHOLDS = { rel: [5, 10, 20, 30, 50, 75, 100], pp: [1, 2, 3, 5, 7, 10, 15, 20] } as const;

export interface RebalancingResult {
  sim: Simulation;
  /** The performance of the strategy. */
  s: PerformanceStats;
  /** The performance of holding the same assets without trading. */
  h: PerformanceStats;
  /** The performance of holding only bitcoin, or null if bitcoin's price at the start of the period is unknown. */
  b: PerformanceStats | null;
  btc: ValueHistory | null;
  from: number;
  to: number;
  tf: RebalanceTimeframe;
  note: string;
}

export interface ThresholdComparison {
  rows: { thr: number; ret: number; dd: number; n: number; best: boolean }[];
  hold: PerformanceStats;
}

export interface RebalancingOutcome {
  result: RebalancingResult | { err: string };
  thresholdComparison?: ThresholdComparison;
}

function getStrategyPairs({ cats }: RebalanceStrategy): string[] {
  return [...new Set(filterCategoriesWithTargetAndAssets(cats).flatMap(({ assets }) => assets.map(({ sym }) => sym)))];
}

export const getPairsToLoad = (strategy: RebalanceStrategy): string[] => [
  ...new Set([...getStrategyPairs(strategy), BITCOIN]),
];

export const getRebalancingTrades = ({ trades }: Simulation): RebalanceTrade[] => trades.filter(({ start }) => !start);

export function formatShortenedPeriodNotice(startDay: string): string {
  return T('Для этих свечей история короче: период начнётся {d}.', { d: formatDate(startDay) });
}

function getPeriodNote(
  closesByPair: ClosingPricesByPair,
  pairs: readonly string[],
  period: SimulationPeriod,
  day: string,
): string {
  const youngest = Math.max(...pairs.map((sym) => closesByPair[sym]?.[0]?.[0] ?? 0));
  const late = T('Период начинается {d}: раньше не было истории у одного из активов.', { d: formatDate(day) });
  return [youngest > period.from + 7 * DAY && late, period.cut && formatShortenedPeriodNotice(day)]
    .filter(Boolean)
    .join(' ');
}

function getBitcoinHistory(
  closes: ReadonlyMap<SimulationStep, number>,
  steps: readonly SimulationStep[],
  capital: number,
): ValueHistory | null {
  const first = closes.get(steps[0] ?? '');
  if (!first) return null;
  return steps.flatMap((step): ValueHistory => {
    const close = closes.get(step);
    return close ? [[getStepTime(step), (capital * close) / first]] : [];
  });
}

/** Simulates the strategy with each threshold. Pauses before each simulation, so that the page stays responsive. */
async function testThresholds(
  thresholds: readonly number[],
  simulateThreshold: (threshold: number) => Simulation,
): Promise<ThresholdComparison['rows']> {
  const rows: ThresholdComparison['rows'] = [];
  for (const threshold of thresholds) {
    await sleep();
    const sim = simulateThreshold(threshold);
    const figures = calculatePerformance(sim.equity);
    rows.push({
      thr: threshold,
      ret: figures?.ret ?? 0,
      dd: figures?.maxDd ?? 0,
      n: getRebalancingTrades(sim).length,
      best: false,
    });
  }
  const [best] = rows.toSorted((a, b) => b.ret - a.ret);
  if (best) best.best = true;
  return rows;
}

/**
 * Runs a simulation with a copy of the settings, so that changes made while the prices load affect only the next one.
 * If `thresholds` are given, the strategy is also simulated with each of them.
 */
export async function runRebalancingSimulation(
  settings: RebalanceSettings,
  thresholds?: readonly number[],
): Promise<RebalancingOutcome> {
  const strategy = deepCopy(settings);
  const { tf } = strategy;
  const pairs = getStrategyPairs(strategy);
  const span = getSimulationPeriod(strategy);
  const { px: closesByPair, bad: missingPairs } = await loadClosingPrices(
    getPairsToLoad(strategy),
    span.from,
    span.to,
    tf,
  );
  const missing = missingPairs.filter((sym) => pairs.includes(sym)).join(', ');
  if (missing) {
    const errorText = T('Нет истории цен: {s}. Проверьте тикеры (пары MEXC к USDT) или связь с сервером.', {
      s: missing,
    });
    return { result: { err: errorText } };
  }

  const daily = tf === '1D';
  const steps = (daily ? listSimulationDays : listSimulationSteps)(closesByPair, pairs);
  const sim = simulateRebalancing(strategy, closesByPair, steps);
  const [s, h] = [calculatePerformance(sim.equity), calculatePerformance(sim.hold)];
  if (steps.length < MIN_STEPS || !s || !h) {
    const errorText = daily
      ? T('Общей истории у этих активов меньше месяца — симуляция не имеет смысла.')
      : T('Слишком мало общих свечей у этих активов за период — выберите период длиннее или свечи короче.');
    return { result: { err: errorText } };
  }

  const [first = 0, last = 0] = [steps[0], steps.at(-1)];
  const btc = getBitcoinHistory(mapClosingPricesByStep(closesByPair[BITCOIN], daily), steps, sim.capital);
  const note = getPeriodNote(closesByPair, pairs, span, getStepDay(first));
  const result = {
    sim,
    s,
    h,
    b: btc && calculatePerformance(btc),
    btc,
    from: getStepTime(first),
    to: getStepTime(last),
    tf,
    note,
  };
  if (!thresholds) return { result };
  const rows = await testThresholds(thresholds, (threshold) =>
    simulateRebalancing({ ...strategy, threshold }, closesByPair, steps),
  );
  return { result, thresholdComparison: { rows, hold: h } };
}
