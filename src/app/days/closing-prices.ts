/** With which prices a finished day is closed, and whether it can be. */
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import { type KnownPrice, pickBetterPrice } from '../../diary/days/merge-day-records';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Amounts, Asset, Day } from '../../diary/types';
import { series } from '../../market/series';

/** What is known of one day's prices. */
export interface DayPriceLookup {
  /** An exchange's, from the device's hours. */
  close(asset: Asset): KnownPrice | null;
  /** What is known of a share's midnight, else the last live price of the day. */
  seen(asset: Asset): KnownPrice | null;
  /** The exchanges say that nobody trades it. */
  isUntraded(asset: Asset): boolean;
  /** Whether the days closed already tell what a share is worth, or its close can be found. */
  known(share: Asset): boolean;
}

/** As the device's hours tell it. */
export function getHourlyClose(key: string | null, day: Day): KnownPrice | null {
  const p = key ? series.dayClose(key, day) : null;
  return key && p ? { p, final: series.hasDay(key, day), at: series.dayToldTo(key, day) } : null;
}

/**
 * A day closes once an exchange has priced any asset. One on which nothing was held that an exchange
 * prices closes by what else is known; money alone, and what nobody trades any more, needs no price.
 * Null: the day stays open.
 */
export function selectClosingPrices(
  assets: readonly Asset[],
  held: Readonly<Amounts> | null,
  prices: DayPriceLookup,
): Map<string, KnownPrice> | null {
  const closes = new Map<string, KnownPrice>();
  let priced = false;
  for (const asset of assets) {
    const exchange = isExchangePriced(asset);
    const seen = asset.kind === 'cash' ? null : prices.seen(asset);
    const close = exchange ? pickBetterPrice(prices.close(asset), seen) : seen;
    // Nobody will look for a better price of what wasn't held.
    if (!close || !(close.final || !held || held[asset.id])) continue;
    closes.set(asset.id, close);
    priced ||= exchange;
  }
  if (priced) return closes;
  if (!held) return null;
  const owned = assets.filter(({ id }) => held[id]);
  if (owned.some((asset) => isExchangePriced(asset) && !prices.isUntraded(asset))) return null;
  const shares = owned.filter((asset) => engine.isTv(asset) && !getHeldFiatCode(asset));
  return shares.length === 0 || shares.some((share) => closes.has(share.id) || prices.known(share)) ? closes : null;
}
