/**
 * Adds up the liquidations of a period. Uses the stored totals where possible, and single liquidations for the rest.
 */
import { HOUR, WEEK } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import type { LiquidationFilter, Side } from '../liquidation';
import { type TotalsPeriod, splitIntoTotalsPeriods, getPeriodStart } from './periods';
import type { LiquidationStore } from './liquidation-store';
import {
  RecordedLiquidationSearch,
  getLiquidationFilterSqlParameters,
  buildExchangeAndSideSqlConditions,
  type SliceOptions,
} from './liquidation-search';

/** The total of one exchange's liquidations of one side within a period, and the largest of these liquidations. */
export interface PeriodTotal {
  t: number;
  ex: string;
  side: Side;
  usd: number;
  n: number;
  topUsd: number;
  topId: number;
  topAt: number;
  topSym: string;
}

export interface CoinTotal {
  sym: string;
  long: number;
  short: number;
  n: number;
}

/** A part of the totals. Several parts can contain the same period or coin, so the caller must add them up. */
export interface PartialTotals {
  cells: PeriodTotal[];
  coins: CoinTotal[];
}

const SIDE_TOTALS = "total(usd * (side = 'long')) AS long, total(usd * (side = 'short')) AS short";

async function* sumSingleLiquidations(
  db: Database,
  filter: LiquidationFilter,
  step: number,
  sliceOptions: SliceOptions,
): AsyncGenerator<PartialTotals> {
  if (filter.from > filter.to) return;
  const search = new RecordedLiquidationSearch(db, filter);
  const cells = search.select<PeriodTotal>(
    `at / ${step} * ${step} AS t, ex, side, sum(usd) AS usd, count(*) AS n,
     max(usd) AS topUsd, id AS topId, at AS topAt, sym AS topSym`,
    'GROUP BY t, ex, side',
  );
  const coins = search.select<CoinTotal>(`sym, ${SIDE_TOTALS}, count(*) AS n`, 'GROUP BY sym');
  for await (const slice of search.slices(sliceOptions)) yield { cells: cells(slice), coins: coins(slice) };
}

function buildCoinTotalsQuery(filter: LiquidationFilter): string {
  const period = `span = :span AND t = :t AND ${filter.sym ? 'sym = :sym' : "sym > ''"}`;
  return filter.exchanges || filter.side
    ? `SELECT sym, ${SIDE_TOTALS}, sum(n) AS n FROM liquidation_totals WHERE ${period} ${buildExchangeAndSideSqlConditions(filter)} GROUP BY sym`
    : `SELECT sym, long, short, n FROM liquidation_coins WHERE ${period}`;
}

async function* readStoredTotals(
  db: Database,
  filter: LiquidationFilter,
  hours: readonly [number, number],
  step: number,
) {
  const values = getLiquidationFilterSqlParameters(filter);
  async function* readPeriods<Row>(sql: string, periods: readonly TotalsPeriod[]): AsyncGenerator<Row[]> {
    const statement = db.prepare<object, Row>(sql);
    const yieldToOthers = createEventLoopYielder();
    for (const period of periods) {
      await yieldToOthers();
      yield statement.all({ ...values, ...period });
    }
  }
  const cellsOfPeriod = `
    SELECT t, ex, side, usd, n, top_usd AS topUsd, top_id AS topId, top_at AS topAt, top_sym AS topSym
    FROM liquidation_totals WHERE span = :span AND t = :t AND sym = :sym ${buildExchangeAndSideSqlConditions(filter)}`;
  for await (const cells of readPeriods<PeriodTotal>(cellsOfPeriod, splitIntoTotalsPeriods(...hours, step)))
    yield { cells, coins: [] };
  for await (const coins of readPeriods<CoinTotal>(buildCoinTotalsQuery(filter), splitIntoTotalsPeriods(...hours)))
    yield { cells: [], coins };
}

/**
 * Yields the totals of the liquidations that match the filter, in parts that the caller must add up. No `PeriodTotal`
 * spans more than one period of `maxPeriodMs`.
 */
export async function* sumLiquidations(
  store: LiquidationStore,
  filter: LiquidationFilter,
  maxPeriodMs = WEEK,
): AsyncGenerator<PartialTotals> {
  const { db } = store;
  const since = store.findFirstHour();
  if (since === undefined) return;
  // Liquidations that are recorded during the search aren't included.
  const before = store.getLastId() + 1;
  // The totals don't contain the sizes of single liquidations, so they can't be filtered by size.
  if (filter.min > 0) return yield* sumSingleLiquidations(db, filter, maxPeriodMs, { before });

  const [from, end] = [Math.max(filter.from, since), filter.to + 1];
  // For hours of which only the totals are left, the whole hour is included.
  const singlesSince = store.findFirstDetailedHour() ?? Infinity;
  const first = getPeriodStart(from < singlesSince ? from : from + HOUR - 1, HOUR);
  const last = getPeriodStart(end <= singlesSince ? end + HOUR - 1 : end, HOUR);
  if (first >= last) return yield* sumSingleLiquidations(db, filter, maxPeriodMs, { before });
  yield* sumSingleLiquidations(db, { ...filter, from, to: first - 1 }, maxPeriodMs, { before });
  yield* readStoredTotals(db, filter, [first, last], maxPeriodMs);
  yield* sumSingleLiquidations(db, { ...filter, from: first, to: last - 1 }, maxPeriodMs, {
    before,
    after: store.getLastTotalledId(),
  });
  yield* sumSingleLiquidations(db, { ...filter, from: last }, maxPeriodMs, { before });
}
