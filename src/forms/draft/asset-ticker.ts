import { engine } from '../../diary/engine';
import { getBuiltinTicker, isBuiltinOption } from './built-in-stablecoins';

/** Returns the ticker of an asset, or of a built-in stablecoin in a list. */
export function getAssetTicker(assetId: string | null | undefined): string {
  if (isBuiltinOption(assetId)) return getBuiltinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
