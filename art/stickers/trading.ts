/*
 * Builds the stickers about markets, gains and losses as constant layers when the module loads.
 * Repeated parts such as candles, reels and steps come from a function of their position, and the
 * diamond and coin are borrowed from the treasures and scaled with placed, so a change there shows
 * here too. Shapes are listed from back to front.
 */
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
  type Glaze,
  type Layer,
} from '../brush/enamel';
import { BLUE, BROWN, CREAM, GOLD, GREEN, ICE, INK, NIGHT, RED, STEEL, VIOLET, WHITE } from '../brush/glazes';
import { box, circle, oval } from '../brush/outlines';
import { coin, diamond } from './treasures';

const risingArrow = raised(
  group(line('M20 72 39 50 53 62 74 34', 9, '#22bf5e'), blunt('M62 27 83 21 82 43z', 4, '#22bf5e')),
);

export const chart = group(
  raised(
    marked(box(6, 6, 88, 88, 20), WHITE, line('M28 6V94M50 6V94M72 6V94M6 28H94M6 50H94M6 72H94', 1.4, '#b5c6e2')),
    0.2,
  ),
  risingArrow,
);

/**
 * Top and height change by the same 11, so the steps share one floor: 74 + 19 and 41 + 52 both
 * give 93.
 */
export const trader = group(
  ...repeat(4, (at) => raised(flat(box(8 + 22 * at, 74 - 11 * at, 18, 19 + 11 * at, 4), BLUE), 0.5)),
  raised(group(line('M10 56 33 33 48 43 74 18', 9, '#3fd467'), blunt('M64 9 88 6 84 30z', 4, '#3fd467'))),
);

/**
 * Here x is the middle of the candle, and top and height belong to the body; the wick sticks out
 * 12 at both ends. The first candle has its body at y 48 to 82 and its wick at 36 to 94, so leave
 * that room in the square.
 */
const candle = (x: number, top: number, height: number, glaze: Glaze): Layer =>
  raised(flat(box(x - 2.5, top - 12, 5, height + 24, 2.5) + box(x - 11.5, top, 23, height, 4), glaze), 0.6);

export const candles = group(candle(19, 48, 34, GREEN), candle(50, 36, 27, RED), candle(81, 17, 42, GREEN));

/**
 * The handle starts at 62 62, about 30 from the lens centre and thus under the glass of radius 31,
 * so it must come before the glass and rim.
 */
export const magnifier = group(
  wire('M62 62 74 74', 9, STEEL),
  wire('M73 73 87 87', 15, BROWN),
  puff(circle(41, 41, 31), ICE),
  line('M22 51 35 37 45 46 59 30', 5, '#1b5be0'),
  wire(circle(41, 41, 32), 8.5, GOLD),
);

export const diamondHands = group(
  placed(17, -3, 0.66, diamond),
  paired(
    puff('M47 86V74Q46 66 36 61L27 54Q21 52 22 58L29 67 17 58 13 42Q8 36 5 43L6 64Q12 78 26 86z', [
      '#ffd2a6',
      '#f2a56b',
    ]),
    plate(box(23, 84, 26, 11, 3), BLUE),
  ),
);

/**
 * The torn edge takes six steps of 6 to the left, from x 50 back to 14, where the sheet began, so
 * the closing line runs straight up.
 */
export const paperRoll = group(
  raised(flat('M30 12H68V74H30A21 31 0 0 1 30 12z', WHITE), 0.7, 0.3),
  raised(flat('M14 40Q16 12 32 12H66Q50 16 50 44V92l-6-4-6 5-6-5-6 5-6-5-6 4z', WHITE), 0.3, 0.3),
  line('M18 60h4M27 60h4M36 60h4M44 60h3', 1.6, '#93a5c4'),
  plate(oval(70, 43, 21, 31), ['#eef3fb', '#c3d0e6']),
  line(oval(70, 43, 14.5, 22), 1, '#a5b6d2'),
  flat(oval(70, 43, 8, 12.5), ['#5e3a22', '#c4935c']),
);

const reel = (x: number): Layer =>
  group(
    flat(box(x, 35, 18, 28, 3), ['#b9c6dc', '#ffffff', '#ffffff', '#b9c6dc']),
    line(`M${x + 4.5} 42h9l-6 15`, 3.6, '#e01a3c'),
  );

/**
 * The reels start at x 15, 35 and 55 and are 18 wide, ending at 73. That leaves 4 on either side
 * of the window, which spans 11 to 77.
 */
export const slotMachine = group(
  wire('M80 64Q91 64 91 54V30', 4.5, STEEL),
  puff(circle(91, 26, 6.5), RED),
  puff('M20 22Q44-6 68 22z', GOLD),
  plate(box(6, 19, 76, 70, 11), RED),
  plate(box(11, 30, 66, 38, 6), GOLD),
  ...repeat(3, (at) => reel(15 + 20 * at)),
  flat(box(28, 74, 32, 6, 3), '#6f0c22'),
  plate(box(3, 85, 82, 9, 4), GOLD),
);

/**
 * The right half turns about a point near the lower tips, so the crack opens mostly at the top.
 */
export const liquidated = group(
  raised(blunt('M11 15H47L40 32 52 44 44 58 49 84z', 7, RED), 0.5),
  turned(7, 52, 90, raised(blunt('M55 16H85L54 87 53 60 62 44 49 31z', 7, ['#f0405a', '#b80f35']), 0.5)),
);

/** A coin planted in a heap that smells. */
export const dung = group(
  line('M14 44Q7 36 14 29T14 14M27 27Q21 21 27 15T27 5', 3.4, GREEN),
  turned(18, 72, 32, placed(49, 9, 0.48, coin)),
  puff(box(7, 68, 86, 25, 12.5), BROWN),
  puff(box(18, 49, 64, 25, 12.5), BROWN),
  puff('M40 55C26 55 28 38 40 35 48 32 50 26 46 19 58 21 65 30 63 38 72 44 70 55 58 55z', BROWN),
);

const MASK = 'M22 20Q50 30 78 20C84 56 72 86 50 88 28 86 16 56 22 20z';

/**
 * The second mask lies over the first and leans the other way; both are cut from MASK, so they
 * differ only in colour, size and face.
 */
export const masks = group(
  placed(
    28,
    17,
    0.84,
    turned(
      14,
      50,
      50,
      puff(MASK, VIOLET),
      paired(flat('M30 50Q34 40 45 41 42 52 30 50z', INK)),
      flat('M37 75Q50 54 63 75 50 69 37 75z', INK),
    ),
  ),
  placed(
    -11,
    -6,
    0.86,
    turned(
      -14,
      50,
      50,
      puff(MASK, GOLD),
      paired(flat('M29 48Q37 35 46 48 37 44 29 48z', INK)),
      flat('M33 60Q50 66 67 60 62 78 50 78T33 60z', INK),
    ),
  ),
);

/** A pit, and a coin that falls into it. */
export const pit = group(
  plate(oval(50, 67, 47, 26), ['#8e9cc0', '#56608c']),
  flat(oval(50, 67, 39, 19.5), NIGHT),
  flat(oval(50, 72, 34, 14.5), '#07040f'),
  line('M36 6V16M52 3V11M68 8V18', 3, CREAM),
  turned(22, 52, 48, placed(26, 22, 0.52, coin)),
);
