/** Selects the prices with which a finished day is closed, and decides whether it can be closed. */
import { isPricedByCryptoExchange, isPricedByStockExchange } from '../../diary/document/price-sources';
import { type KnownPrice, pickMoreReliableClosingPrice } from '../../diary/days/merge-day-records';
import type { Amounts, Asset, Day } from '../../diary/types';
import { series } from '../../market/series';

/** The functions from which `selectAvailableClosingPrices` gets the prices of one day. */
export interface DayPriceLookup {
  /** The last price of the day from the stored hourly candles, for an asset that is priced by a crypto exchange. */
  getExchangeClose(asset: Asset): KnownPrice | null;
  /**
   * The more reliable of two prices: what a stock cost at the end of the day, and the asset's last live price of that
   * day. A coin has only the second one.
   */
  getMidnightOrLastPrice(asset: Asset): KnownPrice | null;
  /** Whether the asset is known to have had no trades on this day, for example because no exchange lists it. */
  isUntraded(asset: Asset): boolean;
  /**
   * Whether the day can be closed although this stock has no dollar price for it. True if an earlier price is known.
   * Also true if the day's closing price is known but can't be used yet, because an exchange rate is missing or the
   * stock may have been split.
   */
  canValueStock(stock: Asset): boolean;
}

export function getDayCloseFromHourlyCandles(marketKey: string | null, day: Day): KnownPrice | null {
  const p = marketKey ? series.dayClose(marketKey, day) : null;
  return marketKey && p ? { p, final: series.hasDay(marketKey, day), at: series.dayToldTo(marketKey, day) } : null;
}

/**
 * Selects the closing prices of a day, or returns null if the day can't be closed yet. If traded coins were held, at
 * least one coin must have a price. If only stocks were held, one of them must have a price, or `canValueStock` must
 * return true for it.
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
  const stocks = owned.filter(isPricedByStockExchange);
  return stocks.length === 0 || stocks.some((stock) => closes.has(stock.id) || prices.canValueStock(stock))
    ? closes
    : null;
}
