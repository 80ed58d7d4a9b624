/**
 * On the morning of a split a share costs a tenth of yesterday's price, and nothing has happened to it. So whoever would
 * act on a price that has jumped waits until the archive has said what it was.
 */
import { isOlderThan } from '../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../foundation/time/durations';
import { ignoreFailure } from '../foundation/time/waiting';
import { candleArchive } from './archive/device-archive';
import { isSplitSizedJump } from './archive/splits';
import { align } from './bars/timeframes';
import { candles } from './candles';

/** Longer than an exchange's holidays. */
export const MAX_EXCHANGE_CLOSURE = 10 * DAY;
/** Shares are split while their exchange is closed, which is longer: whoever has acted since counts in today's units. */
export const MAX_OVERNIGHT_CLOSURE = 12 * HOUR;
/** By these shares are split most. A fall by a quarter is too common to be taken for one. */
const RATIOS = [1.5, 2, 3, 4, 5, 10, 15, 20, 25, 50];
/** Of a ratio, what a share may gain or lose overnight. */
const OVERNIGHT_MOVE = 1.05;
const ASK_AGAIN = 5 * MINUTE;
/** An exchange's candles may come twenty minutes late. */
const PATIENCE = HOUR;

interface Doubt {
  since: number;
  askedAt: number | null;
  holdsUp: boolean;
}

/** The last candle says otherwise, or there is none yet. */
function hasJumped(key: string, price: number): boolean {
  const { last, sync } = candleArchive.series(key, '1D');
  if (last == null) return sync === undefined;
  const close = candleArchive.rows(key, '1D', last).at(-1)?.[4];
  return close !== undefined && isSplitSizedJump(price, close);
}

/** The exchange's candles may know the new units hours before anybody tells the split. It waits for the rest of the day. */
function looksSplit(key: string, price: number): boolean {
  const eve = candleArchive.rows(key, '1D', Date.now() - MAX_EXCHANGE_CLOSURE, align(Date.now(), '1D')).at(-1);
  if (!eve || candles.splits(key).some(([day]) => day > eve[0])) return false;
  const change = Math.max(eve[4] / price, price / eve[4]);
  return RATIOS.some((ratio) => change < ratio * OVERNIGHT_MOVE && change > ratio / OVERNIGHT_MOVE);
}

export async function syncDailyCandles(key: string): Promise<void> {
  if (candles.syncing()) await candles.sync();
  await candles.sync({ only: key, force: true });
}

/** Those of one that acts on prices. */
export class SplitGuard {
  private readonly known = new Map<string, Doubt>();

  /** `longest`: so long it waits for a split that nobody tells. */
  constructor(private readonly longest = Infinity) {}

  isOnHold(key: string): boolean {
    return this.known.get(key)?.holdsUp ?? false;
  }

  drop(key: string): void {
    this.known.delete(key);
  }

  /** Whether this price has to wait; the archive is asked then. `isOld`: that is known already. */
  shouldHoldPrice(key: string, price: number, isOld = false): boolean {
    const waits = isOld || looksSplit(key, price);
    if (!waits && !hasJumped(key, price)) {
      this.drop(key);
      return false;
    }
    const { since, askedAt } = this.known.get(key) ?? { since: Date.now(), askedAt: null };
    const found: Doubt = { since, askedAt, holdsUp: !isOlderThan(since, waits ? this.longest : PATIENCE) };
    this.known.set(key, found);
    if (isOlderThan(askedAt, ASK_AGAIN)) {
      found.askedAt = Date.now();
      ignoreFailure(syncDailyCandles(key));
    }
    return found.holdsUp;
  }
}
