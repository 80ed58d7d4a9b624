/** The elements of a chart: its canvas, and the legend, buttons and messages over it. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { html } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import type { ChartLayout } from '../model/types';

/**
 * Whether the names of indicators are hidden on the plot. By default they are hidden only in the Android app, because
 * phones have no room for them.
 */
export function areStudyNamesHidden(): boolean {
  const setting = (globalThis as { QZ_STUDY_NAMES?: unknown }).QZ_STUDY_NAMES;
  return setting == null ? native.available && !native.desktop : !setting;
}

const CHEVRONS = html`<svg class="ic" viewBox="0 0 24 24" aria-hidden="true"><path d="M6 6l6 6-6 6M13 6l6 6-6 6"/></svg>`;

/**
 * Shows or hides an element. The attribute is set only if it changes, because setting it makes the browser compute
 * styles again.
 */
export function setVisible(element: HTMLElement, isVisible: boolean): void {
  if (element.hidden === isVisible) element.hidden = !isVisible;
}

export class ChartElements {
  readonly canvas = createElementFromMarkup<HTMLCanvasElement>(html`<canvas class="chart-canvas"></canvas>`);
  readonly legend = createElementFromMarkup(html`<div class="chart-legend-tv num"></div>`);
  readonly toEnd = createElementFromMarkup(
    html`<button class="chart-go" aria-label="${T('К последним данным')}" hidden>${CHEVRONS}</button>`,
  );
  readonly auto = createElementFromMarkup(
    html`<button class="chart-auto" aria-label="${T('Автомасштаб')}" hidden>A</button>`,
  );
  readonly empty = createElementFromMarkup(html`<div class="chart-empty" hidden></div>`);
  readonly loading = createElementFromMarkup(html`<div class="chart-loading" hidden><i class="spinner sm"></i></div>`);
  private studies: HTMLElement | null = null;

  constructor(private readonly host: HTMLElement) {
    host.append(this.canvas, this.legend, this.toEnd, this.auto, this.empty, this.loading);
  }

  /** Returns the list for the names of indicators, or null if they are hidden. */
  getStudyList(): HTMLElement | null {
    if (!areStudyNamesHidden())
      return (this.studies ??= this.host.appendChild(createElementFromMarkup(html`<div class="chart-studies"></div>`)));
    this.removeStudyList();
    return null;
  }

  removeStudyList(): void {
    this.studies?.remove();
    this.studies = null;
  }

  placeButtons({ padR, padB }: ChartLayout, awayFromEnd: boolean, isManualScale: boolean): void {
    setVisible(this.toEnd, awayFromEnd);
    setVisible(this.auto, isManualScale);
    if (awayFromEnd) Object.assign(this.toEnd.style, { right: `${padR + 8}px`, bottom: `${padB + 8}px` });
    if (isManualScale)
      Object.assign(this.auto.style, { width: `${Math.max(22, padR - 8)}px`, bottom: `${padB + 4}px` });
  }
}
