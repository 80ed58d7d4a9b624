/** A card that compares the current price of each asset with its average purchase price. */
import { isFiatAssetInDisplayCurrency } from '../../../app/kit/format-money';
import { state } from '../../../app/state';
import { hasMarketDependentPrice } from '../../../diary/document/price-sources';
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { UNIT_EPSILON } from '../../../diary/ledger/allocation';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { AnalyticsCard, AnalyticsData } from '../parts/card';
import { saveAnalyticsSetting, getListSetting } from '../parts/card-settings';
import { getAssetColor, formatAssetTickerAndName, openCardFilter } from '../parts/filter-sheet';
import { renderNoDataMessage, renderNumberColoredBySign } from '../parts/figure-markup';
import './price-since-purchase-card.css';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { formatPercent, getPriceDecimals } from '../../../foundation/text/numbers';
import { formatMoney } from '../../../foundation/text/money';

interface PriceChange {
  asset: Asset;
  /** The average purchase price in dollars. */
  avg: number;
  /** The current price in dollars. */
  p: number;
  /** The change from the average purchase price to the current price, as a fraction. */
  ch: number;
}

function isMarketAsset(asset: Asset): boolean {
  return hasMarketDependentPrice(asset) && !isFiatAssetInDisplayCurrency(asset);
}

function listPriceChanges({ live }: AnalyticsData): PriceChange[] {
  const hidden = getListSetting('perfHidden') ?? [];
  const changes = Object.entries(engine.qtyNow()).flatMap(([id, units]) => {
    const asset = engine.asset(id);
    if (!asset || !isMarketAsset(asset) || units <= UNIT_EPSILON || hidden.includes(id)) return [];
    const purchasePrice = engine.avgPrice(id) ?? 0;
    const price = state.prices[id]?.p || live?.a[id]?.p || 0;
    return purchasePrice > 0 && price > 0 ? { asset, avg: purchasePrice, p: price, ch: price / purchasePrice - 1 } : [];
  });
  return changes.toSorted((a, b) => b.ch - a.ch);
}

function formatDollarPrice(price: number): string {
  return formatMoney(price, 'USD', { dec: getPriceDecimals(price) });
}

function renderPriceChangeRow(
  { asset, avg: purchasePrice, p: price, ch: change }: PriceChange,
  maxChange: number,
): Markup {
  const prices = { a: formatDollarPrice(purchasePrice), p: formatDollarPrice(price) };
  const width = ((Math.abs(change) / maxChange) * 50).toFixed(2);
  return html`<div class="an-move" title="${T('Средняя цена покупки {a} · сейчас {p}', prices)}">
    <span><b class="ell">${asset.ticker}</b><small class="ell">${prices.a} → ${prices.p}</small></span>
    <span class="an-track"><i class="${change < 0 ? 'neg' : 'pos'}" style="width:${width}%"></i></span>${renderNumberColoredBySign(formatPercent(change))}</div>`;
}

function renderPriceChanges(data: AnalyticsData): Markup {
  const rows = listPriceChanges(data);
  const maxChange = Math.max(0.0001, ...rows.map(({ ch: change }) => Math.abs(change)));
  const list = html`<div class="an-moves" style="--n:${rows.length}">${rows.map((change) => renderPriceChangeRow(change, maxChange))}</div>`;
  return html`<p class="hint">${T('С покупки: цена сейчас к средней цене покупки')}</p>
    ${rows.length > 0 ? list : renderNoDataMessage('В портфеле нет активов с ценой покупки')}`;
}

function openAssetFilter(_: AnalyticsData, rebuild: () => void): void {
  const assets = engine.activeAssets().filter(isMarketAsset);
  const activeIds = assets.map(({ id }) => id);
  const hidden = getListSetting('perfHidden') ?? [];
  // Hidden assets that are archived have no row in this sheet. They stay hidden until the user selects all.
  const selectableIds = [...new Set([...activeIds, ...hidden])];
  openCardFilter({
    title: 'Какие активы показать',
    presets: [
      ['Все', selectableIds],
      ['Снять всё', []],
    ],
    sections: [
      {
        ticks: assets.map((asset) => ({
          key: asset.id,
          label: formatAssetTickerAndName(asset),
          color: getAssetColor(asset),
        })),
      },
    ],
    emptyText: 'Нет активов с котировкой',
    selected: activeIds.filter((id) => !hidden.includes(id)),
    onApply(selectedIds) {
      const hiddenIds = selectableIds.filter((id) => !selectedIds.has(id));
      saveAnalyticsSetting('perfHidden', hiddenIds);
      rebuild();
    },
  });
}

export const priceSincePurchaseCard: AnalyticsCard = {
  id: 'perf',
  title: () => 'Изменение цен активов',
  openFilter: openAssetFilter,
  build(cardContext) {
    const refresh = (data: AnalyticsData): unknown => reconcileHtml(cardContext.body, renderPriceChanges(data));
    refresh(cardContext);
    return { refresh };
  },
};
