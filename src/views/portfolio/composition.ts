/** The card with the assets of each category, and with assets that are planned but not held yet. */
import { formatMoneyToCents } from '../../app/kit/format-money';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { type CompositionItem, getWholeShare } from '../../diary/figures/structure';
import type { LiveView } from '../../diary/types';
import { getAssetTickerOrId } from '../../forms/draft/asset-ticker';
import { T } from '../../foundation/i18n';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { renderSmallIconButton, MIN_REBALANCING_GAP } from './plan-comparison';
import type { CategoryAllocation } from './category-allocations';
import type { LazilyUpdatedRowLists } from './lazy-row-lists';
import { sum } from '../../foundation/lists';
import { formatNumber, formatShortQuantity } from '../../foundation/text/numbers';

/** The height of a category's header and padding, measured in rows of assets. */
const HEADER_ROWS = 1.6;

function renderHeldAsset({ id: assetId, q: units, p, v: value }: CompositionItem, live: LiveView): Markup {
  const price = vc.price(p, live, true);
  return html`<li><button type="button" class="held-row" data-asset="${assetId}"><span class="ell"><b>${getAssetTickerOrId(assetId)}</b> · ${formatShortQuantity(units)} × ${price}</span><span class="num ${value < 0 && 'neg'}">${vc.money(p > 0 ? value : null, live)}</span></button>${
    engine.asset(assetId) && renderSmallIconButton(html`data-remove="${assetId}"`, 'close', T('Убрать из категории'))
  }</li>`;
}

function renderPlannedAsset(
  assetId: string,
  share: number,
  { plan, planValue, value, shares }: CategoryAllocation,
  live: LiveView,
): Markup {
  const missingValue = (share / getWholeShare(Object.values(shares))) * (plan > 0 ? planValue : value);
  const planned = T('в плане {p}%', { p: formatNumber(share * 100, 1) });
  const buy =
    missingValue >= MIN_REBALANCING_GAP &&
    html`<span class="num pos">${T('Докупить {v}', { v: formatMoneyToCents(missingValue, live) })}</span>`;
  return html`<li><button type="button" class="held-row planned" data-editcat><span><b>${getAssetTickerOrId(assetId)}</b> · 0 · ${planned}</span>${buy}</button></li>`;
}

function renderEmptyRow(isExisting: boolean): Markup {
  return isExisting
    ? html`<li><button type="button" class="held-row planned" data-editcat>${T('Активов нет')} · ${T('добавить через карандаш')}</button></li>`
    : html`<li><p class="held-row planned">${T('Активов нет')}</p></li>`;
}

/** Returns the planned shares of assets that the category doesn't hold. */
function listMissingAssets({ items, shares }: CategoryAllocation): [id: string, share: number][] {
  return Object.entries(shares).filter(([assetId, share]) => share > 0 && !items.some((item) => item.id === assetId));
}

function renderCategory(group: CategoryAllocation, live: LiveView, lists: LazilyUpdatedRowLists): Markup {
  const { name, color, value, known, items } = group;
  const missingAssets = listMissingAssets(group);
  const heldRows = lists.places(`held ${name}`, 'pf-rows held', items, (item) => renderHeldAsset(item, live));
  const otherRows = missingAssets.map(([assetId, share]) => renderPlannedAsset(assetId, share, group, live));
  if (items.length + missingAssets.length === 0) otherRows.push(renderEmptyRow(known));
  return html`<section class="pf-block" data-cat="${name}"><header>${renderColorSwatch(sanitizeColor(color))}<h3 class="ell">${T(name)}</h3>
    <b class="num ${value < 0 && 'neg'}">${vc.money(value, live)}</b>${known && renderSmallIconButton(html`data-editcat`, 'edit', T('Изменить категорию'))}</header>
    ${heldRows}${otherRows.length > 0 && html`<ul class="pf-rows">${otherRows}</ul>`}</section>`;
}

/**
 * Splits the categories into two columns of similar height. CSS columns aren't used, because the browser would balance
 * them again at every price update.
 */
function splitIntoColumns(groups: readonly CategoryAllocation[]): CategoryAllocation[][] {
  const heights = groups.map(
    (group) => HEADER_ROWS + Math.max(1, group.items.length + listMissingAssets(group).length),
  );
  const halfHeight = sum(heights, (height) => height) / 2;
  let above = 0;
  const firstColumnCount = heights.filter((height) => (above += height) - height / 2 <= halfHeight).length;
  return [groups.slice(0, firstColumnCount), groups.slice(firstColumnCount)];
}

export function renderAssetsByCategory(
  groups: readonly CategoryAllocation[],
  live: LiveView,
  lists: LazilyUpdatedRowLists,
): Markup {
  const column = (columnGroups: CategoryAllocation[]): Markup =>
    html`<div>${columnGroups.map((group) => renderCategory(group, live, lists))}</div>`;
  return groups.length > 0
    ? html`${splitIntoColumns(groups).map(column)}`
    : html`<p class="hint">${T('Активов нет')}</p>`;
}
