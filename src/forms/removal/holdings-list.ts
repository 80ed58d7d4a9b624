/** Formats holdings as lines with a label and a figure. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { formatQuantity } from '../../foundation/text/numbers';
import { formatUsd } from '../../foundation/text/money';

const MAX_LINES = 8;

export function renderLabelAndValue(label: string, value: string, cssClass = ''): Markup {
  return html`<div><dt>${label}</dt><dd class="num ${cssClass}">${value}</dd></div>`;
}

export function formatUnitsWithTicker(assetId: string, units: number): string {
  return `${formatQuantity(units)} ${getAssetTickerOrId(assetId)}`;
}

export function formatDollarPriceOrDash(dollars: number | null): string {
  return dollars === null ? '—' : formatUsd(dollars);
}

/** Formats the value of some units of an asset. If the price is unknown (0), returns a dash, except for 0 units. */
export function formatValueOrDash(
  units: number,
  priceInDollars: number,
  currency = app.live ? app.displayCur() : 'USD',
): string {
  return vc.money(priceInDollars > 0 || units === 0 ? units * priceInDollars : null, app.live, currency);
}

export function renderHoldingsList(items: readonly { id: string; q: number }[]): Markup {
  const lines = items
    .slice(0, MAX_LINES)
    .map(({ id, q }) =>
      renderLabelAndValue(
        `${getAssetTickerOrId(id)} · ${formatQuantity(q)}`,
        formatValueOrDash(q, getLastKnownPriceOrZero(id)),
      ),
    );
  const hiddenCount = items.length - MAX_LINES;
  return html`<dl class="slip">${lines}${hiddenCount > 0 && html`<div class="say hint">${T('и ещё {n}', { n: hiddenCount })}</div>`}</dl>`;
}
