/*
 * Picks a one-line text for an indicator, trying a few fixed ids before its kind, and passes it
 * through T.
 */
import { T } from '../../../foundation/i18n';
import { studyKind } from '../study-params';

const OF_VOLUME = 'Фактический объём свечей · пропуски без данных';

const BY_KIND = {
  line: 'Линия на графике цены',
  band: 'Полосы вокруг цены',
  pane: 'Отдельная панель под графиком',
  under: 'Объём на графике цены · можно вынести в панель',
  bubbles: 'Крупные сделки пузырями на графике · фьючерсы Binance за 14 дней и лента биржи графика',
  heat: 'Карта уровней ликвидации позиций · оценка по объёму и плечам от 10× до 100×',
  dots: 'Ликвидации точками на свечах · средняя цена, взвешенная по объёму',
};

/** Returns a one-line description in the user's language. */
export function studyDescription(id: string): string {
  const kind = studyKind(id);
  if (id === 'vwap') return T('Цена, взвешенная по объёму · сессия UTC');
  // Volume gets this text only while its kind is 'pane'; with another kind it falls through to the
  // text of that kind below.
  if (id === 'obv' || (id === 'volume' && kind === 'pane')) return T(OF_VOLUME);
  return kind ? T(BY_KIND[kind]) : '';
}
