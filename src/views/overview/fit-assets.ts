/** How many rows the table of assets has room for, so that both columns end on one line. */
import { vc } from '../../app/vc';
import { $ } from '../../foundation/ui/elements';

const LEAST = 5;
/** Where nothing stands beside the table. */
export const DEFAULT_ROW_COUNT = 8;
/** A row may be a little taller than its room: the pane has some to give. */
const GENEROUS = 0.15;

const px = (value: string): number => parseFloat(value) || 0;

/** Where the latest operations would end if their pane weren't stretched. */
function naturalEnd(card: HTMLElement, list: HTMLElement): number {
  const { paddingBottom } = getComputedStyle(card);
  const { marginBottom } = getComputedStyle(list);
  return list.getBoundingClientRect().bottom + px(marginBottom) + px(paddingBottom);
}

/** Null where there is nothing to measure. */
export function calculateVisibleRows(host: HTMLElement): number | null {
  const card = $('#ov-assets-card', host);
  const body = card?.querySelector('tbody');
  const row = body?.rows[0]?.getBoundingClientRect().height ?? 0;
  const beside = $('#ov-ops-card', host);
  const list = $('#ov-ops', host);
  if (!vc.wide() || !card || !body || !beside || !list || row <= 10) return null;
  if (beside.getBoundingClientRect().left < card.getBoundingClientRect().right) return DEFAULT_ROW_COUNT;
  const room = naturalEnd(beside, list) - px(getComputedStyle(card).paddingBottom) - body.getBoundingClientRect().top;
  return Math.max(LEAST, Math.floor(room / row + GENEROUS));
}
