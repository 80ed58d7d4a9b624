/**
 * Renders the parts of a comparison between the current and the planned weight of a category or an asset: a bar, a
 * suggestion to buy or sell, and a warning.
 */
import { formatMoneyToCents } from '../../app/kit/format-money';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import type { Color } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { clamp } from '../../foundation/helpers';
import { formatPercent } from '../../foundation/text/numbers';

/** The least difference in dollars for which buying or selling is suggested. */
export const MIN_REBALANCING_GAP = 1;

export const formatPortfolioWeight = (weight: number): string => formatPercent(weight, 1, false);

/**
 * Returns a text that says for how much money to buy or sell, and its CSS class. If the difference is less than a
 * dollar, the text says that nothing needs to be done. `missingDollars` is the planned value minus the current value.
 */
export function getRebalancingAdvice(missingDollars: number, live: LiveView): { text: string; cls: string } {
  if (Math.abs(missingDollars) < MIN_REBALANCING_GAP) return { text: T('В норме'), cls: '' };
  const v = formatMoneyToCents(Math.abs(missingDollars), live);
  return missingDollars > 0
    ? { text: T('Докупить {v}', { v }), cls: 'pos' }
    : { text: T('Сократить на {v}', { v }), cls: 'neg' };
}

/**
 * Returns the weight that a bar of full width stands for. All bars of a list have the same scale, so that they can be
 * compared.
 */
export function getWeightAtFullBarWidth(weights: readonly number[]): number {
  return Math.max(0.5, Math.max(...weights) * 1.25);
}

/**
 * Renders a bar for the current weight, with a mark at the planned one. `plannedWeight` is null if there is no plan.
 */
export function renderPlanBar(
  color: Color,
  maxWeight: number,
  currentWeight: number,
  plannedWeight: number | null,
): Markup {
  const toPercent = (part: number): string => (clamp(part / maxWeight, 0, 1) * 100).toFixed(1);
  return html`<span class="plan-bar"><i style="--c:${color};width:${toPercent(currentWeight)}%"></i>${plannedWeight !== null && html`<b style="left:${toPercent(plannedWeight)}%"></b>`}</span>`;
}

export function renderPlanWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}${text}</p>`;
}

export function renderSmallIconButton(attribute: Markup, iconName: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${attribute} aria-label="${label}" title="${label}">${icon(iconName)}</button>`;
}
