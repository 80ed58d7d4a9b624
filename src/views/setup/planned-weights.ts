/** Calculates the planned weights of categories, which are their target shares of the portfolio. */
import { clamp } from '../../foundation/helpers';

/** The number of steps of 5% from 0 to 100%. */
const STEPS_PER_WHOLE = 20;
const SUM_TOLERANCE = 0.0005;

/** Converts a typed percentage into a fraction from 0 to 1. Anything that isn't a number counts as 0. */
export function convertPercentToWeight(percent: number | null): number {
  return percent !== null && Number.isFinite(percent) ? clamp(percent, 0, 100) / 100 : 0;
}

/** Raises or lowers a weight by steps of 5%. The result is a multiple of 5% between 0 and 100%. */
export function changeWeightFractionBySteps(weight: number, fivePercentSteps: number): number {
  return clamp(Math.round(weight * STEPS_PER_WHOLE + fivePercentSteps) / STEPS_PER_WHOLE, 0, 1);
}

/**
 * Returns the weight of one category if all categories get the same. The last one gets the remainder of the rounding.
 */
export function getEqualWeightFraction(index: number, count: number): number {
  const evenWeight = Math.floor(1000 / count);
  return (index === count - 1 ? 1000 - evenWeight * (count - 1) : evenWeight) / 1000;
}

/** Returns the weight that is left for the cash fund. The result is negative if the other weights exceed 100%. */
export function getRemainingWeightFraction(sumOfOtherWeights: number): number {
  return Math.round((1 - sumOfOtherWeights) * 1000) / 1000;
}

/** Whether the weights add up to 100%, or to 0 if there is no plan. */
export function isPlanCompleteOrEmpty(totalWeight: number): boolean {
  return totalWeight === 0 || Math.abs(totalWeight - 1) <= SUM_TOLERANCE;
}
