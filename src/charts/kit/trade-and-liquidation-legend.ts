/** The liquidations and large trades of one candle, as text for the legend. */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { addDollarSign } from '../../foundation/text/money';
import type { EventSeries, TradeSide } from '../../market/events/events';
import type { ChartStudyState } from '../indicators/types';
import { getVisibleStudyValues } from '../indicators/study-values';
import { formatCompactNumber } from '../model/short-numbers';
import type { Candle } from '../model/types';

type SideAmount = readonly [name: string, usd: number | undefined, tone: 'pos' | 'neg'];

const STATE_TEXTS = { partial: null, unsupported: 'нет данных', unavailable: 'источник недоступен' };

function renderStudyEvents(title: string, series: EventSeries | undefined, amounts: readonly SideAmount[]): Markup {
  const state = series ? STATE_TEXTS[series.state] : 'загрузка…';
  const sides = amounts
    .filter(([, usd]) => usd)
    .map(
      ([name, usd = 0, tone], at) =>
        html`${at > 0 && ' · '}${T(name)} <b class="${tone}">${addDollarSign(formatCompactNumber(usd))}</b>`,
    );
  const content = state ? T(state) : sides.length > 0 ? sides : '—';
  return html`<span class="lg-ev">${translateWithMarkup('{a}: {b}', { a: T(title), b: content })}</span>`;
}

export function renderTradeAndLiquidationLegend(
  studyState: ChartStudyState,
  candleIndex: number,
  points: Candle[],
): Markup {
  const all = getVisibleStudyValues(studyState, points);
  const [dots, bubbles] = [all.get('liqmap'), all.get('bigtrades')];
  const parts: Markup[] = [];
  if (dots?.form === 'dots') {
    const { long, short } = dots.at[candleIndex] ?? {};
    parts.push(
      renderStudyEvents('Ликвидации', studyState.eventData.liqmap, [
        ['лонги', long?.usd, 'neg'],
        ['шорты', short?.usd, 'pos'],
      ]),
    );
  }
  if (bubbles?.form === 'bubbles') {
    const sumSide = (of: TradeSide): number | undefined =>
      bubbles.at[candleIndex]?.reduce((all, { side, usd }) => all + (side === of ? usd : 0), 0);
    parts.push(
      renderStudyEvents('Крупные сделки', studyState.eventData.bigtrades, [
        ['покупки', sumSide('buy'), 'pos'],
        ['продажи', sumSide('sell'), 'neg'],
      ]),
    );
  }
  return html`${parts}`;
}
