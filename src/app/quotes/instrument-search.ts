/** The sheet in which the user searches for an instrument to add to the quote list. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { retryAfterReconnect } from '../../foundation/network/retry-after-reconnect';
import { logos } from '../../foundation/logos';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';
import type { QuoteItem } from '../../market/types';
import { describeSearchError, createInstrumentFinder, type FoundInstrument } from './instrument-results';
import { hasFinePointer, vibrate, setHtml, $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

const TYPING_MS = 350;

function body(): Markup {
  const sources = ex.LIST.map(([id, name]) => html`<option value="${id}">${name} — ${T('криптовалюты')}</option>`);
  return html`<div class="form">
    <label class="field"><span class="field-l">${T('Источник')}</span><span class="in"><select>
      <option value="tv">${T('TradingView — индексы, акции, валюты')}</option>${sources}</select>${icon('chevD')}</span></label>
    <label class="field"><span class="field-l">${T('Поиск')}</span><span class="in">${icon('search')}<input type="search" autocomplete="off" autocapitalize="characters" spellcheck="false"></span></label>
    <div class="found" aria-live="polite"></div></div>`;
}

function placeholder(source: string): string {
  return T(source === 'tv' ? 'Например: NI225, DXY, SPX, IXIC, AAPL' : 'Например: BTC, ETH, SOL');
}

function row({ title, sub, badge, mark, logo, coin }: FoundInstrument, i: number): Markup {
  return html`<button type="button" class="row found-r" data-found="${i}"><span class="coin sm">${mark}${logo && logos.img(logo, coin)}</span>
    <span><span class="row-t"><span class="ell">${title}</span></span><span class="row-s ell">${sub}</span></span><span class="badge">${badge}</span></button>`;
}

/**
 * Renders a link to the search for coins if the user searches for a known coin on TradingView, because the results from
 * there include no coins.
 */
function coinSearchLink(source: string, query: string): Markup | false {
  const name = ex.name(DEFAULT_EXCHANGE);
  return (
    source === 'tv' &&
    new CoinSearchQuery(query).knownTicker !== undefined &&
    html`<p><button type="button" class="link" data-coins>${icon('search')}${T('Искать криптовалюту на {ex}', { ex: name })}</button></p>`
  );
}

function results(found: readonly FoundInstrument[]): Markup {
  return found.length > 0
    ? html`<div class="rows">${found.map(row)}</div>`
    : html`<p class="hint">${T('Ничего не найдено')}</p>`;
}

/** Opens the search. `onPick` gets the chosen instrument as an item of the quote list. */
export function openInstrumentSearch(onPick: (item: QuoteItem) => void): void {
  const find = createInstrumentFinder();
  let found: readonly FoundInstrument[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Counts the changes of the query and of the data source, so that the results of an outdated search are ignored. */
  let queryNumber = 0;

  const sheet = openSheet({ title: T('Добавить котировку'), body: body(), onClose: () => clearTimeout(timer) });
  const source = $<HTMLSelectElement>('select', sheet.body);
  const field = $<HTMLInputElement>('input', sheet.body);
  const place = $('.found', sheet.body);
  if (!source || !field || !place) return;

  const show = (list: readonly FoundInstrument[], markup: Markup): void => {
    found = list;
    setHtml(place, markup);
  };
  const search = async (): Promise<void> => {
    const ownQueryNumber = queryNumber;
    const [from, words] = [source.value, field.value.trim()];
    const coins = coinSearchLink(from, words);
    show([], html`<p class="hint">${T('Поиск…')}</p>`);
    try {
      const list = await find(from, words);
      if (ownQueryNumber === queryNumber) show(list, html`${coins}${results(list)}`);
    } catch (error) {
      if (ownQueryNumber !== queryNumber) return;
      show([], html`${coins}<p class="warnbox">${icon('info')}<span>${describeSearchError(from, error)}</span></p>`);
      retryAfterReconnect(() => ownQueryNumber === queryNumber && !sheet.closed, search);
    }
  };
  const changed = (): void => {
    clearTimeout(timer);
    queryNumber += 1;
    if (!field.value.trim()) show([], html``);
    else timer = setTimeout(() => void search(), TYPING_MS);
  };
  const sourceChanged = (): void => {
    field.placeholder = placeholder(source.value);
    show([], html``);
    changed();
  };

  field.placeholder = placeholder(source.value);
  field.addEventListener('input', changed);
  source.addEventListener('change', sourceChanged);
  place.addEventListener('click', (event) => {
    if (findClosestTarget(event, '[data-coins]')) {
      source.value = DEFAULT_EXCHANGE;
      sourceChanged();
      return;
    }
    const button = findClosestTarget(event, '[data-found]');
    const picked = button && found[Number(button.dataset['found'])];
    if (!picked) return;
    vibrate();
    sheet.close();
    onPick(picked.item);
  });
  if (hasFinePointer()) field.focus();
}
