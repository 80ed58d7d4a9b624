import { engine } from '../../diary/engine';
import { getBuiltinStablecoinTicker, isBuiltinStablecoinOption } from './built-in-stablecoins';

/**
 * Returns the asset's ticker, or the id itself if the asset is unknown. Also accepts the option of a select list that
 * stands for a built-in stablecoin, and returns that coin's ticker.
 */
export function getAssetTickerOrId(assetId: string | null | undefined): string {
  if (isBuiltinStablecoinOption(assetId)) return getBuiltinStablecoinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
