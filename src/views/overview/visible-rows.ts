/** Calculates how many rows of the asset table fit, so that both columns of the overview end at the same height. */
import { vc } from '../../app/vc';
import { $ } from '../../foundation/ui/elements';

const MIN_ROWS = 5;
/**
 * The number of rows of the asset table while the available height isn't known, and when no other card stands beside
 * the table.
 */
export const DEFAULT_ROW_COUNT = 8;
/** The last row of the asset table is still shown if at most this fraction of its height doesn't fit. */
const ROW_TOLERANCE = 0.15;

const parsePixels = (value: string): number => parseFloat(value) || 0;

/** Returns where the card with the latest operations would end if it weren't stretched to the height of its column. */
function getUnstretchedBottom(card: HTMLElement, list: HTMLElement): number {
  const { paddingBottom } = getComputedStyle(card);
  const { marginBottom } = getComputedStyle(list);
  return list.getBoundingClientRect().bottom + parsePixels(marginBottom) + parsePixels(paddingBottom);
}

/**
 * Returns the number of rows of the asset table that fit, but at least 5. Returns `DEFAULT_ROW_COUNT` if no other card
 * stands beside the table, and null in a narrow window or if the table has no rows to measure yet.
 */
export function countFittingAssetRows(host: HTMLElement): number | null {
  const card = $('#ov-assets-card', host);
  const body = card?.querySelector('tbody');
  const rowHeight = body?.rows[0]?.getBoundingClientRect().height ?? 0;
  const operationsCard = $('#ov-ops-card', host);
  const list = $('#ov-ops', host);
  if (!vc.wide() || !card || !body || !operationsCard || !list || rowHeight <= 10) return null;
  if (operationsCard.getBoundingClientRect().left < card.getBoundingClientRect().right) return DEFAULT_ROW_COUNT;
  const availableHeight =
    getUnstretchedBottom(operationsCard, list) -
    parsePixels(getComputedStyle(card).paddingBottom) -
    body.getBoundingClientRect().top;
  return Math.max(MIN_ROWS, Math.floor(availableHeight / rowHeight + ROW_TOLERANCE));
}
