/** Adds up the liquidations of a period: in total, by exchange, by coin, and in time steps for a chart. */
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import type { LiquidationFilter } from './liquidation';
import { getPeriodStart } from './record/periods';
import type { LiquidationStore } from './record/liquidation-store';
import { type PeriodTotal, type CoinTotal, sumLiquidations } from './record/sum-liquidations';

export const SUMMARY_STEPS = [HOUR, 4 * HOUR, DAY, WEEK];
const MAX_STEPS = 2900;
const RANKED_COINS = 30;

type SideTotals = Omit<CoinTotal, 'sym'>;

class TotalsMap<Key> extends Map<Key, SideTotals> {
  getOrCreate(key: Key): SideTotals {
    const found = this.get(key) ?? { long: 0, short: 0, n: 0 };
    this.set(key, found);
    return found;
  }
}

function addTotal(sum: SideTotals, { side, usd, n }: PeriodTotal): void {
  sum[side] += usd;
  sum.n += n;
}

function roundToCents(usd: number): number {
  return Math.round(usd * 100) / 100;
}

function toSummaryFigures({ long, short, n }: SideTotals) {
  return { usd: roundToCents(long + short), long: roundToCents(long), short: roundToCents(short), n };
}

/**
 * Returns the largest liquidation of a period. If its record was already deleted because of its age, returns the main
 * fields that are stored with the period's totals.
 */
function findLargest(store: LiquidationStore, { topId, topAt, topSym, topUsd, ex, side }: PeriodTotal): object {
  const stored = store.db.prepare<[number], object>('SELECT * FROM liquidations WHERE id = ?').get(topId);
  return stored ?? { id: topId, at: topAt, sym: topSym, usd: topUsd, ex, side, hour: true };
}

/**
 * Returns the length of the chart's time steps and the period that they cover. The steps are at least `minStep` long,
 * and longer if the chart would otherwise have too many steps. If even the longest steps are too many, the period
 * begins later.
 */
function chooseSteps({ from, to }: LiquidationFilter, minStep: number) {
  const step = SUMMARY_STEPS.find((width) => width >= minStep && (to - from) / width <= MAX_STEPS) ?? WEEK;
  return { from: Math.max(from, to - MAX_STEPS * step), to, step };
}

function toChartRows(totalsByTime: ReadonlyMap<number, TotalsMap<string>>) {
  const bx = [...totalsByTime]
    .toSorted(([a], [b]) => a - b)
    .map(([t, byEx]) =>
      [...byEx].map(([ex, { long, short }]) => [t, ex, roundToCents(long), roundToCents(short)] as const),
    );
  const buckets = bx.map((rows) => {
    const sum = (index: 2 | 3) => roundToCents(rows.reduce((total, row) => total + row[index], 0));
    return [rows[0]?.[0], sum(2), sum(3)];
  });
  return { buckets, bx: bx.flat() };
}

async function sumByGroup(store: LiquidationStore, filter: LiquidationFilter, step: number | undefined) {
  const total: SideTotals = { long: 0, short: 0, n: 0 };
  const [byEx, byCoin] = [new TotalsMap<string>(), new TotalsMap<string>()];
  const totalsByTime = new Map<number, TotalsMap<string>>();
  let largest: PeriodTotal | undefined;
  for await (const { cells, coins } of sumLiquidations(store, filter, step)) {
    for (const cell of cells) {
      addTotal(total, cell);
      addTotal(byEx.getOrCreate(cell.ex), cell);
      if (cell.topUsd > (largest?.topUsd ?? 0)) largest = cell;
      if (!step) continue;
      const t = getPeriodStart(cell.t, step);
      const timeTotals = totalsByTime.get(t) ?? new TotalsMap<string>();
      totalsByTime.set(t, timeTotals);
      addTotal(timeTotals.getOrCreate(cell.ex), cell);
    }
    for (const { sym, long, short, n } of coins) {
      const sum = byCoin.getOrCreate(sym);
      sum.long += long;
      sum.short += short;
      sum.n += n;
    }
  }
  return { total, byEx, byCoin, totalsByTime, largest };
}

/**
 * Loads the summary of a period. `step` is the minimum length of the chart's time steps in milliseconds, or 0 for a
 * summary without a chart. `top` is the maximum number of coins in the ranking.
 */
export async function loadLiquidationSummary(
  store: LiquidationStore,
  filter: LiquidationFilter,
  { step: minStepMs = 0, top: maxRankedCoins = RANKED_COINS } = {},
) {
  const chart = minStepMs ? chooseSteps(filter, minStepMs) : undefined;
  const period = { from: chart?.from ?? filter.from, to: Math.min(filter.to, Date.now()) };
  const { total, byEx, byCoin, totalsByTime, largest } = await store.readWithoutTotalsChange(() =>
    sumByGroup(store, { ...filter, ...period }, chart?.step),
  );
  const rankedCoins = [...byCoin]
    .map(([sym, sum]) => ({ sym, ...toSummaryFigures(sum) }))
    .toSorted((a, b) => b.usd - a.usd);
  return {
    ...toSummaryFigures(total),
    biggest: largest && findLargest(store, largest),
    byEx: Object.fromEntries([...byEx].map(([ex, sum]) => [ex, toSummaryFigures(sum)])),
    top: rankedCoins.slice(0, maxRankedCoins),
    ...(chart && { ...chart, ...toChartRows(totalsByTime) }),
  };
}
