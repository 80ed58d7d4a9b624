/** Bull and bear as simple SVG drawings. The bear's front leg and the bull's head can turn. */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';

/**
 * Builds a vertical gradient from `top` down to 210 in the drawing's own units. Because of
 * `userSpaceOnUse`, the overlapping shapes of a body share one gradient and look like a single
 * piece, instead of each starting the colours anew. In the bear's body, which starts at 70, the
 * stop at 0.55 lies at 147.
 */
function shading(id: string, top: number, ...stops: readonly (readonly [at: number, colour: string])[]): Markup {
  const marks = stops.map(([at, colour]) => html`<stop offset="${at}" stop-color="${colour}"/>`);
  return html`<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="${top}" y2="210">${marks}</linearGradient>`;
}

/**
 * Returns false instead of an attribute if no angle is given, while an angle of 0 still writes a
 * rotation. `about` holds the x and y of the pivot in the drawing's units, separated by a space.
 */
function turned(degrees: number | undefined, about: string): MarkupPart {
  return degrees !== undefined && html`transform="rotate(${degrees} ${about})"`;
}

/**
 * Returns the drawing of a bear that faces right. `legDeg` is the angle of its front leg: at 0° the leg is on the
 * ground, at −48° it is raised.
 */
function bear(id: string, legDeg?: number): Markup {
  // The shapes find their gradients by these ids, so two drawings in the same page need different
  // values of `id`. That includes a bear next to a bull, because both use the suffixes `b` and
  // `f`.
  const body = shading(`${id}b`, 70, [0, '#FF8A94'], [0.55, '#F0384A'], [1, '#A3172A']);
  const far = shading(`${id}f`, 90, [0, '#C9293B'], [1, '#7A0E1D']);
  // Later shapes cover earlier ones: the far legs come first and the movable front leg last, so
  // that it passes in front of the body. Its pivot, 166 128, is the centre of the leg's round top,
  // which therefore stays in place while the leg turns. At −48° the point 166 200 at the bottom of
  // the leg moves to about 220 176, forwards and up.
  return html`<svg viewBox="0 0 250 215" width="250" height="215" aria-hidden="true"><defs>${body}${far}</defs>
    <path fill="url(#${id}f)" d="M66 140h34l-4 56 10 10H72zM128 140h30l-4 56 10 10h-32z"/>
    <g fill="url(#${id}b)"><ellipse cx="108" cy="124" rx="74" ry="44"/><circle cx="62" cy="124" r="42"/><ellipse cx="148" cy="108" rx="40" ry="38"/>
      <path d="M24 134h56L62 200H32z"/></g><path fill="#7A0E1D" d="M31 196h32q10 3 10 12H31z"/>
    <circle cx="206" cy="96" r="9" fill="#A3172A"/>
    <g fill="url(#${id}b)"><circle cx="186" cy="96" r="10"/><circle cx="198" cy="120" r="27"/><path d="M208 108l32 16q6 10-4 17l-32 4z"/></g>
    <ellipse cx="239" cy="127" rx="6" ry="5" fill="#3a0710"/><circle cx="208" cy="115" r="3" fill="#FFE3E6"/>
    <g fill="none" stroke-width="2.5" stroke-linecap="round"><path stroke="#7A0E1D" d="M216 137l18-1M201 107l14 5"/>
      <path stroke="#FFD2D6" opacity=".42" d="M44 102q10-10 24-9M84 98q12-6 24-4M128 88q12-9 26-6M96 122q10-5 20-3"/></g>
    <g class="bb-leg" ${turned(legDeg, '166 128')}><path fill="url(#${id}b)" d="M144 128a22 22 0 0 1 44 0l-8 72h-26z"/>
      <path fill="#7A0E1D" d="M153 196h28q10 3 10 12h-38z"/><path stroke="#FFE3E6" stroke-width="2.5" stroke-linecap="round" d="M176 203l3 5M183 202l4 6M189 202l5 5"/></g></svg>`;
}

/**
 * Returns the drawing of a bull that faces left. `headDeg` is the angle of its head: at −18° the head is lowered, at
 * 20° it is raised.
 */
function bull(id: string, headDeg?: number): Markup {
  const body = shading(`${id}b`, 70, [0, '#8CC2FF'], [0.5, '#2F80FF'], [1, '#1446A8']);
  const far = shading(`${id}f`, 90, [0, '#2463C9'], [1, '#0E2F73']);
  // The gradient with the suffix `h` has no `gradientUnits`, so it spans the box of each shape
  // that it fills, from the upper left to the lower right corner. In the head group, one of these
  // pale shapes comes before the head and the other after it, so the head covers the base of the
  // first. The head lies to the left of its pivot, 82 92, so a positive angle raises it: at 20°
  // the centre of the muzzle goes from 26 127 to about 17 106.
  return html`<svg viewBox="0 0 260 215" width="260" height="215" aria-hidden="true"><defs>${body}${far}
      <linearGradient id="${id}h" y2="1"><stop stop-color="#fff"/><stop offset="1" stop-color="#BFD6F5"/></linearGradient></defs>
    <path fill="url(#${id}f)" d="M110 140h28l-8 62h-15zM172 140h30l-8 62h-15z"/>
    <path fill="none" stroke="#0E2F73" stroke-width="4.5" stroke-linecap="round" d="M228 100q22 10 19 54"/><ellipse cx="246" cy="160" rx="5" ry="11" fill="#0E2F73"/>
    <g fill="url(#${id}b)"><ellipse cx="154" cy="118" rx="74" ry="40"/><circle cx="200" cy="116" r="35"/><ellipse cx="102" cy="120" rx="38" ry="44"/><ellipse cx="116" cy="94" rx="36" ry="26"/>
      <path d="M76 136h38l-14 66H84zM188 130h44l-6 72h-16z"/></g>
    <path fill="#0B2457" d="M83 200h18v9H80zM114 200h17v9h-20zM178 200h17v9h-20zM209 200h18v9h-21z"/>
    <path fill="none" stroke="#DCEBFF" stroke-width="2.5" stroke-linecap="round" opacity=".4" d="M112 92q16 20 6 46M150 96q14-6 28-3M198 98q-12 16-4 34"/>
    <g class="bb-head" ${turned(headDeg, '82 92')}><path fill="url(#${id}h)" opacity=".85" d="M52 84Q24 78 26 46q10 22 32 26z"/>
      <g fill="url(#${id}b)"><circle cx="62" cy="96" r="27"/><path d="M40 82l-24 40q0 18 20 16l42-22z"/></g>
      <ellipse cx="26" cy="127" rx="12" ry="10" fill="#6FA9F2"/><g fill="#0B2457"><circle cx="21" cy="126" r="2"/><circle cx="29" cy="130" r="2"/></g>
      <path fill="url(#${id}h)" d="M66 86Q40 72 48 38q6 26 28 36z"/>
      <path stroke="#0B2457" stroke-width="2.5" stroke-linecap="round" d="M42 95l14-4"/><circle cx="49" cy="99" r="3" fill="#EAF3FF"/></g></svg>`;
}

export const flatFigures = { bear, bull };
