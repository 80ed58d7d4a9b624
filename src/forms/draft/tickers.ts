import { engine } from '../../diary/engine';
import { getBuiltinTicker, isBuiltin } from './built-in';

/** Returns the ticker of an asset, or of a built-in stablecoin in a list. */
export function tickerOf(id: string | null | undefined): string {
  if (isBuiltin(id)) return getBuiltinTicker(id);
  return engine.asset(id)?.ticker ?? id ?? '';
}
