/** Renders an asset in the list for narrow screens, with its quantity, price, value and change. */
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { renderAssetIcon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import {
  getPriceWarning,
  formatGainInDisplayCurrency,
  isSoldOut,
  getValueIfPriced,
  formatWeightBarLength,
  formatAssetWeight,
  renderStakedUnitsBadge,
  getTickerOrId,
} from './format-asset';
import { getAssetSort } from './sort';
import { getAssetRowKey, renderRowImmediately } from './table';
import { formatConvertedDollars, formatUnitPrice } from '../format-money';
import { renderMoneyPill, renderPercentPill } from '../pills';
import { formatShortQuantity, formatPercent } from '../../../foundation/text/numbers';

/**
 * Returns the two figures at the right of a row: a small text and a coloured pill. Normally they are the asset's weight
 * and today's change in per cent. If the list is sorted by a gain or by today's change as an amount, the pill shows
 * that figure, and the text shows the same change in the other unit (per cent or money). A sold asset has today's
 * change in per cent and as an amount.
 */
function getChangeTexts(row: AssetRow, live: LiveView): [small: string, pill: Markup] {
  if (isSoldOut(row)) return [formatPercent(row.dayPct), renderMoneyPill(row.dayAbs, live)];
  switch (getAssetSort().key) {
    case 'dayAbs':
      return [formatPercent(row.dayPct), renderMoneyPill(row.dayAbs, live)];
    case 'gain':
      return [formatPercent(row.gainPct), renderMoneyPill(row.gain, live)];
    case 'gainPct':
      return [formatGainInDisplayCurrency(row.gain, live), renderPercentPill(row.gainPct)];
    default:
      return [formatAssetWeight(row.share), renderPercentPill(row.dayPct)];
  }
}

function renderBadges(row: AssetRow): Markup {
  const warning = getPriceWarning(row);
  return html`${warning && html`<span class="badge">${warning}</span>`}${renderStakedUnitsBadge(row.id)}`;
}

function renderAssetContent(row: AssetRow, live: LiveView): Markup {
  const [small, pill] = getChangeTexts(row, live);
  const held = !isSoldOut(row);
  return html`${renderAssetIcon(row.asset)}
    <span><span class="row-t"><span class="ell">${getTickerOrId(row)}</span>${held && renderBadges(row)}</span>
      <span class="row-s ell" data-fit="10">${held ? `${formatShortQuantity(row.q)} × ${formatUnitPrice(row.p, live, true)}` : T('Позиция закрыта')}</span></span>
    <span class="row-r">${held && html`<b class="num" data-fit="11">${formatConvertedDollars(getValueIfPriced(row), live)}</b>`}<small class="num">${small}</small> ${pill}</span>`;
}

/** An asset as a row of the list on a phone. */
export function renderAssetListItem(row: AssetRow, live: LiveView, renderRow = renderRowImmediately): Markup {
  const key = getAssetRowKey(row);
  return html`<button type="button" class="row as" data-asset="${row.id}" data-row="${key}" style="--share:${formatWeightBarLength(row.share)}">${renderRow(key, () => renderAssetContent(row, live))}</button>`;
}
