import type { Color } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { sum } from '../../foundation/lists';

export interface DonutPart {
  value: number;
  color: Color;
  name: string;
  /** An identifier by which a click handler recognises this part of the ring. */
  key?: string | null;
}

/** The smallest length of a part on the ring in pixels, so that each part is visible. */
const MIN_ARC_LENGTH = 0.5;

/**
 * Renders a ring chart that starts at the top and goes clockwise. `gap` is the space between two parts. `hoverGrowth`
 * is by how many pixels a part gets thicker while the pointer is on it.
 */
export function renderDonutChart(
  parts: readonly DonutPart[],
  size: number,
  thickness: number,
  gap = 2.5,
  hoverGrowth = 0,
): Markup {
  const extraThickness = Math.max(0, hoverGrowth);
  const centre = size / 2;
  const radius = (size - thickness - extraThickness) / 2;
  const around = 2 * Math.PI * radius;
  const shown = parts.filter(({ value }) => value > 0);
  const total = sum(shown, ({ value }) => value);
  let before = 0;
  const arcs = shown.map(({ value, color, name, key }) => {
    const length = (value / total) * around;
    const drawn = Math.max(MIN_ARC_LENGTH, shown.length > 1 ? length - gap : length);
    const offset = before && -before;
    before += length;
    return html`<circle cx="${centre}" cy="${centre}" r="${radius}" fill="none" stroke="${color}" stroke-width="${thickness}" stroke-dasharray="${drawn.toFixed(2)} ${(around - drawn).toFixed(2)}" stroke-dashoffset="${offset.toFixed(2)}" transform="rotate(-90 ${centre} ${centre})" data-name="${name}"${key != null && html` data-key="${key}"`}><title>${name}</title></circle>`;
  });
  return html`<svg class="donut" aria-hidden="true" viewBox="0 0 ${size} ${size}" width="100%" height="100%"${extraThickness > 0 && html` style="--donut-hover:${thickness + extraThickness}px"`}>
    <circle cx="${centre}" cy="${centre}" r="${radius}" fill="none" stroke="var(--track)" stroke-width="${thickness}"/>${arcs}</svg>`;
}
