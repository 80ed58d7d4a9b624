/** The quote list in the side bar of a wide screen. */
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, formatPercent } from '../../foundation/text/numbers';
import type { QuoteItem } from '../../market/types';
import { isWideScreen } from '../wide';
import { getQuoteFigures } from './quote-display';
import { getQuoteList } from './quote-list';
import { getQuoteName } from './quote-rows';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { $ } from '../../foundation/ui/elements';
import { getSignClass } from '../../foundation/helpers';

function row(item: QuoteItem): Markup {
  const { p, ch, text } = getQuoteFigures(item);
  return html`<button type="button" data-quote="${item.src}|${item.sym}"><span class="ell">${getQuoteName(item)}</span>
    <b class="num">${p ? text : '—'}</b><small class="num ${ch != null && getSignClass(getFormattedNumberSign(formatPercent(ch)))}">${ch != null && formatPercent(ch)}</small></button>`;
}

export function updateSideBarQuotes(): void {
  const place = $('#side-quotes');
  if (place && isWideScreen()) reconcileHtml(place, html`${getQuoteList().map(row)}`);
}
