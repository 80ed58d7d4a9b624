/*
 * Builds the winter theme's weather icon as SVG markup for a given mood. The garland, gift, glint,
 * icicles and wind are fixed pieces made once when the module loads, and `ICONS` arranges them
 * around a cloud or around the sun or moon. `renderWinterIcon` chooses the arrangement and passes
 * it to the sky code's `renderSkyIcon`, which returns the finished icon.
 */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isMood, type Mood } from '../mood/moods';
import { placePart, renderCloud, createGradientId, renderSkyIcon, MOON, renderSun } from '../sky/icons';

/**
 * Each bulb hangs just below the wire in `GARLAND`: at x = 24 the wire is at y = 5, and the bulb's
 * top is at 7.6 - 2.4 = 5.2. If the curve changes, these positions must follow.
 */
const BULBS = [
  [7, 4.4, '#FF5C6C'],
  [15.5, 6.8, '#FFD166'],
  [24, 7.6, '#5CE1A8'],
  [32.5, 6.8, '#62B6FF'],
  [41, 4.4, '#C38BFF'],
] as const;

function bulb([x, y, colour]: (typeof BULBS)[number], place: number): Markup {
  const delay = (0.2 * place).toFixed(1);
  return html`<circle class="wn-bulb" cx="${x}" cy="${y}" r="2.4" fill="${colour}" style="animation-delay:${delay}s"/>`;
}

const GARLAND = html`<path d="M2 0q22 10 44 0" stroke="#6F84A3" stroke-width="1.2"/>${BULBS.map(bulb)}`;

const GIFT = html`<g class="wn-gift"><rect x="27" y="31" width="16" height="14" rx="2" fill="#E8434F"/>
  <path d="M35 31v14M27.8 37h14.4M35 30.5c-7-1-4-7 0 0 4-7 7-1 0 0" stroke="#F6C744" stroke-width="1.8"/></g>`;

const GLINT = html`<path class="wn-glint" d="M41 2q1 5 6 6-5 1-6 6-1-5-6-6 5-1 6-6z" fill="#FFFFFF" stroke="#8CC8FF" stroke-width=".7"/>`;

const ICICLES = html`<path d="M12 27h5l-2.5 10zM18.5 27h5.5l-2.7 14zM25.5 27h4.5l-2.2 8zM31 27h5l-2.5 11.5z" fill="#B8E0FF" stroke="#6FAEE6" stroke-width=".6"/>
  <circle class="wn-drip" cx="21.3" cy="42" r="1.4" fill="#62B6FF"/>`;

const WIND = html`<path class="wn-wind" d="M6 34h20a3 3 0 1 0-3-3M10 39h11a3 3 0 1 1-3 3" stroke="#8FBCE8" stroke-width="1.8"/>`;

/**
 * The shape is drawn around the point 0, 0, so that `placePart` can put its centre at the given
 * position. `turn` is a class name, not an angle.
 */
const flake = (turn: string, x: number, y: number): Markup =>
  placePart(
    x,
    y,
    1,
    html`<path class="wn-f ${turn}" d="M0-3.4v6.8M-3-1.7l6 3.4M-3 1.7l6-3.4" stroke="#8FC4F4" stroke-width="1.8"/>`,
  );

/** The parts of the icon for each mood. `shine` is the picture of the sun or, at night, of the moon. */
const ICONS: Record<Mood, (shine: Markup) => MarkupPart> = {
  gold: (shine) => [placePart(17, 26, 0.68, shine), placePart(0, 2, 1, GARLAND), GIFT],
  sun: (shine) => [placePart(22, 19, 0.82, shine), placePart(0, 36, 1, GARLAND), GLINT],
  clouds: () => [
    flake('a', 14, 36),
    flake('b', 24, 39),
    flake('c', 34, 36),
    placePart(24, 19, 1, renderCloud('#CFDAEA')),
  ],
  rain: () => [ICICLES, placePart(24, 18, 1, renderCloud('#9DB0CB'))],
  storm: () => [placePart(24, 16, 1, renderCloud('#5C6C88')), WIND, flake('a', 37, 33), flake('c', 30, 41)],
};

/**
 * An unknown mood passes `false` instead of parts, because `isMood` is checked before the table is
 * read. The sun or moon is made for each known mood, although clouds, rain and storm ignore it.
 */
export function renderWinterIcon(mood: string, night: boolean, key?: string | number): Markup {
  return renderSkyIcon(
    'wx-ic wn-ic',
    isMood(mood) && ICONS[mood](night ? MOON : renderSun(createGradientId('wns', key))),
  );
}
