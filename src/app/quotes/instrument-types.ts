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

/** What TradingView calls the kind of an instrument, in words; an unknown one as it came. */
export function typeName(type: string | null | undefined): string {
  const name = NAMES.get(type ?? '');
  return name ? T(name) : (type ?? '');
}
