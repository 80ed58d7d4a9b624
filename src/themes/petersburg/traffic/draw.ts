/** Draws the traffic on the pictured avenue and behind the courtyard's arch, with the light of its lamps. */
import { clamp } from '../../../foundation/helpers';
import { downward } from '../../scene/colours';
import type { Point } from '../../scene/projection';
import { fading, glow, line, placed, rgba, shining } from '../../stage/brush';
import { block } from '../life/strokes';
import { YARD } from '../pictured/anchors';
import type { Camera } from '../pictured/fit';
import type { Frame } from '../scene';
import { inWorld, modelOf, NEAR_PLANE, outlineOf, type Vehicle } from './models';
import { type AvenueCar, fadeAt } from './roads';
import { drawVehicle, lampsOn, type Lighting } from './vehicle';

/** The direction of the sun in the avenue's pictures; `YARD_SUN` is that of the courtyard's. */
const NEVSKY_SUN: Point = [-0.65, 0.5, 0.25];
const YARD_SUN: Point = [-0.33, 0.9, 0.28];
const LAMPS = {
  back: { colour: '255, 60, 50', size: 0.5, toward: -1 },
  front: { colour: '255, 244, 214', size: 0.8, toward: 1 },
};
const STREET_SIDE = -16;

function lightingOf({ scene: { lit, variant }, cur }: Frame, [x, y, z]: Point): Lighting {
  const length = Math.hypot(x, y, z);
  const mode = lit > 0.55 ? 'night' : variant === 'dull' ? 'dull' : 'sun';
  return { mode, sun: [x / length, y / length, z / length], wet: cur.rain > 0.2, dark: cur.dark };
}

function shine(
  { pen, scene }: Frame,
  cam: Camera,
  vehicle: Vehicle,
  lighting: Lighting,
  end: keyof typeof LAMPS,
): void {
  if (!lampsOn(lighting)) return;
  const { lamps, halfLength } = modelOf(vehicle);
  const { colour, size, toward } = LAMPS[end];
  const [aside, up] = lamps[end];
  const alpha = lighting.mode === 'night' ? 0.75 : 0.25;
  const points = [-aside, aside].map((x) => inWorld(vehicle, [x, up, toward * (halfLength + 0.05)]));
  shining(pen, scene.light, () => {
    for (const [x, y, perMetre] of points.filter((point) => cam.D(point) >= NEAR_PLANE).map(cam.P)) {
      glow(pen, x, y, 0, clamp(perMetre * size, 1.5, 26), fading(colour, alpha));
      if (!lighting.wet) continue;
      const [wide, long] = [Math.max(1.6, 0.24 * perMetre), 3 * perMetre];
      const streak = downward(pen, y, y + long, [0, rgba(colour, 0.35 * alpha)], [1, rgba(colour, 0)]);
      block(pen, streak, x - wide / 2, y, wide, long);
    }
  });
}

function lightRoad({ pen, scene }: Frame, cam: Camera, car: Vehicle): void {
  const ahead: Point = [car.x, 0, car.z + 8];
  if (cam.D(ahead) < NEAR_PLANE) return;
  const [x, y, perMetre] = cam.P(ahead);
  const pool = (): void => glow(pen, 0, 0, 0, clamp(2.2 * perMetre, 3, 90), fading('255, 240, 210', 0.16));
  shining(pen, scene.light, () => placed(pen, x, y, 0, pool, 1, 0.35));
}

const farToNear = <Car extends Vehicle>(cars: readonly Car[]): Car[] => cars.toSorted((a, b) => a.z - b.z);

export function drawAvenue(frame: Frame, cam: Camera, cars: readonly AvenueCar[]): void {
  const { pen } = frame;
  const lighting = lightingOf(frame, NEVSKY_SUN);
  for (const car of farToNear(cars)) {
    if (car.wait || car.z > car.near) continue;
    pen.globalAlpha = fadeAt(car.z);
    drawVehicle(pen, cam, car, lighting);
    shine(frame, cam, car, lighting, car.away ? 'back' : 'front');
    if (!car.away && lighting.mode === 'night') lightRoad(frame, cam, car);
  }
  pen.globalAlpha = 1;
}

function archAt(z: number): Point[] {
  const vault = Array.from({ length: 13 }, (_, n): Point => [
    -1.5 * Math.cos((n * Math.PI) / 12),
    2.6 + 1.5 * Math.sin((n * Math.PI) / 12),
    z,
  ]);
  return [[-1.5, 0, z], ...vault, [1.5, 0, z]];
}

/** Draws the street behind the courtyard. It is visible only through the arch. */
export function drawStreet(frame: Frame, cam: Camera, cars: readonly Vehicle[]): void {
  if (cars.length === 0) return;
  const { pen } = frame;
  const lighting = lightingOf(frame, YARD_SUN);
  pen.save();
  for (const z of [YARD.back, STREET_SIDE]) {
    pen.beginPath();
    line(pen, ...outlineOf(cam, archAt(z)).flat());
    pen.clip();
  }
  for (const car of farToNear(cars)) {
    drawVehicle(pen, cam, car, lighting);
    for (const end of ['back', 'front'] as const) shine(frame, cam, car, lighting, end);
  }
  pen.restore();
}
