/** The screen with all held assets at live prices. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';
import { recordMissedSplit, renderSplitNotice } from '../../forms/asset-sheet/split-note';
import { isLocked, getLockReason } from '../../forms/manual-entry';
import { forms } from '../../forms/forms';
import { sanitizeColor, colorSwatch } from '../../foundation/pictures/colors';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { getFormattedNumberSign, pct } from '../../foundation/text/numbers';
import { emptyState } from '../../foundation/ui/empty-state';
import { groupByCategory, searchAssetRows } from './search';
import { getFigureSort } from './sort';
import './assets.css';
import { $, setHtml, haptic } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { fitAll } from '../../foundation/ui/fit-text';
import { VisibleItemsRenderer } from '../../foundation/ui/visible-items-renderer';
import { sum } from '../../foundation/lists';
import { signClass } from '../../foundation/helpers';
import { closestTarget } from '../../foundation/ui/click-delegation';

let shown: HTMLElement | null = null;
let sight: VisibleItemsRenderer | null = null;
/** The search text. It stays when the user leaves the screen and returns. */
let query = '';

function layout(): Markup {
  const search = T('Поиск по активам…');
  return html`<div class="win totals" id="as-head"></div>
    <div class="win"><section class="card" id="as-card">
      <div class="card-head"><h2 class="title">${T('Все активы')}</h2>${!isLocked() && html`<button type="button" class="btn primary sm" data-newasset>${icon('plus')}${T('Актив')}</button>`}</div>
      <div id="as-splits"></div>
      <div class="as-tools" ${!app.live && html`hidden`}><label class="in search">${icon('search')}<input type="search" id="as-query" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${query}"></label><div id="as-sort"></div></div>
      <div id="as-list"></div>
    </section></div>
    <div id="as-staking"></div>`;
}

function nothing(title: string, text?: string): Markup {
  return emptyState('assets', { title, text });
}

function dayText({ dayAbs, dayPct }: ReturnType<typeof vc.assetTotals>, live: LiveView): string {
  return engine.get()?.settings.assetsDayPct ? pct(dayPct) : vc.money(dayAbs, live, undefined, { sign: true });
}

function figure(action: Markup, label: string, text: string, cls = ''): Markup {
  return html`<button type="button" class="card" ${action}><span class="kpi-l">${label}</span><span class="kpi-v fig ${cls}" data-fit="12"><span class="num">${text}</span></span></button>`;
}

function head(rows: readonly AssetRow[], live: LiveView): Markup {
  const totals = vc.assetTotals(rows, live);
  const dayChange = dayText(totals, live);
  return html`${figure(html`data-cur`, T('Стоимость активов'), vc.money(totals.v, live))}
    ${figure(html`data-daymode`, T('Изменение за день'), dayChange, signClass(getFormattedNumberSign(dayChange)))}`;
}

function groups(rows: readonly AssetRow[], allRows: readonly AssetRow[], direction: string, live: LiveView): Markup {
  const total = sum(allRows, ({ v }) => v);
  return vc.groupedBlock(
    groupByCategory(rows, direction).map(({ cat: category, worth: value, rows: members }) => ({
      rows: members,
      head: html`<span class="grp-n">${colorSwatch(sanitizeColor(engine.catColor(category)))}<span class="ell">${T(category)}</span>
      <b class="num">${vc.money(value, live)}</b><span class="num">${pct(total ? value / total : 0, 1, false)}</span></span>`,
    })),
    live,
    sight?.later,
  );
}

function list(allRows: readonly AssetRow[], live: LiveView): Markup {
  const sort = getFigureSort();
  const rows = query ? searchAssetRows(allRows, query) : allRows;
  if (rows.length === 0) return nothing(T('Ничего не найдено'));
  if (sort?.group) return groups(rows, allRows, sort.dir, live);
  return vc.assetsBlock(rows, live, null, null, query ? null : vc.assetTotals(allRows, live), sight?.later);
}

function update(live: LiveView): void {
  const listElement = shown && $('#as-list', shown);
  const sort = getFigureSort();
  if (!shown || !listElement || !sort) return;
  $('.as-tools', shown)?.removeAttribute('hidden');
  const sortBar = $('#as-sort', shown);
  if (renew(sortBar, vc.sortBar(sort))) vc.centerSort(sortBar);
  const rows = vc.assetRowsSorted(live, vc.rowsOfDay(live));
  renew($('#as-head', shown), head(rows, live));
  renew($('#as-splits', shown), html`${rows.map(({ asset }) => renderSplitNotice(asset))}`);
  renew(listElement, list(rows, live));
  sight?.draw(listElement);
  const staking = QZ.staking?.cardHtml();
  if (staking) renew($('#as-staking', shown), staking);
  // Texts are fitted in the next frame, which computes the layout anyway.
  requestAnimationFrame(() => shown && fitAll(shown));
}

function refresh(): void {
  if (app.live) update(app.live);
}

function press(event: Event): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  const asset = closestTarget(event, '[data-asset]')?.dataset['asset'];
  const settings = engine.get()?.settings;
  const split = closestTarget(event, '[data-split]')?.dataset['split'];
  if (split) void recordMissedSplit(split);
  else if (closestTarget(event, '[data-newasset]')) forms.assetForm();
  else if (closestTarget(event, '[data-cur]')) vc.cycleCur();
  else if (closestTarget(event, '[data-daymode]') && settings) {
    settings.assetsDayPct = !settings.assetsDayPct;
    app.save();
    haptic();
    refresh();
  } else if (!QZ.staking?.handleClick(target) && asset) forms.assetDetail(asset);
}

views['assets'] = {
  render(host) {
    shown = host;
    sight = new VisibleItemsRenderer('asset');
    setHtml(host, layout());
    host.addEventListener('click', press);
    $<HTMLInputElement>('#as-query', host)?.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement) query = target.value;
      refresh();
    });
    const card = $('#as-card', host);
    if (card) vc.bindSort(card, refresh);
    if (app.live) update(app.live);
    else {
      const hint = isLocked() ? getLockReason() : T('Добавьте первый актив кнопкой «Актив» выше.');
      renew($('#as-list', host), nothing(T('Активов пока нет'), hint));
    }
  },
  update,
  redraw: refresh,
  destroy() {
    shown = null;
    sight?.destroy();
    sight = null;
  },
};
