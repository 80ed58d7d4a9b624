/** Finds the price of each market at the last midnight: in the device's candles, else at the source. */
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, dayNow } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { pool } from '../../market/requests/job-pool';
import type { Instrument, MarketKey } from '../../market/types';
import { findPriceAtMoment, dayOpen, storeDayOpenPrice, getLastMidnight } from './day-change';
import { isMidnightPriceMissing, fetchMidnightPrices } from './fetch-midnight-prices';

/** How soon a source is asked again for the same market: after an answer without a candle, and after no answer. */
const ASK_AGAIN = 10 * MINUTE;
const TRY_AGAIN = MINUTE;
/** How soon the stored candles are searched again. */
const LOOK_AGAIN = MINUTE / 2;
const AT_ONCE = 2;

/**
 * Candle lengths, the longest first. Exchanges count in UTC, so the longest one that can begin at the local midnight is
 * requested.
 */
const LENGTHS = [
  ['1D', DAY],
  ['1h', HOUR],
  ['15m', 15 * MINUTE],
] as const;

const askedAt = new Map<MarketKey, EpochMilliseconds>();
const lookedAt = new Map<MarketKey, EpochMilliseconds>();
const unanswered = new Set<MarketKey>();

/** The price at midnight from stored candles; 0 when there is none. */
function archived({ key }: Instrument, midnight: EpochMilliseconds): number {
  try {
    for (const [tf, length] of [
      ['1D', DAY],
      ['1h', HOUR],
      ['1m', MINUTE],
    ] as const) {
      // A candle that was stored while it was still open has no close.
      const from = candles.settledTo(key, tf) >= midnight ? midnight - length : midnight;
      const rows = candles.rows(key, tf, from, midnight + length);
      const base = findPriceAtMoment(
        rows.map(([t, o, , , c]) => ({ t, o, c })),
        midnight,
        length,
      );
      if (base) return base;
    }
  } catch {
    // an archive that can't be read has no candles
  }
  return 0;
}

function instrumentOf(key: MarketKey): Instrument {
  const market = ex.parse(key);
  return candles.instrument(market.ex, market.sym);
}

async function ask(key: MarketKey, midnight: EpochMilliseconds): Promise<boolean> {
  askedAt.set(key, Date.now());
  unanswered.add(key);
  await candles.calm();
  const [tf, length] = LENGTHS.find((one) => midnight % one[1] === 0) ?? LENGTHS[2];
  const end = Math.min(Date.now() + 1, midnight + length);
  const rows = await candles.direct(instrumentOf(key), tf, midnight - length, end);
  unanswered.delete(key);
  const base = findPriceAtMoment(rows, midnight, length);
  if (base) storeDayOpenPrice(key, midnight, base);
  return base > 0;
}

/** Finds the markets' prices at the last midnight. Returns how many had to be fetched and were found. */
export async function pullDayOpens(keys: readonly MarketKey[]): Promise<number> {
  const midnight = getLastMidnight();
  const unknown: MarketKey[] = [];
  for (const key of keys) {
    if (dayOpen(key) !== null) continue;
    const base = archived(instrumentOf(key), midnight);
    if (base) storeDayOpenPrice(key, midnight, base);
    else if (isOlderThan(askedAt.get(key), unanswered.has(key) ? TRY_AGAIN : ASK_AGAIN)) unknown.push(key);
  }
  const answers = await pool(unknown, AT_ONCE, (key) => ask(key, midnight));
  const found = answers.filter((answer) => answer === true).length;
  if (found > 0) QZ.emit('quotes:heard');
  return found;
}

function isOpenUnknown(asset: Asset): boolean {
  if (engine.isTv(asset)) return !getHeldFiatCode(asset) && isMidnightPriceMissing(asset, getLastMidnight());
  const key = isExchangePriced(asset) ? engine.mk(asset) : null;
  return key !== null && dayOpen(key) === null;
}

/**
 * Held assets whose price at the last midnight isn't known. It is only needed on a diary's first day, because later
 * days count from the last close.
 */
export function listAssetsWithoutOpenPrice(): Asset[] {
  if (engine.lastClosed()) return [];
  const held = [...engine.idsNow()].flatMap((id) => engine.asset(id) ?? []);
  return held.filter(isOpenUnknown);
}

export async function fetchMissingOpenPrices(): Promise<void> {
  const unknown = listAssetsWithoutOpenPrice();
  if (unknown.length === 0) return;
  const [shares, coins] = [unknown.filter(engine.isTv), unknown.filter(isExchangePriced)];
  const day = addDays(dayNow(), -1);
  await Promise.all([
    pullDayOpens(coins.flatMap((coin) => engine.mk(coin) ?? [])),
    fetchMidnightPrices(shares.map((share) => ({ share, day }))),
  ]);
  if (listAssetsWithoutOpenPrice().length < unknown.length) QZ.emit('quotes:heard');
}

/** Looks for missing prices at once when there is a new market or a new day, without waiting for the slow loop. */
export function refreshDayOpenPrices(keys: readonly MarketKey[]): void {
  const due = keys.filter((key) => dayOpen(key) === null && isOlderThan(lookedAt.get(key), LOOK_AGAIN));
  for (const key of due) lookedAt.set(key, Date.now());
  if (due.length > 0) ignoreFailure(pullDayOpens(due));
}
