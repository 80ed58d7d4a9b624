/** A portfolio that adds others up: one ordinary diary, put together from its members each time it opens. */
import { joinAssets } from './assets';
import { joinCategories } from './categories';
import { doubtOldDays } from '../days/closing';
import { applyQuotesToDays } from '../days/apply-exchanger-quotes';
import { assetsQuotedIn } from '../document/quote-money';
import { closedDays, joinBaselines, summedDays } from './days';
import { isCombinedPortfolio, underived } from '../registry/filed-sum';
import { joinInflowEdits, joinSubPlans, opsOf, stakesOf } from './journal';
import { infoOf, type Loader, membersOf, type NamedMember } from './member';
import type { Diary } from '../types';

/** The document to open. The given one isn't changed. */
export function build(sum: Diary, load?: Loader): Diary {
  const { members: found, missing, reported: start } = membersOf(sum, load);
  const { categories, catAlias, nameIn } = joinCategories(found);
  const { assets, idIn } = joinAssets(found, nameIn);
  const members = found.map((member): NamedMember => ({
    ...member,
    names: { asset: idIn(member), cat: nameIn(member) },
  }));

  // Else the sum would look up again and again what its members know worse.
  for (const { doc } of members) doubtOldDays(doc);
  const own = sum.days.filter(({ d, m }) => d && !m);
  const shares = assetsQuotedIn({ assets });
  const closed = closedDays(members, own, start, shares);
  applyQuotesToDays({ ...sum, days: closed }, shares);
  const { needsReimport: _, ...kept } = sum;
  return {
    ...kept,
    ...underived(),
    live: sum.live,
    settings: { ...sum.settings, pfKind: 'sum', setup: 'done' },
    assets,
    categories,
    catAlias,
    subPlans: joinSubPlans(members),
    ops: members.flatMap((member) => opsOf(member, start)),
    stakes: members.flatMap((member) => stakesOf(member, assets)),
    inflowEdits: joinInflowEdits(members),
    baseline: start ? joinBaselines(members, start) : null,
    days: [...(start ? summedDays(members, start) : []), ...closed],
    sum: {
      created: sum.createdAt,
      ...sum.sum,
      members: [...(sum.sum?.members ?? [])],
      built: Date.now(),
      missing,
      info: members.map(infoOf),
    },
  };
}

/** What opens in place of a stored document: a sum put together, any other as it is. */
export function openable(doc: Diary, load?: Loader): Diary {
  if (!isCombinedPortfolio(doc)) return doc;
  try {
    return build(doc, load);
  } catch (error) {
    console.error('sum', error);
    return doc;
  }
}
