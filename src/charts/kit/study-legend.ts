/**
 * The names of the indicators over the price plot, with their values at the crosshair or, without a crosshair, at the
 * newest bar.
 */
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { getStudyKind, getStudyName, getStudyParams } from '../indicators/study-params';
import { listHiddenStudies, listEnabledStudies } from '../indicators/enabled-studies';
import type { ChartStudyState, StudyValues } from '../indicators/types';
import { getVisibleStudyValues } from '../indicators/study-values';
import { isDrawingToolbarOptionOn } from '../model/chart-settings';
import { formatCompactNumber, formatWithAdaptiveDecimals } from '../model/short-numbers';
import type { Candle } from '../model/types';
import { renderStudyButtons } from './study-buttons';
import { setText } from '../../foundation/ui/elements';

/**
 * Returns the value next to an indicator's name as text. The text is empty if there is no value. It is also empty for
 * indicators that have a pane of their own, except for RSI.
 */
function formatStudyValue(id: string, value: StudyValues | undefined, index: number): string {
  const figure = value?.main?.[index];
  const kind = getStudyKind(id);
  if (figure == null || (kind === 'pane' && id !== 'rsi')) return '';
  return kind === 'under' ? formatCompactNumber(figure) : formatWithAdaptiveDecimals(figure);
}

/** Renders the indicator's name, which can be focused because focus shows its buttons. */
export function renderStudyLabel(id: string): Markup {
  return html`<span class="cki-label" tabindex="-1" style="color:${getStudyParams(id).color}"><span class="ell">${getStudyName(id)}</span><b class="num"></b></span>`;
}

function renderStudyLegendEntry(id: string, hidden: boolean): Markup {
  return html`<div class="cki-study-chip ${hidden && 'is-hidden'}" data-cki-chip="${id}" title="${T('Двойной щелчок — настройки')}">${renderStudyLabel(id)}${renderStudyButtons(id, hidden)}</div>`;
}

/**
 * For each list of indicator names on the page, a text that contains everything the list shows except the values: the
 * names and colours, which indicators are hidden, and the language. A list is rendered again only when this text
 * changes, so that its buttons keep their hover state and focus.
 */
const builtKeys = new WeakMap<Element, string>();

export function updateStudyLegend(
  studyState: ChartStudyState,
  list: HTMLElement,
  candleIndex: number,
  points: Candle[],
  top: number,
): void {
  const all = listEnabledStudies();
  const hidden = isDrawingToolbarOptionOn('hideStudies') ? all : listHiddenStudies();
  // Indicators with a pane have their name there, unless they are hidden.
  const listedStudies = all.filter((id) => getStudyKind(id) !== 'pane' || hidden.includes(id));
  const set = [
    i18n.wording,
    hidden,
    ...listedStudies.map((id) => `${id} ${getStudyName(id)} ${getStudyParams(id).color}`),
  ].join('|');
  if (builtKeys.get(list) !== set)
    setInnerHtml(list, html`${listedStudies.map((id) => renderStudyLegendEntry(id, hidden.includes(id)))}`);
  builtKeys.set(list, set);
  const { padT = 0, plotH = 0 } = studyState.chart.layout ?? {};
  list.style.top = `${Math.round(top + 4)}px`;
  list.style.maxHeight = `${Math.round(padT + plotH - top - 12)}px`;
  const studyValues = getVisibleStudyValues(studyState, points);
  const figures = list.querySelectorAll('b');
  listedStudies.forEach((id, at) => setText(figures[at], formatStudyValue(id, studyValues.get(id), candleIndex)));
}
