/** Checks the target shares of the categories, which no other figure depends on. */
import type { Device } from '../../device/device';
import type { Portfolio } from '../../user/user-portfolios';
import type { Difference } from './findings';

export function checkCategoryPlans({ app }: Device, { plans: expected }: Portfolio, day: string): Difference | null {
  const told = app.getCategoryPlans();
  for (const [cat, truth] of expected)
    if (told.get(cat) !== truth) return { day, figure: `the plan for ${cat}`, app: told.get(cat), truth };
  return null;
}
