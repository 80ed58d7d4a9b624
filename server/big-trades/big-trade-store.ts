/** Stores large trades, and for each recorded coin the point at which the next request to the exchange continues. */
import { DAY } from '../../src/foundation/time/durations';
import type { Database } from '../database';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import type { BigTrade } from './index';

const ROWS_PER_READ = 2000;
/** Each write deletes up to this many old trades, which is more than it adds. */
const MAX_DELETED_PER_WRITE = 1000;

export interface FollowedCoin {
  askedAt: number;
  /** Since when the trades have been recorded without a gap. */
  since: number;
  /** The id of the next trade to load. */
  next: number;
  /** The time up to which all trades have been loaded. */
  readTo: number;
}

export class BigTradeStore {
  constructor(
    private readonly db: Database,
    private readonly keepDays: number,
  ) {}

  loadFollowedCoins(): Map<string, FollowedCoin> {
    const rows = this.db
      .prepare<[], FollowedCoin & { coin: string }>(
        'SELECT coin, asked_at AS askedAt, since, next, read_to AS readTo FROM followed_coins',
      )
      .all();
    return new Map(rows.map(({ coin, ...followed }) => [coin, followed]));
  }

  /**
   * Stores new trades, and for each coin the point at which the next request continues. Both are in one transaction, so
   * that a crash neither loses nor repeats a trade.
   */
  save(coins: ReadonlyMap<string, FollowedCoin>, coin = '', trades: readonly BigTrade[] = []): void {
    const { db } = this;
    db.transaction(() => {
      const add = db.prepare(
        'INSERT OR IGNORE INTO big_trades (coin, t, side, price, usd, n) VALUES (?, ?, ?, ?, ?, ?)',
      );
      for (const trade of trades) add.run(coin, ...trade);
      db.prepare(`DELETE FROM big_trades WHERE t < ? LIMIT ${MAX_DELETED_PER_WRITE}`).run(
        Date.now() - this.keepDays * DAY,
      );
      db.exec('DELETE FROM followed_coins');
      const follow = db.prepare('INSERT INTO followed_coins VALUES (:name, :askedAt, :since, :next, :readTo)');
      for (const [name, followed] of coins) follow.run({ name, ...followed });
    })();
  }

  /**
   * Returns the trades from the time `from` to the time `to`, both included, the oldest first. They are returned in
   * parts, so that the server can process other requests in between.
   */
  async *read(coin: string, from: number, to: number): AsyncGenerator<BigTrade[]> {
    const selectNext = this.db
      .prepare<unknown[], BigTrade>(
        `SELECT t, side, price, usd, n FROM big_trades WHERE coin = ? AND (t, side, price, usd) > (?, ?, ?, ?) AND t <= ?
         ORDER BY t, side, price, usd LIMIT ${ROWS_PER_READ}`,
      )
      .raw();
    const yieldToOthers = createEventLoopYielder();
    for (let last: readonly unknown[] | undefined = [from, '', 0, 0]; last;) {
      await yieldToOthers();
      const part: BigTrade[] = selectNext.all(coin, ...last, to);
      yield part;
      last = part[ROWS_PER_READ - 1]?.slice(0, 4);
    }
  }
}
