import type { Color } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { sum } from '../../foundation/lists';

export interface DonutPart {
  value: number;
  color: Color;
  name: string;
  /** Tells the screen which part was pressed. */
  key?: string | null;
}

/** However small, a part is seen. */
const LEAST = 0.5;

/**
 * A ring of shares, clockwise from the top. `gap` lies between two parts; `grow` is how much thicker a part
 * gets under the mouse (the style sheet does that).
 */
export function donut(parts: readonly DonutPart[], size: number, thick: number, gap = 2.5, grow = 0): Markup {
  const more = Math.max(0, grow);
  const centre = size / 2;
  const radius = (size - thick - more) / 2;
  const around = 2 * Math.PI * radius;
  const shown = parts.filter(({ value }) => value > 0);
  const total = sum(shown, ({ value }) => value);
  let before = 0;
  const arcs = shown.map(({ value, color, name, key }) => {
    const length = (value / total) * around;
    const drawn = Math.max(LEAST, shown.length > 1 ? length - gap : length);
    const offset = before && -before;
    before += length;
    return html`<circle cx="${centre}" cy="${centre}" r="${radius}" fill="none" stroke="${color}" stroke-width="${thick}" stroke-dasharray="${drawn.toFixed(2)} ${(around - drawn).toFixed(2)}" stroke-dashoffset="${offset.toFixed(2)}" transform="rotate(-90 ${centre} ${centre})" data-name="${name}"${key != null && html` data-key="${key}"`}><title>${name}</title></circle>`;
  });
  return html`<svg class="donut" aria-hidden="true" viewBox="0 0 ${size} ${size}" width="100%" height="100%"${more > 0 && html` style="--donut-hover:${thick + more}px"`}>
    <circle cx="${centre}" cy="${centre}" r="${radius}" fill="none" stroke="var(--track)" stroke-width="${thick}"/>${arcs}</svg>`;
}
