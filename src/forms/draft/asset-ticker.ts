import { engine } from '../../diary/engine';
import { getBuiltinStablecoinTicker, isBuiltinStablecoinOption } from './built-in-stablecoins';

/** Returns the ticker of an asset, or of a built-in stablecoin in a list. */
export function getAssetTickerOrId(assetId: string | null | undefined): string {
  if (isBuiltinStablecoinOption(assetId)) return getBuiltinStablecoinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
