/**
 * Checks that each category has the target share that the user gave it. Other checks only compare the app's target
 * shares with each other, for example those on two devices.
 */
import type { Device } from '../../device/device';
import type { Portfolio } from '../../user/user-portfolios';
import type { Difference } from './findings';

export function checkCategoryPlans({ app }: Device, { plans: expected }: Portfolio, day: string): Difference | null {
  const told = app.getCategoryPlans();
  for (const [cat, truth] of expected)
    if (told.get(cat) !== truth) return { day, figure: `the plan for ${cat}`, app: told.get(cat), truth };
  return null;
}
