// Each sticker is drawn in a square of 100 × 100 units.
import { repeat } from '../brush/chance';
import {
  blunt,
  flat,
  group,
  line,
  marked,
  paired,
  placed,
  plate,
  puff,
  raised,
  turned,
  wire,
  type Layer,
} from '../brush/enamel';
import { BLUE, BROWN, CREAM, GOLD, GREEN, ICE, OLD_GOLD, RED, STEEL, VIOLET, WHITE } from '../brush/glazes';
import { box, circle, oval, polygon, star, toward } from '../brush/outlines';
import { sparkle } from '../brush/trimmings';

/**
 * The facets share their corners with the outline and the white seams. The corner 30 40, for one,
 * occurs in five facets, so moving it means changing all of them and the seams, or gaps appear.
 */
export const diamond = group(
  raised(
    marked(
      'M26 14H74L97 40 50 93 3 40z',
      ICE,
      flat('M26 14 30 40H3z', '#a5e9ff'),
      flat('M26 14H50L30 40z', '#e9fcff'),
      flat('M50 14 70 40H30z', ['#c4f3ff', '#7fd9ff']),
      flat('M50 14H74L70 40z', '#6cc9ff'),
      flat('M74 14 97 40H70z', '#3fa5f7'),
      flat('M3 40H30L50 93z', ['#58bfff', '#2b86ee']),
      flat('M30 40H70L50 93z', ['#b5efff', '#3fa9fa']),
      flat('M70 40H97L50 93z', ['#2a82ec', '#1c55cf']),
      line('M3 40H97M26 14 30 40 50 93 70 40 74 14M30 40 50 14 70 40', 0.9, '#ffffff', 0.7),
    ),
    0.1,
  ),
  sparkle(27, 27, 13),
);

/**
 * The three balls come after the gold band because they cover its points. The laurel sticker
 * reuses this crown at 0.68, so changes show up there too.
 */
export const crown = group(
  puff('M24 44Q50 14 76 44L72 72H28z', RED),
  raised(blunt('M18 76 9 32Q26 54 34 52 44 46 50 20 56 46 66 52 74 54 91 32L82 76z', 3, GOLD), 0.5),
  puff(circle(10, 29, 6.5) + circle(50, 16, 7.5) + circle(90, 29, 6.5), GOLD),
  puff(box(14, 73, 72, 14, 6), GOLD),
  puff('M50 47 59 59 50 71 41 59z', RED),
  paired(puff(circle(28, 63, 4.6), BLUE)),
);

export const trophy = group(
  paired(wire('M28 19H10Q8 45 34 50', 6.5, OLD_GOLD)),
  puff('M44 56H56Q55 72 67 78H33Q45 72 44 56z', OLD_GOLD),
  puff('M24 11H76Q78 60 50 64 22 60 24 11z', GOLD),
  puff(box(20, 6, 60, 9, 4.5), GOLD),
  plate(box(25, 77, 50, 17, 4), BROWN),
  plate(box(38, 82, 24, 7, 2), GOLD),
  puff(star(50, 36, 14, 6.4), '#fffbe6'),
);

/**
 * The bar runs from y 25 to 75, so the sign is centred on 50 50. The moneybag relies on that:
 * offsets 13 and 27 with scale 0.74 put the centre at 50 64.
 */
const DOLLAR = 'M61 38C57 29 39 30 39 41 39 52 62 47 62 59 62 70 42 71 38 61M50 25V75';

/**
 * The inner disc sits half a unit lower than the ring around it, which leaves 2.5 of the ring
 * showing at the top and 1.5 at the bottom.
 */
const milledCoin = group(
  plate(circle(50, 50, 45), GOLD),
  flat(circle(50, 50, 35.5), ['#c9760a', '#fff0a0']),
  flat(circle(50, 50.5, 33.5), ['#e8920c', '#f9b422']),
);

export const coin = group(milledCoin, placed(2.5, 2.5, 0.95, wire(DOLLAR, 7.5, ['#fffbd0', '#ffe566'])));

/** The picture of the highest rank: the app's own coin in flames. */
export const houseCoin = group(
  raised(blunt(star(50, 50, 47, 38, 16), 2, VIOLET), 0.2),
  placed(
    9,
    9,
    0.82,
    milledCoin,
    wire('M37 29V71H48A21 21 0 0 0 48 29z', 6.5, '#fffbe0'),
    line('M43 58 48 49 52 56 58 43', 4, '#7a3d06'),
  ),
  sparkle(80, 20, 14),
);

export const moneybag = group(
  puff('M41 32 29 11Q36 4 43 10 50 2 57 10 64 4 71 11L59 32z', ['#f0c377', '#c98a3c']),
  puff('M39 30H61C78 42 90 60 88 76 86 92 70 94 50 94S14 92 12 76C10 60 22 42 39 30z', ['#f3c97e', '#cf8c3a'], 0.6),
  wire('M37 31Q50 35 63 31M61 32Q72 33 76 42', 6, RED),
  placed(13, 27, 0.74, wire(DOLLAR, 8.5, ['#1f9a55', '#0c6b3a'])),
);

/**
 * Upright, the key runs from y -2.5 to 102, beyond the square. The turn by 45 degrees brings both
 * ends inside, as 52 from the centre becomes about 37 each way.
 */
