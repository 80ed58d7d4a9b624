import { QZ } from '../../foundation/qz';
import type { Book } from '../document/book';
import { addMissingCategories } from '../document/categories';
import { NEVER } from '../document/doc-index';
import { marketNow } from '../rates/market-now';
import { migrate } from './migrate';
import type { Day, Diary } from '../types';
import { collectQuotesFromDays } from '../days/apply-exchanger-quotes';
import { rebuildChangedDays, rebuildBook } from '../days/rebuild';

/** The diary that is open, and how often its figures were made anew. */
let open: Book | null = null;
/** For each time the first day that was made anew; empty for all days. */
const rebuilds: Day[] = [];

/** Figures made anew take the place of those before. */
export function replaceOpenBook(book: Book): void {
  open = book;
  rebuilds.push(book.former?.since ?? '');
  QZ.emit('db:rebuilt');
}

/** The open diary with its figures. There must be one. */
export function openBook(): Book {
  if (!open) throw new Error('No diary is open');
  return open;
}

export function openDoc(): Diary {
  return openBook().doc;
}

export function get(): Diary | null {
  return open?.doc ?? null;
}

/** Opens a document. When it can't be read, the one before stays open with its figures. */
export function set(doc: Diary): Diary {
  migrate(doc);
  collectQuotesFromDays(doc);
  const book = rebuildBook(doc, marketNow());
  addMissingCategories(doc, book.walk.final.alloc);
  replaceOpenBook(book);
  return doc;
}

export function rebuild(): void {
  if (open) replaceOpenBook(rebuildBook(open.doc, marketNow()));
}

/** The same after a change of single operations, which mostly leaves the earlier days as they are. */
export function follow(): void {
  replaceOpenBook(rebuildChangedDays(openBook(), marketNow()));
}

/** Grows with every change of the figures: whoever keeps something made from them keeps this too. */
export function rev(): number {
  return rebuilds.length;
}

/** The first day whose figures may be others than at an earlier `rev`: empty for all, later than any day for none. */
export function changedSince(revision: number): Day {
  return rebuilds.slice(revision).reduce((first, day) => (day < first ? day : first), NEVER);
}

export function touch(): void {
  if (open) open.doc.updatedAt = Date.now();
}
