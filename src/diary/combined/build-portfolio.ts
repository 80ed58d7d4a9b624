/**
 * A combined portfolio is an ordinary diary that is rebuilt from its member portfolios, for example each time it opens.
 */
import { mergeMemberAssets } from './assets';
import { mergeMemberCategories } from './categories';
import { markOutdatedDaysForRecheck } from '../days/close-day';
import { applyExchangerQuotesToClosedDays } from '../days/apply-exchanger-quotes';
import { createAssetsByCurrencyLookup } from '../document/asset-currency';
import { mergeClosedDaysOfPortfolios, sumStartingHoldingsOfPortfolios, sumPortfolioValuesByDay } from './days';
import { createEmptyMemberPortfolioData } from '../registry/combined-portfolio-file';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import {
  mergeMemberInflowCorrections,
  mergePlannedAssetWeightsKeepingFirst,
  convertOperationsToCombinedPortfolio,
  convertStakesToCombinedPortfolio,
} from './operations';
import { createMemberPortfolioInfo, type PortfolioLoader, loadMemberPortfolios, type MappedMember } from './members';
import type { Diary } from '../types';

/** Builds the document of a combined portfolio from its members. The stored document `combined` isn't changed. */
export function buildCombinedPortfolio(combined: Diary, loadPortfolio?: PortfolioLoader): Diary {
  const { members: found, missing, lastReportDay } = loadMemberPortfolios(combined, loadPortfolio);
  const { categories, catAlias, getCategoryNameMapping } = mergeMemberCategories(found);
  const { assets, getAssetIdMapping } = mergeMemberAssets(found, getCategoryNameMapping);
  const members = found.map((member): MappedMember => ({
    ...member,
    names: { asset: getAssetIdMapping(member), cat: getCategoryNameMapping(member) },
  }));

  // Members' figures from outdated closing rules are marked for a recheck. Otherwise they would win over better figures
  // that the combined portfolio has found, and it would look these up again at every opening.
  for (const { doc } of members) markOutdatedDaysForRecheck(doc);
  const storedCombinedDays = combined.days.filter(({ d, m }) => d && !m);
  const listAssetIdsInCurrency = createAssetsByCurrencyLookup({ assets });
  const closed = mergeClosedDaysOfPortfolios(members, storedCombinedDays, lastReportDay, listAssetIdsInCurrency);
  applyExchangerQuotesToClosedDays({ ...combined, days: closed }, listAssetIdsInCurrency);
  const { needsReimport: _, ...kept } = combined;
  return {
    ...kept,
    ...createEmptyMemberPortfolioData(),
    live: combined.live,
    settings: { ...combined.settings, pfKind: 'sum', setup: 'done' },
    assets,
    categories,
    catAlias,
    subPlans: mergePlannedAssetWeightsKeepingFirst(members),
    ops: members.flatMap((member) => convertOperationsToCombinedPortfolio(member, lastReportDay)),
    stakes: members.flatMap((member) => convertStakesToCombinedPortfolio(member, assets)),
    inflowEdits: mergeMemberInflowCorrections(members),
    baseline: lastReportDay ? sumStartingHoldingsOfPortfolios(members, lastReportDay) : null,
    days: [...(lastReportDay ? sumPortfolioValuesByDay(members, lastReportDay) : []), ...closed],
    sum: {
      created: combined.createdAt,
      ...combined.sum,
      members: [...(combined.sum?.members ?? [])],
      built: Date.now(),
      missing,
      info: members.map(createMemberPortfolioInfo),
    },
  };
}

/**
 * Returns the document to open for a stored one: a combined portfolio is rebuilt from its members, any other portfolio
 * is returned as it is. If the rebuild fails, the stored document is returned.
 */
export function buildPortfolioIfCombined(doc: Diary, loadPortfolio?: PortfolioLoader): Diary {
  if (!isCombinedPortfolio(doc)) return doc;
  try {
    return buildCombinedPortfolio(doc, loadPortfolio);
  } catch (error) {
    console.error('sum', error);
    return doc;
  }
}
