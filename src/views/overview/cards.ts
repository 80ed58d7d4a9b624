/** The three cards of the first row. Where the return stands under the total, the first card holds both. */
import { app } from '../../app/app';
import type { LiveView } from '../../diary/types';
import { drawCategoryLine, updateCategoryCard } from './category-card';
import { drawReturnLine, updateReturnCard } from './return-card';
import { drawTotalLine, updateTotalCard } from './total-card';

function isMerged(host: HTMLElement): boolean {
  return host.querySelector('#kpi-total #kpi-ret') !== null;
}

export function updateKeyFigures(host: HTMLElement, live: LiveView): void {
  const cur = app.displayCur();
  const merged = isMerged(host);
  const period = updateReturnCard(host, live, cur, merged);
  updateTotalCard(host, live, cur, merged ? period : null);
  updateCategoryCard(host, live, cur);
}

/** Lines take the size of their places: drawn after everything is written, they cost one layout and not one each. */
export function drawKeyFigureLines(host: HTMLElement, live: LiveView): void {
  const cur = app.displayCur();
  drawReturnLine(host, live, cur, isMerged(host));
  drawTotalLine(host, live, cur);
  drawCategoryLine(host, live, cur);
}
