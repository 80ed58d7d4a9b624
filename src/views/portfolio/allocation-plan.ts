/** The card with the current and the planned share of each category, and how much to buy or sell. */
import { toWholeCents, formatMoneyToCents } from '../../app/kit/format-money';
import { isHundredPercent } from '../../diary/figures/structure';
import type { LiveView } from '../../diary/types';
import { translateWithMarkup, T } from '../../foundation/i18n';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import {
  getRebalancingAdvice,
  renderPlanBar,
  renderSmallIconButton,
  formatPortfolioWeight,
  getWeightAtFullBarWidth,
  renderPlanWarning,
} from './plan-comparison';
import type { CategoryAllocation } from './category-allocations';
import { formatNumber, formatPercent, formatWeightAsPercentNumber } from '../../foundation/text/numbers';
import { sum } from '../../foundation/lists';
import { getSignClass } from '../../foundation/helpers';

/** The least deviation from the plan that is shown in color: half a percentage point. */
const MIN_COLORED_DEVIATION = 0.005;

function renderDeviation({ dev, devValue }: CategoryAllocation, live: LiveView): Markup {
  const className = Math.abs(dev) < MIN_COLORED_DEVIATION ? '' : getSignClass(-dev);
  return html`<span class="plan-line"><span>${translateWithMarkup('{a}: {b}', { a: T('Отклонение'), b: html`<b class="num ${className}">${formatPercent(dev, 1)}</b>` })}</span><b>${getRebalancingAdvice(devValue, live).text}</b></span>`;
}

function renderCategoryRow(group: CategoryAllocation, scale: number, hasPlan: boolean, live: LiveView): Markup {
  const { name, share, plan, value, planValue, known } = group;
  const color = sanitizeColor(group.color);
  const renderAmount = (label: string, dollars: number): Markup =>
    html`<span>${translateWithMarkup('{a}: {b}', { a: label, b: html`<b class="num">${formatMoneyToCents(dollars, live)}</b>` })}</span>`;
  return html`<li><button type="button" class="plan-row" data-editplan>
    <span class="plan-top">${renderColorSwatch(color)}<span class="ell">${T(name)}</span><span class="num"><b>${formatPortfolioWeight(share)}</b>${hasPlan && html`<small> / ${formatWeightAsPercentNumber(plan)}%</small>`}</span></span>
    ${renderPlanBar(color, scale, share, plan > 0 ? plan : null)}
    <span class="plan-line">${renderAmount(T('Факт'), value)}${plan > 0 && renderAmount(T('План'), planValue)}</span>${hasPlan && renderDeviation(group, live)}</button>
    ${known && renderSmallIconButton(html`data-delcat="${name}"`, 'trash', T('Удалить категорию'))}</li>`;
}

/** Renders the allocation plan. Deviations are shown only if a plan exists. */
export function renderAllocationPlan(groups: readonly CategoryAllocation[], live: LiveView): Markup {
  const visibleGroups = groups.filter(({ plan, value }) => plan > 0 || toWholeCents(value) !== 0);
  const plannedTotal = sum(visibleGroups, ({ plan }) => plan);
  const totalWarning =
    plannedTotal > 0 &&
    !isHundredPercent(plannedTotal) &&
    renderPlanWarning(T('Сумма плана: {p}% (должно быть 100%)', { p: formatNumber(plannedTotal * 100, 1) }));
  const scale = getWeightAtFullBarWidth(visibleGroups.flatMap(({ share, plan }) => [share, plan]));
  const rows = visibleGroups.map((group) => renderCategoryRow(group, scale, plannedTotal > 0, live));
  return html`${totalWarning}${rows.length > 0 ? html`<ul class="pf-rows">${rows}</ul>` : html`<p class="hint">${T('Нет данных')}</p>`}`;
}
