/*
 * Builds the animal stickers as constant layers, once, when the module loads. Each picture stacks
 * shapes in a 100-unit square from back to front, so parts that should vanish behind the body
 * stand before it. Features inside paired are given for the left side. MOTIFS spreads the exports,
 * so an export's name is its sticker key, and several of these pictures stand for a rank as well.
 */
import { flat, group, line, marked, paired, puff, raised, wire, type Layer } from '../brush/enamel';
import { BLUE, BROWN, CREAM, GOLD, ICE, INK, ORANGE, PINK, RED, WHITE } from '../brush/glazes';
import { box, circle, oval } from '../brush/outlines';
import { eye } from '../brush/trimmings';

/**
 * The nose ring spans y 78 to 94 and comes before the muzzle, which covers it down to y 85; listed
 * later, it would lie whole on top of the muzzle.
 */
export const bull = group(
  paired(
    puff('M34 38C12 38 1 24 10 5 14 19 22 24 38 24z', CREAM),
    puff('M29 40Q14 36 5 46 16 57 30 51z', ['#3d8cf5', '#1f55cf']),
  ),
  puff('M50 21Q72 21 76 36 77 52 68 74H32Q23 52 24 36 28 21 50 21z', BLUE),
  puff('M37 24Q50 13 63 24 60 33 50 38 40 33 37 24z', '#2258cf', 0.4),
  wire(circle(50, 86, 8), 3.8, GOLD),
  puff(box(28, 59, 44, 26, 13), ['#cfe8ff', '#8dbdfb']),
  paired(flat(oval(41, 71, 3.2, 4.2), '#183a8c'), eye(37, 48, 4.2), line('M30 40 43 45', 3, '#12307c')),
);

export const bear = group(
  paired(puff(circle(22, 24, 15), BROWN, 0.5), flat(circle(23, 25, 7.5), '#efbd8b')),
  puff('M50 16C76 16 88 34 91 56 92 80 70 91 50 91S8 80 9 56C12 34 24 16 50 16z', BROWN, 0.5),
  puff(oval(50, 69, 20, 16), CREAM, 0.4),
  puff('M41 59Q50 55 59 59 59 67 50 69 41 67 41 59z', '#3a2430'),
  paired(eye(33, 48, 4.8), line('M50 69V73Q47 79 41 76', 2.2, INK), line('M26 38 39 41', 3, '#5e3018')),
);

/**
 * An eye disc reaches x 50.5, from centre 34 with radius 16.5, so the two meet in the middle and
 * the beak, listed last, covers the seam.
 */
export const owl = group(
  puff('M17 7Q32 16 50 14 68 16 83 7 86 20 84 30C96 66 80 92 50 92S4 66 16 30Q14 20 17 7z', BROWN, 0.5),
  puff(oval(50, 72, 21, 18), CREAM, 0.3),
  line('M39 70q4 5 7 0M54 70q4 5 7 0M46 79q4 5 8 0', 2, '#b57a44'),
  paired(
    puff('M13 48Q32 58 27 85 8 74 13 48z', '#7d4424', 0.4),
    puff(circle(34, 38, 16.5), CREAM, 0.3),
    flat(circle(35, 38, 11), GOLD),
    eye(35, 38, 7),
    puff(oval(39, 92, 7, 3.8), ORANGE),
  ),
  puff('M50 43 57 49 50 62 43 49z', ORANGE),
);

/**
 * The pale belly runs out to x 0 and y 95, beyond the body's own edge at 4 and 89, and relies on
 * marked to cut it there. The line break inside the outline only separates two numbers, so the
 * curve carries on.
 */
export const whale = group(
  wire('M35 34V20Q33 9 23 14M35 20Q38 8 48 13', 5, ICE),
  raised(
    marked(
      `M4 62C4 40 20 32 36 32 58 32 62 56 73 54 78 52 78 46 77 42 68 40 64 32 65 23 73 24 79 28 81 33 84 27 90 24 97 25
       97 34 94 40 87 43 90 72 66 89 40 89 18 89 4 80 4 62z`,
      BLUE,
      flat('M0 67Q22 76 44 72T86 66V95H0z', '#dff3ff'),
      line('M14 76Q20 85 30 90M25 78Q30 85 38 90', 1.4, '#8dbdfb'),
    ),
  ),
  puff('M44 70Q58 66 63 86 48 86 44 70z', '#2a6fe8'),
  eye(29, 59, 4),
);

export const dolphin = group(
  puff('M44 22Q54 5 72 8 64 16 66 30z', '#2f8fe6'),
  raised(
    marked(
      `M3 47Q5 42 13 39C14 22 32 15 48 17 74 20 90 46 84 73 92 76 96 84 96 92 88 91 82 88 79 84 74 90 66 92 59 90
       62 82 66 77 73 73 70 58 56 50 40 50 26 50 8 55 3 47z`,
      ['#63d2ff', '#2a86e6'],
      flat('M0 48Q22 46 34 41C56 36 76 52 76 74L40 70z', '#e6f8ff'),
    ),
  ),
  puff('M37 45Q50 42 53 68 39 62 37 45z', '#2f8fe6'),
  line('M6 47.5Q16 47 23 43', 1.5, '#17539e'),
  eye(26, 35, 3.3),
);

