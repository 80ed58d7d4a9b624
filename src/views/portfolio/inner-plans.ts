/** The assets inside a category against the category's own plan. */
import { roundMoney } from '../../app/kit/money-shown';
import { engine } from '../../diary/engine';
import { isWhole } from '../../diary/figures/structure';
import type { LiveView } from '../../diary/types';
import { tickerOf } from '../../forms/draft/tickers';
import { refuseManualEntry } from '../../forms/manual-entry';
import { forms } from '../../forms/forms';
import { type SubRow, subRows } from '../../forms/plan/shares';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { realColor, swatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { advice, bar, iconButton, percent, scaleOf, warning } from './against-plan';
import type { Group } from './groups';
import type { RowLists } from './row-lists';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { num } from '../../foundation/text/numbers';
import { closestTarget } from '../../foundation/ui/click-delegation';

export function hasShares({ shares, weighs }: Group): boolean {
  return weighs && Object.keys(shares).length > 0;
}

/** Those that can get their first shares. */
export function withoutShares(groups: readonly Group[]): Group[] {
  return groups.filter(
    (group) => group.weighs && !hasShares(group) && group.known && !group.fund && group.items.length > 0,
  );
}

/** What is planned, as a share of the category's worth. */
const markOf = ({ plan, target }: SubRow, whole: number): number => (whole > 0 ? target / whole : plan);

/** Of a coin without a price nobody knows what is missing. */
function row({ id, v, plan, target, share }: SubRow, planBar: Markup, priced: boolean, live: LiveView): Markup {
  const asset = engine.asset(id);
  const isFree = !(plan > 0) && v > 0 && engine.isStable(asset);
  const free = isFree && { text: T('Свободно {v}', { v: roundMoney(v, live) }), cls: '' };
  const { text, cls } = priced ? free || advice(target - v, live) : { text: T('нет котировки'), cls: '' };
  return html`<li><button type="button" class="plan-row" data-asset="${id}">
    <span class="plan-top">${swatch(realColor(asset?.color))}<span class="ell">${tickerOf(id)}</span><span class="num"><b>${percent(share)}</b><small> / ${percent(plan)}</small></span></span>
    ${planBar}
    <span class="plan-line"><span class="num"><b>${roundMoney(priced ? v : null, live)}</b>${plan > 0 && ` / ${roundMoney(target, live)}`}</span><span class="${cls}">${text}</span></span></button></li>`;
}

function block(group: Group, live: LiveView, lists: Pick<RowLists, 'places'>): Markup {
  const { name, color, value } = group;
  const { base, sum, list } = subRows(group, group.shares, group.items);
  const uneven = !isWhole(sum) && warning(T('Сумма долей: {p}% (должно быть 100%)', { p: num(sum * 100, 1) }));
  const unpriced = new Set(group.items.filter(({ p }) => !(p > 0)).map(({ id }) => id));
  const whole = value > 0 ? value : base;
  const scale = scaleOf(list.flatMap((one) => [one.share, markOf(one, whole)]));
  const barOf = (one: SubRow): Markup =>
    bar(realColor(engine.asset(one.id)?.color), scale, one.share, one.plan > 0 ? markOf(one, whole) : null);
  const rows = lists.places(`shares ${name}`, 'pf-rows', list, (one) =>
    row(one, barOf(one), !unpriced.has(one.id), live),
  );
  return html`<section class="pf-block" data-cat="${name}"><header>${swatch(realColor(color))}<h3 class="ell">${T(name)}</h3>${iconButton(html`data-editshares`, 'edit', T('Изменить доли'))}</header>
    ${uneven}${rows}</section>`;
}

export function innerPlans(groups: readonly Group[], live: LiveView, lists: Pick<RowLists, 'places'>): Markup {
  const blocks = groups.filter(hasShares).map((group) => block(group, live, lists));
  return blocks.length > 0 ? html`${blocks}` : html`<p class="hint">${T('Доли не заданы')}</p>`;
}

export function pickSubCat(offered: readonly Group[]): void {
  if (refuseManualEntry('cats')) return;
  const rows = offered.map(
    ({ name, color }) =>
      html`<button type="button" class="row pf-pick" data-cat="${name}">${swatch(realColor(color))}<span class="ell">${T(name)}</span>${icon('chevR')}</button>`,
  );
  const sheet = openSheet({ title: T('Задать доли'), body: html`<div class="rows">${rows}</div>` });
  sheet.body.addEventListener('click', (event) => {
    const name = closestTarget(event, '[data-cat]')?.dataset['cat'];
    if (name === undefined) return;
    sheet.close();
    forms.subPlanEditor(name);
  });
}
