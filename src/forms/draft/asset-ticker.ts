import { engine } from '../../diary/engine';
import { getBuiltinStablecoinTicker, isBuiltinStablecoinOption } from './built-in-stablecoins';

/**
 * Returns the asset's ticker, or the id itself if the asset is unknown. `assetId` can also be the value of a built-in
 * stablecoin in a select list.
 */
export function getAssetTickerOrId(assetId: string | null | undefined): string {
  if (isBuiltinStablecoinOption(assetId)) return getBuiltinStablecoinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
