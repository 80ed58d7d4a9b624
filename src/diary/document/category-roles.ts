import type { Day, Diary, DeletedCategory, EpochMilliseconds, Operation } from '../types';

/**
 * Which categories an operation uses when it names none. Deleting a category changes this for later operations, but
 * never for earlier ones.
 */
export interface CategoryRoles {
  /** The name of the cash fund, the category that pays for purchases. */
  readonly fund: string;
  /** The category to which an asset belongs. */
  home(id: string): string;
  /** Whether the user enters the category's value manually. */
  isManual(cat: string): boolean;
}

type Moment = Pick<Operation, 'd' | 't'>;

/** Whether a moment isn't later than the deletion of a category. */
export function isBeforeDeletion(gone: Moment, { d, t }: Moment): boolean {
  return d === gone.d ? (t || 0) <= gone.t : d < gone.d;
}

/** The names of the categories that existed at a moment: the current ones, then those that were deleted since. */
export function listCategoriesAt({ categories, formerCats = [] }: Diary, moment: Moment): string[] {
  const since = formerCats.filter((gone) => isBeforeDeletion(gone, moment));
  return [...new Set([...categories, ...since].map(({ name }) => name))];
}

function withCategory({ name, fund, assets, manual }: DeletedCategory, after: CategoryRoles): CategoryRoles {
  return {
    fund: fund ? name : after.fund,
    home: (id) => (assets.includes(id) ? name : after.home(id)),
    isManual: (cat) => manual.includes(cat),
  };
}

/**
 * Generates, for each deleted category, a transfer of everything left in it to the category that replaces it. Late
 * rewards or edited operations may otherwise leave units there.
 */
export function createLeftoverTransfers(former: readonly DeletedCategory[]): Operation[] {
  return former.map(({ name, heir, d, t }, place) => ({
    id: `rest-${place}`,
    d,
    t,
    type: 'realloc',
    fromCat: name,
    toCat: heir,
    rest: true,
    auto: true,
    gen: true,
  }));
}

/** The category roles that applied up to each deletion, the earliest deletion first. */
export function listFormerRoles(
  former: readonly DeletedCategory[],
  now: CategoryRoles,
): { d: Day; t: EpochMilliseconds; roles: CategoryRoles }[] {
  let roles = now;
  return former
    .toReversed()
    .map((gone) => ({ d: gone.d, t: gone.t, roles: (roles = withCategory(gone, roles)) }))
    .toReversed();
}
