/** A second, more detailed logo for the autumn theme: a coin with a knitted scarf under an umbrella. */
import { MAPLE_LEAF_PATH } from '../../app/appearance/maple-leaf-path';
import { html, type Markup } from '../../foundation/text/markup';
import './autumn.css';

/**
 * Offsets are shares from 0 to 1 and must be listed in rising order, because SVG moves a stop that
 * lies before its predecessor up to that one's offset.
 */
type Stops = readonly (readonly [offset: number, colour: string])[];

const CHROME: Stops = [
  [0, '#f4f6f8'],
  [0.25, '#8f969e'],
  [0.45, '#e3e7eb'],
  [0.62, '#666d75'],
  [0.82, '#c9ced4'],
  [1, '#4c5259'],
];
const COPPER: Stops = [
  [0, '#fff0dc'],
  [0.22, '#ffc58a'],
  [0.48, '#d9783a'],
  [0.62, '#6b3415'],
  [0.8, '#f0a468'],
  [1, '#ffe9cf'],
];
const SCARF: Stops = [
  [0, '#ffa45a'],
  [0.6, '#e8662c'],
  [1, '#b9461b'],
];
const ORANGE: Stops = [
  [0, '#ffb46e'],
  [0.55, '#ff8a3d'],
  [1, '#d4501e'],
];
const GREY: Stops = [
  [0, '#8d939b'],
  [0.5, '#5a5f67'],
  [1, '#3a3d43'],
];

/** The umbrella's outline: from the top down both sides, with four scallops along the lower edge. */
const CANOPY = 'M100 26C54 26 20 54 18 92q20.5-14 41 0q20.5-14 41 0q20.5-14 41 0q20.5-14 41 0C180 54 146 26 100 26z';

/**
 * Counts the logos drawn without an id of their own, for the whole page. It must live outside the
 * function, or each copy would get the same ids.
 */
let copies = 0;

function stops(list: Stops): Markup[] {
  return list.map(([offset, colour]) => html`<stop offset="${offset}" stop-color="${colour}"/>`);
}

/**
 * Returns the definitions that the other parts refer to as `url(#name...)`. The logo's id is
 * appended to each name, so a name changed here must be changed where it is used too.
 */
function renderGradients(id: string): Markup {
  // The gradient runs from the top to the bottom of whatever shape it paints, so each scarf piece
  // shows the full range of colours.
  const down = (name: string, list: Stops): Markup =>
    html`<linearGradient id="${name}${id}" x2="0" y2="1">${stops(list)}</linearGradient>`;
  // The clip paths repeat shapes drawn elsewhere: the canopy's outline, and the coin's face with
  // radius 47. The knitted pattern is measured in the drawing's units, so its stitches have the
  // same size on large and small pieces.
  return html`<defs>
    <linearGradient id="chrome${id}" x2="1" y2="1">${stops(CHROME)}</linearGradient>
    ${down('copper', COPPER)}${down('scarf', SCARF)}${down('orange', ORANGE)}${down('grey', GREY)}
    <radialGradient id="face${id}" cx=".34" cy=".28" r=".8"><stop stop-color="#4a3628"/><stop offset="1" stop-color="#140d09"/></radialGradient>
    <pattern id="knit${id}" width="5" height="5" patternUnits="userSpaceOnUse"><path fill="none" stroke="#3d1405" stroke-opacity=".32" d="M.5 1l2 3 2-3"/></pattern>
    <clipPath id="canopy${id}"><path d="${CANOPY}"/></clipPath>
    <clipPath id="coin${id}"><circle cx="100" cy="134" r="47"/></clipPath>
  </defs>`;
}

/**
 * Draws the same rod twice: the brown line of 4.2 on the dark one of 7.5 leaves a dark edge of
 * 1.65 on both sides. The arc at the end makes the hook.
 */
function renderUmbrellaHandle(): Markup {
  const rod = 'M100 34V185a9 9 0 0 0 18 0v-3';
  return html`<g fill="none" stroke-linecap="round"><path stroke="#3d2a1e" stroke-width="7.5" d="${rod}"/>
    <path stroke="#b5733f" stroke-width="4.2" d="${rod}"/><path stroke="#ffe2c2" stroke-opacity=".4" d="M99 36v140"/></g>`;
}

/** Returns the two letters on the coin, each drawn as a shadow, a dark line and a copper line. */
function renderLetters(id: string): Markup {
  // The ring of the first letter ends 0.1 beside its start, since SVG leaves out an arc whose two
  // ends are the same point. The `z` closes the gap.
  const shapes = 'M84 117a12.5 15 0 1 0 .1 0zM88 141l10 10M107 119h23l-23 28h23';
  // The skew moves points to the left by about 0.21 of their y. At the coin's centre, y = 134,
  // that is 28.5, which the translation gives back.
  return html`<g fill="none" stroke-linecap="round" stroke-linejoin="round" transform="translate(28.5 0) skewX(-12)">
    <path stroke="#000" stroke-opacity=".35" stroke-width="13" transform="translate(1.5 3)" d="${shapes}"/>
    <path stroke="#2a1409" stroke-width="13.4" d="${shapes}"/><path stroke="url(#copper${id})" stroke-width="7" d="${shapes}"/></g>`;
}

/**
 * Paints from the outside in: the chrome disc, a thin ring and the dark face. The shine and the
 * shade are larger than the face and are clipped to it, while the letters come last, outside the
 * clip.
 */
