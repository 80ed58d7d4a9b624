/** Lists the markets whose current price is needed. */
import { isPricedByCryptoExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { ex } from '../../market/ex';
import { series } from '../../market/series';
import type { MarketKey } from '../../market/types';
import { getQuoteList } from '../quotes/quote-list';
import { state } from '../state';

/** Returns the held assets whose prices come from a crypto exchange. */
export function listHeldExchangeAssets(): Asset[] {
  const held = engine.idsNow();
  return engine.get()?.assets.filter((asset) => isPricedByCryptoExchange(asset) && held.has(asset.id)) ?? [];
}

/**
 * Returns the assets that have an enabled alert. The open portfolio may not have some of them, because all portfolios
 * share the alerts.
 */
export function listAssetsWithEnabledAlerts(): Asset[] {
  return QZ.alerts?.watchedAssets() ?? [];
}

function getMarketKey({ src, sym }: { src?: string; sym: string }): MarketKey | null {
  return ex.is(src || DEFAULT_EXCHANGE) ? ex.marketKey(src, sym) : null;
}

function listWatchedMarkets(): MarketKey[] {
  return Object.entries(state.watch).flatMap(([key, kind]) => {
    if (kind !== 'ex' && kind !== 'mexc') return [];
    const market = ex.parse(key);
    return [ex.marketKey(market.ex, market.sym)];
  });
}

/**
 * The keys of all crypto markets whose prices are needed now, for example for held assets, the quote list, open charts
 * and alerts.
 */
export function listMarketKeysToPoll(): MarketKey[] {
  const keys = new Set<MarketKey | null>([
    ...listHeldExchangeAssets().map((asset) => engine.mk(asset)),
    ...getQuoteList().map(getMarketKey),
    ...listWatchedMarkets(),
    ...(QZ.watchlist?.instruments().map(getMarketKey) ?? []),
    ...listAssetsWithEnabledAlerts()
      .filter((asset) => !engine.isTv(asset))
      .map((asset) => engine.mk(asset)),
    // The exchange rate of USDC is calculated from its market price.
    engine.curList().includes('USDC') ? 'USDCUSDT' : null,
    series.wantsBtc() ? series.btcKey() : null,
  ]);
  return [...keys].filter((key) => key !== null);
}
