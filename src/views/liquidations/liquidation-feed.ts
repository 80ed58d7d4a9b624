/** The card that lists single liquidations. */
import { renderPageButtons } from '../../app/kit/pager';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { liq } from '../../market/liq';
import type { PagedLiquidationFeed } from '../../market/liquidations/paged-feed';
import type { Liquidation, PositionSide } from '../../market/liquidations/types';
import { renderEmptyOrLoadingState, renderOfflineNotice } from '../markets/kit/page-markup';
import { $, createElementFromMarkup, $$ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderDropdownButton } from '../../foundation/ui/choices';
import { formatNumber, formatPrice } from '../../foundation/text/numbers';

/** The amount in dollars from which a liquidation is highlighted. */
const LARGE_LIQUIDATION = 1e6;

export function renderPositionSideBadge(side: PositionSide): Markup {
  return html`<span class="badge ${side === 'long' ? 'liq-long' : 'liq-short'}">${liq.sideText(side)}</span>`;
}

function renderFeedRow(
  { id, at: time, sym: ticker, side, usd: dollars, price, ex: exchange }: Liquidation,
  isNew: boolean,
): Markup {
  return html`<button type="button" class="row liq-row ${dollars >= LARGE_LIQUIDATION && 'big'} ${isNew && 'fresh'}" data-liq="${id}" title="${T('Открыть на графике')}">${liq.coinIcon(ticker, exchange)}
    <span><span class="row-t"><span class="ell">${ticker}</span>${renderPositionSideBadge(side)}</span><span class="row-s ell">${liq.timeOf(time)} · ${liq.exName(exchange)}</span></span>
    <span class="row-r"><b class="num">${liq.usd(dollars)}</b><small class="num">${formatPrice(price)}</small></span></button>`;
}

/** Adds and removes only the rows that have changed. The other rows keep their images and the focus. */
function updateRows(list: HTMLElement, { items, fresh }: PagedLiquidationFeed): void {
  const wantedIds = new Set(items.map(({ id }) => `${id}`));
  for (const rowElement of $$('[data-liq]', list))
    if (!wantedIds.has(rowElement.dataset['liq'] ?? '')) rowElement.remove();
  items.forEach((item, i) => {
    const currentRow = list.children[i] ?? null;
    if (currentRow?.getAttribute('data-liq') !== `${item.id}`)
      list.insertBefore(createElementFromMarkup(renderFeedRow(item, i < fresh)), currentRow);
  });
}

function renderNoRows({ failed, busy }: PagedLiquidationFeed): Markup {
  if (failed) return renderOfflineNotice();
  return busy
    ? renderEmptyOrLoadingState(T('Загрузка…'))
    : renderEmptyOrLoadingState(T('Ликвидаций с этими фильтрами нет'), 'filter');
}

function renderPager({
  page,
  pageCount: pages,
  total,
  capped: isCountCapped,
  size,
  items,
}: PagedLiquidationFeed): Markup | false {
  if (total === null || (total === 0 && items.length === 0)) return false;
  const countBefore = (page - 1) * size;
  const [a, b] = items.length > 0 ? [countBefore + 1, Math.min(total, countBefore + items.length)] : [0, 0];
  const count = T('{a}–{b} из {n}', {
    a: formatNumber(a, 0),
    b: formatNumber(b, 0),
    n: formatNumber(total, 0) + (isCountCapped ? '+' : ''),
  });
  return html`<div class="pages">${renderPageButtons(page - 1, pages, 'page', { next: T('Вперёд'), endless: isCountCapped })}
    <div class="liq-count hint"><span class="num">${count}</span><span>${T('На странице')}</span>${renderDropdownButton('size', `${size}`, [[`${size}`, `${size}`]])}</div></div>`;
}

export function renderLiquidationFeed(container: HTMLElement, feed: PagedLiquidationFeed): void {
  const liveMode = feed.isDisconnected
    ? html`<i class="dot net-off"></i>${T('Нет связи с сервером')}`
    : html`<i class="dot net-on"></i>${T('в реальном времени')}`;
  reconcileHtml(
    container,
    html`<div class="card-head"><h2 class="title">${T('Лента')}</h2><span class="liq-mode hint">${feed.isLive ? liveMode : T('история')}</span></div>
    <div class="rows"></div><div>${feed.items.length === 0 && renderNoRows(feed)}</div><div>${renderPager(feed)}</div>`,
  );
  const list = $('.rows', container);
  if (list) updateRows(list, feed);
}
