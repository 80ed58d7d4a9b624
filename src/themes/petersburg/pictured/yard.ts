/**
 * Draws what moves in the pictured courtyard: rain in the puddles, strings of lights and a flood. Everything is
 * computed from the time and the weather, so nothing is stored between two frames.
 */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, lerp } from '../../scene/colours';
import { fillDisc, createFadingStops, fillGlow, rgba, drawAsLight } from '../../stage/canvas';
import { fillPolygon, strokePolyline, drawRing, createScrambledRandom } from '../life/strokes';
import type { CityFrame } from '../scene';
import { PUDDLES, YARD } from './anchors';
import type { CityCamera, ProjectedPoint } from './fit';

/** The z of each string of lights, and the height of its two ends, in metres. */
const STRINGS = [
  [-6.5, 5],
  [-3, 6.6],
  [1, 5.6],
] as const;
/**
 * How far the middle of a string hangs below its ends, in metres.
 */
const SAG = 0.95;
const WARM = '255, 214, 150';
const FESTIVE = ['255, 90, 100', '255, 210, 80', '120, 230, 150', '110, 170, 255', '255, 150, 220'];

function drawPuddles({ pen, cur: { rain }, t }: CityFrame, { P }: CityCamera): void {
  for (const [j, [x, z, wide, deep]] of PUDDLES.entries()) {
    const [left, top] = P([x, 0, z]);
    const across = Math.abs(P([x + wide, 0, z])[0] - left);
    const down = Math.abs(P([x, 0, z + deep])[1] - top) + 0.5;
    for (let i = 0; i < 4; i++) {
      // The whole part of `age` numbers a ring's life and the fraction is its progress. With `t`
      // 10 and `rain` 0.6, ring 1 of puddle 0 has age 20.27: seed 627, 27% grown. The seed holds
      // for a whole life, so the ring moves to a new place only once it has faded out.
      const age = t * (1.4 + rain) + 0.27 * i + 0.13 * j;
      const random = createScrambledRandom(Math.floor(age) * 31 + 7 * i + j);
      const radius = 1 + (age % 1) * Math.max(3, 0.25 * across);
      const colour = rgba('220, 230, 240', (0.3 + 0.35 * rain) * (1 - (age % 1)));
      const [aside, nearer] = [(random() - 0.5) * 1.4 * across, (random() - 0.5) * 1.2 * down];
      drawRing(pen, colour, left + aside, top + nearer, radius, radius * Math.max(0.2, down / Math.max(1, across)));
    }
  }
}

function bulbsOf({ P }: CityCamera, z: number, ends: number): ProjectedPoint[] {
  // The 17 bulbs start at the left wall and span 16 × 0.55 = 8.8 m, so count and spacing must
  // change together with `YARD.side`. The sag is a parabola: zero at `x` = ±`YARD.side`, full at
  // `x` = 0.
  return Array.from({ length: 17 }, (_, i) => {
    const x = 0.55 * i - YARD.side;
    return P([x, ends - SAG * (1 - (x / YARD.side) ** 2), z]);
  });
}

function drawGarland({ pen, scene: { lit, light }, cur, t }: CityFrame, cam: CityCamera): void {
  const golden = cur.gold > 0.4;
  for (const [string, [z, ends]] of STRINGS.entries()) {
    const bulbs = bulbsOf(cam, z, ends);
    strokePolyline(pen, 'rgba(20, 20, 22, 0.7)', 0.8, ...bulbs.flatMap(([x, y]) => [x, y]));
    // Unlit bulbs are plain pale dots without glow; golden weather lights the strings even by day.
    if (!golden && lit <= 0.3) {
      pen.fillStyle = 'rgba(235, 235, 225, 0.7)';
      for (const [x, y, perMetre] of bulbs) fillDisc(pen, x, y + 1, clamp(0.08 * perMetre, 0.8, 2));
      continue;
    }
    drawAsLight(pen, light, () => {
      for (const [i, [x, y, perMetre]] of bulbs.entries()) {
        const colour = golden ? (FESTIVE[(i + string) % FESTIVE.length] ?? WARM) : WARM;
        // Festive bulbs swing between 0.1 and 1, out of step with their neighbours, and never go
        // fully dark.
        const strength = golden ? 0.55 + 0.45 * Math.sin(3 * t + 1.7 * i + string) : 0.8 * lit;
        fillGlow(pen, x, y, 0, clamp(0.5 * perMetre, 2, 9), createFadingStops(colour, strength));
      }
    });
  }
}

function drawFlood({ pen, scene: { width, height }, cur: { flood }, t }: CityFrame, { P, eye }: CityCamera): void {
  // Water height in metres: 0.176 at the 0.02 threshold in `drawYard`, 1.45 at a flood of 1.
  const level = 0.15 + 1.3 * flood;
  // Smaller z is farther away, so this keeps the near edge 1.2 m in front of the eye, where it can
  // still be projected.
  const near = eye[2] - 1.2;
  const corner = (side: number, z: number): number[] => P([side * YARD.side, level, z]).slice(0, 2);
  const [left, right] = [P([-YARD.side, level, YARD.back]), P([YARD.side, level, YARD.back])];
  const far = Array.from({ length: 13 }, (_, step) => {
    const x = lerp(left[0], right[0], step / 12);
    return [x, lerp(left[1], right[1], step / 12) - 1.6 * Math.sin(0.08 * x + 2.4 * t)];
  });
  const top = Math.min(left[1], right[1]);
  const water = createDownwardGradient(pen, top, height, [0, 'rgba(70, 96, 118, 0.86)'], [1, 'rgba(14, 26, 40, 0.94)']);
  // The points run round the outline: far edge left to right, right side, below the window, left
  // side. Another order would make the edges cross.
  fillPolygon(
    pen,
    water,
    ...far.flat(),
    ...corner(1, near),
    width + 50,
    height + 50,
    -50,
    height + 50,
    ...corner(-1, near),
  );
  for (let j = 0; j < 26; j++) {
    const age = 1.4 * t + 0.173 * j;
    const random = createScrambledRandom(Math.floor(age) * 53 + j);
    // For an eye at z 7.6, `near` is 6.4 and the rings lie between z -9.5 and 4.9.
    const [x, y, perMetre] = P([(random() - 0.5) * 8.4, level, -9.5 + random() * (near + 8)]);
    const radius = perMetre * (0.15 + 0.5 * (age % 1));
    if (y < height) drawRing(pen, rgba('220, 235, 245', 0.45 * flood * (1 - (age % 1))), x, y, radius, 0.3 * radius);
  }
}

export function drawYard(frame: CityFrame, cam: CityCamera): void {
  if (frame.cur.rain > 0.05) drawPuddles(frame, cam);
  drawGarland(frame, cam);
  // Drawn last, so that the water covers the puddles.
  if (frame.cur.flood > 0.02) drawFlood(frame, cam);
}