/**
 * The upper teeth are relative steps from x 10 that add up to 25 and so end at x 35, just inside
 * the mouth's 9 to 36; a changed step shifts the teeth after it.
 */
export const shark = group(
  puff('M38 36Q46 14 62 9 59 24 65 42z', '#62809f'),
  raised(
    marked(
      `M2 50C14 34 40 28 58 35 68 39 74 45 80 46 84 36 90 28 98 24 96 36 92 46 91 52 92 58 95 66 96 74
       88 70 83 64 79 59 66 66 56 78 34 77 18 76 8 64 2 50z`,
      ['#9db8d4', '#57779c'],
      flat('M0 52Q26 52 44 60T82 56V90H0z', WHITE),
      flat('M9 59Q24 61 36 59 30 73 16 69z', '#8f1630'),
      flat('M10 59l4 5 3-4.5 3 5 3-5 3 5 3-5 3 4 3-5zM16 70l3-4 3 4 3-4 3 3z', '#ffffff'),
    ),
  ),
  puff('M44 65Q54 62 58 67 60 80 67 89 50 84 44 65z', '#62809f'),
  line('M43 46q3 5 1 10M49 46q3 5 1 10M55 47q2 4 1 8', 1.7, '#35506f'),
  eye(25, 47, 3.2),
  line('M20 43 31 41', 2, '#2b415c'),
);

const CORAL = ['#ffab85', '#ff6448'];

/**
 * The plates run from tail to head, each lapping over the one before, so their order makes the
 * overlap of the shell.
 */
export const shrimp = group(
  line('M22 24Q4 8 34 6T80 9M18 30Q0 44 12 62', 2, '#ff7d5c'),
  line('M36 42 30 54M45 43 41 56M54 45 50 57', 3, '#f2573d'),
  puff('M42 80Q28 66 17 73 22 80 28 82 21 86 20 94 34 97 44 88z', ORANGE),
  puff('M38 77Q48 76 54 73L62 90Q50 95 38 90z', CORAL),
  puff('M52 74Q60 71 63 65L82 75Q75 88 60 92z', CORAL),
  puff('M62 67Q66 61 64 54L90 49Q93 66 82 78z', CORAL),
  puff('M64 56Q63 49 56 46L71 21Q88 31 91 52z', CORAL),
  puff('M8 27Q24 22 32 18 54 10 73 21 72 40 58 48 28 48 8 27z', CORAL),
  eye(34, 28, 3.8),
);

export const crab = group(
  paired(
    wire('M24 62Q10 60 6 69M25 69Q12 71 11 82M30 75Q21 80 23 90M30 54Q16 50 17 38', 5, '#ee4436'),
    puff('M18 43C0 38 1 14 15 9 14 18 17 23 20 26 24 22 26 17 25 11 39 20 35 40 18 43z', ['#ff7a55', '#ee3633']),
    wire('M42 50 41 40', 4, '#ee4436'),
  ),
  puff('M50 45C70 45 82 54 81 64 78 78 62 83 50 83S22 78 19 64C18 54 30 45 50 45z', ['#ff7a55', '#e82c33']),
  paired(puff(circle(41, 38, 7), WHITE), eye(42, 38, 3.6)),
  line('M42 65Q50 73 58 65', 2.6, '#7c0f1f'),
);

export const hamster = group(
  paired(puff(circle(25, 21, 12.5), ['#f7b35c', '#e08a34'], 0.5), flat(circle(26, 22, 7), PINK)),
  raised(
    marked(
      'M50 16C70 16 80 28 82 44 100 58 96 90 50 91 4 90 0 58 18 44 20 28 30 16 50 16z',
      ['#ffbd63', '#ee8f2f'],
      flat('M50 30Q54 52 68 56 84 54 96 62V95H4V62Q16 54 32 56 46 52 50 30z', '#fff6e6'),
    ),
    1,
    0.5,
  ),
  frontTeeth(),
  puff('M44 56Q50 53 56 56 54 62 50 63 46 62 44 56z', RED),
  paired(eye(34, 45, 5.4), flat(oval(22, 68, 8, 6), PINK, 0.7), line('M50 63Q48 71 40 68', 2, '#7c4020')),
);

/**
 * This has to be a function declaration, because hamster calls it further up while the module
 * loads; a const would not be set by then and would throw.
 */
function frontTeeth(): Layer {
  // The box spans x 45 to 55 and y 67 to 77, so the extra stroke from 50 67 to 50 77 splits it
  // into two teeth.
  const teeth = box(45, 67, 10, 10, 2);
  return group(flat(teeth, '#ffffff'), line(`${teeth}M50 67V77`, 1.3, '#a87a55'));
}
