import { engine } from '../../diary/engine';
import { getBuiltinStablecoinTicker, isBuiltinStablecoinOption } from './built-in-stablecoins';

/** `assetId` can also be the value of a built-in stablecoin in a select list. An unknown id is returned unchanged. */
export function getAssetTickerOrId(assetId: string | null | undefined): string {
  if (isBuiltinStablecoinOption(assetId)) return getBuiltinStablecoinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
