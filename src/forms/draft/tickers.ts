import { engine } from '../../diary/engine';
import { getBuiltinTicker, isBuiltin } from './built-in';

/** Returns the ticker of an asset, or of a built-in stablecoin in a list. */
export function tickerOf(assetId: string | null | undefined): string {
  if (isBuiltin(assetId)) return getBuiltinTicker(assetId);
  return engine.asset(assetId)?.ticker ?? assetId ?? '';
}
