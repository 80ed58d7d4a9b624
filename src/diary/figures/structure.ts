import { priceInCategory } from '../days/live';
import { DUST } from '../ledger/allocation';
import type { Book } from '../document/book';
import { catColor, category } from '../document/categories';
import type { DayView } from '../types';
import { sum } from '../../foundation/lists';

/** Categories worth less don't show, unless they have a plan. */
const LEAST_SHOWN = 0.004;

/** A category against its plan. */
export interface AllocationRow {
  name: string;
  value: number;
  share: number;
  plan: number;
  color: string;
  manual?: boolean;
  fund?: boolean;
  dev: number;
  planValue: number;
  /** Above zero: so much is missing. */
  devValue: number;
}

export interface CompositionItem {
  kind: 'asset';
  id: string;
  q: number;
  p: number;
  v: number;
}

/** The categories of a view against the plan: those of the diary, then those that only old reports know. */
export function allocation({ doc }: Book, view: DayView | null): { total: number; rows: AllocationRow[] } {
  const worth = new Map(Object.entries(view?.cats ?? {}));
  const total = sum([...worth.values()], (value) => Math.max(0, value));
  const row = (name: string, plan: number): AllocationRow => {
    const value = worth.get(name) ?? 0;
    const share = total ? value / total : 0;
    const planValue = plan * total;
    return {
      name,
      value,
      share,
      plan,
      color: catColor(doc, name),
      dev: share - plan,
      planValue,
      devValue: planValue - value,
    };
  };
  const own = doc.categories
    .filter(({ name, plan }) => plan || (worth.get(name) ?? 0) > LEAST_SHOWN)
    .map(({ name, plan, manual, fund }) => ({ ...row(name, plan || 0), manual: Boolean(manual), fund: Boolean(fund) }));
  const others = [...worth]
    .filter(([name, value]) => value > LEAST_SHOWN && !category(doc, name))
    .map(([name]) => row(name, 0));
  return { total, rows: [...own, ...others] };
}

/** The assets of every category now, the largest first. */
export function composition({ index, walk }: Book, view?: DayView | null): Record<string, CompositionItem[]> {
  const price = (id: string): number => priceInCategory(index, view?.a, id);
  const parts: Record<string, CompositionItem[]> = Object.create(null);
  for (const [cat, { a }] of Object.entries(walk.final.alloc)) {
    parts[cat] = Object.entries(a)
      .filter(([, q]) => Math.abs(q) > DUST)
      .map(([id, q]): CompositionItem => ({ kind: 'asset', id, q, p: price(id), v: q * price(id) }))
      .toSorted((a1, b1) => b1.v - a1.v);
  }
  return parts;
}
