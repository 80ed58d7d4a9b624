/*
 * Checks the direction and number from `planSparks`. Gold at power 0 still gives 22 sparks,
 * because the factor never falls below 0.4: 56 × 0.4 = 22.4.
 */
import { expect, test } from 'vitest';
import { NO_FIGURES, planSparks, FIGURE_STRENGTHS } from './strengths';

test.each([
  [FIGURE_STRENGTHS.sun, 1, 'up', 18],
  [FIGURE_STRENGTHS.gold, 0, 'up', 22],
  [FIGURE_STRENGTHS.storm, 1.6, 'down', 90],
  [FIGURE_STRENGTHS.clouds, 0.5, 'calm', 7],
  [NO_FIGURES, 1, 'none', 0],
])('the direction and number of sparks for %o at the power %d', (strengths, power, direction, count) => {
  expect(planSparks(strengths, power)).toMatchObject({ direction, count });
});
