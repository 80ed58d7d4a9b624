/** A portfolio that adds others up: one ordinary diary, put together from its members each time it opens. */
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

/** The document to open. The given one isn't changed. */
export function build(sum: Diary, load?: PortfolioLoader): Diary {
  const { members: found, missing, reported: start } = loadMembers(sum, load);
  const { categories, catAlias, nameIn } = mergeMemberCategories(found);
  const { assets, idIn } = mergeMemberAssets(found, nameIn);
  const members = found.map((member): MappedMember => ({
    ...member,
    names: { asset: idIn(member), cat: nameIn(member) },
  }));

  // Else the sum would look up again and again what its members know worse.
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

/** What opens in place of a stored document: a sum put together, any other as it is. */
export function openable(doc: Diary, load?: PortfolioLoader): Diary {
  if (!isCombinedPortfolio(doc)) return doc;
  try {
    return build(doc, load);
  } catch (error) {
    console.error('sum', error);
    return doc;
  }
}
