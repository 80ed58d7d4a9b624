/**
 * The icons of the moods, with small animations: a ball in the net, in flight, on the centre spot, in the rain, and a
 * red card.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { placePart, createGradientId, renderSkyIcon } from '../sky/icons';

const LIME = '#C6F432';
/**
 * A fifth of a turn apart, in degrees. They place both the corners of a pentagon and the five
 * patches around the ball.
 */
const FIFTHS = [0, 72, 144, 216, 288];

/** Returns the points of a pentagon around the origin, with a corner at its top, for an SVG polygon. */
function pentagon(radius: number): string {
  // An angle of 0 must point up, and y grows downwards in SVG, hence x from the sine and y from
  // the negative cosine. `pentagon(3)` starts with "0.00,-3.00".
  const corners = FIFTHS.map((degrees) => (degrees * Math.PI) / 180);
  return corners
    .map((turn) => `${(radius * Math.sin(turn)).toFixed(2)},${(-radius * Math.cos(turn)).toFixed(2)}`)
    .join(' ');
}

/** The dark patches at the edge of a ball with a radius of 10. */
const RIM_PATCHES = FIFTHS.map(
  (degrees) =>
    html`<g transform="rotate(${degrees})"><polygon points="${pentagon(3)}" transform="translate(0 -8.6) rotate(180)"/><path d="M0-3.6v-2.2" stroke="#5B6470" stroke-width=".5" opacity=".55"/></g>`,
);

/**
 * Draws the ball with a radius of 10 around the origin and scales it at the end, so a `radius` of
 * 7 gives a factor of 0.7. The rim patches reach beyond the circle, and the clip path cuts them
 * off there. `id` must differ between icons on a page, because the gradient and the clip path are
 * found by it.
 */
function ball(id: string, x: number, y: number, radius: number, spins = false): Markup {
  const leather = html`<radialGradient id="${id}b" cx=".38" cy=".32" r=".75"><stop stop-color="#FFFFFF"/><stop offset=".7" stop-color="#E4E8EE"/><stop offset="1" stop-color="#9AA3AF"/></radialGradient>
    <clipPath id="${id}c"><circle r="10"/></clipPath>
    <g class="${spins && 'fb-spin'}"><circle r="10" fill="url(#${id}b)"/>
    <g clip-path="url(#${id}c)" fill="#1B2028"><polygon points="${pentagon(3.6)}"/>${RIM_PATCHES}</g>
    <circle r="10" stroke="#000" stroke-opacity=".25" stroke-width=".4"/></g>`;
  return placePart(x, y, radius / 10, leather);
}

/**
 * The star reaches from -1 to 1, so the scale given to `placePart` is also its radius in the icon.
 */
const sparkle = (className: string, colour: string): Markup =>
  html`<path class="${className}" d="M0-1 .26-.26 1 0 .26.26 0 1-.26.26-1 0-.26-.26z" fill="${colour}"/>`;

/**
 * Each row is x, y and height. The path is 6 high, so a height of 4.6 scales it to about 0.77. The
 * drops contain no ids, so all icons can share these parts.
 */
const DROPS = (
  [
    [10, 6, 6],
    [24, 2, 6],
    [38, 6, 6],
    [17, 13, 4.6],
    [32, 13, 4.6],
  ] as const
).map(([x, y, tall]) =>
  placePart(x, y, tall / 6, html`<path class="fb-drop" d="M0 0q2 2.8 2 4a2 2 0 0 1-4 0q0-1.2 2-4z" fill="#7FB4FF"/>`),
);

/**
 * Later parts cover earlier ones, so the ball comes after the net, the centre circle and the
 * drops. Any mood not named here, not just "storm", gets the red card.
 */
function picture(mood: string, id: string): Markup {
  if (mood === 'gold')
    return html`<path d="M10 14v24m6-24v24m6-24v24m6-24v24m6-24v24m6-24v24M6 20h36M6 26h36M6 32h36" stroke="#F4F7FA" stroke-width=".7" opacity=".45"/>
      <path d="M6 38V14h36v24" stroke="#F4F7FA" stroke-width="2.6"/>${ball(id, 33, 22, 7)}
      ${placePart(10, 10.4, 4.4, sparkle('fb-star', '#FFD34D'))}${placePart(24, 7.2, 3.2, sparkle('fb-star b', LIME))}`;
  if (mood === 'sun')
    return html`<path class="fb-dash" d="M4 30h12M6 36h8M8 24h10" stroke="${LIME}" stroke-width="2.6"/>${ball(id, 30, 28, 12, true)}`;
  if (mood === 'clouds')
    return html`<g stroke="${LIME}" stroke-width="2"><circle cx="24" cy="26" r="15" opacity=".75"/><path d="M24 6v40" opacity=".5"/></g>${ball(id, 24, 26, 8.5)}`;
  if (mood === 'rain') return html`${DROPS}${ball(id, 24, 30, 11)}`;
  return html`<linearGradient id="${id}r" x2="0" y2="1"><stop stop-color="#FF5A63"/><stop offset="1" stop-color="#C4111F"/></linearGradient>
    <g class="fb-card"><rect x="13" y="8" width="20" height="30" rx="2.5" transform="rotate(-12 23 23)" fill="url(#${id}r)" stroke="#fff" stroke-opacity=".35"/></g>
    <path class="fb-bolt" d="M34 20 28 31h5l-4 11 11-14h-5l4-8z" fill="#FFE15A" stroke="#7a5a00" stroke-width=".8"/>`;
}

/**
 * The same id goes to every gradient and clip path of the icon, which tell themselves apart by an
 * added letter: b, c or r.
 */
export const renderFootballIcon = (mood: string, key?: string): Markup =>
  renderSkyIcon(`wx-ic fb-ic ${mood}`, picture(mood, createGradientId('fbi', key)));
