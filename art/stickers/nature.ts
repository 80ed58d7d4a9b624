/*
 * Builds the stickers of plants, water, weather and sky as constant layers when the module loads.
 * Plain motifs are fixed paths stacked from back to front, while the clover and the bubbles come
 * from small functions that compute one part from an index or a radius. Those functions are
 * constants, so they must stand above the motifs that call them.
 */
import { repeat } from '../brush/chance';
import { blunt, flat, group, line, marked, puff, raised, turned, wire, type Layer } from '../brush/enamel';
import { BLUE, BROWN, GOLD, GREEN, ORANGE, WHITE } from '../brush/glazes';
import { circle } from '../brush/outlines';

export const fire = group(
  puff(
    'M52 3C56 22 70 26 73 42 78 38 80 33 80 28 98 56 88 95 50 95 14 95 4 62 22 34 23 42 26 46 30 48 27 28 38 12 52 3z',
    ['#ff8a2b', '#f0262e'],
  ),
  puff('M52 38C54 52 72 60 71 75 70 88 60 93 50 93 32 93 24 76 34 62 36 67 38 69 41 70 39 56 44 46 52 38z', GOLD, 0.4),
  flat('M51 68C60 78 62 91 50 91S42 78 51 68z', '#fffbe0'),
);

export const bolt = raised(blunt('M62 5 19 56H45L37 95 82 40H55z', 5, GOLD), 0.7);

/**
 * The arc flags 1 0 send the outer edge the long way round, and the curve after it returns as the
 * hollow side. With the first flag at 0 the crescent would shrink to a sliver.
 */
export const moon = group(
  raised(
    marked(
      'M48 6A44 44 0 1 0 93 63C62 82 26 44 48 6z',
      ['#fff0a0', '#ffb92e'],
      flat(circle(20, 50, 5.5) + circle(38, 76, 7) + circle(60, 82, 3.6), '#e8940f', 0.45),
    ),
  ),
  raised(blunt('M72 16 76 28 88 32 76 36 72 48 68 36 56 32 68 28z', 2, ['#ffffff', '#9fd8ff'])),
);

/**
 * The leaf is drawn upright with its tip at 50 46, which is also the pivot, so the four leaves at
 * 45, 135, 225 and 315 degrees meet in one point.
 */
const cloverLeaf = (at: number): Layer =>
  turned(
    45 + 90 * at,
    50,
    46,
    puff('M50 46C40 36 28 28 29 16 31 2 46 2 50 11 54 2 69 2 71 16 72 28 60 36 50 46z', '#3cc655'),
    line('M50 42V22', 1.8, '#c6f9a8', 0.7),
  );

export const clover = group(wire('M50 50Q48 78 58 94', 5.5, '#1f9a48'), ...repeat(4, cloverLeaf));

/**
 * The soil comes last because the stem starts at y 84, below the top of the mound at y 75, which
 * hides its cut end.
 */
export const sprout = group(
  wire('M50 84Q46 60 54 40', 6.5, GREEN),
  puff('M49 57C24 64 8 48 6 26 30 20 50 32 49 57z', GREEN),
  puff('M53 44C48 18 68 4 94 8 94 34 78 50 53 44z', GREEN),
  line('M46 54Q34 40 20 35M56 41Q66 26 81 19', 1.8, '#e2ffc4', 0.75),
  puff('M17 93Q24 75 50 75T83 93z', BROWN, 0.3),
);

/**
 * All lengths are shares of size, the radius, so the gloss keeps its place at any scale: with size
 * 33 at 39 60 it starts at about 18.5 56.7 and is 5.3 wide.
 */
const bubble = (x: number, y: number, size: number): Layer =>
  group(
    puff(circle(x, y, size), ['#7fdcff', '#8fb8ff', '#e6a8ff']),
    flat(circle(x, y, size * 0.84), ['#3f9bf0', '#b9eeff'], 0.6),
    line(
      `M${x - size * 0.62} ${y - size * 0.1}q${size * 0.06} ${-size * 0.46} ${size * 0.5} ${-size * 0.53}`,
      size * 0.16,
      '#ffffff',
    ),
  );

export const bubbles = group(bubble(39, 60, 33), bubble(74, 25, 20), bubble(84, 76, 11), bubble(30, 14, 8));

export const wave = group(
  raised(
    marked(
      'M5 82C4 44 24 12 56 12 76 12 88 26 86 40 76 32 58 36 58 52 58 68 80 74 95 64V82Q95 91 86 91H14Q5 91 5 82z',
      ['#43c8ff', '#1b5be0'],
      line('M18 90C14 60 26 32 52 27M34 92C26 66 34 46 48 39M60 92C46 84 42 70 45 58', 3, '#bff0ff', 0.55),
    ),
    0.7,
  ),
  puff('M22 30C34 10 58 4 76 13 90 20 95 34 89 45Q82 50 80 40 73 45 70 34 61 38 59 27 50 31 47 22 36 22 22 30z', WHITE),
  puff(circle(91, 55, 3.2) + circle(78, 55, 2.6), WHITE),
);

/**
 * Spreading ORANGE puts yellow in front of its colours as one longer list. ORANGE must stay an
 * array for this, since a plain colour string would be spread into single characters.
 */
export const comet = group(
  puff('M14 50C34 28 52 16 68 9L61 22 95 5 78 39 91 33C82 52 68 70 50 86z', ['#ffd23f', ...ORANGE], 0.4),
  flat('M22 52 54 28 51 38 76 24 62 50 71 47 48 78z', ['#fff6c0', '#ffd23f']),
  raised(
    marked(
      circle(32, 68, 25),
      BLUE,
      flat(circle(24, 64, 5.5) + circle(41, 76, 6.5) + circle(39, 56, 3.4) + circle(25, 81, 3), '#1543ad', 0.5),
    ),
  ),
);
