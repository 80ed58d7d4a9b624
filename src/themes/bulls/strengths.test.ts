import { expect, test } from 'vitest';
import { NOBODY, sparkPlan, TARGETS } from './strengths';

test.each([
  [TARGETS.sun, 1, 'up', 18],
  [TARGETS.gold, 0, 'up', 22],
  [TARGETS.storm, 1.6, 'down', 90],
  [TARGETS.clouds, 0.5, 'calm', 7],
  [NOBODY, 1, 'none', 0],
])('sparks of %o at the power %d', (strengths, power, direction, count) => {
  expect(sparkPlan(strengths, power)).toMatchObject({ direction, count });
});
