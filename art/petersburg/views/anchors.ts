// The points at which the app draws over the pictures: lamps' glow, torches, the gun's smoke, graffiti.
import type { Wall } from '../../../src/themes/petersburg/pictures';
import type { Point } from '../../../src/themes/scene/projection';

const steps = (first: number, step: number, count: number) => Array.from({ length: count }, (_, i) => first + step * i);
const grid = (xs: number[], y: number, zs: number[]) => zs.flatMap((z) => xs.map((x): Point => [x, y, z]));

export const LAMP_HEADS: Record<Wall, readonly Point[]> = {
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

/** x, z, half-width and half-depth; the app draws the rain's rings in them. */
export const PUDDLES = [
  [-1.3, -3.6, 1.5, 0.85],
  [1.7, 1.2, 1.1, 0.65],
  [0.2, -7.6, 0.95, 0.5],
] as const;

const RIVER_POINTS: Record<string, Point> = {
  bank: [0, 0, -200],
  'left torch': [-28, 33.6, -214],
  'right torch': [72, 33.6, -214],
  gun: [-262, 10, -322],
  spire: [-150, 126, -370],
};

export const NAMED_POINTS: Record<Wall, Record<string, Point>> = {
  neva: RIVER_POINTS,
  bridge: { ...RIVER_POINTS, 'left hinge': [-23, 9.2, -70], 'right hinge': [23, 9.2, -70], water: [0, 0, -70] },
  palace: { angel: [5, 38.6, -40], ground: [5, 0, -150] },
  spas: { cross: [0, 73.6, -85], 'canal’s end': [0, 0, -66] },
  nevsky: { 'far end': [0, 0, -430], 'left wires': [-3, 6.28, 10], 'right wires': [3, 6.28, 10], lane: [7, 0, 10] },
  yard: {
    eaves: [0, 23, -10],
    arch: [0, 4.1, -10],
    'tag 1': [-3.05, 2.3, -9.97],
    'tag 2': [3.15, 3.45, -9.97],
    'tag 3': [2.05, 1.5, -9.97],
    'tag 4': [-4.57, 2, 5.3],
    'tag 5': [-4.57, 3.35, -4.3],
    'tag 6': [4.57, 2, -2.45],
    'tag 7': [4.57, 1.75, 2.45],
    ...Object.fromEntries(PUDDLES.map(([x, z], i) => [`puddle ${i + 1}`, [x, 0, z]])),
  },
};
