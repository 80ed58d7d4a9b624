/** The portfolio screen, which shows the categories and how far they are from the plan. */
import { app } from '../../app/app';
import type { AllocationDonut } from '../../app/kit/allocation/donut';
import { UpdateWhenVisible } from '../../app/kit/update-when-visible';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import type { LiveView } from '../../diary/types';
import { forms } from '../../forms/forms';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { emptyState } from '../../foundation/ui/empty-state';
import { getPlanButtonLabel } from '../overview/first-step';
import { renderIconButton } from './against-plan';
import { composition } from './composition';
import { type CategoryAllocation, listCategoryAllocations } from './groups';
import { help } from './help';
import { LazyRowLists } from './row-lists';
import { hasAssetPlan, renderCategoryPlans, pickSubCat, findUnplannedCategories } from './inner-plans';
import { renderAllocationPlan } from './strategy';
import './portfolio.css';
import { $, setHtml, haptic } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

interface Shown {
  host: HTMLElement;
  ring: AllocationDonut;
  /** Updates the donut chart and the allocation plan while they are visible. */
  top: UpdateWhenVisible;
  lists: LazyRowLists;
  sizes: ResizeObserver;
  /** The data of the last price update. */
  latest?: { live: LiveView; groups: CategoryAllocation[] };
  /** The categories whose assets can get their first planned shares. */
  offered: CategoryAllocation[];
}

let shown: Shown | null = null;

function card(id: string, title: string, tools: MarkupPart, content: Markup): Markup {
  return html`<section class="card" id="pf-${id}"><div class="card-head"><h2 class="title">${title}</h2>${tools}</div>${content}</section>`;
}

function layout(): Markup {
  const edit = html`<button type="button" class="link" data-editplan aria-label="${T('Изменить план')}"><span>${T('Изменить план')}</span>${icon('edit')}</button>`;
  const add = renderIconButton(html`data-addshares`, 'plus', T('Задать доли'));
  return html`<div class="win pf-top">
    ${card('struct', T('Структура портфеля'), html`<span class="badge" id="pf-sd-pill"></span>`, html`<div id="pf-sd"></div>`)}
    ${card('plan', T('Стратегия накопления'), [vc.helpBtn('plan'), edit], html`<div id="pf-plan-in"></div>`)}</div>
    <div class="win pf-inside">
    ${card('comp', T('Состав категорий'), vc.helpBtn('comp'), html`<div class="pf-blocks" id="pf-comp-in"></div>`)}
    ${card('sub', T('Состав внутри категорий'), [vc.helpBtn('sub'), add], html`<div class="pf-blocks" id="pf-sub-in"></div>`)}</div>`;
}

function nothing(): Markup {
  const text = T('Добавьте активы: «Активы» → «Актив» или «Операции» → «Покупка». Категории — «{b}» в «Обзоре».', {
    b: getPlanButtonLabel(),
  });
  const empty = emptyState('portfolio', { title: T('Нет данных'), text });
  return html`<div class="win"><section class="card">${empty}</section></div>`;
}

/** On a wide window the donut chart is as high as the allocation plan beside it. */
function fitStruct(): void {
  const [donutElement, planElement] = [$('#pf-sd'), $('#pf-plan-in')];
  if (donutElement && planElement && vc.wide()) shown?.ring.fit(donutElement.clientWidth, planElement.offsetHeight - 4);
}

function writeTop(): void {
  if (!shown?.latest) return;
  const { live, groups } = shown.latest;
  renew($('#pf-plan-in', shown.host), renderAllocationPlan(groups, live));
  shown.ring.update(live);
}

function update(live: LiveView): void {
  if (!shown) return;
  const { host, top: topCards, lists: rowLists } = shown;
  const groups = listCategoryAllocations(live);
  shown.latest = { live, groups };
  shown.offered = findUnplannedCategories(groups);
  renew($('#pf-comp-in', host), composition(groups, live, rowLists));
  renew($('#pf-sub-in', host), renderCategoryPlans(groups, live, rowLists));
  rowLists.draw(host);
  const hasUnplanned = shown.offered.length > 0;
  $('[data-addshares]', host)?.toggleAttribute('hidden', !hasUnplanned);
  $('#pf-sub', host)?.toggleAttribute('hidden', !hasUnplanned && !groups.some(hasAssetPlan));
  // This comes last, because the donut chart measures its size, and the browser then computes the layout only once.
  topCards.renew();
}

function press({ target }: Event): void {
  const button = target instanceof Element ? target.closest('button') : null;
  if (!button) return;
  const { delcat, editplan, editshares, addshares, help: topic, remove, editcat, asset } = button.dataset;
  const category = button.closest<HTMLElement>('[data-cat]')?.dataset['cat'] ?? '';
  if (button.matches('.icon-btn, [data-editcat]')) haptic();

  if (delcat !== undefined) forms.deleteCategory(delcat);
  else if (editplan !== undefined) forms.categoriesEditor();
  else if (editshares !== undefined) forms.subPlanEditor(category);
  else if (addshares !== undefined) pickSubCat(shown?.offered ?? []);
  else if (topic !== undefined) help(topic);
  else if (remove !== undefined) forms.removeFromCat(category, remove);
  else if (editcat !== undefined) forms.categoryEditor(category);
  else if (asset !== undefined) forms.assetDetail(asset, { cat: category });
}

function destroy(): void {
  shown?.ring.destroy();
  shown?.top.destroy();
  shown?.lists.destroy();
  shown?.sizes.disconnect();
  shown = null;
}

function render(host: HTMLElement): void {
  destroy();
  setHtml(host, app.live ? layout() : nothing());
  const [donutElement, planElement, badge] = ['#pf-sd', '#pf-plan-in', '#pf-sd-pill'].map((id) => $(id, host));
  if (!app.live || !donutElement || !planElement) return;
  const donut = vc.StructDonut(donutElement, {
    size: 210,
    thick: 26,
    stack: true,
    money: true,
    pill: badge,
    onPaint: fitStruct,
  });
  const topCards = new UpdateWhenVisible(() => $('.pf-top', host), writeTop);
  shown = {
    host,
    ring: donut,
    top: topCards,
    lists: new LazyRowLists(),
    sizes: new ResizeObserver(fitStruct),
    offered: [],
  };
  host.addEventListener('click', press);
  update(app.live);
  shown.sizes.observe(planElement);
}

views['portfolio'] = {
  render,
  update,
  redraw() {
    if (app.live) update(app.live);
  },
  destroy,
};
