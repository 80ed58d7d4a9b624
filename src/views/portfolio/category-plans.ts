/** The card that compares the weights of the assets inside each category with their planned weights. */
import { formatMoneyToCents } from '../../app/kit/format-money';
import { engine } from '../../diary/engine';
import { isHundredPercent } from '../../diary/figures/structure';
import type { LiveView } from '../../diary/types';
import { getAssetTickerOrId } from '../../forms/draft/asset-ticker';
import { refuseManualEntryIfLocked } from '../../forms/manual-entry';
import { forms } from '../../forms/forms';
import { type AssetPlanRow, compareAssetValuesWithPlan } from '../../forms/plan/category-plan';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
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
import type { LazilyUpdatedRowLists } from './lazy-row-lists';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatNumber } from '../../foundation/text/numbers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

export function hasPlannedAssetWeights({ shares, weighs }: CategoryAllocation): boolean {
  return weighs && Object.keys(shares).length > 0;
}

/**
 * Returns the categories whose assets have no planned weights yet. The cash fund is left out, and so are categories
 * without assets, those with neither a value nor a planned share, and those that aren't in the diary's list of
 * categories.
 */
export function findCategoriesWithoutPlannedAssetWeights(groups: readonly CategoryAllocation[]): CategoryAllocation[] {
  return groups.filter(
    (group) => group.weighs && !hasPlannedAssetWeights(group) && group.known && !group.fund && group.items.length > 0,
  );
}

/**
 * Returns an asset's planned value as a share of the category's current value. If the category has no value, returns
 * the planned share itself.
 */
const getPlannedShare = ({ plan, target }: AssetPlanRow, categoryValue: number): number =>
  categoryValue > 0 ? target / categoryValue : plan;

/**
 * Renders an asset of a category. If the asset has no price, the row doesn't suggest to buy or sell, because the
 * asset's value is unknown.
 */
function renderAssetRow(
  { id, v: value, plan, target, share }: AssetPlanRow,
  planBar: Markup,
  hasPrice: boolean,
  live: LiveView,
): Markup {
  const asset = engine.asset(id);
  const isFree = !(plan > 0) && value > 0 && engine.isStable(asset);
  const freeMoneyText = isFree && { text: T('Свободно {v}', { v: formatMoneyToCents(value, live) }), cls: '' };
  const { text, cls } = hasPrice
    ? freeMoneyText || getRebalancingAdvice(target - value, live)
    : { text: T('нет котировки'), cls: '' };
  return html`<li><button type="button" class="plan-row" data-asset="${id}">
    <span class="plan-top">${renderColorSwatch(sanitizeColor(asset?.color))}<span class="ell">${getAssetTickerOrId(id)}</span><span class="num"><b>${formatPortfolioWeight(share)}</b><small> / ${formatPortfolioWeight(plan)}</small></span></span>
    ${planBar}
    <span class="plan-line"><span class="num"><b>${formatMoneyToCents(hasPrice ? value : null, live)}</b>${plan > 0 && ` / ${formatMoneyToCents(target, live)}`}</span><span class="${cls}">${text}</span></span></button></li>`;
}

function renderCategory(
  group: CategoryAllocation,
  live: LiveView,
  lists: Pick<LazilyUpdatedRowLists, 'places'>,
): Markup {
  const { name, color, value } = group;
  const { base, sum, list } = compareAssetValuesWithPlan(group, group.shares, group.items);
  const totalWarning =
    !isHundredPercent(sum) &&
    renderPlanWarning(T('Сумма долей: {p}% (должно быть 100%)', { p: formatNumber(sum * 100, 1) }));
  const unpricedIds = new Set(group.items.filter(({ p }) => !(p > 0)).map(({ id }) => id));
  const categoryValue = value > 0 ? value : base;
  const scale = getWeightAtFullBarWidth(
    list.flatMap((assetRow) => [assetRow.share, getPlannedShare(assetRow, categoryValue)]),
  );
  const renderBar = (assetRow: AssetPlanRow): Markup =>
    renderPlanBar(
      sanitizeColor(engine.asset(assetRow.id)?.color),
      scale,
      assetRow.share,
      assetRow.plan > 0 ? getPlannedShare(assetRow, categoryValue) : null,
    );
  const rows = lists.places(`shares ${name}`, 'pf-rows', list, (assetRow) =>
    renderAssetRow(assetRow, renderBar(assetRow), !unpricedIds.has(assetRow.id), live),
  );
  return html`<section class="pf-block" data-cat="${name}"><header>${renderColorSwatch(sanitizeColor(color))}<h3 class="ell">${T(name)}</h3>${renderSmallIconButton(html`data-editshares`, 'edit', T('Изменить доли'))}</header>
    ${totalWarning}${rows}</section>`;
}

export function renderAssetPlansByCategory(
  groups: readonly CategoryAllocation[],
  live: LiveView,
  lists: Pick<LazilyUpdatedRowLists, 'places'>,
): Markup {
  const blocks = groups.filter(hasPlannedAssetWeights).map((group) => renderCategory(group, live, lists));
  return blocks.length > 0 ? html`${blocks}` : html`<p class="hint">${T('Доли не заданы')}</p>`;
}

export function openCategoryPickerForAssetPlan(categories: readonly CategoryAllocation[]): void {
  if (refuseManualEntryIfLocked('cats')) return;
  const rows = categories.map(
    ({ name, color }) =>
      html`<button type="button" class="row pf-pick" data-cat="${name}">${renderColorSwatch(sanitizeColor(color))}<span class="ell">${T(name)}</span>${icon('chevR')}</button>`,
  );
  const sheet = openSheet({ title: T('Задать доли'), body: html`<div class="rows">${rows}</div>` });
  sheet.body.addEventListener('click', (event) => {
    const name = findClosestTarget(event, '[data-cat]')?.dataset['cat'];
    if (name === undefined) return;
    sheet.close();
    forms.subPlanEditor(name);
  });
}
