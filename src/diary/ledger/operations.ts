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
