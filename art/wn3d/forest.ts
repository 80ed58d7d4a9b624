// The things in the winter pictures: fir trees, snowdrifts, mountains and a cabin.
import { getCloudNoise, noise, repeat, type Chance } from '../brush/chance';
import { mixColours } from '../brush/colour';
import { box, circle, oval, polygon, star, type Point } from '../brush/outlines';
import { drawAsLight, drawBlurred, type CanvasContext } from '../brush/paper';
import {
  drawAt,
  createGradient,
  drawClipped,
  createDownwardGradient,
  fillOutline,
  fillGlow,
  strokeOutline,
} from '../brush/strokes';

export interface Weather {
  needles: string;
  snow: string;
  snowShade: string;
  /** The colour into which distant things fade. */
  haze: string;
  /** How far the tops of trees bend to the right, as a share of their height. */
  wind: number;
}

/** Draws a fir tree branch by branch from the bottom up, each with snow on it. The light comes from the right. */
export function paintFir(
  pen: CanvasContext,
  foot: Point,
  height: number,
  distance: number,
  weather: Weather,
  random: Chance,
): void {
  // Every colour of the tree passes through here, so `distance` fades the whole tree evenly: 0
  // keeps the colour, and larger shares bring it nearer to the haze.
  const hazy = (colour: string): string => mixColours(colour, weather.haze, distance);
  const whorls = height > 70 ? 13 : 7;
  // Inside, the foot is the origin and 100 units are the tree's height, so all the numbers below
  // hold for a tree of any size.
  drawAt(pen, foot, height / 100, () => {
    strokeOutline(pen, 'M0 0V-20', 3.4, hazy('#1a1420'));
    // A solid core keeps the background from showing between the needles. Its tip moves by half
    // the full bend because at height 76 the formula for the trunk below gives nearly the same
    // shift.
    fillOutline(pen, `M-20 -9L${weather.wind * 50} -76 20-9z`, hazy(weather.needles));
    for (let whorl = 0; whorl < whorls; whorl++) {
      const up = whorl / (whorls - 1);
      // From bottom to top the height goes from 22 to 98 and the reach from 30.5 to 3.5. The bend
      // grows with the square, so at a wind of 0.13 the middle shifts by 3.25 and the top by 13.
      const [x, y, reach] = [weather.wind * 100 * up * up, -22 - 76 * up, 3.5 + 27 * (1 - up)];
      // The sign is the direction and the size is the length. Long outer branches come first and
      // the short ones last, so those that point toward the viewer cover the trunk.
      for (const side of [-1, 1, -0.62, 0.6, -0.22, 0.2]) {
        const dx = side * reach * random.between(0.82, 1.1) + weather.wind * reach * 1.4;
        const dy = 5 + reach * (0.42 - 0.14 * Math.abs(side)) + random.between(-1, 1.5);
        // The sine reaches its peak at about 0.9 of the way, so a branch sags along its length and
        // levels off at the tip.
        const spine = (along: number): Point => [x + dx * along, y + dy * Math.sin(along * 1.75)];
        const girth = 1.2 + reach * 0.11;
        const needles = repeat(
          26,
          (step) =>
            `M${spine(0.1 + step / 28)}l${side * 1.6 + random.between(-1.5, 1.5)} ${girth * random.between(0.7, 1.5)}`,
        );
        strokeOutline(pen, `M${x} ${y}V${y + 9}${needles.join('')}`, 1.1, hazy(weather.needles));
        // Paints the snow as nine lumps along the branch, from 0.36 to 0.96 of its length. A lift
        // of 0.5 raises them by half their size and flattens them by a quarter, so the shaded
        // layer shows beneath the bright one.
        const load = (lift: number): string =>
          repeat(9, (step) => {
            const [lumpX, lumpY] = spine(0.36 + step * 0.075);
            // The sine makes the load thickest at the fifth lump and about a third of that at both
            // ends.
            const size = girth * (0.14 + 0.27 * Math.sin((step + 1) / 3.2));
            return oval(lumpX, lumpY - lift * size, size * 1.5, size * (1 - lift / 2));
          }).join('');
        // Here `side` acts as the light. At 1 the upper layer is pure snow colour, while at -1 it
        // holds only a tenth of it, and the lower layer there takes more of the needles' colour.
        fillOutline(pen, load(0), hazy(mixColours(weather.snowShade, weather.needles, 0.25 - 0.2 * side)));
        fillOutline(pen, load(0.5), hazy(mixColours(weather.snowShade, weather.snow, 0.55 + 0.45 * side)));
      }
    }
  });
}

/**
 * The first colour is listed twice and so has two of the six chances.
 */
const BULBS = ['#ffd166', '#ff5c6c', '#ffe9b8', '#62b6ff', '#ffd166', '#5ce1a8'];

/**
 * Uses the same foot and scale as paintFir, but no bend, so the lights fit only a tree that stands
 * straight.
 */
