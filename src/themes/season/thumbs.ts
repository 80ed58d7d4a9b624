/** The pictures of spring and summer in the gallery of themes. */
import { html, type Markup } from '../../foundation/text/markup';

function renderScene(id: string, top: string, bottom: string, content: Markup): Markup {
  // The ids of SVG gradients are shared by the whole page, so spring and summer need different
  // ones. `slice` fills the frame and crops what exceeds it.
  return html`<svg viewBox="0 0 120 74" width="100%" height="100%" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
    <linearGradient id="${id}" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
    <path fill="url(#${id})" d="M0 0h120v74H0z"/>${content}</svg>`;
}

const line = (colour: string, width: number, path: string): Markup =>
  html`<path fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" d="${path}"/>`;

/**
 * Turns copies of `part` about the origin, so the part must be drawn away from it to form a ring.
 * Five copies stand at 0°, 72°, 144°, 216° and 288°.
 */
const around = (count: number, part: Markup): Markup[] =>
  Array.from({ length: count }, (_, n) => html`<g transform="rotate(${(n * 360) / count})">${part}</g>`);

const PETAL = html`<ellipse cy="-4.2" rx="2.8" ry="4" fill="#FFB3CF"/>`;

const flower = (x: number, y: number, scale: number): Markup =>
  html`<g transform="translate(${x} ${y}) scale(${scale})">${around(5, PETAL)}<circle r="1.8" fill="#FFD866"/></g>`;

/**
 * The transform works from right to left: shrink, turn, then move. `PETAL` lies off the origin, so
 * its centre ends up 4.2 × 0.7 ≈ 2.9 units from (`x`, `y`).
 */
const loosePetal = (x: number, y: number, turn: number): Markup =>
  html`<g opacity=".8" transform="translate(${x} ${y}) rotate(${turn}) scale(.7)">${PETAL}</g>`;

function spring(): Markup {
  const branch = line('#6B4536', 2.6, 'M122 4Q100 14 86 27T56 44');
  const flowers = [flower(84, 28, 1.2), flower(100, 16, 1), flower(66, 40, 0.9)];
  const loose = [loosePetal(42, 22, 40), loosePetal(22, 36, -30), loosePetal(18, 16, 75)];
  const chart = line('#FF8FB8', 2, 'M0 62l18-4 14 4 20-7 16 4 22-9 12 3 18-9');
  return renderScene('spring-sky', '#3A2234', '#16111A', html`${branch}${flowers}${loose}${chart}`);
}

function summer(): Markup {
  const rays = around(8, line('#FFC857', 1.6, 'M12 0h5'));
  // Each `t10 0` mirrors the curve before it, so crests and troughs alternate. The first 10 units
  // and 11 repeats of 10 span the full width of 120; the water's surface below needs the same
  // count.
  const crest = line('#BFF5EC', 1, `M0 62q5-2.5 10 0${'t10 0'.repeat(11)}`);
  const chart = line('#FF9A3D', 2, 'M0 46l16-6 12 5 18-12 14 8 14-3 12 3 14-15');
  const content = html`<radialGradient id="summer-sun"><stop stop-color="#FFF6C9"/><stop offset=".6" stop-color="#FFD24A"/><stop offset="1" stop-color="#FF9F2E"/></radialGradient>
    <g transform="translate(92 20)"><circle r="9" fill="url(#summer-sun)"/>${rays}</g>
    <path fill="#1793AD" d="M0 56q5-3 10 0${'t10 0'.repeat(11)}V74H0z"/>${crest}${chart}
    <g fill="#FFF0B3"><circle cx="22" cy="18" r="1.2"/><circle cx="46" cy="12" r=".9"/><circle cx="60" cy="24" r="1.1"/></g>`;
  return renderScene('summer-sky', '#0E4A66', '#061A22', content);
}

/**
 * Any value other than "summer", also undefined, gives the picture of spring.
 */
export function renderSeasonThumbnail(season?: string): Markup {
  return season === 'summer' ? summer() : spring();
}
