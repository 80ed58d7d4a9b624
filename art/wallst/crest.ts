// The newspaper theme's logo: the app's sign on a gold coin under a crown. The large version adds laurels and a ribbon.
import { repeat } from '../brush/chance';
import { star, toward } from '../brush/outlines';
import { INK } from './plate';

/**
 * `COIN_AND_CROWN` and the laurels refer to these gradients by the ids `g` and `c`, so `drawing`
 * puts them into each SVG. Rename an id only together with its `url(#…)` uses.
 */
const GOLDS = `<defs>
<radialGradient id="g" cx=".34" cy=".28" r=".85">
<stop stop-color="#F3DC97"/>
<stop offset=".5" stop-color="#CFA845"/>
<stop offset="1" stop-color="#8E6A1C"/>
</radialGradient>
<linearGradient id="c" x2="0" y2="1">
<stop stop-color="#E8CB7A"/>
<stop offset="1" stop-color="#9C7622"/>
</linearGradient>
</defs>`;

/** In a box of 110 × 140. */
const COIN_AND_CROWN = `<g stroke="#1E1812" stroke-linejoin="round">
<path fill="#8C2A1E" stroke-width="2.2" d="M31 38C22 18 40 13 55 23c15-10 33-5 24 15z"/>
<path fill="none" stroke-width="5.4" d="M55 22v16M36 37c-6-12 6-19 19-14M74 37c6-12-6-19-19-14"/>
<path fill="none" stroke="url(#c)" stroke-width="3" d="M55.01 22 55 38M36 37c-6-12 6-19 19-14M74 37c6-12-6-19-19-14"/>
<circle cx="55" cy="17" r="5" fill="url(#c)" stroke-width="2"/>
<path stroke-width="2.4" d="M55 12V3.5M51.5 7h7"/>
<rect x="27" y="36.5" width="56" height="9.5" rx="1.5" fill="url(#c)" stroke-width="2.2"/>
<circle cx="55" cy="92" r="44" fill="url(#g)" stroke-width="2.8"/>
<circle cx="55" cy="92" r="40" fill="none" stroke-width="1.6" stroke-dasharray="0 4.488"
  stroke-linecap="round" opacity=".75"/>
<circle cx="55" cy="92" r="36" fill="none" stroke-width="1.3"/>
</g>
<g fill="#1E1812">
<circle cx="37.5" cy="41.2" r="1.9"/>
<path d="M55 38.3l3.4 2.9-3.4 2.9-3.4-2.9z" fill="#8C2A1E"/>
<circle cx="72.5" cy="41.2" r="1.9"/>
</g>
<g fill="none" stroke="#1E1812" stroke-linejoin="round">
<path stroke-width="4.6" d="M41 68.5v47h11.5a23.5 23.5 0 0 0 0-47z"/>
<path stroke-width="3.4" stroke-linecap="round" d="M46.5 102.5l5.3-10.5 4.9 9.3 5.4-16.5 5.1 14"/>
</g>`;

/**
 * Cuts long fractions to two digits, without rounding: `.70710678` becomes `.70`. Fractions of up
 * to four digits stay as written. That protects the 4.488 in the coin's dotted ring: its
 * circumference, 2π × 40 ≈ 251.3, holds 56 such steps, so the ring closes evenly.
 */
const drawing = (width: number, height: number, ...parts: string[]): string =>
  [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">`,
    GOLDS,
    ...parts,
    '</svg>\n',
  ]
    .join('\n')
    .replace(/(\.\d\d)\d+/g, (long, short: string) => (long.length > 5 ? short : long));

export const createCrestMark = (): string => drawing(110, 140, COIN_AND_CROWN);

/**
 * The centre of the wreath. Its x must stay half of the crest's width of 150, because
 * `createCrest` mirrors the left branch about that line.
 */
const MIDDLE = [75, 77] as const;

/**
 * The blade grows upward from its stem at 0 0, so the transform first turns it about the stem and
 * then moves it onto a circle of radius 50. `splay` tilts it away from the branch: a pair in
 * `laurel` uses −38 and 30.
 */
function leaf(degrees: number, splay: number): string {
  const place = `translate(${toward(MIDDLE, degrees, 50)}) rotate(${degrees + 180 + splay})`;
  const blade = '<path d="M0 0C-5-5-4-12 0-18 4-12 5-5 0 0z"/><path d="M0-1v-11" stroke-width=".5"/>';
  return `<g transform="${place}">${blade}</g>`;
}

/** The left branch, drawn from its tip down, so that each pair of leaves covers the stems of the next. */
const laurel = (): string =>
  [
    leaf(226, 4),
    ...repeat(8, (pair) => 221 - 14 * pair).flatMap((degrees) => [leaf(degrees, -38), leaf(degrees - 3, 30)]),
    ...repeat(4, (berry) => toward(MIDDLE, 212 - 28 * berry, 63)).map(
      ([x, y]) => `<circle cx="${x}" cy="${y}" r="1.8" fill="#8C2A1E"/>`,
    ),
  ].join('');

/**
 * The left end only; it is mirrored with the laurel. It reaches to x = 36 while the band, painted
 * later, starts at 30, so the band hides the joint.
 */
const RIBBON_END = '<path fill="#6E1F16" d="M36 122 12 119l7 9-8 8 29 3z"/><path fill="#3F120D" d="M30 134l10 5v-6z"/>';

export function createCrest(): string {
  const half = `<g fill="url(#c)">${laurel()}</g>${RIBBON_END}`;
  // The heights follow the curve of the band. At x = 75 the band runs from 128.5 to 143.5, which
  // puts the middle star at 136; at 55 and 95 it hangs about 1.7 higher.
  const stars = [
    [55, 134.2, 3.4],
    [75, 136, 4.6],
    [95, 134.2, 3.4],
  ] as const;
  // Later parts cover earlier ones. The matrix maps x to 150 − x for the right half, and the
  // coin's centre lands on the same axis: 55 × 0.85 + 28.25 = 75.
  return drawing(
    150,
    150,
    `<g stroke="${INK}" stroke-width="1" stroke-linejoin="round">`,
    `${half}<g transform="matrix(-1 0 0 1 150 0)">${half}</g>`,
    '<path fill="#8C2A1E" d="M30 120q45 17 90 0v15q-45 17-90 0z"/>',
    '<path fill="none" stroke="#E8CB7A" stroke-width=".6" d="M31 123q44 16 88 0M31 133q44 16 88 0"/>',
    '</g>',
    `<path fill="#F3DC97" d="${stars.map(([x, y, size]) => star(x, y, size, size * 0.42)).join('')}"/>`,
    `<g transform="translate(28.25 1) scale(.85)">${COIN_AND_CROWN}</g>`,
  );
}
