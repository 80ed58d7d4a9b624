/**
 * Detects a share's split before the archive of candles contains it. After a split of 1:10, a share costs a tenth of
 * yesterday's price although nothing was lost. Demo accounts therefore don't use such a price until the archive has
 * been updated. Alerts wait for this too, but for an hour at most.
 */
import { isOlderThan } from '../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../foundation/time/durations';
import { ignoreFailure } from '../foundation/time/waiting';
import { candleArchive } from './archive/device-archive';
import { getSplitEffectiveTime, isSplitSizedJump } from './archive/splits';
import { getCandleStart } from './bars/timeframes';
import { candles } from './candles';

/** How far back to look for the last daily candle. Exchanges close for holidays for less time than this. */
export const MAX_EXCHANGE_CLOSURE = 10 * DAY;
const LONG_CLOSURE = 12 * HOUR;
/**
 * The usual ratios of splits. A ratio such as 4:3 is missing, because a price can also fall by a quarter when there was
 * no split.
 */
const USUAL_RATIOS = [1.5, 2, 3, 4, 5, 10, 15, 20, 25, 50];
/** The factor by which a share's price may change overnight in addition to the split. */
const OVERNIGHT_MOVE = 1.05;
const UPDATE_INTERVAL = 5 * MINUTE;
/**
 * The longest time for which a share's price isn't used because it is far from the last stored daily close, although
 * the change doesn't look like a split. The stored close may be out of date, because daily candles can arrive up to
 * twenty minutes late. The same limit applies while no daily candles have been requested yet.
 */
const MAX_CANDLE_DELAY = HOUR;

interface HeldPrice {
  since: number;
  askedAt: number | null;
  isOnHold: boolean;
}

/**
 * Whether a share may have been split since an alert rule was set or a demo order or position was opened. Shares are
 * split overnight. Most exchanges are then closed for more than twelve hours. Those that close for a shorter time, as
 * in Moscow and Frankfurt, are closed at midnight UTC. In Sydney, trading has already begun by then, so that what was
 * set or opened shortly before midnight is from after the last split.
 */
export function canHaveSplitSince(moment: number | null | undefined): boolean {
  return (
    isOlderThan(moment, LONG_CLOSURE) || (moment ?? 0) < getSplitEffectiveTime([getCandleStart(Date.now(), '1D'), 1])
  );
}

/** Whether the price is far from the last daily close. Also true while no daily candles have been requested. */
function isFarFromLastClose(key: string, price: number): boolean {
  const { last, sync } = candleArchive.getSeries(key, '1D');
  if (last == null) return sync === undefined;
  const close = candleArchive.getRows(key, '1D', last).at(-1)?.[4];
  return close !== undefined && isSplitSizedJump(price, close);
}

/**
 * Whether the price differs from the previous day's close by a usual split ratio, although no split is known. Today's
 * candle isn't used, because its prices may already be those after the split.
 */
function isLikelySplit(key: string, price: number): boolean {
  const eve = candleArchive
    .getRows(key, '1D', Date.now() - MAX_EXCHANGE_CLOSURE, getCandleStart(Date.now(), '1D'))
    .at(-1);
  if (!eve || candles.splits(key).some(([day]) => day > eve[0])) return false;
  const change = Math.max(eve[4] / price, price / eve[4]);
  return USUAL_RATIOS.some((ratio) => change < ratio * OVERNIGHT_MOVE && change > ratio / OVERNIGHT_MOVE);
}

export async function forceInstrumentCandleSync(instrumentKey: string): Promise<void> {
  if (candles.syncing()) await candles.sync();
  await candles.sync({ only: instrumentKey, force: true });
}

/**
 * Decides which prices can't be used yet, because an unreported split may have changed them. Alerts and demo accounts
 * each have their own instance.
 */
export class UnreportedSplitGuard {
  private readonly heldPrices = new Map<string, HeldPrice>();

  /**
   * `maxHoldTime`: how long, in milliseconds, a price isn't used because it looks like the price after an unreported
   * share split. After this time it is used even if no split was reported. By default there is no limit.
   */
  constructor(private readonly maxHoldTime = Infinity) {}

  isOnHold(key: string): boolean {
    return this.heldPrices.get(key)?.isOnHold ?? false;
  }

  drop(key: string): void {
    this.heldPrices.delete(key);
  }

  /**
   * Whether a share's new price can't be used yet, because the share may have been split. If the price is suspicious,
   * also updates the share's candles and splits, at most every five minutes. Set `isInOldUnits` if the caller's own
   * stored prices already suggest a split that the archive doesn't contain yet.
   */
  shouldHoldPrice(key: string, price: number, isInOldUnits = false): boolean {
    const mayBeSplit = isInOldUnits || isLikelySplit(key, price);
    if (!mayBeSplit && !isFarFromLastClose(key, price)) {
      this.drop(key);
      return false;
    }
    const { since, askedAt } = this.heldPrices.get(key) ?? { since: Date.now(), askedAt: null };
    const found: HeldPrice = {
      since,
      askedAt,
      isOnHold: !isOlderThan(since, mayBeSplit ? this.maxHoldTime : MAX_CANDLE_DELAY),
    };
    this.heldPrices.set(key, found);
    if (isOlderThan(askedAt, UPDATE_INTERVAL)) {
      found.askedAt = Date.now();
      ignoreFailure(forceInstrumentCandleSync(key));
    }
    return found.isOnHold;
  }
}
