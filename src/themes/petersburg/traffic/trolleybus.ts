/**
 * The parts of a trolleybus that a car doesn't have: rows of windows, equipment on the roof, and the poles that touch
 * the wires.
 */
import type { Rgb } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import {
  createCrosswiseRectangle,
  createLengthwiseRectangle,
  type VehicleSide,
  PAINTS,
  createPrism,
  TROLLEYBUS,
  type Vehicle,
} from './models';

/**
 * Draws parts of a vehicle. Their corners are given in metres from the point on the road below the vehicle's middle.
 * `lit` returns how a colour looks in the current light on a side that faces `normal`.
 */
export interface VehiclePainter {
  night: boolean;
  paint(colour: string, points: readonly Point3D[]): void;
  lit(colour: Rgb, normal: Point3D, glass?: boolean): string;
}

const GLASS: Rgb = [26, 32, 42];
const RUBBER: Rgb = [40, 41, 45];
export const ROOF_EQUIPMENT_COLOUR: Rgb = [148, 146, 138];
const STRIPE = 'rgba(150, 32, 30, 0.85)';
const PILLARS = [-3.8, -2.4, -1, 0.4, 1.8, 3.2];
const { halfLength, halfTrack } = TROLLEYBUS;

/** The box on the trolleybus's roof to which the two poles are attached. */
export const ROOF_EQUIPMENT = createPrism([3.05, 0.62, -2.1, -0.5], [3.32, 0.5, -1.9, -0.7]);

function dressEnd({ night, paint, lit }: VehiclePainter, { side, normal }: VehicleSide): void {
  const z = (side === 'back' ? -1 : 1) * (halfLength + 0.02);
  paint(STRIPE, createCrosswiseRectangle(z, -1.26, 1.26, 0.62, 0.8));
  paint(lit(RUBBER, normal), createCrosswiseRectangle(z, -1.27, 1.27, 0.35, 0.5));
  paint(lit(GLASS, [0, 0.35, 0], true), createCrosswiseRectangle(z, -1.1, 1.1, side === 'front' ? 1.2 : 1.9, 2.72));
  paint(night ? '#ffb43c' : '#1b1b1b', createCrosswiseRectangle(z, -0.62, 0.62, 2.8, 2.98));
  if (side === 'front') return paint(lit(PAINTS.bus, normal), createCrosswiseRectangle(z, -0.03, 0.03, 1.2, 2.72));
  // These two strips at the back are the edges of the motor's cover.
  for (const y of [1.08, 1.68])
    paint(lit(ROOF_EQUIPMENT_COLOUR, normal), createCrosswiseRectangle(z, -0.85, 0.85, y, y + 0.05));
}

function dressSide({ night, paint, lit }: VehiclePainter, { normal }: VehicleSide): void {
  const x = Math.sign(normal[0]) * halfTrack;
  paint(lit(RUBBER, normal), createLengthwiseRectangle(x, -halfLength, halfLength, 0.35, 0.47));
  paint(STRIPE, createLengthwiseRectangle(x, -halfLength, halfLength, 0.62, 0.8));
  paint(night ? 'rgb(214, 182, 120)' : lit(GLASS, normal, true), createLengthwiseRectangle(x, -5.2, 4.7, 1.55, 2.68));
  for (const z of PILLARS) paint(lit(PAINTS.bus, normal), createLengthwiseRectangle(x, z - 0.07, z + 0.07, 1.55, 2.68));
}

function dressRoof({ paint, lit }: VehiclePainter, { normal }: VehicleSide): void {
  const colour = lit(ROOF_EQUIPMENT_COLOUR, normal);
  for (const z of [-4.4, 1.6, 4])
    paint(
      colour,
      createCrosswiseRectangle(3.06, -0.4, 0.4, z - 0.45, z + 0.45).map(([x, along, y]) => [x, y, along]),
    );
}

export function drawBusDetails(painter: VehiclePainter, face: VehicleSide): void {
  if (face.side === 'top') dressRoof(painter, face);
  else if (face.side === 'back' || face.side === 'front') dressEnd(painter, face);
  else dressSide(painter, face);
}

/**
 * The overhead wires in the avenue's pictures, in metres. There are two above each inner lane, one on each side of its
 * middle.
 */
const WIRES = { lane: 3, aside: 0.3, height: 6.28 };

/**
 * Returns the two ends of each of the trolleybus's poles, in the city's coordinates. The poles reach from the roof to
 * the wires, even if the trolleybus isn't exactly below them.
 */
export function getBusPoles({ x, z, hz }: Vehicle): Point3D[][] {
  return [-WIRES.aside, WIRES.aside].map((aside) => [
    [x + aside, 3.3, z - 1.4 * hz],
    [Math.sign(x) * WIRES.lane + aside, WIRES.height, z - 5.6 * hz],
  ]);
}
