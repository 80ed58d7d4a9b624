/** The screen with all held assets at live prices. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { type AssetRow, divideAssetRowsByCategory } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';
import { correctMissedSplit, renderMissedSplitNotice } from '../../forms/asset-sheet/split-notice';
import { isManualEntryLocked, getManualEntryLockedMessage } from '../../forms/manual-entry';
import { forms } from '../../forms/forms';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { getFormattedNumberSign, formatPercent } from '../../foundation/text/numbers';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { groupAssetRowsByCategory, searchAssetRows } from './asset-search';
import { replaceNameSortWithValueSort } from './asset-sort';
import './assets.css';
import { $, setHtml, vibrate } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { VisibleItemsRenderer } from '../../foundation/ui/visible-items-renderer';
import { sum } from '../../foundation/lists';
import { getSignClass } from '../../foundation/helpers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

let screenElement: HTMLElement | null = null;
let visibleItems: VisibleItemsRenderer | null = null;
/** The search text. It stays when the user leaves the screen and returns. */
let query = '';

function renderLayout(): Markup {
  const search = T('Поиск по активам…');
  return html`<div class="win totals" id="as-head"></div>
    <div class="win"><section class="card" id="as-card">
      <div class="card-head"><h2 class="title">${T('Все активы')}</h2>${!isManualEntryLocked() && html`<button type="button" class="btn primary sm" data-newasset>${icon('plus')}${T('Актив')}</button>`}</div>
      <div id="as-splits"></div>
      <div class="as-tools" ${!app.live && html`hidden`}><label class="in search">${icon('search')}<input type="search" id="as-query" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${query}"></label><div id="as-sort"></div></div>
      <div id="as-list"></div>
    </section></div>
    <div id="as-staking"></div>`;
}

function renderNothingFound(title: string, text?: string): Markup {
  return renderEmptyState('assets', { title, text });
}

function formatDayChange({ dayAbs, dayPct }: ReturnType<typeof vc.assetTotals>, live: LiveView): string {
  return engine.get()?.settings.assetsDayPct
    ? formatPercent(dayPct)
    : vc.money(dayAbs, live, undefined, { sign: true });
}

function renderFigureButton(action: Markup, label: string, text: string, cls = ''): Markup {
  return html`<button type="button" class="card" ${action}><span class="kpi-l">${label}</span><span class="kpi-v fig ${cls}" data-fit="12"><span class="num">${text}</span></span></button>`;
}

function renderTotals(rows: readonly AssetRow[], live: LiveView): Markup {
  const totals = vc.assetTotals(rows, live);
  const dayChange = formatDayChange(totals, live);
  return html`${renderFigureButton(html`data-cur`, T('Стоимость активов'), vc.money(totals.v, live))}
    ${renderFigureButton(html`data-daymode`, T('Изменение за день'), dayChange, getSignClass(getFormattedNumberSign(dayChange)))}`;
}

function renderCategoryGroups(
  rows: readonly AssetRow[],
  allRows: readonly AssetRow[],
  direction: string,
  live: LiveView,
): Markup {
  const total = sum(allRows, ({ v }) => v);
  return vc.groupedBlock(
    groupAssetRowsByCategory(rows, direction).map(({ cat: category, value, rows: members }) => ({
      rows: members,
      head: html`<span class="grp-n">${renderColorSwatch(sanitizeColor(engine.catColor(category)))}<span class="ell">${T(category)}</span>
      <b class="num">${vc.money(value, live)}</b><span class="num">${formatPercent(total ? value / total : 0, 1, false)}</span></span>`,
    })),
    live,
    visibleItems?.deferItem,
  );
}

function renderAssetList(allRows: readonly AssetRow[], live: LiveView): Markup {
  const sort = replaceNameSortWithValueSort();
  const isGrouped = sort?.group && app.categoriesOn();
  const listedRows = isGrouped
    ? vc.assetRowsSorted(live, divideAssetRowsByCategory(allRows, engine.allocNow()))
    : allRows;
  const rows = query ? searchAssetRows(listedRows, query) : listedRows;
  if (rows.length === 0) return renderNothingFound(T('Ничего не найдено'));
  if (isGrouped) return renderCategoryGroups(rows, allRows, sort.dir, live);
  return vc.assetsBlock(rows, live, null, null, query ? null : vc.assetTotals(allRows, live), visibleItems?.deferItem);
}

function update(live: LiveView): void {
  const listElement = screenElement && $('#as-list', screenElement);
  const sort = replaceNameSortWithValueSort();
  if (!screenElement || !listElement || !sort) return;
  $('.as-tools', screenElement)?.removeAttribute('hidden');
  const sortBar = $('#as-sort', screenElement);
  if (reconcileHtml(sortBar, vc.sortBar(sort))) vc.centerSort(sortBar);
  const rows = vc.assetRowsSorted(live, vc.rowsOfDay(live));
  reconcileHtml($('#as-head', screenElement), renderTotals(rows, live));
  reconcileHtml($('#as-splits', screenElement), html`${rows.map(({ asset }) => renderMissedSplitNotice(asset))}`);
  reconcileHtml(listElement, renderAssetList(rows, live));
  visibleItems?.render(listElement);
  const staking = QZ.staking?.cardHtml();
  if (staking) reconcileHtml($('#as-staking', screenElement), staking);
  // Texts are fitted in the next frame, which computes the layout anyway.
  requestAnimationFrame(() => screenElement && fitMarkedTexts(screenElement));
}

function refresh(): void {
  if (app.live) update(app.live);
}

function handleClick(event: Event): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  const asset = findClosestTarget(event, '[data-asset]')?.dataset['asset'];
  const settings = engine.get()?.settings;
  const split = findClosestTarget(event, '[data-split]')?.dataset['split'];
  if (split) void correctMissedSplit(split);
  else if (findClosestTarget(event, '[data-newasset]')) forms.assetForm();
  else if (findClosestTarget(event, '[data-cur]')) vc.cycleCur();
  else if (findClosestTarget(event, '[data-daymode]') && settings) {
    settings.assetsDayPct = !settings.assetsDayPct;
    app.save();
    vibrate();
    refresh();
  } else if (!QZ.staking?.handleClick(target) && asset) forms.assetDetail(asset);
}

views['assets'] = {
  render(host) {
    screenElement = host;
    visibleItems = new VisibleItemsRenderer('row');
    setHtml(host, renderLayout());
    host.addEventListener('click', handleClick);
    $<HTMLInputElement>('#as-query', host)?.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement) query = target.value;
      refresh();
    });
    const card = $('#as-card', host);
    if (card) vc.bindSort(card, refresh);
    if (app.live) update(app.live);
    else {
      const hint = isManualEntryLocked()
        ? getManualEntryLockedMessage()
        : T('Добавьте первый актив кнопкой «Актив» выше.');
      reconcileHtml($('#as-list', host), renderNothingFound(T('Активов пока нет'), hint));
    }
  },
  update,
  redraw: refresh,
  destroy() {
    screenElement = null;
    visibleItems?.destroy();
    visibleItems = null;
  },
};
