/** Selects the prices with which a finished day is closed, and decides whether it can be closed. */
import { isPricedByCryptoExchange } from '../../diary/days/exchange-holdings';
import { type KnownPrice, pickMoreReliableClosingPrice } from '../../diary/days/merge-day-records';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Amounts, Asset, Day } from '../../diary/types';
import { series } from '../../market/series';

/** Gives access to the known prices of one day. */
export interface DayPriceLookup {
  /** The closing price of an asset that an exchange prices, from the stored hourly candles. */
  getExchangeClose(asset: Asset): KnownPrice | null;
  /** A stock's price at the end of the day, else its last live price of that day. */
  getMidnightOrLastPrice(asset: Asset): KnownPrice | null;
  /** Whether no exchange trades the asset any more. */
  isUntraded(asset: Asset): boolean;
  /**
   * Whether a stock can be valued without a price of this day: from earlier closed days, or because its closing price
   * can still be found.
   */
  canValueStock(stock: Asset): boolean;
}

export function getDayCloseFromHourlyCandles(marketKey: string | null, day: Day): KnownPrice | null {
  const p = marketKey ? series.dayClose(marketKey, day) : null;
  return marketKey && p ? { p, final: series.hasDay(marketKey, day), at: series.dayToldTo(marketKey, day) } : null;
}

/**
 * Selects the closing prices of a day; null when the day has to stay open. A day can be closed once an exchange has
 * priced any asset. If nothing was held that an exchange prices, other known prices are enough. Money and assets that
 * are no longer traded need no price.
 */
export function selectAvailableClosingPrices(
  assets: readonly Asset[],
  heldQuantityByAssetId: Readonly<Amounts> | null,
  prices: DayPriceLookup,
): Map<string, KnownPrice> | null {
  const closes = new Map<string, KnownPrice>();
  let hasExchangePrice = false;
  for (const asset of assets) {
    const isPricedByExchange = isPricedByCryptoExchange(asset);
    const otherPrice = asset.kind === 'cash' ? null : prices.getMidnightOrLastPrice(asset);
    const close = isPricedByExchange
      ? pickMoreReliableClosingPrice(prices.getExchangeClose(asset), otherPrice)
      : otherPrice;
    // Assets that weren't held only get final prices, because a preliminary one would never be improved.
    if (!close || !(close.final || !heldQuantityByAssetId || heldQuantityByAssetId[asset.id])) continue;
    closes.set(asset.id, close);
    hasExchangePrice ||= isPricedByExchange;
  }
  if (hasExchangePrice) return closes;
  if (!heldQuantityByAssetId) return null;
  const owned = assets.filter(({ id }) => heldQuantityByAssetId[id]);
  if (owned.some((asset) => isPricedByCryptoExchange(asset) && !prices.isUntraded(asset))) return null;
  const stocks = owned.filter((asset) => engine.isTv(asset) && !getNonDollarFiatCurrency(asset));
  return stocks.length === 0 || stocks.some((stock) => closes.has(stock.id) || prices.canValueStock(stock))
    ? closes
    : null;
}
