/** The quote list in the side bar of a wide screen. */
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, pct } from '../../foundation/text/numbers';
import type { QuoteItem } from '../../market/types';
import { wide } from '../wide';
import { quoteData } from './quote-display';
import { quoteList } from './quote-list';
import { getQuoteName } from './quote-rows';
import { renew } from '../../foundation/ui/reconcile-html';
import { $ } from '../../foundation/ui/elements';
import { signClass } from '../../foundation/helpers';

function row(item: QuoteItem): Markup {
  const { p, ch, text } = quoteData(item);
  return html`<button type="button" data-quote="${item.src}|${item.sym}"><span class="ell">${getQuoteName(item)}</span>
    <b class="num">${p ? text : '—'}</b><small class="num ${ch != null && signClass(getFormattedNumberSign(pct(ch)))}">${ch != null && pct(ch)}</small></button>`;
}

export function updateSideBarQuotes(): void {
  const place = $('#side-quotes');
  if (place && wide()) renew(place, html`${quoteList().map(row)}`);
}
