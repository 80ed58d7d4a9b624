import type { Day, Diary, FormerCategory, Ms, Op } from '../types';

/** What an operation leaves unsaid about categories. Deleting one changes it from that moment on, never for the past. */
export interface Roles {
  /** The category that pays for purchases. */
  readonly fund: string;
  /** The category that an asset belongs to by itself. */
  home(id: string): string;
  isManual(cat: string): boolean;
}

type Moment = Pick<Op, 'd' | 't'>;

/** Whether a category was still there. */
export function wasThere(gone: Moment, { d, t }: Moment): boolean {
  return d === gone.d ? (t || 0) <= gone.t : d < gone.d;
}

/** The categories that there were at a moment: those of now, then those that were deleted since. */
export function categoriesAt({ categories, formerCats = [] }: Diary, moment: Moment): string[] {
  const since = formerCats.filter((gone) => wasThere(gone, moment));
  return [...new Set([...categories, ...since].map(({ name }) => name))];
}

function withCategory({ name, fund, assets, manual }: FormerCategory, after: Roles): Roles {
  return {
    fund: fund ? name : after.fund,
    home: (id) => (assets.includes(id) ? name : after.home(id)),
    isManual: (cat) => manual.includes(cat),
  };
}

/** Nothing stays behind in a deleted category: not a reward that came late, nor what a changed operation leaves there. */
export function handOvers(former: readonly FormerCategory[]): Op[] {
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
export function rolesBefore(former: readonly FormerCategory[], now: Roles): { d: Day; t: Ms; roles: Roles }[] {
  let roles = now;
  return former
    .toReversed()
    .map((gone) => ({ d: gone.d, t: gone.t, roles: (roles = withCategory(gone, roles)) }))
    .toReversed();
}
