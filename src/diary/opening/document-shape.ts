/** The form of a stored document: lists are lists, and their records have what they are known by. */
import { newDb } from '../document/document';
import type { Diary } from '../types';
import { isRecord } from '../../foundation/type-guards';

type Loose = Record<string, unknown>;

const DAY = /^\d{4}-\d\d-\d\d$/;

const hasText = (key: string) => (one: unknown) => isRecord(one) && typeof (one as Loose)[key] === 'string';
const isDated = (one: unknown): boolean => hasText('d')(one) && DAY.test(String((one as Loose)['d']));

/** Its terms are reckoned from the day on which it begins. */
function isStake(one: unknown): boolean {
  const start = isRecord(one) ? (one['start'] ?? '') : null;
  return typeof start === 'string' && (start === '' || DAY.test(start));
}

function isFormerCategory(one: unknown): boolean {
  return (
    isDated(one) &&
    hasText('name')(one) &&
    hasText('heir')(one) &&
    ['assets', 'manual'].every((key) => Array.isArray((one as Loose)[key]))
  );
}

/** What may stand in each list. */
const LISTS: Readonly<Record<string, (one: unknown) => boolean>> = {
  assets: hasText('id'),
  categories: hasText('name'),
  days: isDated,
  // One without a day would stand anywhere in the journal, and put the others out of their order.
  ops: isDated,
  alerts: isRecord,
  alertLog: isRecord,
  stakes: isStake,
};
const RECORDS_OR_NULL = ['baseline', 'live', 'importInfo'];

/** The ledger begins with the baseline's day: one that is no day would leave out every operation. */
export function isUndatedBaseline(baseline: unknown): boolean {
  return isRecord(baseline) && !isDated(baseline);
}

function holdsSomething(value: unknown): boolean {
  return value != null && value !== '' && (typeof value !== 'object' || Object.keys(value).length > 0);
}

function isMisformed(value: unknown, model: unknown): boolean {
  return Array.isArray(model) ? !Array.isArray(value) : isRecord(model) && !isRecord(value);
}

/** Whether `repairDocumentShape` would take something of the portfolio away: then the file is worth keeping as it is. */
export function canRepairLoseData(doc: Diary): boolean {
  const stored = doc as unknown as Loose;
  const model: Loose = { ...newDb(), baseline: {} };
  if (isUndatedBaseline(stored['baseline'])) return true;
  return Object.entries(model).some(([key, form]) => {
    const value = stored[key];
    if (isMisformed(value, form)) return holdsSomething(value);
    const belongs = LISTS[key];
    return belongs !== undefined && (value as unknown[]).some((one) => !belongs(one) && holdsSomething(one));
  });
}

/** Stored records read back as plain objects; names that people typed need one without a prototype. */
export function bare<V>(record: Record<string, V>): Record<string, V> {
  return Object.assign(Object.create(null) as Record<string, V>, record);
}

/** Gives a stored record what it lacks, and its own form back to a list or record that is none. Other keys stay. */
function complete(stored: Loose, defaults: Loose): void {
  for (const [key, value] of Object.entries(defaults)) {
    if (isMisformed(stored[key], value) || !(key in stored)) stored[key] = value;
  }
}

export function repairDocumentShape(doc: Diary): void {
  const stored = doc as unknown as Loose;
  complete(stored, newDb() as unknown as Loose);
  complete(stored['settings'] as Loose, { ...newDb().settings });
  for (const [key, belongs] of Object.entries(LISTS)) {
    const list = stored[key] as unknown[];
    if (!list.every(belongs)) stored[key] = list.filter(belongs);
  }
  const { quotes } = doc.settings;
  if (!Array.isArray(quotes)) doc.settings.quotes = null;
  else if (!quotes.every(hasText('sym'))) doc.settings.quotes = quotes.filter(hasText('sym'));
  if (isUndatedBaseline(stored['baseline'])) stored['baseline'] = null;
  for (const key of RECORDS_OR_NULL) if (!isRecord(stored[key])) stored[key] = null;
  if (doc.live && !isRecord(doc.live.prices)) doc.live.prices = {};
  if (doc.formerCats) doc.formerCats = Array.isArray(doc.formerCats) ? doc.formerCats.filter(isFormerCategory) : [];

  doc.catAlias = bare(doc.catAlias);
  doc.subPlans = bare(doc.subPlans);
  for (const [cat, plan] of Object.entries(doc.subPlans)) doc.subPlans[cat] = bare(isRecord(plan) ? plan : {});
  if (doc.baseline) {
    const { q, alloc } = doc.baseline;
    doc.baseline.q = bare(isRecord(q) ? q : {});
    doc.baseline.alloc = bare(isRecord(alloc) ? alloc : {});
    for (const [cat, entry] of Object.entries(doc.baseline.alloc)) {
      doc.baseline.alloc[cat] = { ...entry, a: bare(isRecord(entry?.a) ? entry.a : {}) };
    }
  }
}
