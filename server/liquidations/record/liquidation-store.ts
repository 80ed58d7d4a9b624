/**
 * Stores single liquidations and their totals. Old liquidations are deleted, but the totals are kept. The totals are
 * updated for many liquidations at once. Each update changes many parts of the database file, because the totals of
 * each coin are in a different part.
 */
import { DAY, HOUR, WEEK } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import type { ReportedLiquidation } from '../liquidation';
import { getPeriodStart } from './periods';

/** How many days single liquidations are stored. Their totals are stored permanently. */
export const KEEP_DAYS = 90;
const DELETED_PER_STEP = 200;
const MIN_NEW_TO_TOTAL = 1000;

/** Adds up by hour the liquidations that aren't included in the totals yet. */
const INSERT_NEW_HOURS = `
  INSERT INTO temp.new_hours
  SELECT at / ${HOUR} * ${HOUR} AS t, sym, ex, side, sum(usd), count(*), max(usd), id, at
  FROM liquidations NOT INDEXED WHERE id > (SELECT last_id FROM liquidations_totalled) GROUP BY t, sym, ex, side`;

const INSERT_HOUR_IDS = `
  INSERT INTO liquidation_hours
  SELECT at / ${HOUR} * ${HOUR} AS t, min(id), max(id) FROM liquidations NOT INDEXED WHERE id > :last GROUP BY t
  ON CONFLICT DO UPDATE SET last_id = excluded.last_id`;

const UPDATE_LARGEST = ['top_usd', 'top_id', 'top_at', 'top_sym']
  .map((column) => `${column} = iif(excluded.top_usd > top_usd, excluded.${column}, ${column})`)
  .join(', ');

/**
 * Returns the statement that adds new liquidations to the totals. With `max()` in a query, SQLite takes the other
 * columns from the row with the maximum, which is the largest liquidation.
 */
function buildTotalsSql(span: number, coin: 'sym' | "''"): string {
  return `
    INSERT INTO liquidation_totals
    SELECT ${span}, t / ${span} * ${span}, ${coin}, ex, side, sum(usd), sum(n), max(top_usd), top_id, top_at, sym
    FROM temp.new_hours WHERE true GROUP BY 2, 3, 4, 5
    ON CONFLICT DO UPDATE SET usd = usd + excluded.usd, n = n + excluded.n, ${UPDATE_LARGEST}`;
}

function buildCoinTotalsSql(span: number): string {
  return `
    INSERT INTO liquidation_coins
    SELECT ${span}, t / ${span} * ${span}, sym, total(usd * (side = 'long')), total(usd * (side = 'short')), sum(n)
    FROM temp.new_hours WHERE true GROUP BY 2, 3
    ON CONFLICT DO UPDATE SET long = long + excluded.long, short = short + excluded.short, n = n + excluded.n`;
}

export class LiquidationStore {
  /** Adds the liquidations in the given order, in one transaction. */
  readonly add: (liquidations: readonly ReportedLiquidation[]) => void;
  private readonly updateTotals: () => void;
  private activeReaders = 0;

  constructor(readonly db: Database) {
    db.exec('CREATE TEMP TABLE IF NOT EXISTS new_hours (t, sym, ex, side, usd, n, top_usd, top_id, top_at)');
    const insert = db.prepare(
      'INSERT INTO liquidations (at, sym, ex, side, usd, price, pair) VALUES (?, ?, ?, ?, ?, ?, ?)',
    );
    const saveHourIds = db.prepare(INSERT_HOUR_IDS);
    const addUp = [
      INSERT_NEW_HOURS,
      ...[HOUR, DAY, WEEK].flatMap((span) => [
        buildTotalsSql(span, 'sym'),
        buildTotalsSql(span, "''"),
        buildCoinTotalsSql(span),
      ]),
      'DELETE FROM temp.new_hours',
      "UPDATE liquidations_totalled SET last_id = (SELECT seq FROM sqlite_sequence WHERE name = 'liquidations')",
    ].map((sql) => db.prepare(sql));
    this.updateTotals = db.transaction(() => {
      for (const statement of addUp) statement.run();
    });
    this.add = db.transaction((liquidations: readonly ReportedLiquidation[]) => {
      const last = this.getLastId();
      for (const { at, sym, ex, side, usd, price, pair } of liquidations)
        insert.run(at, sym, ex, side, usd, price, pair);
      saveHourIds.run({ last });
      this.updateTotalsWhenDue();
    });
  }

  private updateTotalsWhenDue(): void {
    if (this.activeReaders === 0 && this.getLastId() - this.getLastTotalledId() >= MIN_NEW_TO_TOTAL)
      this.updateTotals();
  }

  /**
   * Runs a query during which no liquidations are moved into the totals. Otherwise a query that reads both could count
   * some twice or not at all.
   */
  async readWithoutTotalsChange<Result>(read: () => Promise<Result>): Promise<Result> {
    this.activeReaders++;
    try {
      return await read();
    } finally {
      this.activeReaders--;
      this.updateTotalsWhenDue();
    }
  }

  private readNumber(sql: string, ...values: number[]): number | undefined {
    return (
      (this.db
        .prepare(sql)
        .pluck()
        .get(...values) as number | null | undefined) ?? undefined
    );
  }

  /** Returns the highest id so far. All later liquidations will have a higher one. */
  getLastId(): number {
    return this.readNumber("SELECT seq FROM sqlite_sequence WHERE name = 'liquidations'") ?? 0;
  }

  /** Returns the id up to which the liquidations are included in the totals. */
  getLastTotalledId(): number {
    return this.readNumber('SELECT last_id FROM liquidations_totalled') ?? 0;
  }

  /**
   * Returns the time of the first stored liquidation with a higher id than the given one; undefined if there is none.
   */
  findTimeAfter(id: number): number | undefined {
    return this.readNumber('SELECT at FROM liquidations WHERE id > ? ORDER BY id LIMIT 1', id);
  }

  /**
   * Returns the start of the first hour of which totals or single liquidations are stored; undefined if there are none.
   */
  findFirstHour(): number | undefined {
    const hours = [
      this.readNumber(`SELECT min(t) FROM liquidation_totals WHERE span = ${HOUR}`),
      this.findFirstDetailedHour(),
    ];
    const first = Math.min(...hours.map((hour) => hour ?? Infinity));
    return first === Infinity ? undefined : first;
  }

  /** Returns the start of the first hour whose single liquidations are still stored; undefined if there are none. */
  findFirstDetailedHour(): number | undefined {
    return this.readNumber('SELECT min(t) FROM liquidation_hours');
  }

  async deleteOld(): Promise<void> {
    const oldest = getPeriodStart(Date.now() - KEEP_DAYS * DAY, HOUR);
    const firstKept = this.readNumber('SELECT min(first_id) FROM liquidation_hours WHERE t >= ?', oldest);
    const below = firstKept ?? this.getLastId() + 1;
    // On a server that records very few liquidations, some may be old enough to be deleted but not included in the
    // totals yet. The totals can't change during a query, so the deletion is then left to the next call, an hour later.
    if (below > this.getLastTotalledId() && this.activeReaders > 0) return;
    if (below > this.getLastTotalledId()) this.updateTotals();
    this.db.prepare('DELETE FROM liquidation_hours WHERE t < ?').run(oldest);
    const deleteNext = this.db.prepare(
      `DELETE FROM liquidations WHERE id IN (SELECT id FROM liquidations WHERE id < ? LIMIT ${DELETED_PER_STEP})`,
    );
    const yieldToOthers = createEventLoopYielder();
    while (this.db.open && deleteNext.run(below).changes > 0) await yieldToOthers();
  }
}
