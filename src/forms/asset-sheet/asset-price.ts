/** The top of an asset's sheet: its price, the change of the day and the source of the price. */
import { app } from '../../app/app';
import { getHeldAssetRows } from '../../app/kit/today-change';
import { vc } from '../../app/vc';
import { isPricedByCryptoExchange } from '../../diary/document/price-sources';
import { getAssetCurrency } from '../../diary/document/asset-currency';
import { isNonDollarFiat } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { renderAssetIcon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import { adjustChangeToPrice, getRealTimePriceFeed } from '../../market/ticks/real-time-price';
import type { Instrument } from '../../market/types';
import { isQuoteMissing, getLatestAssetPriceInDollars, getLastKnownPriceOrZero } from '../draft/market-price';
import {
  renderLabelAndValue,
  formatDollarPriceOrDash,
  formatUnitsWithTicker,
  formatValueOrDash,
} from '../removal/holdings-list';
import { formatPercent } from '../../foundation/text/numbers';

/**
 * Returns the asset's row with its value and gains. Null if the asset isn't held, or if today's figures aren't
 * calculated yet.
 */
export function findHeldAssetRow({ id }: Asset, currency: string | null = app.displayCur()): AssetRow | null {
  return (app.live && getHeldAssetRows(app.live, currency).find((row) => row.id === id)) ?? null;
}

/** Whether a price, an exchange rate or the change of the day is still missing and may arrive in a moment. */
export function isPriceOrRatePending(asset: Asset, row: AssetRow | null): boolean {
  return app.catchingUp || (asset.kind === 'market' && row?.live === false) || vc.conv(1, app.live) === null;
}

/**
 * Returns the crypto pair from which the asset gets its price, usually with the average price of all exchanges. Null
 * for assets without such a pair, for example shares and dollars.
 */
export function findExchangeInstrument(asset: Asset): Instrument | null {
  const key = isPricedByCryptoExchange(asset) ? engine.mk(asset) : null;
  const market = key ? ex.parse(key) : null;
  return market && candles.instrument(market.ex, market.sym);
}

/**
 * Returns the real-time price of the asset's pair, which changes with every trade, or else the last known price; null
 * if none is known. For assets without a market price, such as dollars, returns 1.
 */
export function getLatestDollarPrice(asset: Asset, instrument: Instrument | null): number | null {
  const realTimePrice = instrument && !isQuoteMissing(asset.id) ? getRealTimePriceFeed(instrument).current : null;
  return asset.kind === 'market' ? (realTimePrice ?? getLatestAssetPriceInDollars(asset.id)) : 1;
}

function renderPriceLine(price: number | null): Markup {
  const hasRate = engine.isFiat(app.displayCur()) && vc.conv(1, app.live) !== null;
  const inDisplayCurrency = price && hasRate && html` <small>≈ ${vc.price(price, app.live)}</small>`;
  return html`<p class="fig" data-fit="14">${formatDollarPriceOrDash(price)}${inDisplayCurrency}</p>`;
}

function describePriceSource(asset: Asset): MarkupPart[] {
  if (engine.isTv(asset)) {
    const quote = app.tvq[asset.tv ?? ''];
    return ['TradingView', asset.tv, quote && tv.fmt(quote, asset.tvType)];
  }
  const key = asset.kind === 'market' ? engine.mk(asset) : null;
  if (!key) return [T(asset.cat)];
  const market = ex.parse(key);
  const change = app.quotes[key]?.ch24;
  return [ex.name(market.ex), market.sym, change != null && `${T('24ч')} ${formatPercent(change)}`];
}

/**
 * Returns a function that renders a price and its change. Everything else is prepared once, because the price changes
 * often.
 */
export function createPriceRenderer(asset: Asset, row: AssetRow | null): (price: number | null) => Markup {
  const badge = renderAssetIcon(asset);
  const [mainSource, ...details] = describePriceSource(asset);
  // The change is that of the price in dollars, as in the asset's chart. For an asset quoted in the display currency,
  // such as a share in rubles, and for this currency itself, it is the change in this currency.
  const currency = app.displayCur();
  const isQuotedInDisplayCurrency = isNonDollarFiat(currency) && getAssetCurrency(asset) === currency;
  const { p = 0, pricePct = null } = (row && findHeldAssetRow(asset, null)) ?? {};
  const getChange = (price: number | null): number | null => {
    // The row is read again, because the exchange rate may have changed since the sheet was opened.
    if (isQuotedInDisplayCurrency) return findHeldAssetRow(asset)?.pricePct ?? null;
    return pricePct !== null && price && p ? adjustChangeToPrice(price, pricePct, p) : pricePct;
  };
  return (price) => {
    const pill = row && vc.pctPill(getChange(price));
    const unquoted = isQuoteMissing(asset.id) && html`<span class="badge">${T('нет котировки')}</span> `;
    return html`<div class="asset-price">${badge}${renderPriceLine(price)}${pill}<p class="hint">${renderDotSeparatedUnbreakableItems([[unquoted, mainSource], ...details])}</p></div>`;
  };
}

export function renderHoldingInCategory({ id }: Asset, category: string, row: AssetRow | null): Markup {
  const units = engine.catQty(category, id);
  const more =
    row &&
    Math.abs(row.q - units) > 1e-9 &&
    renderLabelAndValue(T('Всего в портфеле'), formatUnitsWithTicker(id, row.q));
  return html`<dl class="slip">${renderLabelAndValue(T('В категории «{c}»', { c: T(category) }), formatUnitsWithTicker(id, units))}
    ${renderLabelAndValue(T('Стоимость'), formatValueOrDash(units, getLastKnownPriceOrZero(id)))}${more}</dl>`;
}
