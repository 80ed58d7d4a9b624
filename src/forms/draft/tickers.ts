import { engine } from '../../diary/engine';
import { builtinTicker, isBuiltin } from './built-in';

/** How an asset, or what a list offers in its place, is called. */
export function tickerOf(id: string | null | undefined): string {
  if (isBuiltin(id)) return builtinTicker(id);
  return engine.asset(id)?.ticker ?? id ?? '';
}