function renderCoin(id: string): Markup {
  return html`<g class="lg-coin"><circle cx="100" cy="134" r="57" fill="url(#chrome${id})"/>
    <circle cx="100" cy="134" r="50" fill="none" stroke="#2b2f34" stroke-width="1.5"/><circle cx="100" cy="134" r="47" fill="url(#face${id})"/>
    <g clip-path="url(#coin${id})"><ellipse cx="96" cy="106" rx="40" ry="24" fill="#fff" fill-opacity=".07"/>
      <path fill="#000" fill-opacity=".3" d="M50 84h100v18q-50 16-100 0z"/></g>${renderLetters(id)}</g>`;
}

/** Returns one piece of the scarf with its knitted pattern and its edge. `shape` is the SVG path of its outline. */
function renderScarfPiece(id: string, shape: string): Markup {
  // A path takes one fill, so the outline is painted twice. The pattern consists of thin lines,
  // between which the gradient stays visible.
  return html`<path fill="url(#scarf${id})" d="${shape}"/><path fill="url(#knit${id})" stroke="#7a2e0e" stroke-width="1.6" stroke-linejoin="round" d="${shape}"/>`;
}

function renderScarfStripes(stripes: string): Markup {
  return html`<path fill="none" stroke="#ffeeda" stroke-width="3" d="${stripes}"/>`;
}

/**
 * The order makes the knot: both tails come first, then the band across the coin, and the last
 * piece covers the place where they meet.
 */
function renderScarf(id: string): Markup {
  return html`<g class="lg-scarf">
    <g class="lg-tail2">${renderScarfPiece(id, 'M52 156C38 148 24 158 6 148l-3 17c18 9 32 1 48 9z')}${renderScarfStripes('M16 151.5l-2.5 17M24 153l-1.5 16.5')}
      <path stroke="#e8662c" stroke-width="2" stroke-linecap="round" d="M5 150l-6-2M4 155l-6-1M4 160l-6 0M3 164l-6 2"/></g>
    <g class="lg-tail1">${renderScarfPiece(id, 'M52 164l-5 31 17 3 6-31z')}${renderScarfStripes('M48.5 186l17 3M49.5 180l17 3')}</g>
    ${renderScarfPiece(id, 'M45 148q55 34 110 0l-2 17q-53 32-106 0z')}${renderScarfStripes('M46 159.5q54 33 108 0')}
    <path fill="none" stroke="#fff" stroke-opacity=".25" stroke-width="1.5" d="M52 154q48 26 96 0"/>
    ${renderScarfPiece(id, 'M47 148q14-5 20 7t-5 18q-14 3-19-7t4-18z')}</g>`;
}

/**
 * The four panels are 41 wide each, from x = 18 to 182. The grey shapes cover the second and the
 * fourth and reach below the scallops, where the clip cuts them off. The outline follows later, to
 * cover the cut edges. The leaf's place is set on an outer group, so that a transform in the
 * styles of `lg-leaf` doesn't replace it.
 */
function renderUmbrella(id: string): Markup {
  return html`<g class="lg-open"><path stroke="#3d2a1e" stroke-width="4" stroke-linecap="round" d="M100 27v-9"/><circle cx="100" cy="15" r="3.5" fill="#b5733f"/>
    <path fill="url(#orange${id})" d="${CANOPY}"/>
    <g clip-path="url(#canopy${id})"><path fill="url(#grey${id})" d="M100 26C76 40 62 62 59 100h41zM100 26h100v80h-59C138 62 124 40 100 26z"/>
      <path fill="#fff" fill-opacity=".16" d="M92 28C56 34 32 56 26 84c14-26 38-44 66-56z"/></g>
    <g fill="none" stroke="#4a210b" stroke-width="1.3"><path d="M100 26C76 40 62 62 59 92M100 26v66M100 26c24 14 38 36 41 66"/></g>
    <path fill="none" stroke="#4a210b" stroke-width="2.4" stroke-linejoin="round" d="${CANOPY}"/>
    <g transform="translate(139 50) rotate(28)"><g class="lg-leaf"><path fill="#f2b33d" transform="translate(-12 -12.5)" d="${MAPLE_LEAF_PATH}"/>
      <path fill="none" stroke="#8a5214" stroke-width=".8" d="M0 8V-7M0 2l5-5M0 2l-5-5"/></g></g></g>`;
}

/**
 * Has no ids, so all copies can share this one piece of markup.
 */
const DROPS = html`<g class="lg-drops" fill="#9fc4e8"><path class="d1" d="M12 118q4 6 0 8.5q-4-2.5 0-8.5z"/>
  <path class="d2" d="M166 74q4 6 0 8.5q-4-2.5 0-8.5z"/><path class="d3" d="M34 128q4 6 0 8.5q-4-2.5 0-8.5z"/></g>`;

/**
 * Turns a part around the coin's centre. The tilt and `lg-sway` need separate groups, because a
 * CSS transform replaces the `transform` attribute of the same element.
 */
function renderTilted(inside: Markup): Markup {
  return html`<g transform="rotate(-17 100 134)"><g class="lg-sway">${inside}</g></g>`;
}

/**
 * The order of the parts is their depth: the handle lies behind the coin, and the umbrella in
 * front of the scarf. That is why the umbrella is drawn in two parts, both tilted alike to stay in
 * line. Without `id` the copies get a1, a2 and so on, so a caller's own `id` shouldn't be such a
 * number.
 */
export function renderAutumnLogo({ animated = false, id: wanted }: { animated?: boolean; id?: string } = {}): Markup {
  const id = `a${wanted ?? ++copies}`;
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="lg-autumn${animated && ' lg-anim'}" viewBox="0 0 200 200" overflow="visible" aria-hidden="true">${renderGradients(id)}${renderTilted(renderUmbrellaHandle())}${renderCoin(id)}${renderScarf(id)}${renderTilted(renderUmbrella(id))}${animated && DROPS}</svg>`;
}
