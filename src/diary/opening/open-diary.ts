/**
 * Keeps the open diary and its computed figures in memory. The functions here open another diary, recompute the
 * figures, and tell caches which days have changed.
 */
import { emit } from '../../foundation/bus';
import { getPortfolioId } from '../../foundation/storage/diary-port';
import type { ComputedDiary } from '../document/computed-diary';
import { addMissingCategories } from '../document/categories';
import { AFTER_ALL_DAYS } from '../document/diary-index';
import { getBitcoinAndUsdcPrices } from '../rates/market-snapshot';
import { migrateDiary } from './migrate';
import type { Day, Diary } from '../types';
import { migrateExchangerQuotesToSettings } from '../days/apply-exchanger-quotes';
import { recomputeChangedDays, computeDiary } from '../days/compute-diary';

/** The open diary with its figures, or null before a diary is opened. */
let openDiary: ComputedDiary | null = null;
/**
 * Gets a new entry each time a diary is opened or the open diary gets new figures: the first day whose figures may have
 * changed, or an empty text if all days may have changed. Caches use this list to find out which of their results are
 * outdated.
 */
const firstChangedDays: Day[] = [];

/**
 * Opens a computed diary in place of the current one, which may be the same diary with older figures, and emits
 * `db:rebuilt`.
 */
export function replaceComputedDiary(computed: ComputedDiary): void {
  openDiary = computed;
  firstChangedDays.push(computed.previousFigures?.since ?? '');
  emit('db:rebuilt');
}

/** The open diary with its figures. Throws an error if none is open. */
export function requireComputedDiary(): ComputedDiary {
  if (!openDiary) throw new Error('No diary is open');
  return openDiary;
}

export function requireOpenDiary(): Diary {
  return requireComputedDiary().doc;
}

/** The document of the open diary, or null before a diary is opened. */
export function getOpenDiary(): Diary | null {
  return openDiary?.doc ?? null;
}

/** The id of the portfolio to which the open diary belongs, or an empty text before a diary is opened. */
export function getOpenPortfolioId(): string {
  return openDiary ? getPortfolioId(openDiary.doc) : '';
}

/**
 * Upgrades a document, computes its figures and opens it. If the figures can't be computed, throws an error, and the
 * previous diary stays open.
 */
export function setOpenDiary(doc: Diary): Diary {
  migrateDiary(doc);
  migrateExchangerQuotesToSettings(doc);
  const computed = computeDiary(doc, getBitcoinAndUsdcPrices());
  addMissingCategories(doc, computed.ledger.finalState.alloc);
  replaceComputedDiary(computed);
  return doc;
}

/** Recomputes all figures of the open diary. */
export function recomputeOpenDiary(): void {
  if (openDiary) replaceComputedDiary(computeDiary(openDiary.doc, getBitcoinAndUsdcPrices()));
}

/**
 * Recomputes the figures after single operations have changed. The figures of days before the change are reused where
 * possible.
 */
export function recomputeChangedDaysOfOpenDiary(): void {
  replaceComputedDiary(recomputeChangedDays(requireComputedDiary(), getBitcoinAndUsdcPrices()));
}

/**
 * A revision number that increases whenever the figures are computed again or another diary is opened. Caches store it
 * with their results to see whether these are still valid.
 */
export function getDiaryRevision(): number {
  return firstChangedDays.length;
}

/**
 * The first day whose figures may have changed since an earlier revision: an empty text for all days, `AFTER_ALL_DAYS`
 * for none.
 */
export function findFirstDayChangedSince(figuresRevision: number): Day {
  return firstChangedDays.slice(figuresRevision).reduce((first, day) => (day < first ? day : first), AFTER_ALL_DAYS);
}

/** Records that the diary was changed now. */
export function recordDiaryChangeTime(): void {
  if (openDiary) openDiary.doc.updatedAt = Date.now();
}
