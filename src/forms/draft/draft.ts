import type { Asset, Day, Diary, LedgerState, EpochMilliseconds, Operation, OperationType } from '../../diary/types';
import { isPositive } from '../../foundation/type-guards';
import { isoDate } from '../../foundation/time/days';

/** The fields that hold a number. The sum is typed but never stored. */
export const AMOUNT_KEYS = ['qty', 'price', 'sum', 'fee', 'value', 'toQty', 'rub', 'rubRate', 'rubFee'] as const;
export type AmountKey = (typeof AMOUNT_KEYS)[number];

export function isAmountKey(key: string): key is AmountKey {
  return (AMOUNT_KEYS as readonly string[]).includes(key);
}

/** Null is an empty field, NaN one that can't be read. */
export type Amount = number | null | undefined;

/** An operation as far as it is filled in. */
export type OperationDraft = Partial<Omit<Operation, AmountKey | 'type' | 'd' | 'time'>> &
  Partial<Record<AmountKey, Amount>> & { type: OperationType; d: Day; time: string };

/** What an operation meets at its moment. */
export interface OperationContext {
  doc: Diary;
  /** The category that pays for purchases. */
  fund: string;
  /** The categories of that moment. */
  cats: readonly string[];
  /** Named in the form, and made with the operation. */
  fresh: readonly string[];
  catsOn: boolean;
  /** The built-in stablecoins that aren't held yet, as they stand in the lists. */
  builtins: readonly string[];
  now: EpochMilliseconds;
  /** The operation's own moment. */
  at: EpochMilliseconds;
  /** The holdings just before it, without it. Read only. */
  before: LedgerState;
  /** Dollars for a unit at that moment; null when nobody knows. */
  price: (id: string) => number | null;
  /** The same, but nothing known of another day in place of its own. */
  offer: (id: string) => number | null;
  /** A lack of money is only shown. */
  mayOwe?: boolean;
  /** Of an edit: the operation as it is stored, and as the form showed it first. */
  edited?: { stored: Operation; opened: OperationDraft };
}

export function isPositiveAmount(value: Amount): value is number {
  return isPositive(value);
}

export function isNonNegativeAmount(value: Amount): value is number {
  return value === 0 || isPositiveAmount(value);
}

export function isUnreadableAmount(value: Amount): boolean {
  return value != null && !Number.isFinite(value);
}

export function findAsset({ doc }: Pick<OperationContext, 'doc'>, id: string | null | undefined): Asset | null {
  return doc.assets.find((asset) => asset.id === id) ?? null;
}

export function hasCategory({ cats }: Pick<OperationContext, 'cats'>, name: string | null | undefined): boolean {
  return name != null && cats.includes(name);
}

/** Units before the operation in a category; in the whole portfolio while categories are off. */
export function held(
  { before, catsOn }: OperationContext,
  id: string | null | undefined,
  cat: string | null | undefined,
): number {
  return heldIn(before, id, catsOn ? cat : null);
}

export function heldIn(state: LedgerState, id: string | null | undefined, cat?: string | null): number {
  if (!id) return 0;
  return (cat ? state.alloc[cat]?.a[id] : state.q[id]) ?? 0;
}

export function isTrade({ type }: Pick<OperationDraft, 'type'>): boolean {
  return type === 'buy' || type === 'sell';
}

export function isToday({ now }: Pick<OperationContext, 'now'>, day: Day): boolean {
  return day === isoDate(new Date(now));
}

/** Its day is part of an imported report, whose quantities hold. */
export function isInImportedReport({ doc }: Pick<OperationContext, 'doc'>, { d }: Pick<OperationDraft, 'd'>): boolean {
  return doc.baseline !== null && d <= doc.baseline.d;
}

/** What decides whether an edit changes anything that needs units or money. */
const WEIGHTY = [
  'type',
  'asset',
  'qty',
  'price',
  'fee',
  'feeIn',
  'fund',
  'cat',
  'payCat',
  'toAsset',
  'd',
  'value',
  'fromCat',
  'asFlow',
] as const satisfies readonly (keyof OperationDraft)[];

/** An edit of a comment never fails for want of units that were there once. */
export function hasOnlyMinorEdits({ edited }: OperationContext, draft: OperationDraft): boolean {
  return edited !== undefined && WEIGHTY.every((key) => (edited.opened[key] || null) === (draft[key] || null));
}
