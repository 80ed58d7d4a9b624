/** Merges the categories of several portfolios for the combined portfolio that adds them up. */
import { createCashFundCategory, getCashFundName, DEFAULT_CASH_FUND_NAME } from '../document/categories';
import type { MemberPortfolio } from './members';
import type { Category, Diary } from '../types';

/**
 * The categories of all members. Categories of the same name are joined, and every member's cash fund becomes the cash
 * fund of the combined portfolio.
 */
export interface CombinedCategories extends Pick<Diary, 'categories' | 'catAlias'> {
  /** Returns a function that turns a category name of this member into the name in the combined portfolio. */
  getCategoryNameMapping(member: MemberPortfolio): (name: string) => string;
}

function createCombinedCategory({ fund: _, ...kept }: Category, name: string, fund: string): Category {
  return { ...kept, name, ...(name === fund && { fund: true }) };
}

export function mergeMemberCategories(members: readonly MemberPortfolio[]): CombinedCategories {
  const fund = members[0] ? getCashFundName(members[0].doc) : DEFAULT_CASH_FUND_NAME;
  const getCategoryNameMapping = ({ doc }: MemberPortfolio): ((name: string) => string) => {
    const own = getCashFundName(doc);
    return (name) => (name === own ? fund : name);
  };
  const categories = new Map<string, Category>();
  const catAlias = Object.create(null) as Diary['catAlias'];
  for (const member of members) {
    const getName = getCategoryNameMapping(member);
    for (const one of member.doc.categories) {
      const name = getName(one.name);
      if (!categories.has(name)) categories.set(name, createCombinedCategory(one, name, fund));
    }
    for (const [old, name] of Object.entries(member.doc.catAlias)) catAlias[old] ??= getName(name);
  }
  const first = categories.has(fund) ? [] : [{ ...createCashFundCategory(), name: fund }];
  return { categories: [...first, ...categories.values()], catAlias, getCategoryNameMapping };
}
