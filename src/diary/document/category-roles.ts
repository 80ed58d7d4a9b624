import type { Day, Diary, DeletedCategory, EpochMilliseconds, Operation } from '../types';

/** What an operation leaves unsaid about categories. Deleting one changes it from that moment on, never for the past. */
export interface CategoryRoles {
  /** The category that pays for purchases. */
  readonly fund: string;
  /** The category that an asset belongs to by itself. */
  home(id: string): string;
  isManual(cat: string): boolean;
}

type Moment = Pick<Operation, 'd' | 't'>;

/** Whether a category was still there. */
export function isBeforeDeletion(gone: Moment, { d, t }: Moment): boolean {
  return d === gone.d ? (t || 0) <= gone.t : d < gone.d;
}

/** The categories that there were at a moment: those of now, then those that were deleted since. */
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

/** Nothing stays behind in a deleted category: not a reward that came late, nor what a changed operation leaves there. */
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

/** The roles up to the moment of each deletion, the earliest first. */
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