export const key = turned(
  45,
  50,
  50,
  raised(
    group(
      line(circle(50, 19, 15.5), 12, '#ffcd38'),
      flat(box(44, 36, 12, 66, 5) + box(50, 76, 20, 9, 2) + box(50, 90, 23, 9, 2), '#ffc02c'),
    ),
  ),
  puff(box(39, 42, 22, 8, 4), OLD_GOLD),
);

const SHIELD = 'M50 4Q68 16 89 16 92 74 50 96 8 74 11 16 32 16 50 4z';

/**
 * Rim and face use the same path, the face at 0.8, so the steel shows all round. The dark box
 * covers the right half and more, and marked keeps it within the shield.
 */
export const shield = group(
  plate(SHIELD, STEEL),
  placed(10, 9.5, 0.8, raised(marked(SHIELD, BLUE, flat(box(50, 0, 50, 100), '#0c2f9c', 0.3)), 0.6)),
  puff(star(50, 47, 20, 9), GOLD),
);

const GLASS = 'M26 12H74C76 38 56 42 55 50 56 58 76 62 74 88H26C24 62 44 58 45 50 44 42 24 38 26 12z';

/**
 * The sand reaches y 90 although the glass ends at 88, so no gap shows at the bottom. The wooden
 * caps come last and cover both ends of the glass.
 */
export const hourglass = group(
  raised(
    marked(GLASS, ICE, flat('M31 29H69Q64 39 52 48V68L73 82V90H27V82L48 68V48Q36 39 31 29z', ['#ffc93a', '#ff9a1a'])),
    0.8,
  ),
  puff(box(17, 5, 66, 11, 5), BROWN),
  puff(box(17, 84, 66, 11, 5), BROWN),
);

export const anchor = group(
  raised(
    group(
      line(`${circle(50, 15, 8)}M50 25V86M31 36H69M17 64Q22 87 50 88 78 87 83 64`, 8.5, ['#9fd0ff', '#3d7be0']),
      paired(blunt('M11 52 27 64 8 72z', 3, '#62a1ee')),
    ),
  ),
  paired(puff(circle(29, 36, 6), GOLD)),
);

/**
 * The discs go from large to small, with radii 42, 33.4, 24.8, 16.2 and 7.6, as each covers the
 * middle of the last. Even rings are red, so both the outermost and the centre are red.
 */
export const target = group(
  raised(group(...repeat(5, (ring) => flat(circle(46, 54, 42 - 8.6 * ring), ring % 2 ? WHITE : RED))), 0.35),
  wire('M47 53 80 20', 5, BROWN),
  raised(blunt('M70 29 71 16 83 5 85 15 95 17 84 29z', 2, BLUE), 0.6),
);

export const crystal = group(
  puff('M31 70H69L80 91Q50 98 20 91z', GOLD),
  raised(
    marked(circle(50, 43, 38), ['#6a35e0', '#b25cff', '#ff9df0'], line('M20 56Q36 72 56 58T84 50', 7, '#ffffff', 0.25)),
    0.9,
  ),
  sparkle(56, 38, 16),
  sparkle(37, 53, 8),
  sparkle(70, 55, 5),
);

/**
 * The columns start at x 16, 35, 54 and 73 and end at 84, which centres them. They run from y 40
 * to 80, so the beam and the base, drawn later, hide their ends.
 */
export const bank = group(
  flat(box(17, 38, 66, 44), ['#26407e', '#3f66b8']),
  ...repeat(4, (at) => puff(box(16 + 19 * at, 40, 11, 40, 2), CREAM)),
  raised(blunt('M50 7 91 32H9z', 5, CREAM), 0.3),
  plate(box(11, 34, 78, 8, 2), GOLD),
  plate(box(11, 77, 78, 8, 2), CREAM),
  plate(box(5, 85, 90, 9, 3), CREAM),
  puff(circle(50, 23, 6.5), OLD_GOLD),
);

const laurelLeaf = (at: number): Layer => {
  // The leaves sit on a circle of radius 40, from 104 degrees, near the bottom, to 230 degrees for
  // the seventh, at the upper left.
  const [x, y] = toward([50, 50], 104 + 21 * at, 40);
  // The turn is the leaf's own angle plus 24, as in 104 and 128. The angle alone would lay the
  // leaf along the circle; the 24 makes it lean out of it.
  return turned(21 * at + 128, x, y, puff(oval(x, y, 4.6, 9.5), GREEN));
};

export const crownInLaurels = group(paired(...repeat(7, laurelLeaf)), placed(16, 12, 0.68, crown));

export const heart = puff('M50 91C30 76 5 60 5 35 5 10 38 3 50 27 62 3 95 10 95 35 95 60 70 76 50 91z', [
  '#ff5c77',
  '#e8143f',
]);

/**
 * Each ray darkens one half of a point: from the centre to the tip at 72 * ray - 90 degrees, then
 * to the notch 36 degrees further on. Ray 0 is the upper point, at -90 and -54.
 */
export const goldStar = raised(
  group(
    blunt(star(50, 54, 45, 22), 7, GOLD),
    ...repeat(5, (ray) =>
      flat(
        polygon([[50, 54], toward([50, 54], 72 * ray - 90, 47), toward([50, 54], 72 * ray - 54, 25)]),
        '#f07f00',
        0.26,
      ),
    ),
  ),
  0.4,
);
