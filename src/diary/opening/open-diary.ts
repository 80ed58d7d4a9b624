import { QZ } from '../../foundation/qz';
import type { ComputedDiary } from '../document/computed-diary';
import { addMissingCategories } from '../document/categories';
import { AFTER_ALL_DAYS } from '../document/diary-index';
import { getMarketSnapshot } from '../rates/market-snapshot';
import { migrate } from './migrate';
import type { Day, Diary } from '../types';
import { collectQuotesFromDays } from '../days/apply-exchanger-quotes';
import { recomputeChangedDays, computeDiary } from '../days/compute-diary';

/** The diary that is open, and how often its figures were made anew. */
let open: ComputedDiary | null = null;
/** For each time the first day that was made anew; empty for all days. */
const rebuilds: Day[] = [];

/** Figures made anew take the place of those before. */
export function replaceComputedDiary(book: ComputedDiary): void {
  open = book;
  rebuilds.push(book.previousFigures?.since ?? '');
  QZ.emit('db:rebuilt');
}

/** The open diary with its figures. There must be one. */
export function requireComputedDiary(): ComputedDiary {
  if (!open) throw new Error('No diary is open');
  return open;
}

export function requireOpenDiary(): Diary {
  return requireComputedDiary().doc;
}

export function get(): Diary | null {
  return open?.doc ?? null;
}

/** Opens a document. When it can't be read, the one before stays open with its figures. */
export function set(doc: Diary): Diary {
  migrate(doc);
  collectQuotesFromDays(doc);
  const book = computeDiary(doc, getMarketSnapshot());
  addMissingCategories(doc, book.walk.final.alloc);
  replaceComputedDiary(book);
  return doc;
}

export function rebuild(): void {
  if (open) replaceComputedDiary(computeDiary(open.doc, getMarketSnapshot()));
}

/** The same after a change of single operations, which mostly leaves the earlier days as they are. */
export function recomputeAfterEdit(): void {
  replaceComputedDiary(recomputeChangedDays(requireComputedDiary(), getMarketSnapshot()));
}

/** Grows with every change of the figures: whoever keeps something made from them keeps this too. */
export function rev(): number {
  return rebuilds.length;
}

/** The first day whose figures may be others than at an earlier `rev`: empty for all, later than any day for none. */
export function findFirstDayChangedSince(revision: number): Day {
  return rebuilds.slice(revision).reduce((first, day) => (day < first ? day : first), AFTER_ALL_DAYS);
}

export function touch(): void {
  if (open) open.doc.updatedAt = Date.now();
}
