import type { Book } from './book';
import { marketNow } from './market-now';
import { migrate } from './migrate';
import { readPortfolio } from './portfolio-files';
import { entry } from './portfolio-registry';
import { isSum } from './sum-document';
import type { Diary, MemberInfo } from './types';
import { rebuildBook } from './views';

/** A portfolio that the sum adds up, with all its figures. */
export interface Member {
  id: string;
  name: string;
  doc: Diary;
  book: Book;
}

/** How a member's names read in the sum. */
export interface Names {
  asset(id: string): string;
  cat(name: string): string;
}

export interface NamedMember extends Member {
  names: Names;
}

export type Loader = (id: string) => Diary | null;

function memberOf(id: string, doc: Diary | null): Member | null {
  if (!doc?.settings || isSum(doc) || !Array.isArray(doc.ops)) return null;
  try {
    migrate(doc);
    return { id, name: entry(id)?.name || doc.settings.portfolioName || id, doc, book: rebuildBook(doc, marketNow()) };
  } catch (error) {
    console.error('sum', id, error);
    return null;
  }
}

/** Those that can be used, in the sum's order, and the ids of the others. */
export function membersOf(sum: Diary, load: Loader = readPortfolio): { members: Member[]; missing: string[] } {
  const members: Member[] = [];
  const missing: string[] = [];
  for (const id of sum.sum?.members ?? []) {
    const member = id === sum.pfId ? null : memberOf(id, load(id));
    if (member) members.push(member);
    else missing.push(id);
  }
  return { members, missing };
}

export function infoOf({ id, name, doc }: Member): MemberInfo {
  const api = doc.settings.pfKind === 'api' ? doc.api : undefined;
  return {
    id, name, kind: api ? 'api' : 'hand',
    ...(api?.ex && { ex: api.ex }), ...(api?.chain && { chain: api.chain }), ...(api?.lastOk && { lastOk: api.lastOk }),
    n: doc.ops.length, base: doc.baseline !== null, ...(doc.updatedAt && { d: doc.updatedAt }),
  };
}
