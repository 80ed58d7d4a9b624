/** When a combined portfolio is stored, the data that it has copied from its members is left out. */
import type { Diary } from '../types';
import { isCombinedPortfolio } from './portfolio-kind';

/**
 * Empty values for the fields that a combined portfolio takes from its members whenever it opens. `days` isn't
 * included, because it also contains days that the combined portfolio has recorded itself.
 */
export function createEmptyMemberPortfolioData(): Pick<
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

/**
 * Returns a combined portfolio's document without the data that the portfolio takes from its members whenever it opens.
 * The last live prices stay, and so do the days that the portfolio has recorded itself.
 */
export function omitMemberData(doc: Diary): Diary {
  return { ...doc, ...createEmptyMemberPortfolioData(), live: doc.live, days: doc.days.filter(({ m }) => !m) };
}

/** The document as it is written to a file. A combined portfolio is stored without the data of its members. */
export function omitMemberDataIfCombined(doc: Diary): Diary {
  return isCombinedPortfolio(doc) ? omitMemberData(doc) : doc;
}
