import type { AssetRow, SoldRow } from '../../../diary/figures/rows';
import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { coin } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { gainText, isQuoted, ruleLength, shareText, stakedBadge, tickerOf } from './figures';
import { currentSort } from './sort';
import { atOnce } from './table';
import { money, price } from '../money-shown';
import { moneyPill, pctPill } from '../pills';
import { fmtQtyShort, pct } from '../../../foundation/text/numbers';

/** What the list is sorted by stands in the pill, its counterpart beside it. */
function change(row: AssetRow, live: LiveView): [small: string, pill: Markup] {
  switch (currentSort().key) {
    case 'dayAbs':
      return [pct(row.dayPct), moneyPill(row.dayAbs, live)];
    case 'gain':
      return [pct(row.gainPct), moneyPill(row.gain, live)];
    case 'gainPct':
      return [gainText(row.gain, live), pctPill(row.gainPct)];
    default:
      return [shareText(row.share), pctPill(row.dayPct)];
  }
}

function item(row: AssetRow, live: LiveView): Markup {
  const [small, pill] = change(row, live);
  const unquoted = !isQuoted(row) && html`<span class="badge">${T('нет котировки')}</span>`;
  return html`${coin(row.asset)}
    <span><span class="row-t"><span class="ell">${tickerOf(row)}</span>${unquoted}${stakedBadge(row.id)}</span>
      <span class="row-s ell">${fmtQtyShort(row.q)} × ${price(row.p, live, true)}</span></span>
    <span class="row-r"><b class="num" data-fit="11">${money(row.v, live)}</b><small class="num">${small}</small> ${pill}</span>`;
}

export function assetListItem(row: AssetRow, live: LiveView, inside = atOnce): Markup {
  return html`<button type="button" class="row as" data-asset="${row.id}" style="--share:${ruleLength(row.share)}">${inside(row.id, () => item(row, live))}</button>`;
}

export function soldListItem(row: SoldRow, live: LiveView): Markup {
  return html`<button type="button" class="row as" data-asset="${row.id}" style="--share:0">${coin(row.asset)}
    <span><span class="row-t"><span class="ell">${tickerOf(row)}</span></span><span class="row-s ell">${T('Позиция закрыта')}</span></span>
    <span class="row-r"><small class="num">${pct(row.dayPct)}</small> ${moneyPill(row.dayAbs, live)}</span></button>`;
}
