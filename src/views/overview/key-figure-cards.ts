/**
 * The cards with the key figures at the top of the overview: the total, the return and one category. When market tiles
 * are shown, the total and the return share a card.
 */
import { app } from '../../app/app';
import type { LiveView } from '../../diary/types';
import { drawCategorySparkline, updateCategoryCard } from './category-card';
import { drawReturnSparkline, updateReturnCardAndGetSign } from './return-card';
import { drawTotalSparkline, updateTotalCard } from './total-card';

function hasMergedCards(host: HTMLElement): boolean {
  return host.querySelector('#kpi-total #kpi-ret') !== null;
}

export function updateKeyFigures(host: HTMLElement, live: LiveView): void {
  const currency = app.displayCur();
  const isReturnInTotalCard = hasMergedCards(host);
  const periodResult = updateReturnCardAndGetSign(host, live, currency, isReturnInTotalCard);
  updateTotalCard(host, live, currency, isReturnInTotalCard ? periodResult : null);
  updateCategoryCard(host, live, currency);
}

/**
 * Draws the small charts of the cards. The caller must update all texts first: each chart measures its element, and a
 * later change of a text would make the browser compute the layout again.
 */
export function drawKeyFigureSparklines(host: HTMLElement, live: LiveView): void {
  const currency = app.displayCur();
  drawReturnSparkline(host, live, currency, hasMergedCards(host));
  drawTotalSparkline(host, live, currency);
  drawCategorySparkline(host, live, currency);
}
