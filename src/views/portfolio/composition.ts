/** The card with the assets of each category, and with assets that are planned but not held yet. */
import { formatRoundedMoney } from '../../app/kit/format-money';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { CompositionItem } from '../../diary/figures/structure';
import type { LiveView } from '../../diary/types';
import { tickerOf } from '../../forms/draft/tickers';
import { T } from '../../foundation/i18n';
import { sanitizeColor, colorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { renderIconButton, MIN_REBALANCING_GAP } from './against-plan';
import type { CategoryAllocation } from './groups';
import type { LazyRowLists } from './row-lists';
import { sum } from '../../foundation/lists';
import { num, fmtQtyShort } from '../../foundation/text/numbers';

/** The height of a category's header and padding, in rows. */
const HEAD_ROWS = 1.6;

function heldRow({ id, q, p, v }: CompositionItem, live: LiveView): Markup {
  const price = vc.price(p, live, true);
  return html`<li><button type="button" class="held-row" data-asset="${id}"><span class="ell"><b>${tickerOf(id)}</b> · ${fmtQtyShort(q)} × ${price}</span><span class="num ${v < 0 && 'neg'}">${vc.money(p > 0 ? v : null, live)}</span></button>${
    engine.asset(id) && renderIconButton(html`data-remove="${id}"`, 'close', T('Убрать из категории'))
  }</li>`;
}

function plannedRow(id: string, share: number, { plan, planValue, value }: CategoryAllocation, live: LiveView): Markup {
  const need = share * (plan > 0 ? planValue : value);
  const planned = T('в плане {p}%', { p: num(share * 100, 1) });
  const buy =
    need >= MIN_REBALANCING_GAP &&
    html`<span class="num pos">${T('Докупить {v}', { v: formatRoundedMoney(need, live) })}</span>`;
  return html`<li><button type="button" class="held-row planned" data-editcat><span><b>${tickerOf(id)}</b> · 0 · ${planned}</span>${buy}</button></li>`;
}

function emptyRow(known: boolean): Markup {
  return known
    ? html`<li><button type="button" class="held-row planned" data-editcat>${T('Активов нет')} · ${T('добавить через карандаш')}</button></li>`
    : html`<li><p class="held-row planned">${T('Активов нет')}</p></li>`;
}

/** Returns the planned shares of assets that the category doesn't hold. */
function plannedOnly({ items, shares }: CategoryAllocation): [id: string, share: number][] {
  return Object.entries(shares).filter(([id, share]) => share > 0 && !items.some((item) => item.id === id));
}

function block(group: CategoryAllocation, live: LiveView, lists: LazyRowLists): Markup {
  const { name, color, value, known, items } = group;
  const planned = plannedOnly(group);
  const held = lists.places(`held ${name}`, 'pf-rows held', items, (item) => heldRow(item, live));
  const others = planned.map(([id, share]) => plannedRow(id, share, group, live));
  if (items.length + planned.length === 0) others.push(emptyRow(known));
  return html`<section class="pf-block" data-cat="${name}"><header>${colorSwatch(sanitizeColor(color))}<h3 class="ell">${T(name)}</h3>
    <b class="num ${value < 0 && 'neg'}">${vc.money(value, live)}</b>${known && renderIconButton(html`data-editcat`, 'edit', T('Изменить категорию'))}</header>
    ${held}${others.length > 0 && html`<ul class="pf-rows">${others}</ul>`}</section>`;
}

/**
 * Splits the categories into two columns of similar height. CSS columns aren't used, because the browser would balance
 * them again at every price update.
 */
function inColumns(groups: readonly CategoryAllocation[]): CategoryAllocation[][] {
  const heights = groups.map((group) => HEAD_ROWS + Math.max(1, group.items.length + plannedOnly(group).length));
  const half = sum(heights, (height) => height) / 2;
  let above = 0;
  const first = heights.filter((height) => (above += height) - height / 2 <= half).length;
  return [groups.slice(0, first), groups.slice(first)];
}

export function composition(groups: readonly CategoryAllocation[], live: LiveView, lists: LazyRowLists): Markup {
  const column = (some: CategoryAllocation[]): Markup =>
    html`<div>${some.map((group) => block(group, live, lists))}</div>`;
  return groups.length > 0 ? html`${inColumns(groups).map(column)}` : html`<p class="hint">${T('Активов нет')}</p>`;
}
