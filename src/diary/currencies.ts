import type { Settings } from './types';

/** Every currency whose day is counted on its own: the ruble, bitcoin, then those of the user's list. */
export function curCodes(settings: Settings): string[] {
  const list = Array.isArray(settings.curList) ? settings.curList : [];
  return [...new Set(['RUB', 'BTC', ...list.filter(code => code !== 'USD' && code !== 'USDT')])];
}
