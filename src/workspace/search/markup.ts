import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import { html, type Markup } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { toFavouriteInstrument } from '../favourites/favourites-store';
import { renderFavouriteButton } from '../favourites/favourite-button';
import { getAssetOrQuoteKey } from '../tabs/tab-layouts';
import { getInstrumentPriceTextAndChange } from '../tabs/instrument-info';
import type { SearchResult } from './search-results';
import type { SearchSection } from './search-sections';

export function renderSearchForm(searchText: string): Markup {
  const hint = T('Тикер или название: BTC, NVDAon, S&P 500…');
  return html`<div class="in">${icon('search')}<input type="search" value="${searchText}" placeholder="${hint}" aria-label="${hint}" autocomplete="off" autocapitalize="characters" spellcheck="false"></div>
    <div class="pick-cats" role="group" aria-label="${T('Тип инструмента')}"></div><div class="pick-found"></div>`;
}

export function convertSearchResultToFavourite(result: SearchResult): QuoteItem | null {
  return 'favourite' in result ? result.favourite : toFavouriteInstrument({ a: result.asset?.id, q: result.quote });
}

function renderSearchRow(result: SearchResult, index: number): Markup {
  const shown =
    'q' in result
      ? { ...result, key: getAssetOrQuoteKey(result), badge: logos.badge(result.q) }
      : {
          key: result.key,
          badge: result.coin(),
          sub: result.name || result.src,
          price: getInstrumentPriceTextAndChange(result).text,
          note: '',
        };
  const right = shown.price ? html`<b class="num">${shown.price}</b>` : html`<small>${shown.note}</small>`;
  const favourite = convertSearchResultToFavourite(result);
  return html`<div class="pick-row" data-found="${index}" data-key="${shown.key}"><button type="button" data-choose>${shown.badge}<span><b class="ell">${result.title}</b><small class="ell">${shown.sub}</small></span>${right}</button>${favourite && renderFavouriteButton(favourite)}</div>`;
}

/**
 * Renders the search results. The rows of all sections are numbered consecutively, because a clicked result is found by
 * this number.
 */
export function renderSearchResults(sections: readonly SearchSection[]): Markup {
  let index = 0;
  const section = ({ title, rows, note }: SearchSection): Markup =>
    html`<section>${title && html`<h3 class="term-sec">${title}</h3>`}${rows.map((result) => renderSearchRow(result, index++))}${note && html`<p class="term-note">${note}</p>`}</section>`;
  return html`${sections.map(section)}`;
}
