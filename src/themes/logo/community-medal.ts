/** The community's logo in the newspaper theme: a gold medal under a crown. */
import { html, type Markup } from '../../foundation/text/markup';

const INK = '#1E1812';
/**
 * The centre of the medal. The circles in `renderCommunityMedal` repeat it as plain numbers, so
 * both must change together.
 */
const MIDDLE = [20, 24.2] as const;

/**
 * Angles are in radians from the right. As y grows downwards in SVG, they run clockwise: a quarter
 * turn is the bottom, and 0 with radius 13.3 gives [33.3, 24.2].
 */
function at(angle: number, radius: number): [x: number, y: number] {
  return [MIDDLE[0] + radius * Math.cos(angle), MIDDLE[1] + radius * Math.sin(angle)];
}

const short = (value: number): string => String(Math.round(value * 100) / 100);

/** Returns the dots along the medal's rim. They leave out the places of the two stars and the crown. */
function beads(): Markup[] {
  // Of 28 places, 12.9 degrees apart, the filter drops three on the left, three on the right and
  // three at the top, which leaves 19 dots.
  return Array.from({ length: 28 }, (_, i) => (i * 2 * Math.PI) / 28)
    .filter((angle) => Math.abs(Math.cos(angle)) <= 0.93 && Math.sin(angle) >= -0.93)
    .map((angle) => {
      // The radius 13.3 is halfway between the inner ring, 11.6, and the medal's edge, 15. The
      // stars use it too.
      const [x, y] = at(angle, 13.3);
      return html`<circle cx="${short(x)}" cy="${short(y)}" r=".55"/>`;
    });
}

function star(x: number, y: number): string {
  // Ten corners, 36 degrees apart, take turns between the outer and the inner radius, which makes
  // five tips. The first corner points straight up, 1.35 above the centre.
  const points = Array.from({ length: 10 }, (_, i) => {
    const radius = i % 2 === 0 ? 1.35 : 0.55;
    const angle = (i * Math.PI) / 5 - Math.PI / 2;
    return `${short(x + radius * Math.cos(angle))} ${short(y + radius * Math.sin(angle))}`;
  });
  return `M${points.join('L')}z`;
}

/**
 * Uses the gradient `vo-ws-c`, which `renderCommunityMedal` defines, so it can't be drawn on its
 * own.
 */
function crown(): Markup {
  return html`<g stroke="${INK}" stroke-linejoin="round">
    <path fill="#8C2A1E" stroke-width=".7" d="M13.4 8.9C11.2 4.6 15.8 2.4 20 4.7c4.2-2.3 8.8-.1 6.6 4.2z"/>
    <g fill="none" stroke="url(#vo-ws-c)" stroke-width="1.05"><path d="M20 4.3v4.5M14.6 8.7C13.3 5.5 16 3.7 20 4.5M25.4 8.7c1.3-3.2-1.4-5-5.4-4.2"/></g>
    <circle cx="20" cy="3.3" r="1.3" fill="#C9A13B" stroke-width=".5"/><path fill="none" stroke-width=".55" d="M20 2V.3M19.2 1.1h1.6"/>
    <rect x="12.1" y="8.5" width="15.8" height="2.6" rx=".5" fill="url(#vo-ws-c)" stroke-width=".6"/></g>
    <circle cx="15.7" cy="9.8" r=".55" fill="${INK}"/><circle cx="20" cy="9.8" r=".8" fill="#8C2A1E"/><circle cx="24.3" cy="9.8" r=".55" fill="${INK}"/>`;
}

/**
 * The stars fill the gaps that `beads` leaves at both sides. The crown must come after the medal
 * and its ring, because its band, from y = 8.5 to 11.1, covers the medal's upper edge at 9.2. The
 * sound wave comes last, on the dark bubble.
 */
export function renderCommunityMedal(): Markup {
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="vo-mark ws-vo" viewBox="0 0 40 40" aria-hidden="true"><defs>
    <radialGradient id="vo-ws-m" cx=".32" cy=".28" r=".82"><stop stop-color="#E8CB7A"/><stop offset=".55" stop-color="#C9A13B"/><stop offset="1" stop-color="#8E6A1C"/></radialGradient>
    <linearGradient id="vo-ws-c" x2="0" y2="1"><stop stop-color="#E2C46E"/><stop offset="1" stop-color="#9C7622"/></linearGradient></defs>
    <circle cx="20" cy="24.2" r="15" fill="url(#vo-ws-m)" stroke="${INK}" stroke-width="1.1"/>
    <g fill="${INK}" fill-opacity=".8">${beads()}<path d="${star(...at(Math.PI, 13.3))}${star(...at(0, 13.3))}"/></g>
    <circle cx="20" cy="24.2" r="11.6" fill="none" stroke="${INK}" stroke-width=".7"/>${crown()}
    <path fill="${INK}" d="M13.6 18.5h12.8a2.2 2.2 0 0 1 2.2 2.2v6a2.2 2.2 0 0 1-2.2 2.2H18l-3.8 3.2v-3.2h-.6a2.2 2.2 0 0 1-2.2-2.2v-6a2.2 2.2 0 0 1 2.2-2.2z"/>
    <path fill="none" stroke="#E2C46E" stroke-width="1.55" stroke-linecap="round" d="M14.5 22.8v1.8M17.25 21.3v4.8M20 22.2v3M22.75 23.2v1M25.5 22.5v2.4"/></svg>`;
}
