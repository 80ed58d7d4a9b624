import { createElementFromMarkup } from '../elements';
import { html } from '../../text/markup';
import { positionTooltip } from './tooltips';

/** The points of a sparkline in CSS pixels, which the code that draws it stores on its canvas. */
export interface SparklinePoints {
  pts: readonly (readonly [x: number, y: number])[];
  /** For each point, the index of its value in the data of the sparkline. */
  idx: readonly number[];
  color: string;
}

export interface SparklineCanvas extends HTMLCanvasElement {
  _spk?: SparklinePoints | null;
}

export interface SparklineTooltip {
  /** The day of the point, as text. Some sparklines add the change since the previous day. */
  t: string;
  /** The value of the point, as text. */
  v: string;
  s?: 'pos' | 'neg' | '';
}

type GetTooltip = (index: number) => SparklineTooltip | null | undefined;

const tooltipGetters = new WeakMap<SparklineCanvas, GetTooltip>();
let shownElements: HTMLElement[] = [];

export function hideSparklineTooltip(): void {
  for (const element of shownElements) element.remove();
  shownElements = [];
}

function findNearestPoint(points: SparklinePoints['pts'], x: number): number {
  let best = -1;
  let least = Infinity;
  for (const [i, [at]] of points.entries()) {
    const away = Math.abs(at - x);
    if (away < least) [best, least] = [i, away];
  }
  return best;
}

function showTooltip(canvas: SparklineCanvas, clientX: number): void {
  const record = canvas._spk;
  const box = canvas.getBoundingClientRect();
  const at = record ? findNearestPoint(record.pts, clientX - box.left) : -1;
  const point = record?.pts[at];
  const info = canvas.isConnected && point ? tooltipGetters.get(canvas)?.(record?.idx[at] ?? at) : null;
  hideSparklineTooltip();
  if (!record || !point || !info) return;
  const x = box.left + point[0];
  const y = box.top + point[1];
  const dot = createElementFromMarkup(html`<i class="spark-dot"></i>`);
  dot.style.left = `${x}px`;
  dot.style.top = `${y}px`;
  dot.style.background = record.color;
  const tip = createElementFromMarkup(
    html`<div class="bar-tip spark-tip" role="tooltip"><small>${info.t}</small><b class="${info.s}">${info.v}</b></div>`,
  );
  shownElements = [dot, tip];
  document.body.append(...shownElements);
  const over = y - 12 - tip.offsetHeight;
  positionTooltip(tip, x, over < 6 ? y + 12 : over);
}

/**
 * Shows the day and value of the sparkline's point that is nearest to the mouse. Touching the sparkline shows nothing.
 */
export function addSparklineTooltip(canvas: SparklineCanvas | null | undefined, getTooltip: GetTooltip): void {
  if (!canvas) return;
  const first = !tooltipGetters.has(canvas);
  tooltipGetters.set(canvas, getTooltip);
  if (!first) return;
  canvas.addEventListener('pointermove', (event) => {
    if (event.pointerType === 'mouse') showTooltip(canvas, event.clientX);
  });
  canvas.addEventListener('pointerleave', hideSparklineTooltip);
  canvas.addEventListener('pointerdown', hideSparklineTooltip);
}
