/** The quote list at the side of a wide window. */
import { html, type Markup } from '../../foundation/text/markup';
import { ui } from '../../foundation/ui';
import { shownSign } from '../../foundation/text/numbers';
import { util } from '../../foundation/util';
import type { QuoteItem } from '../../market/types';
import { wide } from '../wide';
import { quoteData } from './quote-display';
import { quoteList } from './quote-list';
import { quoteName } from './quote-rows';

function row(item: QuoteItem): Markup {
  const { p, ch, text } = quoteData(item);
  return html`<button type="button" data-quote="${item.src}|${item.sym}"><span class="ell">${quoteName(item)}</span>
    <b class="num">${p ? text : '—'}</b><small class="num ${ch != null && util.signClass(shownSign(util.pct(ch)))}">${ch != null && util.pct(ch)}</small></button>`;
}

export function updateSideQuotes(): void {
  const place = ui.$('#side-quotes');
  if (place && wide()) ui.renew(place, html`${quoteList().map(row)}`);
}
