/** Shows on which exchanges an asset is held, and which exchanges list its pair. */
import { vc } from '../../app/vc';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { ex } from '../../market/ex';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import type { DiaryForms } from '../types';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { formatQuantity } from '../../foundation/text/numbers';

/** Renders how many units of the asset are held on each exchange. The result is empty if all are in one place. */
export function renderHoldingsByExchange(asset: Asset): Markup {
  const rows = engine.exHoldings(asset.id);
  if (rows.length < 2 || !rows.some((row) => row.ex)) return html``;
  const price = getLastKnownPriceOrZero(asset.id);
  const places = rows.map(
    (row) => html`<div><dt>${row.ex ? ex.name(row.ex) : T('Биржа не указана')}</dt>
    <dd class="num">${formatQuantity(row.q)} ${asset.ticker}${price > 0 && ` · ${vc.money(row.q * price, app.live)}`}</dd></div>`,
  );
  return html`<dl class="slip places">${places}</dl>`;
}

/** Shows on which exchanges the asset's pair is listed. `quote` is null until the exchanges have answered. */
export const renderMarketListing: DiaryForms['marketListingHtml'] = ({ kind, source, src, tv, sym }, quote) => {
  const pair = ex.aggregateSymbol(source || src || DEFAULT_EXCHANGE, sym);
  if (kind === 'cash' || (source === 'tv' && tv) || !pair) return html``;
  const names = quote?.listings.map((listing) => ex.name(listing.ex)) ?? [];
  const includedCount = quote?.listings.filter(({ included }) => included).length ?? 0;
  return html`<div class="listing"><p class="hint">${T('Котировки доступны на')}</p>
    <p>${names.length > 0 ? renderDotSeparatedUnbreakableItems(names) : quote ? T('Не удалось проверить список бирж') : T('Проверяем биржи…')}</p>
    ${includedCount > 0 && html`<p class="hint">${renderDotSeparatedUnbreakableItems([T('Средняя цена'), pair, T('Источников: {n}', { n: includedCount })])}</p>`}</div>`;
};
