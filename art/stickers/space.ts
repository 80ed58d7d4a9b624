/*
 * Builds the space stickers and two dark tiles, fireworks and matrix, as constant layers when the
 * module loads. Vehicles and heavenly bodies are drawn upright or level and then turned as a whole
 * around 50 50, which keeps their paths simple. Radar, bursts and digits are computed in loops
 * instead, with toward giving the point at an angle and distance from a centre.
 */
import { repeat } from '../brush/chance';
import {
  flat,
  group,
  line,
  marked,
  paired,
  plate,
  puff,
  raised,
  turned,
  wire,
  within,
  type Layer,
} from '../brush/enamel';
import { BLUE, GREEN, NIGHT, ORANGE, RED, STEEL, VIOLET, WHITE } from '../brush/glazes';
import { box, circle, oval, polyline, toward } from '../brush/outlines';
import { sparkle } from '../brush/trimmings';

/**
 * Upright, the rocket runs from y -8 to 110 and would not fit the square. Turned by 45 degrees,
 * its tip, 58 from the centre, lies only 41 across and 41 up, so it fits.
 */
export const rocket = turned(
  45,
  50,
  50,
  puff('M39 76H61Q65 94 50 110 35 94 39 76z', ORANGE, 0.3),
  flat('M44 76H56Q58 88 50 98 42 88 44 76z', '#ffee8a'),
  paired(puff('M36 46Q16 60 20 86L39 72z', RED)),
  plate(box(38, 70, 24, 10, 3), STEEL),
  raised(marked('M50-8C72 10 74 46 64 74H36C26 46 28 10 50-8z', WHITE, flat('M20-10H80V16Q50 10 20 16z', RED))),
  puff(circle(50, 35, 12), STEEL),
  puff(circle(50, 35, 8.4), BLUE),
  wire('M50 58V80', 4.5, '#f03a4a'),
);

export const ufo = turned(
  -12,
  50,
  50,
  flat('M38 58H62L78 93Q50 99 22 93z', ['#c8ff8a', '#4fe0a0'], 0.75),
  puff(oval(50, 59, 20, 9), GREEN),
  puff(oval(50, 48, 47, 15), ['#e6ecf8', '#7d8cc0']),
  puff('M28 40C28 6 72 6 72 40Q50 49 28 40z', ['#9ff0ff', '#2f9df0']),
  puff(circle(17, 49, 3.6) + circle(38, 55, 4) + circle(62, 55, 4) + circle(83, 49, 3.6), '#ffc928'),
);

/**
 * The ring is drawn twice: whole behind the globe, then again in front but only below y 52, so it
 * seems to pass around. Both ovals need the same numbers, or the halves no longer join.
 */
export const planet = turned(
  -22,
  50,
  50,
  wire(oval(50, 51, 46, 13), 7, VIOLET),
  raised(
    marked(
      circle(50, 50, 32),
      ['#ffd36b', '#ff8a3d'],
      line('M16 30Q50 42 84 30M16 68Q50 82 84 68', 5, '#e0582b', 0.45),
      line('M16 42Q50 54 84 42', 4, '#fff3cf', 0.6),
    ),
  ),
  within(box(-10, 52, 120, 50), wire(oval(50, 51, 46, 13), 7, VIOLET)),
);

export const blackhole = turned(
  -18,
  50,
  50,
  puff(circle(50, 50, 40), ['#7a3df0', '#34177f'], 0.3),
  flat(circle(50, 50, 32), ['#ff7ad1', '#ff8a3d']),
  flat(circle(50, 50, 27.5), '#ffe9a8'),
  flat(circle(50, 50, 24.5), '#0b0618'),
  flat('M0 52Q14 44 26 46 50 58 74 46 86 44 100 52 50 74 0 52z', ['#ffb347', '#ff5fa8']),
  flat('M10 52Q50 61 90 52 50 66 10 52z', '#fffbe6'),
);

/**
 * The nine wedges all end at -40 degrees, where the beam lies, and start at -48, -57 and so on to
 * -120. They pile up near the beam, which makes the glow fade behind it. The arc radius must equal
 * the distance 38 used for its end points.
 */
export const radar = group(
  plate(circle(50, 50, 46), STEEL),
  flat(circle(50, 50, 38), ['#06332c', '#0b5a43']),
  ...repeat(9, (step) =>
    flat(`M50 50L${toward([50, 50], -48 - 9 * step, 38)}A38 38 0 0 1 ${toward([50, 50], -40, 38)}z`, '#4dffa6', 0.11),
  ),
  line(`${circle(50, 50, 13)}${circle(50, 50, 26)}M12 50H88M50 12V88`, 1.5, '#4dffa6', 0.6),
  line(polyline([[50, 50], toward([50, 50], -40, 37)]), 3.2, '#d6ffe6'),
  puff(circle(33, 66, 4.6) + circle(69, 61, 3.4), '#ffe566'),
);

/**
 * The parts stay within size: at size 30 the rays run from 9.6 to 22.2, and the dots, set between
 * the rays, reach 27.6 + 2.25 = 29.85.
 */
function burst(x: number, y: number, size: number, colour: string): Layer {
  const rays = repeat(12, (at) => polyline([0.32, 0.74].map((share) => toward([x, y], 30 * at, size * share))));
  const tips = repeat(12, (at) => circle(...toward([x, y], 30 * at + 15, size * 0.92), size * 0.075));
  return group(line(rays.join(''), size * 0.12, colour), flat(tips.join(''), '#ffffff'), sparkle(x, y, size * 0.24));
}

/**
 * Spans 6 to 94 both ways. It is a constant, so it must stay above the motifs that use it.
 */
const TILE = box(6, 6, 88, 88, 20);

export const fireworks = group(
  plate(TILE, NIGHT),
  line('M34 90Q34 74 39 64', 2, '#ffd23f', 0.7),
  burst(41, 41, 30, '#ffd23f'),
  burst(71, 70, 19, '#ff6fb5'),
  burst(77, 24, 11, '#5ee7ff'),
  sparkle(21, 78, 6, '#5ee7ff'),
);

/** Four columns of falling ones and zeros, each brightest at its lowest digit. */
function digitRain(): Layer[] {
  return ['101', '0110', '10', '1001'].flatMap((digits, column) =>
    digits.split('').map((digit, row) => {
      const [x, y] = [23 + 18 * column, 23 + 18 * row];
      const last = row === digits.length - 1;
      // The stem of the one is 11.6 tall and centred on y, to match the zero's height of 11.2.
      const outline = digit === '0' ? oval(x, y, 3.8, 5.6) : `M${x - 2.6} ${y - 3.4}l3.4-2.4v11.6`;
      // The strength grows down the column and ends at exactly 1: for '101' it is 2/4, 3/4 and
      // 4/4, for '10' 2/3 and 3/3.
      return line(outline, 3, last ? '#e2ffe9' : '#2cf57c', (row + 2) / (digits.length + 1));
    }),
  );
}

export const matrix = group(plate(TILE, ['#11492f', '#06261a']), ...digitRain());
