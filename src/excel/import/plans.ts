/**
 * Reads the planned weights of categories and assets. They are to the right of a label, and the name of each category
 * or asset is in the cell above its weight.
 */
import { createAmounts } from '../../diary/document/computed-diary';
import type { Amounts } from '../../diary/types';
import { LABEL_PATTERNS } from '../monthly/layout';
import { findCategoryByGroupTitle, normalizeCategoryName, normalizeTicker } from '../monthly/names';
import type { ImportedSheet } from '../read/sheet';
import { findRowWithMatchingText, listHeaderCells, getNumberAt, toCellText } from './find-cells';

const LAST_LABEL_ROW = 12;
/**
 * The highest number that counts as the planned weight of a category: 1, with a margin for rounding. Higher numbers
 * belong to another table in the same row.
 */
const MAX_SHARE = 1.0001;
const GROUP_COLUMNS = 8;

function findPlanLabels(sheet: ImportedSheet, row: number): number[] {
  return listHeaderCells(sheet, row).flatMap(([column, text]) => (LABEL_PATTERNS.plan.test(text) ? column : []));
}

function nullIfEmpty<V extends object>(record: V): V | null {
  return Object.keys(record).length > 0 ? record : null;
}

/** Returns the planned weight of each category in the portfolio, or null if the sheet has none. */
export function parsePlannedCategoryWeights(sheet: ImportedSheet): Amounts | null {
  const row = findRowWithMatchingText(sheet, LAST_LABEL_ROW, (text) => LABEL_PATTERNS.plan.test(text));
  const labelColumn = findPlanLabels(sheet, row).at(-1) ?? Infinity;
  const plan = createAmounts();
  for (const [column, name] of listHeaderCells(sheet, row - 1)) {
    const share = getNumberAt(sheet, row, column) ?? Infinity;
    if (column > labelColumn && share <= MAX_SHARE && !LABEL_PATTERNS.planTotal.test(name))
      plan[normalizeCategoryName(name)] = share;
  }
  return nullIfEmpty(plan);
}

function parseGroupShares(sheet: ImportedSheet, row: number, labelColumn: number): Amounts | null {
  const shares = createAmounts();
  for (let column = labelColumn + 1; column <= labelColumn + GROUP_COLUMNS; column++) {
    const ticker = toCellText(sheet.get(row - 1, column));
    const share = getNumberAt(sheet, row, column);
    if (LABEL_PATTERNS.groupTotal.test(ticker)) break;
    if (ticker && share !== undefined) shares[normalizeTicker(ticker)] = share;
  }
  return nullIfEmpty(shares);
}

/**
 * Returns the planned weights of the assets within their category, by category and ticker. Categories without such
 * weights are missing; null if no category has any.
 */
export function parsePlannedWeightsWithinCategories(sheet: ImportedSheet): Record<string, Amounts> | null {
  const groups = Object.create(null) as Record<string, Amounts>;
  for (let row = 0; row <= LAST_LABEL_ROW; row++) {
    for (const labelColumn of findPlanLabels(sheet, row)) {
      const title = toCellText(sheet.get(row - 2, labelColumn)) || toCellText(sheet.get(row - 2, labelColumn + 1));
      const shares = parseGroupShares(sheet, row, labelColumn);
      if (shares) groups[findCategoryByGroupTitle(title)] = shares;
    }
  }
  return nullIfEmpty(groups);
}
