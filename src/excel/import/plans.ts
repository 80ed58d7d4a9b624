/** Planned shares stand to the right of a label, each under its name. */
import { amounts } from '../../diary/document/book';
import type { Amounts } from '../../diary/types';
import { ANCHORS } from '../monthly/layout';
import { groupCategory, normCat, normTicker } from '../monthly/names';
import type { Sheet } from '../read/sheet';
import { findRowWith, headerMap, numberAt, textOf } from './locate';

const LAST_LABEL_ROW = 12;
/** Larger numbers belong to another table on the same row. */
const WHOLE = 1.0001;
const GROUP_COLUMNS = 8;

function labelsOf(sheet: Sheet, row: number): number[] {
  return headerMap(sheet, row).flatMap(([column, text]) => (ANCHORS.plan.test(text) ? column : []));
}

function unlessEmpty<V extends object>(record: V): V | null {
  return Object.keys(record).length > 0 ? record : null;
}

/** Shares of the portfolio by category. */
export function parsePlan(sheet: Sheet): Amounts | null {
  const row = findRowWith(sheet, LAST_LABEL_ROW, (text) => ANCHORS.plan.test(text));
  const label = labelsOf(sheet, row).at(-1) ?? Infinity;
  const plan = amounts();
  for (const [column, name] of headerMap(sheet, row - 1)) {
    const share = numberAt(sheet, row, column) ?? Infinity;
    if (column > label && share <= WHOLE && !ANCHORS.planTotal.test(name)) plan[normCat(name)] = share;
  }
  return unlessEmpty(plan);
}

function groupShares(sheet: Sheet, row: number, label: number): Amounts | null {
  const shares = amounts();
  for (let column = label + 1; column <= label + GROUP_COLUMNS; column++) {
    const ticker = textOf(sheet.get(row - 1, column));
    const share = numberAt(sheet, row, column);
    if (ANCHORS.groupTotal.test(ticker)) break;
    if (ticker && share !== undefined) shares[normTicker(ticker)] = share;
  }
  return unlessEmpty(shares);
}

/** Shares of a category by ticker, for each category that has a group. */
export function parseSubPlans(sheet: Sheet): Record<string, Amounts> | null {
  const groups = Object.create(null) as Record<string, Amounts>;
  for (let row = 0; row <= LAST_LABEL_ROW; row++) {
    for (const label of labelsOf(sheet, row)) {
      const title = textOf(sheet.get(row - 2, label)) || textOf(sheet.get(row - 2, label + 1));
      const shares = groupShares(sheet, row, label);
      if (shares) groups[groupCategory(title)] = shares;
    }
  }
  return unlessEmpty(groups);
}
