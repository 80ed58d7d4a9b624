/** Tells where the price of an asset comes from, and whether it changes at all. */
import type { Asset } from '../types';
import { getNonDollarFiatCurrency } from './asset-currency';
import { isDollarEquivalent, isPricedByTradingView } from './assets';

export function isPricedByCryptoExchange(asset: Asset | null): asset is Asset {
  return asset?.kind === 'market' && Boolean(asset.sym) && !isPricedByTradingView(asset);
}

/**
 * Whether TradingView quotes the asset, such as a share, a fund or a metal. False for a currency, whose price is its
 * exchange rate.
 */
export function isPricedByStockExchange(asset: Asset | null): asset is Asset {
  return isPricedByTradingView(asset) && !getNonDollarFiatCurrency(asset);
}

/**
 * Whether the asset's price in dollars changes with a market. False for dollars, the main dollar stablecoins, and
 * assets whose value the user enters.
 */
export function hasMarketDependentPrice(asset: Asset): boolean {
  return asset.kind === 'market' && !isDollarEquivalent(asset);
}
