import { clamp } from '../../foundation/helpers';
import { num } from '../../foundation/text/numbers';

/** The arithmetic of the plan. Shares are fractions. */

const STEPS_IN_WHOLE = 20;
const CLOSE_ENOUGH = 0.0005;

export function formatPlanShare(share: number): string {
  const value = Math.round(share * 1000) / 10;
  return num(value, value % 1 ? 1 : 0);
}

/** Whatever is no number is no share. */
export function parsePlanShare(typed: number | null): number {
  return typed !== null && Number.isFinite(typed) ? clamp(typed, 0, 100) / 100 : 0;
}

export function stepPlanShare(share: number, steps: number): number {
  return clamp(Math.round(share * STEPS_IN_WHOLE + steps) / STEPS_IN_WHOLE, 0, 1);
}

/** The last one gets what doesn't divide. */
export function getEvenShare(place: number, count: number): number {
  const each = Math.floor(1000 / count);
  return (place === count - 1 ? 1000 - each * (count - 1) : each) / 1000;
}

/** Below zero when the others take more than all. */
export function rest(others: number): number {
  return Math.round((1 - others) * 1000) / 1000;
}

/** The whole portfolio, or no plan at all. */
export function isValidTotal(sum: number): boolean {
  return sum === 0 || Math.abs(sum - 1) <= CLOSE_ENOUGH;
}
