/** The three cards of the first row. Where the return stands under the total, the first card holds both. */
import { app } from '../../app/app';
import type { LiveView } from '../../diary/types';
import { drawCategoryLine, writeCategory } from './category-card';
import { drawReturnLine, writeReturn } from './return-card';
import { drawDays, writeTotal } from './total-card';

function isMerged(host: HTMLElement): boolean {
  return host.querySelector('#kpi-total #kpi-ret') !== null;
}

export function writeFigures(host: HTMLElement, live: LiveView): void {
  const cur = app.displayCur();
  const merged = isMerged(host);
  const period = writeReturn(host, live, cur, merged);
  writeTotal(host, live, cur, merged ? period : null);
  writeCategory(host, live, cur);
}

/** Lines take the size of their places: drawn after everything is written, they cost one layout and not one each. */
export function drawLines(host: HTMLElement, live: LiveView): void {
  const cur = app.displayCur();
  drawReturnLine(host, live, cur, isMerged(host));
  drawDays(host, live, cur);
  drawCategoryLine(host, live, cur);
}
