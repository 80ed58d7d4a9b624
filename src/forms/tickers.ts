import { engine } from '../diary/engine';
import { T } from '../foundation/i18n';
import { builtinTicker, isBuiltin } from './built-in';

/** How an asset, or what a list offers in its place, is called. */
export function tickerOf(id: string | null | undefined): string {
  if (isBuiltin(id)) return builtinTicker(id);
  return engine.asset(id)?.ticker ?? id ?? '';
}

const TV_TYPES = new Map([
  ['stock', 'Акция'], ['index', 'Индекс'], ['fund', 'Фонд'], ['bond', 'Облигация'], ['forex', 'Валюта'], ['crypto', 'Крипта'],
  ['futures', 'Фьючерс'], ['cfd', 'CFD'], ['commodity', 'Товар'], ['dr', 'Расписка'], ['economic', 'Экономика'], ['spot', 'Спот'],
]);

/** TradingView's type of an instrument in words. */
export function typeName(type: string | null | undefined): string {
  const known = TV_TYPES.get(type ?? '');
  return known ? T(known) : type ?? '';
}
