/**
 * Shows the tooltips of small bar charts that consist of HTML elements, such as the ETF flows on the overview page.
 * Also positions other tooltips, such as those of sparklines, within the window.
 */
import { createElementFromMarkup } from '../elements';
import { clamp } from '../../helpers';
import { html } from '../../text/markup';
import './tooltips.css';

const WINDOW_MARGIN = 6;

/** Places the tooltip at `top` and centres it horizontally at `centerX`, as far as the edges of the window allow. */
export function positionTooltip(tip: HTMLElement, centerX: number, top: number): void {
  const wide = window.innerWidth || 1200;
  tip.style.left = `${clamp(centerX - tip.offsetWidth / 2, WINDOW_MARGIN, Math.max(WINDOW_MARGIN, wide - WINDOW_MARGIN - tip.offsetWidth))}px`;
  tip.style.top = `${Math.max(WINDOW_MARGIN, top)}px`;
}

let tip: HTMLElement | null = null;

function unmarkBars(but?: Element): void {
  for (const bar of document.querySelectorAll('.bar-on')) if (bar !== but) bar.classList.remove('bar-on');
}

function hideTooltip(): void {
  tip?.remove();
  tip = null;
  unmarkBars();
}

function showTooltip(bar: HTMLElement): void {
  const { bartip, barval, barsign } = bar.dataset;
  tip?.remove();
  tip = createElementFromMarkup(
    html`<div class="bar-tip" role="tooltip"><small>${bartip}</small><b class="${barsign}">${barval}</b></div>`,
  );
  document.body.append(tip);
  const from = bar.getBoundingClientRect();
  positionTooltip(tip, from.left + from.width / 2, from.top - 8 - tip.offsetHeight);
  bar.classList.add('bar-on');
  unmarkBars(bar);
}

function findBar(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-bartip]') : null;
}

/** Shows the date and value of the bar under the mouse, for all bar charts of the page. */
export function installBarChartTooltips(): void {
  document.addEventListener('mouseover', (event) => {
    const bar = findBar(event.target);
    if (bar) showTooltip(bar);
    else if (tip) hideTooltip();
  });
  document.addEventListener('mouseout', (event) => {
    if (findBar(event.target) && !findBar(event.relatedTarget)) hideTooltip();
  });
}
