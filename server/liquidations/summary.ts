/** Adds up the liquidations of a period: in total, by exchange, by coin, and in time steps for a chart. */
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import type { LiquidationFilter } from './liquidation';
import { startOfPeriod } from './record/periods';
import type { LiquidationStore } from './record/liquidation-store';
import { type PeriodTotal, type CoinTotal, sumLiquidations } from './record/sums';

export const STEPS = [HOUR, 4 * HOUR, DAY, WEEK];
const COLUMNS_AT_MOST = 2900;
const TOP = 30;

type Sides = Omit<CoinTotal, 'sym'>;

class Tally<Key> extends Map<Key, Sides> {
  of(key: Key): Sides {
    const found = this.get(key) ?? { long: 0, short: 0, n: 0 };
    this.set(key, found);
    return found;
  }
}

function add(sum: Sides, { side, usd, n }: PeriodTotal): void {
  sum[side] += usd;
  sum.n += n;
}

function cents(usd: number): number {
  return Math.round(usd * 100) / 100;
}

function figures({ long, short, n }: Sides) {
  return { usd: cents(long + short), long: cents(long), short: cents(short), n };
}

/**
 * Returns the largest liquidation. If it was deleted because of its age, the stored totals still contain its main
 * fields.
 */
function biggestOf(store: LiquidationStore, { topId, topAt, topSym, topUsd, ex, side }: PeriodTotal): object {
  const stored = store.db.prepare<[number], object>('SELECT * FROM liquidations WHERE id = ?').get(topId);
  return stored ?? { id: topId, at: topAt, sym: topSym, usd: topUsd, ex, side, hour: true };
}

/** Chooses longer time steps if there would be too many of them. */
function columnsFor({ from, to }: LiquidationFilter, minStep: number) {
  const step = STEPS.find((width) => width >= minStep && (to - from) / width <= COLUMNS_AT_MOST) ?? WEEK;
  return { from: Math.max(from, to - COLUMNS_AT_MOST * step), to, step };
}

function rowsOf(totalsByTime: ReadonlyMap<number, Tally<string>>) {
  const bx = [...totalsByTime]
    .toSorted(([a], [b]) => a - b)
    .map(([t, byEx]) => [...byEx].map(([ex, { long, short }]) => [t, ex, cents(long), cents(short)] as const));
  const buckets = bx.map((rows) => {
    const sum = (index: 2 | 3) => cents(rows.reduce((total, row) => total + row[index], 0));
    return [rows[0]?.[0], sum(2), sum(3)];
  });
  return { buckets, bx: bx.flat() };
}

async function gathered(store: LiquidationStore, filter: LiquidationFilter, step: number | undefined) {
  const total: Sides = { long: 0, short: 0, n: 0 };
  const [byEx, byCoin] = [new Tally<string>(), new Tally<string>()];
  const totalsByTime = new Map<number, Tally<string>>();
  let largest: PeriodTotal | undefined;
  for await (const { cells, coins } of sumLiquidations(store, filter, step)) {
    for (const cell of cells) {
      add(total, cell);
      add(byEx.of(cell.ex), cell);
      if (cell.topUsd > (largest?.topUsd ?? 0)) largest = cell;
      if (!step) continue;
      const t = startOfPeriod(cell.t, step);
      const timeTotals = totalsByTime.get(t) ?? new Tally<string>();
      totalsByTime.set(t, timeTotals);
      add(timeTotals.of(cell.ex), cell);
    }
    for (const { sym, long, short, n } of coins) {
      const sum = byCoin.of(sym);
      sum.long += long;
      sum.short += short;
      sum.n += n;
    }
  }
  return { all: total, byEx, byCoin, columns: totalsByTime, largest };
}

/** Loads the summary. `top` is the number of coins in its ranking. */
export async function summary(store: LiquidationStore, filter: LiquidationFilter, { step = 0, top = TOP } = {}) {
  const chart = step ? columnsFor(filter, step) : undefined;
  const period = { from: chart?.from ?? filter.from, to: Math.min(filter.to, Date.now()) };
  const {
    all: total,
    byEx,
    byCoin,
    columns: totalsByTime,
    largest,
  } = await store.unmoved(() => gathered(store, { ...filter, ...period }, chart?.step));
  const rankedCoins = [...byCoin].map(([sym, sum]) => ({ sym, ...figures(sum) })).toSorted((a, b) => b.usd - a.usd);
  return {
    ...figures(total),
    biggest: largest && biggestOf(store, largest),
    byEx: Object.fromEntries([...byEx].map(([ex, sum]) => [ex, figures(sum)])),
    top: rankedCoins.slice(0, top),
    ...(chart && { ...chart, ...rowsOf(totalsByTime) }),
  };
}
