/** The shapes of a car and a trolleybus, in metres: x to the right, y up, z forward. */
import type { Rgb } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import type { CityCamera } from '../pictured/fit';

export const PAINTS = {
  white: [214, 214, 206],
  black: [34, 35, 40],
  silver: [140, 147, 156],
  red: [158, 28, 22],
  blue: [36, 62, 132],
  taxi: [236, 186, 42],
  bus: [212, 206, 188],
} as const satisfies Record<string, Rgb>;

export interface Vehicle {
  kind: keyof typeof PAINTS;
  x: number;
  z: number;
  /**
   * `hx` and `hz` are the x and z of the direction in which the vehicle drives. `v` is its speed in metres per second.
   */
  hx: number;
  hz: number;
  v: number;
}

/** A flat side of a vehicle's body. */
export interface VehicleSide {
  side: 'back' | 'front' | 'left' | 'right' | 'top';
  /** For an upright side, the two lower corners come first. */
  corners: readonly Point3D[];
  centre: Point3D;
  /** The direction in which the side faces, away from the vehicle, with length 1. */
  normal: Point3D;
}

export interface VehicleModel {
  body: readonly VehicleSide[];
  cabin: readonly VehicleSide[];
  axles: readonly number[];
  wheel: number;
  halfTrack: number;
  halfLength: number;
  /** The x and y of the right lamp at the back and at the front. `size` is half a lamp's width and height. */
  lamps: Record<'back' | 'front' | 'size', readonly [number, number]>;
}

/**
 * A horizontal rectangle in a vehicle's shape: its height above the road, half its width, and the z of its back and
 * front edges.
 */
type Deck = readonly [y: number, half: number, from: number, to: number];

export function createPrism([yb, wb, z0, z1]: Deck, [yt, wt, z2, z3]: Deck): VehicleSide[] {
  const rise = yt - yb;
  const face = (side: VehicleSide['side'], [x, y, z]: Point3D, ...corners: Point3D[]): VehicleSide => {
    const length = Math.hypot(x, y, z);
    const mean = (axis: 0 | 1 | 2): number => corners.reduce((sum, corner) => sum + corner[axis], 0) / corners.length;
    return { side, corners, centre: [mean(0), mean(1), mean(2)], normal: [x / length, y / length, z / length] };
  };
  const end = (low: number, high: number): Point3D[] => [
    [-wb, yb, low],
    [wb, yb, low],
    [wt, yt, high],
    [-wt, yt, high],
  ];
  const flank = (s: number): Point3D[] => [
    [s * wb, yb, z0],
    [s * wb, yb, z1],
    [s * wt, yt, z3],
    [s * wt, yt, z2],
  ];
  return [
    face('back', [0, z2 - z0, -rise], ...end(z0, z2)),
    face('front', [0, z1 - z3, rise], ...end(z1, z3)),
    face('left', [-rise, wb - wt, 0], ...flank(-1)),
    face('right', [rise, wb - wt, 0], ...flank(1)),
    face('top', [0, 1, 0], [-wt, yt, z2], [wt, yt, z2], [wt, yt, z3], [-wt, yt, z3]),
  ];
}

/**
 * Returns the corners of an upright rectangle that lies across the vehicle at `z`. `createLengthwiseRectangle` returns
 * one that lies lengthwise at `x`.
 */
export const createCrosswiseRectangle = (z: number, from: number, to: number, low: number, high: number): Point3D[] => [
  [from, low, z],
  [to, low, z],
  [to, high, z],
  [from, high, z],
];
export const createLengthwiseRectangle = (x: number, from: number, to: number, low: number, high: number): Point3D[] =>
  createCrosswiseRectangle(x, from, to, low, high).map(([z, y]) => [x, y, z]);

const CAR: VehicleModel = {
  body: createPrism([0.28, 0.9, -2.25, 2.25], [0.84, 0.88, -2.17, 2.19]),
  cabin: createPrism([0.84, 0.84, -1.12, 1.02], [1.42, 0.7, -0.6, 0.26]),
  axles: [1.4, -1.38],
  wheel: 0.32,
  halfTrack: 0.9,
  halfLength: 2.25,
  lamps: { back: [0.68, 0.68], front: [0.66, 0.64], size: [0.17, 0.07] },
};

export const TROLLEYBUS: VehicleModel = {
  body: createPrism([0.35, 1.27, -6, 6], [3.05, 1.22, -5.94, 5.94]),
  cabin: [],
  axles: [3.6, -3.9],
  wheel: 0.5,
  halfTrack: 1.27,
  halfLength: 6,
  lamps: { back: [1, 0.8], front: [0.95, 0.72], size: [0.16, 0.12] },
};

export const TAXI_SIGN = createPrism([1.42, 0.28, -0.3, 0.02], [1.58, 0.26, -0.28, 0]);

export const getVehicleModel = ({ kind }: Vehicle): VehicleModel => (kind === 'bus' ? TROLLEYBUS : CAR);

/** Converts a direction from the vehicle's axes to those of the city. */
export const toCityDirection = ({ hx, hz }: Vehicle, [x, y, z]: Point3D): Point3D => [
  hx * z - hz * x,
  y,
  hx * x + hz * z,
];

export function toCityPoint(vehicle: Vehicle, point: Point3D): Point3D {
  const [x, y, z] = toCityDirection(vehicle, point);
  return [vehicle.x + x, y, vehicle.z + z];
}

/**
 * The parts of a vehicle that are nearer to the camera than this many metres are cut off, because they would be
 * stretched across the window.
 */
export const NEAR_PLANE = 0.8;

export type Outline = (readonly [x: number, y: number])[];

/**
 * Returns the corners of a polygon as they appear in the window. The part behind the camera or too close to it is cut
 * off.
 */
export function projectOutline({ P, D }: CityCamera, points: readonly Point3D[]): Outline {
  const kept = points.flatMap((from, at): Point3D[] => {
    const to = points[(at + 1) % points.length] ?? from;
    const [a, b] = [D(from) - NEAR_PLANE, D(to) - NEAR_PLANE];
    const crossing = (axis: 0 | 1 | 2): number => from[axis] + ((to[axis] - from[axis]) * a) / (a - b);
    const ahead = a >= 0 ? [from] : [];
    return a >= 0 === b >= 0 ? ahead : [...ahead, [crossing(0), crossing(1), crossing(2)]];
  });
  return kept.map(P).map(([x, y]) => [x, y]);
}

/**
 * Returns the y of the vehicle's highest point in the window, or Infinity if the whole vehicle is behind the camera.
 */
export function getTopEdge(cam: CityCamera, vehicle: Vehicle): number {
  const { body, cabin } = getVehicleModel(vehicle);
  const outlines = [...body, ...cabin].flatMap(({ corners }) =>
    projectOutline(
      cam,
      corners.map((corner) => toCityPoint(vehicle, corner)),
    ),
  );
  return Math.min(...outlines.map(([, y]) => y));
}
