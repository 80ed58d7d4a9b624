/** Formats the figures of an asset for rows and tables. */
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { type Amount, toWholeCents, formatConvertedDollars, type RatesOfDay } from '../format-money';
import { formatShortQuantity, formatPercent } from '../../../foundation/text/numbers';
import { clamp } from '../../../foundation/helpers';
import { QZ } from '../../../foundation/qz';

export function formatAssetWeight(weightFraction: number): string {
  return formatPercent(weightFraction, 1, false);
}

/**
 * Returns the length of the line under an asset, which shows the asset's weight in the portfolio: "12.3" for 12.3%.
 * With more decimals the line would move at every small price change.
 */
export function formatWeightBarLength(weightFraction: number): string {
  return (clamp(weightFraction, 0, 1) * 100).toFixed(1);
}

/** Formats a gain or loss in the display currency. A gain that rounds to zero cents has no plus sign. */
export function formatGainInDisplayCurrency(usd: Amount, dayRates: RatesOfDay): string {
  return formatConvertedDollars(usd, dayRates, undefined, { sign: toWholeCents(usd) > 0 });
}

export function getTickerOrId({ asset, id }: Pick<AssetRow, 'asset' | 'id'>): string {
  return asset.ticker || id;
}

function hasCurrentPrice({ asset, live }: AssetRow): boolean {
  return asset.kind !== 'market' || live;
}

/** The asset's value in dollars; null until it has a price. */
export function getValueIfPriced({ p, v }: AssetRow): number | null {
  return p ? v : null;
}

/** Why the asset's figures may be wrong; null when there is no reason. */
export function getPriceWarning(row: AssetRow): string | null {
  if (!hasCurrentPrice(row)) return T('нет котировки');
  return QZ.forms?.missesSplit?.(row.asset) ? T('сплит не учтён') : null;
}

/** Whether everything was sold. Such an asset is still listed when it was sold since the last close. */
export function isSoldOut({ q }: AssetRow): boolean {
  return !q;
}

/** Renders a badge with the number of staked units; null if none are staked. */
export function renderStakedUnitsBadge(assetId: string): Markup | null {
  const { q, n } = engine.stakedQty(assetId);
  return n > 0
    ? html`<span class="badge" title="${T('В стейкинге')}">${icon('lock')}${formatShortQuantity(q)}</span>`
    : null;
}
