import type { Diary } from '../types';

/** Whether a diary adds other portfolios up. */
export function isCombinedPortfolio(doc: Diary | null): boolean {
  return doc?.settings.pfKind === 'sum';
}

/** In place of what is made from the members whenever the sum opens. */
export function createEmptyDerivedData(): Pick<
  Diary,
  'assets' | 'ops' | 'stakes' | 'categories' | 'subPlans' | 'catAlias' | 'baseline' | 'live'
> &
  Required<Pick<Diary, 'inflowEdits'>> {
  return {
    assets: [],
    ops: [],
    stakes: [],
    categories: [],
    subPlans: Object.create(null) as Diary['subPlans'],
    catAlias: Object.create(null) as Diary['catAlias'],
    inflowEdits: { items: {}, extra: [] },
    baseline: null,
    live: null,
  };
}

/** What a sum keeps in its file: what it saw last, the days that it closed or knows better, and nothing of its members. */
export function slim(doc: Diary): Diary {
  return { ...doc, ...createEmptyDerivedData(), live: doc.live, days: doc.days.filter(({ m }) => !m) };
}

/** A diary as its file holds it. */
export function withoutDerivedData(doc: Diary): Diary {
  return isCombinedPortfolio(doc) ? slim(doc) : doc;
}
