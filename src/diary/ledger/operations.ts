import { UNIT_EPSILON, getUnitsInCategory } from './allocation';
import type { DiaryIndex } from '../document/diary-index';
import type { CategoryRoles } from '../document/category-roles';
import { toNonNegativeNumber } from './trade-totals';
import type { Allocation, Operation, OperationType } from '../types';

export const OP_TYPES: Record<OperationType, string> = {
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
export type ManualOperationType = Exclude<OperationType, 'valuation' | 'compose' | 'note'>;

/** Whether units of an operation's own asset, `qty` of them, come into a category or leave it. */
const WAY: Record<OperationType, 'in' | 'out' | null> = {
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

export function isIncomingType(type: OperationType): boolean {
  return WAY[type] === 'in';
}

export function isOutgoingType(type: OperationType): boolean {
  return WAY[type] === 'out';
}

/** Whether the units that it takes out went for nothing: what they had cost stays with the rest. */
const LOSES: Record<OperationType, boolean> = {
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

export function isLossOperation({ type }: Pick<Operation, 'type'>): boolean {
  return LOSES[type];
}

/** The dollar price that an operation uses for an asset; 0 when nobody knows one. */
export function opPrice(index: DiaryIndex, op: Operation, id: string): number {
  const fixed = toNonNegativeNumber(op.prices?.[id]);
  if (fixed) return fixed;
  if (index.isCash(id)) return 1;
  return (id === op.asset && toNonNegativeNumber(op.price)) || index.getDefaultPrice(id, op.d);
}

/** The category in which a trade happens that names none. */
export function tradeCat(roles: CategoryRoles, alloc: Allocation, id: string, units: number, sell: boolean): string {
  const home = roles.home(id);
  let most = getUnitsInCategory(alloc, home, id);
  if (!sell || (most > UNIT_EPSILON && most >= units - 1e-9)) return home;
  let best = home;
  for (const cat in alloc) {
    const held = getUnitsInCategory(alloc, cat, id);
    if (held <= most + UNIT_EPSILON) continue;
    best = cat;
    most = held;
  }
  return best;
}
