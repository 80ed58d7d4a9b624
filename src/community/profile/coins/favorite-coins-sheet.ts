import { renderTextWithSpinner } from '../../../account/sheets/form-parts';
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { delegateClicks } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { ex } from '../../../market/ex';
import { CoinSearchQuery } from '../../../market/exchanges/find-coins';
import { MAX_FAVORITE_COINS, isTicker, parseTickers } from '../../rules/tickers';
import { renderCoinIconOfTicker, renderFavoriteCoinChips } from './favorite-coin-chips';
import { searchCoins } from './search-coins';
import { vibrate, $ } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

const POPULAR_TICKERS =
  'BTC ETH SOL TON BNB XRP DOGE ADA TRX AVAX LINK DOT LTC USDT SBER GAZP LKOH YDEX AAPL NVDA TSLA GOLD'.split(' ');

function getTickers(assets: readonly Asset[] = []): string[] {
  return assets.map(({ ticker }) => String(ticker ?? '').toUpperCase()).filter(isTicker);
}

async function fetchTradedTickers(): Promise<string[]> {
  const pairs = await ex.symbols('aggregate').catch(() => []);
  return pairs.flatMap(({ base, stock }) => (stock ? [] : base.toUpperCase())).filter(isTicker);
}

function renderChosenCoins(chosen: readonly string[]): Markup {
  const chips =
    chosen.length > 0
      ? renderFavoriteCoinChips(chosen, true, false)
      : html`<p class="sub">${T('Пока ничего не выбрано')}</p>`;
  return html`${chips}<p class="hint">${T('{n} из {m}', { n: chosen.length, m: MAX_FAVORITE_COINS })}</p>`;
}

function renderRow(ticker: string, chosen: boolean, label: MarkupPart, isTypedTicker = false): Markup {
  return html`<button type="button" class="row fav-row ${isTypedTicker && 'fav-typed'}" data-favpick="${ticker}" aria-pressed="${String(chosen)}">${renderCoinIconOfTicker(ticker)}<span>${label}</span>${icon(isTypedTicker && !chosen ? 'plus' : 'check')}</button>`;
}

/**
 * Opens the sheet in which the user chooses favourite coins. `onDone` receives them only if the user clicks "Готово".
 */
export function openFavoriteCoinsSheet(
  current: readonly string[] | string | null | undefined,
  onDone: (tickers: string[]) => unknown,
): Sheet {
  const assets = engine.get()?.assets;
  const held = getTickers(assets?.filter(({ id }) => engine.idsNow().has(id)));
  const offered = [...new Set([...getTickers(assets), ...POPULAR_TICKERS])];
  let chosen = parseTickers(current);
  let query = '';
  /** The tickers traded on exchanges. They are loaded when the user first types a query. */
  let traded: string[] | 'unasked' | 'coming' = 'unasked';

  const search = T('Поиск или тикер, например BTC');
  const sheet = openSheet({
    title: T('Любимые монеты'),
    cls: 'au-sheet fav-sheet',
    body: html`<label class="in">${icon('search')}<input type="search" placeholder="${search}" aria-label="${search}" autocapitalize="characters" autocomplete="off" spellcheck="false" maxlength="20"></label>
      <div class="fav-chosen"></div><div class="rows fav-list"></div>`,
    buttons: [{ text: T('Готово'), cls: 'primary', icon: 'check', onClick: finish }],
  });

  function finish(): void {
    sheet.close();
    onDone([...chosen]);
  }

  function coinRow(ticker: string): Markup {
    const note = held.includes(ticker) && html`<span class="row-s">${T('в вашем портфеле')}</span>`;
    return renderRow(ticker, chosen.includes(ticker), html`<span class="row-t">${ticker}</span>${note}`);
  }

  function draw(): void {
    if (sheet.closed) return;
    const found = searchCoins(query, offered, Array.isArray(traded) ? traded : []);
    const words = html`<span class="row-t">${T('Добавить «{t}»', { t: query })}</span>`;
    const coins = new CoinSearchQuery(query);
    const isKnown = found.some((ticker) => ticker === query || coins.matchesExactly(ticker));
    const asTyped = isTicker(query) && !isKnown && renderRow(query, chosen.includes(query), words, true);
    const searching = query && traded === 'coming' && renderTextWithSpinner(T('Ищу на биржах…'));
    reconcileHtml($('.fav-chosen', sheet.body), renderChosenCoins(chosen));
    reconcileHtml($('.fav-list', sheet.body), html`${asTyped}${found.map(coinRow)}${searching}`);
  }

  function removeCoin(ticker: string): void {
    chosen = chosen.filter((other) => other !== ticker);
    draw();
  }

  function toggleCoin(ticker: string): void {
    const had = chosen.includes(ticker);
    if (!had && chosen.length >= MAX_FAVORITE_COINS)
      return void toast(T('Не больше {n} монет', { n: MAX_FAVORITE_COINS }), 'err');
    vibrate();
    if (had) return removeCoin(ticker);
    chosen.push(ticker);
    if (!offered.includes(ticker)) offered.unshift(ticker);
    draw();
  }

  async function readTraded(): Promise<void> {
    traded = 'coming';
    traded = await fetchTradedTickers();
    draw();
  }

  sheet.body.addEventListener('click', delegateClicks({ favpick: toggleCoin, favx: removeCoin }));
  sheet.body.addEventListener('input', ({ target }) => {
    query = (target as HTMLInputElement).value.trim().toUpperCase();
    if (query && traded === 'unasked') void readTraded();
    draw();
  });
  draw();
  return sheet;
}
