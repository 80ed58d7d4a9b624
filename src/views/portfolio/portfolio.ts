/** The portfolio screen, which shows the categories and how far they are from the plan. */
import { app } from '../../app/app';
import type { AllocationDonut } from '../../app/kit/allocation/donut';
import { VisibleElementUpdater } from '../../app/kit/visible-element-updater';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import type { LiveView } from '../../diary/types';
import { forms } from '../../forms/forms';
import { getManualEntryLockedMessage, isManualEntryLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { getCategorySetupButtonLabel } from '../overview/welcome-card';
import { renderSmallIconButton } from './plan-comparison';
import { renderAssetsByCategory } from './composition';
import { type CategoryAllocation, listCategoryAllocations } from './category-allocations';
import { openPortfolioHelp } from './portfolio-help';
import { LazilyUpdatedRowLists } from './lazy-row-lists';
import {
  hasPlannedAssetWeights,
  renderAssetPlansByCategory,
  openCategoryPickerForAssetPlan,
  findCategoriesWithoutPlannedAssetWeights,
} from './category-plans';
import { renderAllocationPlan } from './allocation-plan';
import './portfolio.css';
import { $, setHtml, vibrate } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

interface PortfolioScreen {
  host: HTMLElement;
  donut: AllocationDonut;
  /** Updates the donut chart and the allocation plan while they are visible. */
  topCards: VisibleElementUpdater;
  rowLists: LazilyUpdatedRowLists;
  resizeObserver: ResizeObserver;
  /**
   * The figures of the latest update. The cards at the top of the screen need them if they are drawn later, when they
   * become visible.
   */
  lastUpdate?: { live: LiveView; groups: CategoryAllocation[] };
  /** The categories whose assets have no planned shares yet. The user can select one of them to set these shares. */
  unplannedCategories: CategoryAllocation[];
}

let currentScreen: PortfolioScreen | null = null;

function renderCard(id: string, title: string, tools: MarkupPart, content: Markup): Markup {
  return html`<section class="card" id="pf-${id}"><div class="card-head"><h2 class="title">${title}</h2>${tools}</div>${content}</section>`;
}

function renderLayout(): Markup {
  const edit = html`<button type="button" class="link" data-editplan aria-label="${T('Изменить план')}"><span>${T('Изменить план')}</span>${icon('edit')}</button>`;
  const add = renderSmallIconButton(html`data-addshares`, 'plus', T('Задать доли'));
  return html`<div class="win pf-top">
    ${renderCard('struct', T('Структура портфеля'), html`<span class="badge" id="pf-sd-pill"></span>`, html`<div id="pf-sd"></div>`)}
    ${renderCard('plan', T('Стратегия накопления'), [vc.helpBtn('plan'), edit], html`<div id="pf-plan-in"></div>`)}</div>
    <div class="win pf-inside">
    ${renderCard('comp', T('Состав категорий'), vc.helpBtn('comp'), html`<div class="pf-blocks" id="pf-comp-in"></div>`)}
    ${renderCard('sub', T('Состав внутри категорий'), [vc.helpBtn('sub'), add], html`<div class="pf-blocks" id="pf-sub-in"></div>`)}</div>`;
}

function renderNoData(): Markup {
  const advice = T('Добавьте активы: «Активы» → «Актив» или «Операции» → «Покупка». Категории — «{b}» в «Обзоре».', {
    b: getCategorySetupButtonLabel(),
  });
  const text = isManualEntryLocked() ? getManualEntryLockedMessage() : advice;
  const empty = renderEmptyState('portfolio', { title: T('Нет данных'), text });
  return html`<div class="win"><section class="card">${empty}</section></div>`;
}

/** In a wide window, makes the donut chart as high as the allocation plan beside it. */
function fitDonut(): void {
  const [donutElement, planElement] = [$('#pf-sd'), $('#pf-plan-in')];
  if (donutElement && planElement && vc.wide())
    currentScreen?.donut.fit(donutElement.clientWidth, planElement.offsetHeight - 4);
}

function drawTopCards(): void {
  if (!currentScreen?.lastUpdate) return;
  const { live, groups } = currentScreen.lastUpdate;
  reconcileHtml($('#pf-plan-in', currentScreen.host), renderAllocationPlan(groups, live));
  currentScreen.donut.update(live);
}

function update(live: LiveView): void {
  if (!currentScreen) return;
  const { host, topCards, rowLists } = currentScreen;
  const groups = listCategoryAllocations(live);
  currentScreen.lastUpdate = { live, groups };
  currentScreen.unplannedCategories = findCategoriesWithoutPlannedAssetWeights(groups);
  reconcileHtml($('#pf-comp-in', host), renderAssetsByCategory(groups, live, rowLists));
  reconcileHtml($('#pf-sub-in', host), renderAssetPlansByCategory(groups, live, rowLists));
  rowLists.render(host);
  const hasUnplanned = currentScreen.unplannedCategories.length > 0;
  $('[data-addshares]', host)?.toggleAttribute('hidden', !hasUnplanned);
  $('#pf-sub', host)?.toggleAttribute('hidden', !hasUnplanned && !groups.some(hasPlannedAssetWeights));
  // This comes last, because the donut chart measures its size, and the browser then computes the layout only once.
  topCards.update();
}

function handleClick({ target }: Event): void {
  const button = target instanceof Element ? target.closest('button') : null;
  if (!button) return;
  const { delcat, editplan, editshares, addshares, help: topic, remove, editcat, asset } = button.dataset;
  const category = button.closest<HTMLElement>('[data-cat]')?.dataset['cat'] ?? '';
  if (button.matches('.icon-btn, [data-editcat]')) vibrate();

  if (delcat !== undefined) forms.deleteCategory(delcat);
  else if (editplan !== undefined) forms.categoriesEditor();
  else if (editshares !== undefined) forms.subPlanEditor(category);
  else if (addshares !== undefined) openCategoryPickerForAssetPlan(currentScreen?.unplannedCategories ?? []);
  else if (topic !== undefined) openPortfolioHelp(topic);
  else if (remove !== undefined) forms.removeFromCat(category, remove);
  else if (editcat !== undefined) forms.categoryEditor(category);
  else if (asset !== undefined) forms.assetDetail(asset, { cat: category });
}

function destroy(): void {
  currentScreen?.donut.destroy();
  currentScreen?.topCards.destroy();
  currentScreen?.rowLists.destroy();
  currentScreen?.resizeObserver.disconnect();
  currentScreen = null;
}

function render(host: HTMLElement): void {
  destroy();
  setHtml(host, app.live ? renderLayout() : renderNoData());
  const [donutElement, planElement, badge] = ['#pf-sd', '#pf-plan-in', '#pf-sd-pill'].map((id) => $(id, host));
  if (!app.live || !donutElement || !planElement) return;
  const donut = vc.StructDonut(donutElement, {
    size: 210,
    thick: 26,
    stack: true,
    money: true,
    pill: badge,
    onPaint: fitDonut,
  });
  const topCards = new VisibleElementUpdater(() => $('.pf-top', host), drawTopCards);
  currentScreen = {
    host,
    donut,
    topCards,
    rowLists: new LazilyUpdatedRowLists(),
    resizeObserver: new ResizeObserver(fitDonut),
    unplannedCategories: [],
  };
  host.addEventListener('click', handleClick);
  update(app.live);
  currentScreen.resizeObserver.observe(planElement);
}

views['portfolio'] = {
  render,
  update,
  redraw() {
    if (app.live) update(app.live);
  },
  destroy,
};
