import { DUST, unitsIn } from './allocation';
import type { DocIndex } from '../document/doc-index';
import type { Roles } from '../document/roles';
import { positive } from './trade-money';
import type { Allocation, Op, OpType } from '../types';

export const OP_TYPES: Record<OpType, string> = {
  buy: 'Покупка',
  sell: 'Продажа',
  deposit: 'Пополнение',
  withdraw: 'Вывод',
  transfer: 'Конвертация',
  realloc: 'Перераспределение',
  income: 'Доход',
  loss: 'Убыток',
  valuation: 'Оценка',
  compose: 'Состав',
  adjust: 'Корректировка',
  note: 'Заметка',
};

/** Those that begin from a tile or a tab. The others are made by the app, or kept from imported diaries. */
export type EnteredType = Exclude<OpType, 'valuation' | 'compose' | 'note'>;

/** Whether units of an operation's own asset, `qty` of them, come into a category or leave it. */
const WAY: Record<OpType, 'in' | 'out' | null> = {
  buy: 'in',
  sell: 'out',
  deposit: 'in',
  withdraw: 'out',
  transfer: 'out',
  realloc: null,
  income: 'in',
  loss: 'out',
  valuation: null,
  compose: null,
  adjust: null,
  note: null,
};

export function bringsIn(type: OpType): boolean {
  return WAY[type] === 'in';
}

export function takesOut(type: OpType): boolean {
  return WAY[type] === 'out';
}

/** Whether the units that it takes out went for nothing: what they had cost stays with the rest. */
const LOSES: Record<OpType, boolean> = {
  buy: false,
  sell: false,
  deposit: false,
  withdraw: false,
  transfer: false,
  realloc: false,
  income: false,
  loss: true,
  valuation: false,
  compose: false,
  // Only one that counts as a result does.
  adjust: false,
  note: false,
};

export function isLoss({ type }: Pick<Op, 'type'>): boolean {
  return LOSES[type];
}

/** The dollar price that an operation uses for an asset; 0 when nobody knows one. */
export function opPrice(index: DocIndex, op: Op, id: string): number {
  const fixed = positive(op.prices?.[id]);
  if (fixed) return fixed;
  if (index.isCash(id)) return 1;
  return (id === op.asset && positive(op.price)) || index.priceFor(id, op.d);
}

/** The category in which a trade happens that names none. */
export function tradeCat(roles: Roles, alloc: Allocation, id: string, units: number, sell: boolean): string {
  const home = roles.home(id);
  let most = unitsIn(alloc, home, id);
  if (!sell || (most > DUST && most >= units - 1e-9)) return home;
  let best = home;
  for (const cat in alloc) {
    const held = unitsIn(alloc, cat, id);
    if (held <= most + DUST) continue;
    best = cat;
    most = held;
  }
  return best;
}
