/**
 * Draws the vehicles on the pictured avenue and on the street behind the courtyard's arch, with the light of their
 * lamps.
 */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import { createFadingStops, fillGlow, addLine, drawAt, rgba, drawAsLight } from '../../stage/canvas';
import { fillRectangle } from '../life/strokes';
import { YARD } from '../pictured/anchors';
import type { CityCamera } from '../pictured/fit';
import type { CityFrame } from '../scene';
import { toCityPoint, getVehicleModel, NEAR_PLANE, projectOutline, type Vehicle } from './models';
import { type AvenueCar, getVehicleOpacity } from './roads';
import { drawVehicle, areLampsOn, type VehicleLighting } from './vehicle';

/** The directions toward the sun in the avenue's pictures and, as `YARD_SUN`, in the courtyard's pictures. */
const NEVSKY_SUN: Point3D = [-0.65, 0.5, 0.25];
const YARD_SUN: Point3D = [-0.33, 0.9, 0.28];
/**
 * `size` is the glow's radius in metres, and `toward` is the sign of z at that end of the vehicle.
 */
const LAMPS = {
  back: { colour: '255, 60, 50', size: 0.5, toward: -1 },
  front: { colour: '255, 244, 214', size: 0.8, toward: 1 },
};
const STREET_SIDE = -16;

/**
 * The sun's direction is scaled to length 1, because the constants above aren't exactly that long.
 */
function lightingOf({ scene: { lit, variant }, cur }: CityFrame, [x, y, z]: Point3D): VehicleLighting {
  const length = Math.hypot(x, y, z);
  // Night is tested first, so it wins over dull weather. The comparison is strict: 0.55, the most
  // that `getEveningLight` gives in a white night, isn't night yet.
  const mode = lit > 0.55 ? 'night' : variant === 'dull' ? 'dull' : 'sun';
  return { mode, sun: [x / length, y / length, z / length], wet: cur.rain > 0.2, dark: cur.dark };
}

function shine(
  { pen, scene }: CityFrame,
  cam: CityCamera,
  vehicle: Vehicle,
  lighting: VehicleLighting,
  end: keyof typeof LAMPS,
): void {
  if (!areLampsOn(lighting)) return;
  const { lamps, halfLength } = getVehicleModel(vehicle);
  const { colour, size, toward } = LAMPS[end];
  const [aside, up] = lamps[end];
  const alpha = lighting.mode === 'night' ? 0.75 : 0.25;
  // The model holds only the right lamp, so the left one is its mirror image. The 5 cm put the
  // glow just outside the body: a car's front lamps are at x = ±0.66, z = 2.3.
  const points = [-aside, aside].map((x) => toCityPoint(vehicle, [x, up, toward * (halfLength + 0.05)]));
  drawAsLight(pen, scene.light, () => {
    // Points closer than the near plane are dropped before `cam.P` projects them.
    for (const [x, y, perMetre] of points.filter((point) => cam.D(point) >= NEAR_PLANE).map(cam.P)) {
      // At 10 pixels per metre a front lamp's glow has a radius of 8. The limits keep distant
      // lamps visible and near ones from flooding the picture.
      fillGlow(pen, x, y, 0, clamp(perMetre * size, 1.5, 26), createFadingStops(colour, alpha));
      if (!lighting.wet) continue;
      // The reflection on a wet road starts at the lamp and fades out 3 m further down.
      const [wide, long] = [Math.max(1.6, 0.24 * perMetre), 3 * perMetre];
      const streak = createDownwardGradient(pen, y, y + long, [0, rgba(colour, 0.35 * alpha)], [1, rgba(colour, 0)]);
      fillRectangle(pen, streak, x - wide / 2, y, wide, long);
    }
  });
}

function lightRoad({ pen, scene }: CityFrame, cam: CityCamera, car: Vehicle): void {
  // Adding 8 to z is ahead only for cars that drive toward the viewer, so `drawAvenue` calls this
  // just for them.
  const ahead: Point3D = [car.x, 0, car.z + 8];
  if (cam.D(ahead) < NEAR_PLANE) return;
  const [x, y, perMetre] = cam.P(ahead);
  const pool = (): void =>
    fillGlow(pen, 0, 0, 0, clamp(2.2 * perMetre, 3, 90), createFadingStops('255, 240, 210', 0.16));
  drawAsLight(pen, scene.light, () => drawAt(pen, x, y, 0, pool, 1, 0.35));
}

/**
 * Nearer vehicles have a larger z and must be painted last to cover those behind. The sorted copy
 * leaves the slots used by `stepAvenue` untouched.
 */
const farToNear = <Car extends Vehicle>(cars: readonly Car[]): Car[] => cars.toSorted((a, b) => a.z - b.z);

export function drawAvenue(frame: CityFrame, cam: CityCamera, cars: readonly AvenueCar[]): void {
  const { pen } = frame;
  const lighting = lightingOf(frame, NEVSKY_SUN);
  for (const car of farToNear(cars)) {
    // `stepAvenue` replaces a car only 1 m beyond `near`, so one that is already hidden can still
    // be in the list.
    if (car.wait || car.z > car.near) continue;
    pen.globalAlpha = getVehicleOpacity(car.z);
    drawVehicle(pen, cam, car, lighting);
    // The viewer sees only the end that faces them: the back of a car driving away, the front of
    // an approaching one.
    shine(frame, cam, car, lighting, car.away ? 'back' : 'front');
    if (!car.away && lighting.mode === 'night') lightRoad(frame, cam, car);
  }
  // Without this, the last car's opacity would carry over to whatever is painted next.
  pen.globalAlpha = 1;
}

/**
 * The outline goes from the left foot over the vault to the right foot. The opening is 3 m wide,
 * straight up to 2.6 m, and its half circle peaks at 2.6 + 1.5 = 4.1 m.
 */
function archAt(z: number): Point3D[] {
  const vault = Array.from({ length: 13 }, (_, n): Point3D => [
    -1.5 * Math.cos((n * Math.PI) / 12),
    2.6 + 1.5 * Math.sin((n * Math.PI) / 12),
    z,
  ]);
  return [[-1.5, 0, z], ...vault, [1.5, 0, z]];
}

/** Draws the cars on the street behind the courtyard. Only what is visible through the arch is drawn. */
export function drawStreet(frame: CityFrame, cam: CityCamera, cars: readonly Vehicle[]): void {
  if (cars.length === 0) return;
  const { pen } = frame;
  const lighting = lightingOf(frame, YARD_SUN);
  pen.save();
  // Each clip narrows the previous one, so a car shows only where both ends of the passage are
  // open. `beginPath` keeps the first outline out of the second clip.
  for (const z of [YARD.back, STREET_SIDE]) {
    pen.beginPath();
    addLine(pen, ...projectOutline(cam, archAt(z)).flat());
    pen.clip();
  }
  for (const car of farToNear(cars)) {
    drawVehicle(pen, cam, car, lighting);
    // These cars cross the view sideways, so the lamps at both ends can be seen.
    for (const end of ['back', 'front'] as const) shine(frame, cam, car, lighting, end);
  }
  pen.restore();
}
