import { T } from '../../foundation/i18n';

const NAMES = new Map([
  ['stock', 'Акция'],
  ['index', 'Индекс'],
  ['fund', 'Фонд'],
  ['bond', 'Облигация'],
  ['forex', 'Валюта'],
  ['crypto', 'Крипта'],
  ['futures', 'Фьючерс'],
  ['cfd', 'CFD'],
  ['commodity', 'Товар'],
  ['dr', 'Расписка'],
  ['economic', 'Экономика'],
  ['spot', 'Спот'],
]);

/** The translated name of TradingView's instrument type. An unknown type is returned as it is. */
export function getInstrumentTypeName(type: string | null | undefined): string {
  const name = NAMES.get(type ?? '');
  return name ? T(name) : (type ?? '');
}
