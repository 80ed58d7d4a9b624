/** Draws what moves in the drawn courtyard and on the drawn avenue. */
import { createDownwardGradient, lerp } from '../../scene/colours';
import { fillDisc, createFadingStops, fillGlow, rgba, drawAsLight } from '../../stage/canvas';
import type { CityFrame } from '../scene';
import type { DrawnView } from '../drawn-city';
import { fillRectangle, fillPolygon, drawRing, createScrambledRandom, createWaveLine } from './strokes';
import type { CityLife } from './world';

/**
 * The order matters: the flood comes last, so that its water covers the patch of sunlight and the
 * rings.
 */
function drawYard(
  { pen, scene, cur: { sun, rain, flood }, t }: CityFrame,
  { top, ground, br }: Required<DrawnView>['yard'],
): void {
  const { width, height } = scene;
  if (sun > 0.05) {
    const patch = [width, 0.05 * height, width, 0.62 * height, br, lerp(top, ground, 0.55), br, lerp(top, ground, 0.1)];
    drawAsLight(pen, scene.light, () => fillPolygon(pen, rgba('255, 214, 140', 0.18 * sun), ...patch));
  }
  // The seed changes six times a second. Within each sixth the rings keep their places, and then
  // they appear elsewhere.
  const random = createScrambledRandom(Math.floor(6 * t));
  const rings = rain > 0.05 ? 6 : 0;
  for (let i = 0; i < rings; i++) {
    // A radius grows from 2 to just under 10 in one second and starts again. The term `3 * i`
    // shifts the rings against each other, so that they differ in size.
    const radius = 2 + ((8 * t + 3 * i) % 8);
    const [x, y] = [width * (0.3 + 0.45 * random()), height * (0.83 + 0.12 * random())];
    drawRing(pen, rgba('220, 230, 240', 0.35 * rain), x, y, 1.8 * radius, 0.4 * radius);
  }
  if (flood <= 0.02) return;
  // The water rises from the window's lower edge. With the ground at 700 and a height of 900, it
  // stands at 810 for a flood of 0.5 and at 720 for a flood of 1.
  const level = ground + (height - ground) * (1 - 0.75 * flood) - 30 * flood;
  const water = createDownwardGradient(pen, level, height, [0, 'rgba(70, 96, 118, 0.8)'], [1, 'rgba(16, 28, 42, 0.9)']);
  // The wave runs from left to right, and the two lower corners then close the shape.
  fillPolygon(
    pen,
    water,
    ...createWaveLine(width, 10, (x) => level + 3 * Math.sin(0.05 * x + 2.2 * t)),
    width + 10,
    height,
    0,
    height,
  );
}

function drawCars(
  { pen, scene: { width, height, lit } }: CityFrame,
  { vx, hy }: Required<DrawnView>['road'],
  cars: CityLife['cars'],
): void {
  // Distant cars come first, so that nearer ones cover them. `toSorted` leaves the order of the
  // world's own list alone.
  for (const { place, v, lane } of cars.toSorted((a, b) => a.place - b.place)) {
    // Squaring gives perspective: a car at place 0.5 has come only a quarter of the way down from
    // the horizon, and it seems to speed up as it gets nearer.
    const near = place ** 2;
    // `vx` is the x of the road's far point, not a speed. The sign of `v` puts oncoming cars to
    // the right of it and departing ones to the left.
    const x = vx + Math.sign(v) * width * lane * near * 1.6;
    const y = lerp(hy, height, near);
    const size = 0.6 + 9 * near;
    if (v > 0 && lit > 0.2) fillGlow(pen, x, y, 0, 8 * size, createFadingStops('255, 240, 200', 0.18 * lit));
    fillRectangle(pen, 'rgba(12, 14, 18, 0.85)', x - 2.2 * size, y - 1.3 * size, 4.4 * size, 1.4 * size);
    // Oncoming cars show pale headlights, departing ones red tail lights.
    pen.fillStyle = rgba(v > 0 ? '255, 246, 210' : '255, 60, 50', 0.35 + 0.65 * lit);
    for (const side of [-1.5, 1.5]) fillDisc(pen, x + side * size, y - size / 2, 0.42 * size);
  }
}

export function drawGround(frame: CityFrame, { yard, road }: DrawnView, { cars }: CityLife): void {
  if (yard) drawYard(frame, yard);
  if (road) drawCars(frame, road, cars);
}
