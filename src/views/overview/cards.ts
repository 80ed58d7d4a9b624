import { app } from '../../app/app';
import type { LiveView } from '../../diary/types';
import { drawCategory } from './category-card';
import { drawReturn } from './return-card';
import { drawTotal } from './total-card';

/** The three cards of the first row. Where the return stands under the total, the first card holds both. */
export function drawCards(host: HTMLElement, live: LiveView): void {
  const cur = app.displayCur();
  const merged = host.querySelector('#kpi-total #kpi-ret') !== null;
  const period = drawReturn(host, live, cur, merged);
  drawTotal(host, live, cur, merged ? period : null);
  drawCategory(host, live, cur);
}
