/** Sums liquidations in columns of a chart. The longer the shown period, the longer the time that a column covers. */
import { DAY, HOUR, WEEK } from '../../foundation/time/durations';
import { fetchLiquidationSummary } from './requests';
import type { ExchangeColumnRow, SummaryByTime } from './types';

const MAX_COLUMNS_IN_VIEW = 420;
const MAX_COLUMNS_PER_REQUEST = 2900;
const EARLIEST = Date.UTC(2020, 0, 1);

export interface LiquidationColumn {
  t: number;
  long: number;
  short: number;
  ex: ExchangeColumnRow[];
}

export interface LiquidationChartColumns {
  step: number;
  /** The time at which the first column starts, in milliseconds since 1970. */
  from: number;
  /** The end of the requested period. */
  to: number;
  cols: LiquidationColumn[];
  /** When the server's recordings of liquidations begin; null if the server doesn't say. */
  since: number | null;
  /** How many days the server stores single liquidations. */
  keepDays: number | undefined;
}

/** Returns the time that one column covers, in milliseconds. The chart then has at most a few hundred columns. */
export function getLiquidationColumnDuration(chartPeriodMs: number): number {
  return [HOUR, 4 * HOUR, DAY].find((step) => chartPeriodMs / step <= MAX_COLUMNS_IN_VIEW) ?? WEEK;
}

/** Returns the start of a chart's range. The range is a number of hours or "all". */
export function getLiquidationChartStart(range: string, recordedSince: number | null | undefined): number {
  return range === 'all'
    ? Math.max(EARLIEST, recordedSince ?? Date.now() - 365 * DAY)
    : Date.now() - Number(range) * HOUR;
}

/**
 * Returns all columns of a period, including empty ones. If the period has too many columns for one request, the oldest
 * are left out.
 */
export async function fetchLiquidationChartColumns(
  queryParameters: readonly string[],
  from: number,
  to: number,
  columnMs: number,
): Promise<LiquidationChartColumns> {
  const start = Math.max(1, Math.floor(from), Math.floor(to) - MAX_COLUMNS_PER_REQUEST * columnMs);
  const answer = await fetchLiquidationSummary<SummaryByTime>([
    ...queryParameters,
    `from=${start}`,
    `to=${Math.floor(to)}`,
    `step=${columnMs}`,
  ]);
  const { step, buckets = [], bx = [], since = null, keepDays } = answer;
  const first = Math.floor(answer.from / step) * step;
  const length = Math.floor((answer.to - first) / step) + 1;
  const cols = Array.from({ length }, (_, i): LiquidationColumn => ({
    t: first + i * step,
    long: 0,
    short: 0,
    ex: [],
  }));
  for (const [t, long, short] of buckets) Object.assign(cols[(t - first) / step] ?? {}, { long, short });
  for (const row of bx) cols[(row[0] - first) / step]?.ex.push(row);
  return { step, from: first, to: answer.to, cols, since, keepDays };
}
