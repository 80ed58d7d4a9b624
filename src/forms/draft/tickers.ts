import { engine } from '../../diary/engine';
import { getBuiltinTicker, isBuiltin } from './built-in';

/** How an asset, or what a list offers in its place, is called. */
export function tickerOf(id: string | null | undefined): string {
  if (isBuiltin(id)) return getBuiltinTicker(id);
  return engine.asset(id)?.ticker ?? id ?? '';
}
