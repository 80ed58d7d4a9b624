/**
 * Exchanges tell a liquidation once. Here it is written down, later added to its totals, and dropped when it is old.
 * Each of its totals lies on another page of the file, so they are written for many liquidations together.
 */
import { DAY, HOUR, WEEK } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { createYielder } from '../../database/yielder';
import type { ReportedLiquidation } from '../liquidation';
import { startOfPeriod } from './periods';

/** Single liquidations are kept so long; their totals for good. */
export const KEEP_DAYS = 90;
const DROPPED_AT_ONCE = 200;
const TOTALLED_AT_ONCE = 1000;

/** The liquidations that have no totals yet, summed by hour. */
const NEW_HOURS = `
  INSERT INTO temp.new_hours
  SELECT at / ${HOUR} * ${HOUR} AS t, sym, ex, side, sum(usd), count(*), max(usd), id, at
  FROM liquidations NOT INDEXED WHERE id > (SELECT last_id FROM liquidations_totalled) GROUP BY t, sym, ex, side`;

const IDS_OF_HOURS = `
  INSERT INTO liquidation_hours
  SELECT at / ${HOUR} * ${HOUR} AS t, min(id), max(id) FROM liquidations NOT INDEXED WHERE id > :last GROUP BY t
  ON CONFLICT DO UPDATE SET last_id = excluded.last_id`;

const LARGER_TOP = ['top_usd', 'top_id', 'top_at', 'top_sym']
  .map((column) => `${column} = iif(excluded.top_usd > top_usd, excluded.${column}, ${column})`)
  .join(', ');

/** Beside max(), SQLite takes the plain columns from the row that holds the maximum. */
function addTotals(span: number, coin: 'sym' | "''"): string {
  return `
    INSERT INTO liquidation_totals
    SELECT ${span}, t / ${span} * ${span}, ${coin}, ex, side, sum(usd), sum(n), max(top_usd), top_id, top_at, sym
    FROM temp.new_hours WHERE true GROUP BY 2, 3, 4, 5
    ON CONFLICT DO UPDATE SET usd = usd + excluded.usd, n = n + excluded.n, ${LARGER_TOP}`;
}

function addCoins(span: number): string {
  return `
    INSERT INTO liquidation_coins
    SELECT ${span}, t / ${span} * ${span}, sym, total(usd * (side = 'long')), total(usd * (side = 'short')), sum(n)
    FROM temp.new_hours WHERE true GROUP BY 2, 3
    ON CONFLICT DO UPDATE SET long = long + excluded.long, short = short + excluded.short, n = n + excluded.n`;
}

export class LiquidationStore {
  /** All of them or none, in the order of the list. */
  readonly add: (told: readonly ReportedLiquidation[]) => void;
  private readonly addUp: () => void;
  private readers = 0;

  constructor(readonly db: Database) {
    db.exec('CREATE TEMP TABLE IF NOT EXISTS new_hours (t, sym, ex, side, usd, n, top_usd, top_id, top_at)');
    const insert = db.prepare(
      'INSERT INTO liquidations (at, sym, ex, side, usd, price, pair) VALUES (?, ?, ?, ?, ?, ?, ?)',
    );
    const noteHours = db.prepare(IDS_OF_HOURS);
    const addUp = [
      NEW_HOURS,
      ...[HOUR, DAY, WEEK].flatMap((span) => [addTotals(span, 'sym'), addTotals(span, "''"), addCoins(span)]),
      'DELETE FROM temp.new_hours',
      "UPDATE liquidations_totalled SET last_id = (SELECT seq FROM sqlite_sequence WHERE name = 'liquidations')",
    ].map((sql) => db.prepare(sql));
    this.addUp = db.transaction(() => {
      for (const statement of addUp) statement.run();
    });
    this.add = db.transaction((told: readonly ReportedLiquidation[]) => {
      const last = this.last();
      for (const { at, sym, ex, side, usd, price, pair } of told) insert.run(at, sym, ex, side, usd, price, pair);
      noteHours.run({ last });
      this.addUpWhenDue();
    });
  }

  private addUpWhenDue(): void {
    if (this.readers === 0 && this.last() - this.lastTotalledId() >= TOTALLED_AT_ONCE) this.addUp();
  }

  /** Meanwhile nothing moves into the totals: whoever sums both would count it twice or not at all. */
  async unmoved<Result>(read: () => Promise<Result>): Promise<Result> {
    this.readers++;
    try {
      return await read();
    } finally {
      this.readers--;
      this.addUpWhenDue();
    }
  }

  private figure(sql: string, ...values: number[]): number | undefined {
    return (
      (this.db
        .prepare(sql)
        .pluck()
        .get(...values) as number | null | undefined) ?? undefined
    );
  }

  /** No liquidation has a higher id, and every later one will. */
  last(): number {
    return this.figure("SELECT seq FROM sqlite_sequence WHERE name = 'liquidations'") ?? 0;
  }

  /** Those with a higher id are not in the totals yet. */
  lastTotalledId(): number {
    return this.figure('SELECT last_id FROM liquidations_totalled') ?? 0;
  }

  /** When the first liquidation after an id happened. */
  timeAfter(id: number): number | undefined {
    return this.figure('SELECT at FROM liquidations WHERE id > ? ORDER BY id LIMIT 1', id);
  }

  /** The first hour of which anything is known. */
  since(): number | undefined {
    const hours = [
      this.figure(`SELECT min(t) FROM liquidation_totals WHERE span = ${HOUR}`),
      this.findFirstDetailedHour(),
    ];
    const first = Math.min(...hours.map((hour) => hour ?? Infinity));
    return first === Infinity ? undefined : first;
  }

  /** The first hour that still has its single liquidations. */
  findFirstDetailedHour(): number | undefined {
    return this.figure('SELECT min(t) FROM liquidation_hours');
  }

  async deleteOld(): Promise<void> {
    const oldest = startOfPeriod(Date.now() - KEEP_DAYS * DAY, HOUR);
    const firstKept = this.figure('SELECT min(first_id) FROM liquidation_hours WHERE t >= ?', oldest);
    const below = firstKept ?? this.last() + 1;
    // Only on a server that hardly records anything. The next hour will do.
    if (below > this.lastTotalledId() && this.readers > 0) return;
    if (below > this.lastTotalledId()) this.addUp();
    this.db.prepare('DELETE FROM liquidation_hours WHERE t < ?').run(oldest);
    const drop = this.db.prepare(
      `DELETE FROM liquidations WHERE id IN (SELECT id FROM liquidations WHERE id < ? LIMIT ${DROPPED_AT_ONCE})`,
    );
    const pause = createYielder();
    while (this.db.open && drop.run(below).changes > 0) await pause();
  }
}
