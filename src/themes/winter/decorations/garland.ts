/** A garland of light bulbs on a wire that hangs between hooks. The style sheet lights the bulbs. */
import { clamp, round } from '../../../foundation/helpers';
import { html, type Markup } from '../../../foundation/text/markup';

const BULBS = ['#FF5C6C', '#FFD166', '#5CE1A8', '#62B6FF', '#C38BFF', '#FF9F43'];
const HOOK = 4;
const SAG = 15;

interface Bulb {
  x: number;
  y: number;
  /** The slope of the wire at this bulb, in degrees. */
  turn: number;
}

/**
 * Divides the width into equal spans and spreads the same number of bulbs over each. A width of
 * 1200 gives 8 spans of 150 pixels with 4 bulbs each, so 32 bulbs. At 300, the lower limit of 110
 * gives 300 / 110, rounded to 3 spans, and the minimum of 4 bulbs applies.
 */
function hang(width: number): { spans: number; bulbs: Bulb[] } {
  const spans = Math.max(2, Math.round(width / clamp(width / Math.max(3, Math.round(width / 150)), 110, 190)));
  const span = width / spans;
  const each = Math.max(4, Math.round(span / 34));
  const bulbs = Array.from({ length: spans * each }, (_, at) => {
    // The share lies strictly between 0 and 1, so no bulb sits on a hook. Four bulbs stand at 0.2,
    // 0.4, 0.6 and 0.8; in a span of 150 pixels the first gets y = 13.6 and a turn of 13.5
    // degrees.
    const along = ((at % each) + 1) / (each + 1);
    return {
      x: round((Math.floor(at / each) + along) * span, 1),
      y: round(HOOK + 4 * SAG * along * (1 - along), 1),
      turn: round((Math.atan((4 * SAG * (1 - 2 * along)) / span) * 180) / Math.PI, 1),
    };
  });
  return { spans, bulbs };
}

/**
 * Returns the delay of a bulb's animation. Each bulb starts a little later than the one before, so that the light runs
 * along the wire.
 */
const delay = (at: number): string => `${(0.17 * at).toFixed(2)}s`;

const halo = (colour: string, at: number): Markup =>
  html`<radialGradient id="wng${at}">
    <stop stop-color="${colour}" stop-opacity=".9"/><stop offset=".45" stop-color="${colour}" stop-opacity=".35"/>
    <stop offset="1" stop-color="${colour}" stop-opacity="0"/>
  </radialGradient>`;

function glow({ x, y }: Bulb, at: number): Markup {
  // The ids are those that `halo` gives to the gradients, one for each colour, so the remainder
  // here must match the one in `bulb`.
  const fill = `url(#wng${at % BULBS.length})`;
  return html`<circle class="g" cx="${x}" cy="${round(y + 9, 1)}" r="11" fill="${fill}" style="--d:${delay(at)}"/>`;
}

function bulb({ x, y, turn }: Bulb, at: number): Markup {
  const colour = BULBS[at % BULBS.length];
  return html`<g transform="translate(${x} ${y}) rotate(${turn})">
    <rect x="-2.4" y="-1" width="4.8" height="4" rx="1" fill="#2C3E50"/>
    <path class="b" d="M-2 3C-6.4 6-5 12 0 16 5 12 6.4 6 2 3z" style="--c:${colour};--d:${delay(at)}"/>
    <path d="M-1.9 5.4q-1.4 2.6.2 5.4" fill="none" stroke="#fff" stroke-opacity=".7" stroke-linecap="round"/>
  </g>`;
}

export function renderGarland(width: number): Markup {
  const { spans, bulbs } = hang(width);
  const across = (hooks: number): number => round((hooks * width) / spans, 1);
  // The control point lies twice as deep as the sag because a quadratic curve reaches half way to
  // it: 34 here gives a lowest point of 19. This is the same parabola as in `hang`, so a change to
  // one of them alone would lift the bulbs off the wire.
  const sags = Array.from(
    { length: spans },
    (_, at) => `Q${across(at + 0.5)} ${HOOK + 2 * SAG} ${across(at + 1)} ${HOOK}`,
  );
  const wire = `M0 ${HOOK}${sags.join('')}`;
  return html`<svg width="${width}" height="44" viewBox="0 0 ${width} 44">
    <defs>${BULBS.map(halo)}</defs>
    <g class="glows">${bulbs.map(glow)}</g>
    <path d="${wire}" fill="none" stroke="#1E2C3E" stroke-width="1.6"/>
    <path class="wire" d="${wire}" fill="none" stroke-width=".8" transform="translate(0 -.6)"/>
    ${bulbs.map(bulb)}
  </svg>`;
}
