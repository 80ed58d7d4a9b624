/** Short descriptions of the technical indicators, for the list of indicators and for their settings. */
import { T } from '../../../foundation/i18n';
import { getStudyKind } from '../study-params';

const VOLUME_DESCRIPTION = 'Фактический объём свечей · пропуски без данных';

const DESCRIPTIONS_BY_KIND = {
  line: 'Линия на графике цены',
  band: 'Полосы вокруг цены',
  pane: 'Отдельная панель под графиком',
  under: 'Объём на графике цены · можно вынести в панель',
  bubbles: 'Крупные сделки пузырями на графике · фьючерсы Binance за 14 дней и лента биржи графика',
  heat: 'Карта уровней ликвидации позиций · оценка по объёму и плечам от 10× до 100×',
  dots: 'Ликвидации точками на свечах · средняя цена, взвешенная по объёму',
};

/**
 * The ids are checked before the kind, so the texts for vwap and obv win over the general text of
 * their kind. An id without a kind gives an empty string.
 */
export function getStudyDescription(id: string): string {
  const kind = getStudyKind(id);
  if (id === 'vwap') return T('Цена, взвешенная по объёму · сессия UTC');
  // Volume drawn with the kind 'under' skips this line and gets the text that mentions moving it
  // to a pane.
  if (id === 'obv' || (id === 'volume' && kind === 'pane')) return T(VOLUME_DESCRIPTION);
  return kind ? T(DESCRIPTIONS_BY_KIND[kind]) : '';
}
