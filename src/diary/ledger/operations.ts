/**
 * The types of operations: their names, and whether they add or remove units. Also determines the price of an asset in
 * an operation, and chooses the category of a purchase, sale, conversion or loss if the operation has none.
 */
import { UNIT_EPSILON, getUnitsInCategory } from './allocation';
import type { DiaryIndex } from '../document/diary-index';
import type { CategoryRoles } from '../document/category-roles';
import { toNonNegativeNumber } from './trade-totals';
import type { Allocation, Operation, OperationType } from '../types';

/**
 * The names of the operation types in Russian. They are translated on the screen, but stay Russian in exported
 * workbooks.
 */
export const OPERATION_TYPE_NAMES: Record<OperationType, string> = {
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

/** The operation types that a user can choose. The others are created by the app or come from imported diaries. */
export type ManualOperationType = Exclude<OperationType, 'valuation' | 'compose' | 'note'>;

/**
 * Whether an operation brings `qty` units of its own asset into a category or takes them out. Null for types without a
 * fixed direction.
 */
const UNIT_DIRECTION: Record<OperationType, 'in' | 'out' | null> = {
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

export function isIncomingOperationType(type: OperationType): boolean {
  return UNIT_DIRECTION[type] === 'in';
}

export function isOutgoingOperationType(type: OperationType): boolean {
  return UNIT_DIRECTION[type] === 'out';
}

/**
 * For each type of operation, whether it records units that were lost. The cost of the lost units is then added to the
 * cost of the remaining ones.
 */
const IS_LOSS: Record<OperationType, boolean> = {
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
  // A correction may be a loss, too, which depends on its `asFlow`.
  adjust: false,
  note: false,
};

export function isLossOperation({ type }: Pick<Operation, 'type'>): boolean {
  return IS_LOSS[type];
}

/** The dollar price of one unit of a deposit that was paid in a national currency, such as shares bought for rubles. */
function getPriceFromPaidCurrency(index: DiaryIndex, { cur, rubRate, d }: Operation): number {
  const rate = cur && toNonNegativeNumber(rubRate) ? index.getExchangeRate(cur, d) : 0;
  return rate && toNonNegativeNumber(rubRate) / rate;
}

/** The dollar price of an asset in an operation, or 0 if none is known. */
export function getOperationPrice(index: DiaryIndex, op: Operation, assetId: string): number {
  const fixed = toNonNegativeNumber(op.prices?.[assetId]);
  if (fixed) return fixed;
  if (index.isCash(assetId)) return 1;
  if (assetId !== op.asset) return index.getDefaultPrice(assetId, op.d);
  const stated = toNonNegativeNumber(op.price);
  if (stated) return stated;
  const paidPrice = getPriceFromPaidCurrency(index, op);
  return index.getDefaultPrice(assetId, op.d, paidPrice, index.getForeignQuoteCurrency(assetId));
}

/**
 * How certain the dollar value of an asset is: dollars, their main stablecoins, national currencies, and all others.
 */
function getCertaintyOfValue(index: DiaryIndex, id: string): number {
  if (index.isCash(id)) return 3;
  if (index.isStable(id)) return 2;
  return index.getNonDollarFiatCurrency(id) ? 1 : 0;
}

/**
 * Whether the received side of a conversion tells what both sides are worth, because it is money and the given one
 * isn't.
 */
export function isConversionIntoMoney(index: DiaryIndex, given: string, received: string): boolean {
  return index.isCash(received) || getCertaintyOfValue(index, received) > getCertaintyOfValue(index, given);
}

/**
 * The category of a trade that names none: the asset's own. If that has too few units for a sale, the category with the
 * most units is used.
 */
export function chooseTradeCategory(
  roles: CategoryRoles,
  alloc: Allocation,
  assetId: string,
  units: number,
  isSale: boolean,
): string {
  const home = roles.getAssetCategory(assetId);
  let most = getUnitsInCategory(alloc, home, assetId);
  if (!isSale || (most > UNIT_EPSILON && most >= units - 1e-9)) return home;
  let best = home;
  for (const cat in alloc) {
    const held = getUnitsInCategory(alloc, cat, assetId);
    if (held <= most + UNIT_EPSILON) continue;
    best = cat;
    most = held;
  }
  return best;
}
