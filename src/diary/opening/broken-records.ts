/**
 * Copies a diary without the broken records that prevent it from opening, so that the rest can be opened. One wrong
 * value then can't make ten years unreadable.
 */
import { computeDiary } from '../days/compute-diary';
import { createEmptyDiary } from '../document/document';
import { getBitcoinAndUsdcPrices } from '../rates/market-snapshot';
import type { Diary } from '../types';
import { deepCopy } from '../../foundation/helpers';
import { migrateDiary } from './migrate';

/**
 * The parts of a diary, in the order in which they are searched for broken records. The operations come before the
 * days, because a day's broken price causes an error only if the operations say that the asset was held. In the other
 * order, valid operations would be removed instead of the price.
 */
const DOCUMENT_PARTS = [
  'categories',
  'assets',
  'subPlans',
  'catAlias',
  'formerCats',
  'ops',
  'baseline',
  'days',
  'stakes',
  'inflowEdits',
  'alerts',
  'alertLog',
  'live',
] as const;

function canOpen(doc: Diary): boolean {
  try {
    const copy = deepCopy(doc);
    migrateDiary(copy);
    computeDiary(copy, getBitcoinAndUsdcPrices());
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the records with which the diary can be opened, in their order. The list is halved repeatedly, which finds a
 * few broken records among thousands quickly.
 */
function keepReadableRecords(
  records: readonly unknown[],
  canOpenWith: (records: readonly unknown[]) => boolean,
): readonly unknown[] {
  if (records.length === 0 || canOpenWith(records)) return records;
  if (records.length === 1) return [];
  const middle = records.length >> 1;
  return [
    ...keepReadableRecords(records.slice(0, middle), canOpenWith),
    ...keepReadableRecords(records.slice(middle), canOpenWith),
  ];
}

/**
 * Returns a copy of the document without its broken records. Broken settings are replaced by the default ones. Returns
 * null if the document can't be opened even so.
 */
export function copyDiaryWithoutBrokenRecords(doc: Diary): Diary | null {
  const readable: Diary = { ...doc };
  for (const key of DOCUMENT_PARTS) Reflect.set(readable, key, Reflect.get(createEmptyDiary(), key));
  if (!canOpen(readable))
    readable.settings = { ...createEmptyDiary().settings, portfolioName: doc.settings.portfolioName };
  if (!canOpen(readable)) return null;
  for (const key of DOCUMENT_PARTS) {
    const part: unknown = Reflect.get(doc, key);
    const canOpenWith = (value: unknown): boolean => canOpen({ ...readable, [key]: value });
    if (Array.isArray(part)) Reflect.set(readable, key, [...keepReadableRecords(part, canOpenWith)]);
    else if (part !== undefined && canOpenWith(part)) Reflect.set(readable, key, part);
  }
  return readable;
}
