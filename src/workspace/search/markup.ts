import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import { html, type Markup } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { fromSpec } from '../favourites/record';
import { star } from '../favourites/star';
import { keyOf } from '../tabs/layouts';
import { priceOf } from '../tabs/instrument-info';
import type { SearchResult } from './results';
import type { SearchSection } from './sections';

export function frame(text: string): Markup {
  const hint = T('Тикер или название: BTC, NVDAon, S&P 500…');
  return html`<div class="in">${icon('search')}<input type="search" value="${text}" placeholder="${hint}" aria-label="${hint}" autocomplete="off" autocapitalize="characters" spellcheck="false"></div>
    <div class="pick-cats" role="group" aria-label="${T('Тип инструмента')}"></div><div class="pick-found"></div>`;
}

export function getFavouriteQuote(found: SearchResult): QuoteItem | null {
  return 'favourite' in found ? found.favourite : fromSpec({ a: found.asset?.id, q: found.quote });
}

function row(found: SearchResult, place: number): Markup {
  const shown =
    'q' in found
      ? { ...found, key: keyOf(found), badge: logos.badge(found.q) }
      : { key: found.key, badge: found.coin(), sub: found.name || found.src, price: priceOf(found).text, note: '' };
  const right = shown.price ? html`<b class="num">${shown.price}</b>` : html`<small>${shown.note}</small>`;
  const favourite = getFavouriteQuote(found);
  return html`<div class="pick-row" data-found="${place}" data-key="${shown.key}"><button type="button" data-choose>${shown.badge}<span><b class="ell">${found.title}</b><small class="ell">${shown.sub}</small></span>${right}</button>${favourite && star(favourite)}</div>`;
}

/** Renders the results. The rows of all sections are numbered consecutively. */
export function results(sections: readonly SearchSection[]): Markup {
  let place = 0;
  const section = ({ title, rows, note }: SearchSection): Markup =>
    html`<section>${title && html`<h3 class="term-sec">${title}</h3>`}${rows.map((found) => row(found, place++))}${note && html`<p class="term-note">${note}</p>`}</section>`;
  return html`${sections.map(section)}`;
}
