/**
 * Determines to which categories an operation may refer, and which ones it uses if it names none. Categories that were
 * deleted after the operation, and those that an asset has left since, are taken into account. Also creates the
 * reallocations that empty deleted categories.
 */
import type { Day, Diary, DeletedCategory, EpochMilliseconds, Operation } from '../types';

/**
 * The categories that an operation uses when it names none. Deleting a category, or giving an asset another one,
 * changes these defaults for later operations, but never for earlier ones.
 */
export interface CategoryRoles {
  /**
   * The name of the cash fund, the category that pays for a purchase if the purchase's own category has too little
   * money.
   */
  readonly fund: string;
  getAssetCategory(id: string): string;
  /** Whether the user enters the category's value manually. */
  isManual(cat: string): boolean;
}

type Moment = Pick<Operation, 'd' | 't'>;

/** Whether a category was deleted at the given moment or later. */
export function isDeletionAtOrAfter(deletion: Moment, { d, t }: Moment): boolean {
  return d === deletion.d ? (t || 0) <= deletion.t : d < deletion.d;
}

/**
 * The names of the categories to which an operation of a given moment may refer: all current ones, then those that were
 * deleted since that moment.
 */
export function listCategoriesAt({ categories, formerCats = [] }: Diary, moment: Moment): string[] {
  const since = formerCats.filter((deletion) => isDeletionAtOrAfter(deletion, moment));
  return [...new Set([...categories, ...since].map(({ name }) => name))];
}

function restoreDeletedCategory(
  { name, fund, assets, manual }: DeletedCategory,
  laterRoles: CategoryRoles,
): CategoryRoles {
  return {
    fund: fund ? name : laterRoles.fund,
    getAssetCategory: (id) => (assets.includes(id) ? name : laterRoles.getAssetCategory(id)),
    isManual: (cat) => manual.includes(cat),
  };
}

/**
 * Generates, for each deleted category, a transfer of everything left in it to the category that replaces it. Late
 * rewards or edited operations may otherwise leave units there. Nothing moves out of a category that only an asset has
 * left, because such a category replaces itself.
 */
export function createTransfersOutOfDeletedCategories(deletedCategories: readonly DeletedCategory[]): Operation[] {
  return deletedCategories.map(({ name, heir, d, t }, place) => ({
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

/**
 * Returns the default categories of operations, such as the cash fund, as they were before each deletion of a category
 * and each change of an asset's category. The earliest change comes first. Operations from before a change are replayed
 * with these older defaults.
 */
export function listDefaultCategoriesBeforeDeletions(
  deletedCategories: readonly DeletedCategory[],
  currentRoles: CategoryRoles,
): { d: Day; t: EpochMilliseconds; roles: CategoryRoles }[] {
  let roles = currentRoles;
  return deletedCategories
    .toReversed()
    .map((deletion) => ({ d: deletion.d, t: deletion.t, roles: (roles = restoreDeletedCategory(deletion, roles)) }))
    .toReversed();
}
