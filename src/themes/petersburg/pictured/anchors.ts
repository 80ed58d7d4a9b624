// The points of the pictures at which the app draws something. The scripts in art/ build their lamps and puddles at
// these same points.
import type { Point3D } from '../../scene/projection';
import type { Wall } from '../pictures';

const steps = (first: number, step: number, count: number) => Array.from({ length: count }, (_, i) => first + step * i);
const grid = (xs: number[], y: number, zs: number[]) => zs.flatMap((z) => xs.map((x): Point3D => [x, y, z]));

export const LAMP_HEADS: Record<Wall, readonly Point3D[]> = {
  neva: grid(steps(-320, 26, 37), 4.2, [-201]),
  bridge: grid([-179, -127, -75, -23, 23, 75, 127, 179], 16, [-58.4, -81.6]),
  palace: [
    [-17, 7, -10],
    [19, 7, -16],
    [-14, 7, -64],
    [26, 7, -70],
  ],
  spas: grid([-10.9, 10.9], 7.5, steps(90, -24, 7)),
  nevsky: grid([-12.2, -10.6, 10.6, 12.2], 8.3, steps(30, -32, 23)),
  yard: [
    [3.15, 2.45, -9.45],
    [-4.15, 3.2, 6.5],
    [0, 3.6, -11.2],
  ],
};

/** x, z, half the width and half the depth of each puddle. The app draws the rings of raindrops in them. */
export const PUDDLES = [
  [-1.3, -3.6, 1.5, 0.85],
  [1.7, 1.2, 1.1, 0.65],
  [0.2, -7.6, 0.95, 0.5],
] as const;

/** The positions of the flames on the Rostral Columns. */
export const TORCHES = [
  [-28, 33.6, -214],
  [72, 33.6, -214],
] as const;

export const GUN: Point3D = [-262, 10, -322];
export const FAR_BANK: Point3D = [0, 0, -200];
/** The positions at which the ship with scarlet sails and the river tram were rendered for their pictures. */
export const SHIP_LIES: Point3D = [0, 0, -120];
export const TRAM_LIES: Point3D = [0, 0, -90];
/** The position of the angel on top of the Peter and Paul Cathedral's spire. */
export const SPIRE: Point3D = [-150, 126, -370];

/** The courtyard's walls are at x = ±`side`. Its back wall is at z = `back` and `height` metres high. */
export const YARD = { side: 4.6, back: -10, height: 23 } as const;
