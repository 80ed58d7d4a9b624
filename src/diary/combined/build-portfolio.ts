/** A combined portfolio is an ordinary diary that is rebuilt from its member portfolios each time it opens. */
import { mergeMemberAssets } from './assets';
import { mergeMemberCategories } from './categories';
import { markOldDaysForRecheck } from '../days/close-day';
import { applyQuotesToDays } from '../days/apply-exchanger-quotes';
import { groupAssetsByCurrency } from '../document/asset-currency';
import { mergeMemberClosedDays, mergeMemberBaselines, sumMemberDays } from './days';
import { isCombinedPortfolio, createEmptyDerivedData } from '../registry/combined-portfolio-file';
import {
  mergeMemberInflowEdits,
  mergeMemberSubPlans,
  convertMemberOperations,
  convertMemberStakes,
} from './operations';
import { describeMember, type PortfolioLoader, loadMembers, type MappedMember } from './members';
import type { Diary } from '../types';

/** Builds the document of a combined portfolio from its members. The stored document `combined` isn't changed. */
export function build(sum: Diary, load?: PortfolioLoader): Diary {
  const { members: found, missing, reported: start } = loadMembers(sum, load);
  const { categories, catAlias, nameIn } = mergeMemberCategories(found);
  const { assets, idIn } = mergeMemberAssets(found, nameIn);
  const members = found.map((member): MappedMember => ({
    ...member,
    names: { asset: idIn(member), cat: nameIn(member) },
  }));

  // Members' figures from outdated closing rules are marked for a recheck. Otherwise they would win over better figures
  // that the combined portfolio has found, and it would look these up again at every opening.
  for (const { doc } of members) markOldDaysForRecheck(doc);
  const own = sum.days.filter(({ d, m }) => d && !m);
  const shares = groupAssetsByCurrency({ assets });
  const closed = mergeMemberClosedDays(members, own, start, shares);
  applyQuotesToDays({ ...sum, days: closed }, shares);
  const { needsReimport: _, ...kept } = sum;
  return {
    ...kept,
    ...createEmptyDerivedData(),
    live: sum.live,
    settings: { ...sum.settings, pfKind: 'sum', setup: 'done' },
    assets,
    categories,
    catAlias,
    subPlans: mergeMemberSubPlans(members),
    ops: members.flatMap((member) => convertMemberOperations(member, start)),
    stakes: members.flatMap((member) => convertMemberStakes(member, assets)),
    inflowEdits: mergeMemberInflowEdits(members),
    baseline: start ? mergeMemberBaselines(members, start) : null,
    days: [...(start ? sumMemberDays(members, start) : []), ...closed],
    sum: {
      created: sum.createdAt,
      ...sum.sum,
      members: [...(sum.sum?.members ?? [])],
      built: Date.now(),
      missing,
      info: members.map(describeMember),
    },
  };
}

/**
 * Returns the document to open for a stored one: a combined portfolio is rebuilt from its members, any other portfolio
 * is returned as it is. If the rebuild fails, the stored document is returned.
 */
export function openable(doc: Diary, load?: PortfolioLoader): Diary {
  if (!isCombinedPortfolio(doc)) return doc;
  try {
    return build(doc, load);
  } catch (error) {
    console.error('sum', error);
    return doc;
  }
}
