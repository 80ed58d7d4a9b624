import type { Day, FormerCategory, Ms, Op } from '../types';

/** What an operation leaves unsaid about categories. Deleting one changes it from that moment on, never for the past. */
export interface Roles {
  /** The category that pays for purchases. */
  readonly fund: string;
  /** The category that an asset belongs to by itself. */
  home(id: string): string;
  isManual(cat: string): boolean;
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
