/** Searches single liquidations in slices, which are so small that none of them blocks the server. */
import { HOUR } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import type { LiquidationFilter } from '../liquidation';
import { getPeriodStart } from './periods';

export const SLICE_SIZE = 5000;
/** For each of these amounts in dollars, the database has an index of the liquidations that are at least this large. */
const INDEXED_SIZES = [1_000_000, 100_000, 10_000];

/**
 * Returns the SQL conditions for exchange and side. They fit the tables of liquidations and of totals;
 * `getLiquidationFilterSqlParameters` returns their values.
 */
export function buildExchangeAndSideSqlConditions({ exchanges, side }: LiquidationFilter): string {
  const exchangeCondition = exchanges ? `AND ex IN (${exchanges.map((_, index) => `:ex${index}`).join(', ')})` : '';
  return `${exchangeCondition} ${side ? 'AND side = :side' : ''}`;
}

export function getLiquidationFilterSqlParameters({ exchanges = [], sym = '', ...filter }: LiquidationFilter) {
  return { ...filter, sym, ...Object.fromEntries(exchanges.map((ex, index) => [`ex${index}`, ex])) };
}

/**
 * Returns the table, index and first condition of a query. There is an index for each coin's liquidations, and one for
 * all liquidations from each size in `INDEXED_SIZES`; both are in the order of the ids. From 100,000 dollars up, the
 * index for the size is used even if a coin is given, because it has fewer entries than the index of a frequent coin.
 * Without a coin and with a small minimum size, no index is used.
 */
function chooseIndex({ sym, min }: LiquidationFilter): string {
  const size = INDEXED_SIZES.find((size) => size <= min) ?? 0;
  if (sym && size < 100_000) return 'liquidations INDEXED BY liquidations_of_coin WHERE sym = :sym';
  if (size) return `liquidations INDEXED BY liquidations_from_${size} WHERE usd >= ${size}`;
  return 'liquidations NOT INDEXED WHERE true';
}

export interface IdRange {
  low: number;
  high: number;
}

export interface SliceOptions {
  /** Only liquidations with a higher id are included. */
  after?: number | undefined;
  /** Only liquidations with a lower id are included. */
  before?: number | undefined;
  newestFirst?: boolean;
}

export class RecordedLiquidationSearch {
  private readonly list: string;
  private readonly values: object;

  constructor(
    private readonly db: Database,
    private readonly filter: LiquidationFilter,
  ) {
    this.list = chooseIndex(filter);
    this.values = getLiquidationFilterSqlParameters(filter);
  }

  /** Splits the range of ids into slices. Liquidations that are recorded during the search aren't included. */
  async *slices({ after = 0, before = Infinity, newestFirst = false }: SliceOptions = {}): AsyncGenerator<IdRange> {
    const ids = this.db
      .prepare('SELECT min(first_id) AS low, max(last_id) AS high FROM liquidation_hours WHERE t BETWEEN ? AND ?')
      .get(getPeriodStart(this.filter.from, HOUR), this.filter.to) as IdRange | { low: null };
    if (ids.low === null) return;
    let low = Math.max(ids.low, Math.floor(after) + 1);
    let high = Math.min(ids.high, Math.ceil(before) - 1);
    const findSliceEnd = this.db
      .prepare<object, number>(
        `SELECT id FROM ${this.list} AND id BETWEEN :low AND :high
         ORDER BY id ${newestFirst ? 'DESC' : ''} LIMIT 1 OFFSET ${SLICE_SIZE - 1}`,
      )
      .pluck();
    const yieldToOthers = createEventLoopYielder();
    while (low <= high) {
      await yieldToOthers();
      const end = findSliceEnd.get({ ...this.values, low, high }) ?? (newestFirst ? low : high);
      yield newestFirst ? { low: end, high } : { low, high: end };
      if (newestFirst) high = end - 1;
      else low = end + 1;
    }
  }

  /**
   * Prepares a query for the liquidations that match the filter. The returned function runs the query for one range of
   * ids.
   */
  select<Row>(columns: string, clauses = ''): (slice: IdRange, values?: object) => Row[] {
    const statement = this.db.prepare<object, Row>(
      `SELECT ${columns} FROM ${this.list} AND id BETWEEN :low AND :high AND at BETWEEN :from AND :to AND usd >= :min
       ${this.filter.sym ? 'AND sym = :sym' : ''} ${buildExchangeAndSideSqlConditions(this.filter)} ${clauses}`,
    );
    return (slice, values) => statement.all({ ...this.values, ...slice, ...values });
  }
}