export function paintFirLights(pen: CanvasContext, foot: Point, height: number, random: Chance): void {
  drawAt(pen, foot, height / 100, () =>
    drawAsLight(pen, () => {
      fillGlow(pen, [0, -42], [52, 64], '#ffa03c', 0.17);
      fillGlow(pen, [0, 1], [64, 11], '#ffb45a', 0.55);
      // The strings hold 9 bulbs at the bottom down to 4 at the top, so the division by `bulbs -
      // 1` below never meets zero.
      for (let string = 0; string < 6; string++) {
        const bulbs = 9 - string;
        for (let bulb = 0; bulb < bulbs; bulb++) {
          const along = (2 * bulb) / (bulbs - 1) - 1;
          // The lowest string spans 25 units to each side. Its middle is at -17, its left end at
          // -16.5 and its right end at -23.5, before up to one unit of random shift, so it climbs
          // to the right in a slack curve.
          const place: Point = [
            along * (25 - 4 * string),
            -17 - 13 * string - 3.5 * along - 3 * along * along + random(),
          ];
          const colour = random.pick(BULBS);
          fillGlow(pen, place, [5.5, 5.5], colour, 0.85);
          fillOutline(pen, circle(...place, 0.95), colour);
        }
      }
      fillGlow(pen, [0, -101], [20, 20], '#ffd98a', 0.85);
      fillOutline(pen, star(0, -101, 5, 2.1), '#ffeeb0');
    }),
  );
}

/**
 * Points run from x -4 to 724, and each takes the height computed for a place 4 units further
 * right.
 */
const skyline = (height: (x: number) => number): Point[] => repeat(365, (step) => [2 * step - 4, height(2 * step)]);
const below = (line: Point[]): string => polygon([...line, [730, 460], [-4, 460]]);

/**
 * The two waves move the crest by at most 1.35 times the swell around `y`. A different seed shifts
 * their phase, so drifts behind one another do not run parallel.
 */
export function paintDrift(pen: CanvasContext, y: number, swell: number, seed: number, colours: string[]): void {
  const crest = skyline((x) => y + swell * (Math.sin(x / 120 + seed) + 0.35 * Math.sin(x / 47 + 2 * seed)));
  fillOutline(pen, below(crest), createDownwardGradient(pen, y - swell, y + 46, colours));
}

/** A range whose slopes toward the right catch the light. */
export function paintMountains(
  pen: CanvasContext,
  foot: number,
  peaks: Point[],
  [light, shade, haze]: [string, string, string],
): void {
  for (const [peakX, height] of peaks) {
    // The roughness is limited by the distance from the peak, so it vanishes at the summit, which
    // keeps its exact height.
    const rough = (x: number): number => (getCloudNoise(x / 22 + peakX, 1) - 0.5) * Math.min(26, Math.abs(x - peakX));
    // The sides fall 0.62 for each unit across, so a peak 88 high meets the foot line about 142
    // units away.
    const outline = below(skyline((x) => foot - height + Math.abs(x - peakX) * 0.62 + rough(x)));
    fillOutline(pen, outline, createDownwardGradient(pen, foot - height, foot, [shade, haze]));
    // The ridge starts 4 units left of the given peak because the skyline is shifted by that much.
    // It drops 4 units a step and wanders more widely the lower it gets.
    const ridge = repeat(30, (step): Point => [
      peakX - 4 + (noise(step / 2.2, peakX) - 0.6) * step * 2.6,
      foot - height + step * 4,
    ]);
    // This covers everything to the right of the ridge, far beyond the slope, so the clip to the
    // mountain's outline is what gives the lit side its shape.
    const sunny = polygon([[peakX - 4, 0], ...ridge, [730, 460], [730, 0]]);
    drawClipped(pen, outline, () =>
      fillOutline(pen, sunny, createDownwardGradient(pen, foot - height, foot, [light, haze])),
    );
  }
}

export function paintCabin(pen: CanvasContext, foot: Point, scale: number, weather: Weather): void {
  drawAt(pen, foot, scale, () => {
    // Smoke comes first so that the chimney covers its start. Its far end drifts 16 units in still
    // air and 68 at a wind of 0.13.
    drawBlurred(pen, 3, () =>
      strokeOutline(pen, `M17-56q${4 + weather.wind * 150}-14 ${16 + weather.wind * 400}-24`, 7, '#c8d8f044'),
    );
    fillOutline(pen, box(12, -54, 9, 20), '#3b3040');
    fillOutline(
      pen,
      'M-34 0V-22L-12-42 10-22H40V0z',
      createGradient(pen, [-34, 0], [40, 0], ['#5a3a2c', '#4a2f28', '#2c1f26']),
    );
    strokeOutline(pen, repeat(5, (log) => `M-35 ${-2 - 4.6 * log}H41`).join(''), 0.8, '#1c121a');
    fillOutline(
      pen,
      'M-12-46H24Q36-34 47-21 30-17 12-20z',
      createDownwardGradient(pen, -46, -18, [weather.snow, weather.snowShade]),
    );
    // The same stroke adds a thick edge of snow to the roof and a cap to the chimney.
    strokeOutline(pen, 'M-39-20-12-44 13-21M11-55H22', 5, weather.snow);
    for (const [x, y, size] of [
      [-25, -18, 11],
      [-6, -18, 11],
      [20, -15, 9],
      [-15, -33, 6],
    ] as const) {
      fillOutline(pen, box(x, y, size, size, 0.6), createDownwardGradient(pen, y, y + size, ['#ffe9b0', '#ffab47']));
      strokeOutline(pen, `M${x + size / 2} ${y}v${size}M${x} ${y + size / 2}h${size}`, 0.9, '#4a2a1c');
      drawAsLight(pen, () => fillGlow(pen, [x + size / 2, y + size / 2], [size * 2.2, size * 2.2], '#ff9d3c', 0.4));
    }
    // The bank of snow hides the foot of the walls, so the warm light has to come after it to fall
    // on the snow.
    fillOutline(pen, 'M-46 3Q-30-5-10-1T48 1Q0 9-46 3z', weather.snowShade);
    drawAsLight(pen, () => fillGlow(pen, [-6, 7], [62, 11], '#ff9d3c', 0.55));
  });
}
