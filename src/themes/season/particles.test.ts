import { expect, test } from 'vitest';
import { type ParticleAir, createPetal, stepGust, stepPetal } from './particles';

const air = (gust: ParticleAir['gust']): ParticleAir => ({
  width: 800,
  height: 600,
  gust,
  random: () => 0.5,
  sun: { x: 0, y: 0 },
});

/** Returns the direction in which a gust at (400, 300) pushes a petal at (x, 300), as the signs of x and y. */
function blown(x: number): [number, number] {
  const calm = { ...createPetal(air(null), 'anywhere'), x, y: 300 };
  const pushed = { ...calm };
  stepPetal(calm, air(null), 0.1, 0);
  stepPetal(pushed, air({ x: 400, y: 300, strength: 1 }), 0.1, 0);
  return [Math.sign(pushed.x - calm.x), Math.sign(pushed.y - calm.y)];
}

test('a touch pushes nearby petals away and up, leaves distant ones alone, and its gust soon ends', () => {
  expect([blown(300), blown(500), blown(560)]).toEqual([
    [-1, -1],
    [1, -1],
    [0, 0],
  ]);
  const touched = air({ x: 0, y: 0, strength: 1 });
  stepGust(touched, 0.6);
  expect(touched.gust).not.toBeNull();
  stepGust(touched, 0.03);
  expect(touched.gust).toBeNull();
});
