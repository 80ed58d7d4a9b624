// Small things in the streets and the courtyard: a bench, flowers, a cat, a bicycle.
import type { Point3D } from '../../../src/themes/scene/projection';
import type { Site } from '../tracer/site';
import { spaceEvenly } from './ornament';
import { GRANITE, IRON, createPlainMaterial } from './surfaces';

/**
 * Builds small objects from rods, boxes, balls and turned shapes and adds them to the site passed
 * in. Apart from the flowers, which are given a place, they stand on y = 0 around the local
 * origin. The planter is topped with the same heap of flowers that other code can set elsewhere.
 */
const WOOD = createPlainMaterial('#8a6240');
const LEAF = createPlainMaterial('#4c7036');
const BLOOMS = ['#c8383c', '#e0709a', '#f2efe6'].map(createPlainMaterial);

export function buildBench(site: Site): void {
  for (const z of [-0.15, 0, 0.15]) site.box(WOOD, [-0.9, 0.9], [0.43, 0.47], [z - 0.06, z + 0.06]);
  for (const y of [0.56, 0.7, 0.84]) site.box(WOOD, [-0.9, 0.9], [y, y + 0.1], [-0.29, -0.25]);
  site.mirrored(() => {
    site.rod(IRON, '0.8,0,-0.32 0.8,0.42,-0.24 0.8,0.94,-0.32', 0.025);
    site.rod(IRON, '0.8,0,0.22 0.8,0.62,0.2 0.8,0.66,-0.27', 0.025);
  });
}

/** A heap of leaves and flowers; the last argument is half its size. */
export function buildFlowers(site: Site, [x, y, z]: Point3D, [wide, tall, deep]: Point3D): void {
  const { dice } = site;
  const bloom = dice.pick(BLOOMS);
  // The number of pieces grows with the depth: 190 for 0.2, and 400 for the planter's 0.62.
  for (let i = 0; i < 90 + 500 * deep; i++) {
    // The square root spreads the pieces evenly over the oval; without it they would crowd in the
    // middle.
    const [angle, out] = [dice.between(0, 2 * Math.PI), Math.sqrt(dice.between(0, 1))];
    // The last factor falls from 1.2 in the middle to 0.2 at the rim, which gives the heap its
    // round top.
    const height = tall * dice.between(0.5, 1) * (1.2 - out * out);
    const place: Point3D = [x + wide * out * Math.cos(angle), y + height, z + deep * out * Math.sin(angle)];
    // 57 turns radians roughly into degrees. Every third piece is a bloom, and the others are
    // leaves.
    site.at({ x: place[0], y: place[1], z: place[2], turn: angle * 57, tip: dice.between(0, 70) }, () =>
      site.turned(i % 3 ? LEAF : bloom, '0,-0.02 0.045,0 0,0.02', { sides: 4 }),
    );
  }
}

export function buildPlanter(site: Site): void {
  site.turned(GRANITE, '0.34,0 0.34,0.1 0.2,0.2 0.46,0.5 0.54,0.72 0,0.7', { sides: 16 });
  site.ball(LEAF, [0, 0.72, 0], [0.48, 0.2, 0.48]);
  buildFlowers(site, [0, 0.68, 0], [0.62, 0.42, 0.62]);
}

/** Sitting, with the tip of its tail raised. */
export function buildCat(site: Site): void {
  const fur = createPlainMaterial('#232120');
  site.ball(fur, [0, 0.1, -0.03], [0.105, 0.12, 0.13]);
  site.ball(fur, [0, 0.19, 0.03], [0.075, 0.13, 0.08]);
  site.ball(fur, [0, 0.33, 0.06], [0.066, 0.056, 0.06]);
  site.mirrored(() => site.rod(fur, '0.036,0.35,0.06 0.052,0.425,0.06', 0.026, 0.002));
  site.rod(fur, '0.06,0.03,-0.1 0.15,0.02,0.06 0.26,0.02,0.05 0.31,0.12,0.02', 0.018);
}

export function buildBicycle(site: Site): void {
  const paint = createPlainMaterial('#2f7f96');
  const [rear, crank, saddle, stem, front] = [
    [-0.55, 0.35],
    [-0.1, 0.3],
    [-0.26, 0.85],
    [0.38, 0.88],
    [0.55, 0.35],
  ].map(([x, y]): Point3D => [x, y, 0]);
  for (const hub of [rear, front]) {
    // The rim's 0.33 and its tube's 0.02 add up to the hub's height of 0.35, so the wheels touch
    // the ground.
    const rim = spaceEvenly(0, 2 * Math.PI, 21).map((a): Point3D => [
      hub[0] + 0.33 * Math.cos(a),
      0.35 + 0.33 * Math.sin(a),
      0,
    ]);
    site.rod(IRON, rim, 0.02);
    for (const point of rim) site.rod(IRON, [hub, point], 0.003);
  }
  // One path draws all five tubes of the frame by passing the crank and the saddle twice.
  site.rod(paint, [crank, rear, saddle, crank, stem, saddle], 0.02);
  site.rod(paint, [front, stem, [0.34, 1.04, 0]], 0.018);
  site.rod(IRON, '0.22,1.04,-0.24 0.34,1.04,0 0.22,1.04,0.24', 0.016);
  site.ball(WOOD, [-0.28, 0.92, 0], [0.14, 0.04, 0.07]);
}
