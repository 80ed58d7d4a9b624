/** The buttons next to an indicator's name: settings, hide or show, and remove. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/pictures/icon';
import { html, type Markup } from '../../foundation/text/markup';
import { refreshStudies } from '../indicators/refresh-studies';
import { openStudySettings } from '../indicators/sheets/study-settings-sheet';
import { getStudyName } from '../indicators/study-params';
import { setStudyHidden, setStudyEnabled } from '../indicators/enabled-studies';
import { isDrawingToolbarOptionOn, setDrawingToolbarOption } from '../model/chart-settings';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/** Hides or shows an indicator on all charts. */
export function setStudyHiddenOnAllCharts(id: string, hidden: boolean): void {
  setStudyHidden(id, hidden);
  refreshStudies();
}

/** Disables an indicator on all charts. */
export function disableStudyOnAllCharts(id: string): void {
  setStudyEnabled(id, false);
  refreshStudies();
}

function showHiddenStudy(id: string): void {
  if (isDrawingToolbarOptionOn('hideStudies')) setDrawingToolbarOption('hideStudies', false);
  setStudyHiddenOnAllCharts(id, false);
}

const ACTIONS = {
  settings: { label: 'Настройки индикатора', icon: 'settings', run: (id: string) => openStudySettings(id) },
  hide: { label: 'Скрыть индикатор', icon: 'eye', run: (id: string) => setStudyHiddenOnAllCharts(id, true) },
  show: { label: 'Показать индикатор', icon: 'eyeOff', run: showHiddenStudy },
  remove: { label: 'Удалить индикатор', icon: 'close', run: disableStudyOnAllCharts },
};

export function renderStudyButtons(id: string, hidden: boolean): Markup {
  const buttons = (['settings', hidden ? 'show' : 'hide', 'remove'] as const).map((action) => {
    const label = T(ACTIONS[action].label);
    return html`<button type="button" data-cki-action="${action}" data-cki-id="${id}" aria-label="${T('{a}: {b}', { a: label, b: getStudyName(id) })}" title="${label}">${icon(ACTIONS[action].icon)}</button>`;
  });
  return html`<span class="cki-actions">${buttons}</span>`;
}

export function preventDefaultAndStopPropagation(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Searches the clicked element and the elements around it for an attribute, and returns the nearest value. Null if none
 * of them has the attribute, or if its value is empty.
 */
export function getClickedAttributeValue(event: Event, attributeName: string): string | null {
  return findClosestTarget(event, `[${attributeName}]`)?.getAttribute(attributeName) || null;
}

function handleButtonClick(event: Event): void {
  const id = getClickedAttributeValue(event, 'data-cki-id');
  if (!id) return;
  preventDefaultAndStopPropagation(event);
  ACTIONS[getClickedAttributeValue(event, 'data-cki-action') as keyof typeof ACTIONS].run(id);
}

function handleDoubleClick(event: Event): void {
  const id = getClickedAttributeValue(event, 'data-cki-chip') ?? getClickedAttributeValue(event, 'data-cki-head');
  if (!id || getClickedAttributeValue(event, 'data-cki-action')) return;
  preventDefaultAndStopPropagation(event);
  openStudySettings(id);
}

export function bindStudyButtons(chart: HTMLElement, signal: AbortSignal): void {
  chart.addEventListener('click', handleButtonClick, { signal });
  chart.addEventListener('dblclick', handleDoubleClick, { signal });
}
