/** Draws the flood on Palace Square and Nevsky Avenue when the city is painted from pictures. */
import { createDownwardGradient } from '../../scene/colours';
import { rgba } from '../../stage/canvas';
import { fillRectangle, drawRing, createScrambledRandom } from '../life/strokes';
import type { CityFrame } from '../scene';

const sheen = (alpha: number): string => rgba('190, 205, 225', alpha);

export function drawStreetFlood({ pen, scene: { width, height, horizon }, cur: { flood }, t }: CityFrame): void {
  if (flood < 0.02) return;
  const depth = height - horizon;
  // The water starts fully transparent at the horizon, so the flood has no hard upper edge.
  const water = createDownwardGradient(
    pen,
    horizon,
    height,
    [0, rgba('70, 96, 122', 0)],
    [0.12, rgba('70, 96, 122', 0.38 * flood)],
    [1, rgba('12, 22, 36', 0.7 * flood)],
  );
  fillRectangle(pen, water, 0, horizon, width, depth);
  fillRectangle(
    pen,
    createDownwardGradient(pen, horizon, horizon + 0.18 * depth, [0, sheen(0.22 * flood)], [1, sheen(0)]),
    0,
    horizon,
    width,
    0.18 * depth,
  );
  for (let j = 0; j < 46; j++) {
    // The whole part of `age` numbers a ring's current life, and the fraction is its progress. A
    // life lasts 1 / 1.3 ≈ 0.77 seconds, and 0.137 staggers the rings.
    const age = 1.3 * t + 0.137 * j;
    // The seed stays the same for a whole life, so the ring keeps its place between frames.
    // Because `j` stays below 97, no two rings share a seed.
    const random = createScrambledRandom(Math.floor(age) * 97 + j);
    // Squaring crowds the rings towards the horizon: a random 0.5 gives 0.28 of the depth.
    const below = depth * (0.04 + 0.96 * random() ** 2);
    const radius = (2 + 0.06 * below) * (0.3 + (age % 1));
    // The ring has faded out by the time its next life moves it elsewhere.
    const colour = rgba('220, 232, 245', 0.4 * flood * (1 - (age % 1)));
    drawRing(pen, colour, random() * width, horizon + below, radius, 0.3 * radius);
  }
}
