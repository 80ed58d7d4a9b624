/**
 * Checks and repairs the structure of a stored document: lists must be lists, and their entries must have the fields
 * that identify them.
 */
import { createEmptyDiary } from '../document/document';
import type { Diary } from '../types';
import { isRecord } from '../../foundation/type-guards';

type StoredRecord = Record<string, unknown>;

const DAY = /^\d{4}-\d\d-\d\d$/;

const hasText = (key: string) => (one: unknown) => isRecord(one) && typeof (one as StoredRecord)[key] === 'string';
const isDated = (one: unknown): boolean => hasText('d')(one) && DAY.test(String((one as StoredRecord)['d']));

/** Whether a stored stake's first day is a valid day or empty. The stake's terms are calculated from this day. */
function isStake(one: unknown): boolean {
  const start = isRecord(one) ? (one['start'] ?? '') : null;
  return typeof start === 'string' && (start === '' || DAY.test(start));
}

function isFormerCategory(one: unknown): boolean {
  return (
    isDated(one) &&
    hasText('name')(one) &&
    hasText('heir')(one) &&
    ['assets', 'manual'].every((key) => Array.isArray((one as StoredRecord)[key]))
  );
}

/** The lists of a diary, each with the check that its entries must pass. */
const IS_LIST_ENTRY_VALID: Readonly<Record<string, (one: unknown) => boolean>> = {
  assets: hasText('id'),
  categories: hasText('name'),
  days: isDated,
  // An operation without a day would disturb the order of the other operations.
  ops: isDated,
  alerts: isRecord,
  alertLog: isRecord,
  stakes: isStake,
};
const RECORDS_OR_NULL = ['baseline', 'live', 'importInfo'];

/**
 * Whether a baseline (the stored holdings from which the ledger starts) has no valid day. The ledger then couldn't tell
 * which operations the baseline already includes.
 */
export function isUndatedBaseline(baseline: unknown): boolean {
  return isRecord(baseline) && !isDated(baseline);
}

function holdsSomething(value: unknown): boolean {
  return value != null && value !== '' && (typeof value !== 'object' || Object.keys(value).length > 0);
}

function isMisformed(value: unknown, template: unknown): boolean {
  return Array.isArray(template) ? !Array.isArray(value) : isRecord(template) && !isRecord(value);
}

/** Whether `repairDocumentShape` would remove data of the portfolio. The damaged file should then be kept. */
export function canRepairLoseData(doc: Diary): boolean {
  const stored = doc as unknown as StoredRecord;
  const template: StoredRecord = { ...createEmptyDiary(), baseline: {} };
  if (isUndatedBaseline(stored['baseline'])) return true;
  return Object.entries(template).some(([key, expected]) => {
    const value = stored[key];
    if (isMisformed(value, expected)) return holdsSomething(value);
    const isValidEntry = IS_LIST_ENTRY_VALID[key];
    return isValidEntry !== undefined && (value as unknown[]).some((one) => !isValidEntry(one) && holdsSomething(one));
  });
}

/** Copies a record into one without a prototype, because users may choose names such as "constructor". */
export function copyWithoutPrototype<V>(record: Record<string, V>): Record<string, V> {
  return Object.assign(Object.create(null) as Record<string, V>, record);
}

/**
 * Adds missing fields to a stored record, and replaces lists and records that have the wrong type. Other fields stay.
 */
function fillMissingFields(stored: StoredRecord, defaults: StoredRecord): void {
  for (const [key, value] of Object.entries(defaults)) {
    if (isMisformed(stored[key], value) || !(key in stored)) stored[key] = value;
  }
}

export function repairDocumentShape(doc: Diary): void {
  const stored = doc as unknown as StoredRecord;
  fillMissingFields(stored, createEmptyDiary() as unknown as StoredRecord);
  fillMissingFields(stored['settings'] as StoredRecord, { ...createEmptyDiary().settings });
  for (const [key, isValidEntry] of Object.entries(IS_LIST_ENTRY_VALID)) {
    const list = stored[key] as unknown[];
    if (!list.every(isValidEntry)) stored[key] = list.filter(isValidEntry);
  }
  const { quotes } = doc.settings;
  if (!Array.isArray(quotes)) doc.settings.quotes = null;
  else if (!quotes.every(hasText('sym'))) doc.settings.quotes = quotes.filter(hasText('sym'));
  if (isUndatedBaseline(stored['baseline'])) stored['baseline'] = null;
  for (const key of RECORDS_OR_NULL) if (!isRecord(stored[key])) stored[key] = null;
  if (doc.live && !isRecord(doc.live.prices)) doc.live.prices = {};
  if (doc.formerCats) doc.formerCats = Array.isArray(doc.formerCats) ? doc.formerCats.filter(isFormerCategory) : [];

  doc.catAlias = copyWithoutPrototype(doc.catAlias);
  doc.subPlans = copyWithoutPrototype(doc.subPlans);
  for (const [cat, plan] of Object.entries(doc.subPlans))
    doc.subPlans[cat] = copyWithoutPrototype(isRecord(plan) ? plan : {});
  if (doc.baseline) {
    const { q, alloc } = doc.baseline;
    doc.baseline.q = copyWithoutPrototype(isRecord(q) ? q : {});
    doc.baseline.alloc = copyWithoutPrototype(isRecord(alloc) ? alloc : {});
    for (const [cat, entry] of Object.entries(doc.baseline.alloc)) {
      doc.baseline.alloc[cat] = { ...entry, a: copyWithoutPrototype(isRecord(entry?.a) ? entry.a : {}) };
    }
  }
}
