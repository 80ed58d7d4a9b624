/** An operation as it is entered in a form, and the data that the form needs about its time. */
import type { Asset, Day, Diary, LedgerState, EpochMilliseconds, Operation, OperationType } from '../../diary/types';
import { isPositive } from '../../foundation/type-guards';
import { formatIsoDay } from '../../foundation/time/days';

/** The fields of an operation's form that contain a number. `sum` can be typed but isn't stored. */
export const AMOUNT_FIELDS = ['qty', 'price', 'sum', 'fee', 'value', 'toQty', 'rub', 'rubRate', 'rubFee'] as const;
export type AmountField = (typeof AMOUNT_FIELDS)[number];

export function isAmountField(fieldName: string): fieldName is AmountField {
  return (AMOUNT_FIELDS as readonly string[]).includes(fieldName);
}

/** A number from a form's field. Null stands for an empty field, and NaN for text that isn't a number. */
export type TypedAmount = number | null | undefined;

/** An operation whose fields may still be missing. */
export type OperationDraft = Partial<Omit<Operation, AmountField | 'type' | 'd' | 'time'>> &
  Partial<Record<AmountField, TypedAmount>> & { type: OperationType; d: Day; time: string };

/** The diary, its holdings and its prices at the time of an operation. */
export interface OperationContext {
  doc: Diary;
  /**
   * The name of the cash fund: the category that pays for a purchase if the purchase's own category has too little
   * money.
   */
  fund: string;
  /** The categories that existed at the time of the operation. */
  cats: readonly string[];
  /** New categories that the user has named in the form. They are created when the operation is saved. */
  fresh: readonly string[];
  catsOn: boolean;
  /** Built-in stablecoins that the portfolio doesn't have yet, as values for the options of a select list. */
  builtins: readonly string[];
  now: EpochMilliseconds;
  /** The time of the operation, which also determines its order among the operations of the same day. */
  at: EpochMilliseconds;
  /** The holdings just before the operation. They must not be changed. */
  before: LedgerState;
  /** The present holdings. Unlike `before`, they lack what was spent since an earlier day. They must not be changed. */
  latest: LedgerState;
  /** Returns the holdings at the end of the operation's day, without the operation itself. They must not be changed. */
  atDayEnd: () => LedgerState;
  /**
   * Returns an asset's dollar price on the operation's day, or its latest known price if that one is unknown. Returns
   * null if no price is known.
   */
  price: (assetId: string) => number | null;
  /** Returns the dollar prices of the operation's day and of the day before, each null if it isn't known. */
  dayPrices: (assetId: string) => readonly [ofDay: number | null, before: number | null];
  /**
   * Returns the price in dollars that the form suggests for the day of the operation. While the price of this day must
   * still be fetched, the result is null, or one dollar for a stablecoin.
   */
  offer: (assetId: string) => number | null;
  /** Whether the operation can be saved although units or money are missing. The form still shows a warning. */
  mayOwe?: boolean;
  /** For an edit: the stored operation, and the draft with which the form was opened. */
  edited?: { stored: Operation; opened: OperationDraft };
}

export function isPositiveAmount(value: TypedAmount): value is number {
  return isPositive(value);
}

export function isNonNegativeAmount(value: TypedAmount): value is number {
  return value === 0 || isPositiveAmount(value);
}

export function isInvalidNumber(value: TypedAmount): boolean {
  return value != null && !Number.isFinite(value);
}

export function findAsset({ doc }: Pick<OperationContext, 'doc'>, assetId: string | null | undefined): Asset | null {
  return doc.assets.find((asset) => asset.id === assetId) ?? null;
}

export function hasCategory(
  { cats }: Pick<OperationContext, 'cats'>,
  categoryName: string | null | undefined,
): boolean {
  return categoryName != null && cats.includes(categoryName);
}

/**
 * Returns how many units of the asset the category held just before the operation. If `category` is missing or
 * categories are switched off, the units in the whole portfolio are returned.
 */
export function getUnitsBeforeOperation(
  { before, catsOn }: OperationContext,
  assetId: string | null | undefined,
  category: string | null | undefined,
): number {
  return getUnitsInLedger(before, assetId, catsOn ? category : null);
}

export function getUnitsInLedger(
  ledgerState: LedgerState,
  assetId: string | null | undefined,
  category?: string | null,
): number {
  if (!assetId) return 0;
  return (category ? ledgerState.alloc[category]?.a[assetId] : ledgerState.q[assetId]) ?? 0;
}

export function isTrade({ type }: Pick<OperationDraft, 'type'>): boolean {
  return type === 'buy' || type === 'sell';
}

export function isToday({ now }: Pick<OperationContext, 'now'>, day: Day): boolean {
  return day === formatIsoDay(new Date(now));
}

/**
 * Whether the operation's day isn't later than the last imported report that contains quantities. Such an operation
 * doesn't change the holdings, because they are taken from the report.
 */
export function isCoveredByImportedReport(
  { doc }: Pick<OperationContext, 'doc'>,
  { d }: Pick<OperationDraft, 'd'>,
): boolean {
  return doc.baseline !== null && d <= doc.baseline.d;
}

/** Fields that affect how many units or how much money the operation needs. */
const SIGNIFICANT_FIELDS = [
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

/**
 * Whether an edit changes nothing that affects how many units or how much money the operation needs. Such an edit can
 * be saved even if units or money are missing.
 */
export function hasOnlyMinorEdits({ edited }: OperationContext, draft: OperationDraft): boolean {
  return (
    edited !== undefined && SIGNIFICANT_FIELDS.every((key) => (edited.opened[key] || null) === (draft[key] || null))
  );
}
