import { QZ } from '../../foundation/qz';
import type { ComputedDiary } from '../document/computed-diary';
import { addMissingCategories } from '../document/categories';
import { AFTER_ALL_DAYS } from '../document/diary-index';
import { getMarketSnapshot } from '../rates/market-snapshot';
import { migrate } from './migrate';
import type { Day, Diary } from '../types';
import { collectQuotesFromDays } from '../days/apply-exchanger-quotes';
import { recomputeChangedDays, computeDiary } from '../days/compute-diary';

/** The open diary with its figures, or null before a diary is opened. */
let open: ComputedDiary | null = null;
/** The first changed day of every computation of the figures. An empty text means that all days changed. */
const rebuilds: Day[] = [];

/** Replaces the figures of the open diary and announces this. */
export function replaceComputedDiary(computed: ComputedDiary): void {
  open = computed;
  rebuilds.push(computed.previousFigures?.since ?? '');
  QZ.emit('db:rebuilt');
}

/** The open diary with its figures. Throws an error if none is open. */
export function requireComputedDiary(): ComputedDiary {
  if (!open) throw new Error('No diary is open');
  return open;
}

export function requireOpenDiary(): Diary {
  return requireComputedDiary().doc;
}

/** The document of the open diary, or null. */
export function get(): Diary | null {
  return open?.doc ?? null;
}

/** Opens a document. If its figures can't be computed, the previous diary stays open. */
export function set(doc: Diary): Diary {
  migrate(doc);
  collectQuotesFromDays(doc);
  const computed = computeDiary(doc, getMarketSnapshot());
  addMissingCategories(doc, computed.walk.final.alloc);
  replaceComputedDiary(computed);
  return doc;
}

/** Recomputes all figures of the open diary. */
export function rebuild(): void {
  if (open) replaceComputedDiary(computeDiary(open.doc, getMarketSnapshot()));
}

/** Recomputes the figures after a change of single operations, which mostly leaves earlier days unchanged. */
export function recomputeAfterEdit(): void {
  replaceComputedDiary(recomputeChangedDays(requireComputedDiary(), getMarketSnapshot()));
}

/**
 * A revision number that increases whenever the figures change. Caches store it with their results to see whether these
 * are still valid.
 */
export function rev(): number {
  return rebuilds.length;
}

/**
 * The first day whose figures may have changed since an earlier revision: an empty text for all days, `AFTER_ALL_DAYS`
 * for none.
 */
export function findFirstDayChangedSince(revision: number): Day {
  return rebuilds.slice(revision).reduce((first, day) => (day < first ? day : first), AFTER_ALL_DAYS);
}

/** Records that the diary was changed now. */
export function touch(): void {
  if (open) open.doc.updatedAt = Date.now();
}
