/**
 * The card with the hundred largest coins. The list can be searched and sorted. A click on a coin opens its chart,
 * except for stablecoins, which have none.
 */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getCachedDataset } from '../../market/datasets/dataset-cache';
import { STABLECOIN_TICKERS, loadTopCoins, TOP_COINS_MAX_AGE, findTopCoins } from '../../market/datasets/top-coins';
import { formatTimeWithDayUnlessToday } from '../../market/datasets/texts';
import type { TopCoin, TopCoinList } from '../../market/datasets/types';
import { renderEmptyOrLoadingState } from './kit/page-markup';
import { getInitialTableSort, toggleTableSort, type TableSort, sortTableRows, renderTable } from './kit/table';
import { savePageSetting, type MarketPageSession } from './kit/page-session';
import { createTopCoinColumns } from './top-coin-columns';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { toast } from '../../foundation/ui/toasts';
import { isRecord } from '../../foundation/type-guards';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';

const INITIAL_ROWS = 20;
const RETRY_DELAY = MINUTE;
/** Whether the list shows all coins or only the first 20. The choice is kept until the app is closed. */
let showsAll = false;

function getStoredSort(): TableSort | null {
  const stored = engine.get()?.settings.mkTopSort;
  if (!isRecord(stored) || typeof stored['k'] !== 'string') return null;
  const { k, dir } = stored;
  return dir === 1 || dir === -1 ? { k, dir } : getInitialTableSort(createTopCoinColumns(), k);
}

/** Returns the sort order that the user has chosen, by default the largest coins first. */
const getCurrentSort = (): TableSort => getStoredSort() ?? getInitialTableSort(createTopCoinColumns(), 'r');

function openCoinChart(symbol: string, name = symbol): void {
  if (STABLECOIN_TICKERS.has(symbol)) toast(T('{t} — стейблкоин: его цена держится около 1 $', { t: symbol }));
  else vc.quoteSheet({ src: DEFAULT_EXCHANGE, sym: `${symbol}USDT`, name });
}

function renderNotFound(query: string): Markup {
  const ticker = query.toUpperCase();
  const chart =
    /^[A-Z0-9]{2,12}$/.test(ticker) &&
    !STABLECOIN_TICKERS.has(ticker) &&
    html`<button type="button" class="btn sm" data-coin="${ticker}">${icon('candles')}${T('График {t}/USDT', { t: ticker })}</button>`;
  return renderEmptyOrLoadingState(T('В топ-100 нет «{q}»', { q: query }), 'search', chart);
}

const getRowAttributes = ({ s }: TopCoin): Markup =>
  html`data-coin="${s}" class="${STABLECOIN_TICKERS.has(s) && 'stable'}"`;

function renderCoinTable({ rows }: TopCoinList, query: string): Markup {
  const columns = createTopCoinColumns();
  const sort = getCurrentSort();
  const found = findTopCoins(sortTableRows(rows, columns, sort), query);
  if (found.length === 0) return renderNotFound(query);
  const shown = query || showsAll ? found : found.slice(0, INITIAL_ROWS);
  const toggleText = showsAll ? T('Свернуть') : T('Показать все {n}', { n: rows.length });
  const footer = query
    ? html`<p class="hint mk-under">${T('Найдено: {n}', { n: found.length })}</p>`
    : rows.length > INITIAL_ROWS && html`<button type="button" class="link more" data-fold>${toggleText}</button>`;
  return html`${renderTable(shown, columns, { className: 'top-tbl', sort, getRowAttributes })}${footer}`;
}

export function openTopCoinsHelp(): void {
  vc.helpSheet(T('Топ-100 по капитализации'), [
    [
      T('Список.'),
      T(
        'Сто крупнейших криптовалют по капитализации — цене, умноженной на число монет в обращении. Данные CoinMarketCap, если он не отвечает — CoinGecko; обновляются каждые 5 минут, пока страница открыта.',
      ),
    ],
    [
      T('Таблица.'),
      T(
        'Цена, изменение за час, 24 часа и 7 дней, капитализация, объём торгов за 24 часа, монеты в обращении и график за 7 дней. Нажмите на заголовок столбца — список отсортируется по нему, ещё раз — в обратную сторону. На телефоне таблица листается вбок.',
      ),
    ],
    [
      T('График.'),
      T('Нажмите на монету — откроется её график к USDT по биржам приложения. У стейблкоинов графика нет.'),
    ],
  ]);
}

export class TopCoinsCard {
  private query = '';
  private hasFailed = false;
  private latestRequest = 0;

  readonly clickHandlers: ClickHandlers = {
    order: (key) => savePageSetting('mkTopSort', toggleTableSort(createTopCoinColumns(), getCurrentSort(), key)),
    fold: () => (showsAll = !showsAll),
    retry: () => this.load(true),
    coin: (symbol) => openCoinChart(symbol, getCachedDataset('top100')?.rows.find(({ s }) => s === symbol)?.n),
  };

  constructor(
    private readonly session: MarketPageSession,
    private readonly onChange: () => void,
  ) {
    session.host.addEventListener('input', ({ target }) => this.search(target));
    session.host.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || !this.query || !(event.target instanceof HTMLInputElement)) return;
      // Otherwise the app would react to the Escape key by going back to the previous page.
      event.preventDefault();
      event.target.value = '';
      this.search(event.target);
    });
    void this.load(false);
    // The load is forced, because the stored list may be a few milliseconds younger than the maximum age and would then
    // not be loaded again.
    session.runEvery(TOP_COINS_MAX_AGE, () => this.load(true));
  }

  private search(field: EventTarget | null): void {
    if (field instanceof HTMLInputElement) this.query = field.value;
    this.onChange();
  }

  private async load(isForced: boolean): Promise<void> {
    const request = ++this.latestRequest;
    this.hasFailed = false;
    const list = await loadTopCoins(isForced).catch(() => null);
    this.hasFailed = !list;
    // If no source responds, the result is the stored list, however old it is.
    if (!list || isOlderThan(list.at, TOP_COINS_MAX_AGE))
      this.session.runAfter(RETRY_DELAY, () => request === this.latestRequest && this.load(true));
    this.onChange();
  }

  private renderContent(): Markup {
    const list = getCachedDataset('top100');
    if (list) {
      const sourceText = renderDotSeparatedUnbreakableItems([
        list.src,
        list.at && T('обновлено {t}', { t: formatTimeWithDayUnlessToday(list.at) }),
      ]);
      return html`${renderCoinTable(list, this.query.trim())}<p class="hint mk-under">${sourceText}</p>`;
    }
    const retry = html`<button type="button" class="btn sm" data-retry>${icon('refresh')}${T('Повторить')}</button>`;
    return this.hasFailed
      ? renderEmptyOrLoadingState(T('Список монет сейчас недоступен'), 'cloud', retry)
      : renderEmptyOrLoadingState(T('Загрузка…'));
  }

  render(): Markup {
    const hint = T('Поиск монеты: название или тикер');
    return html`<section class="card" id="mk-top"><div class="card-head mk-head"><h2 class="title">${T('Топ-100 по капитализации')} ${vc.helpBtn('mktop')}</h2>
      <label class="in search">${icon('search')}<input type="search" enterkeyhint="search" autocomplete="off" spellcheck="false" placeholder="${hint}" aria-label="${hint}" value="${this.query}"></label></div>
      <div>${this.renderContent()}</div></section>`;
  }
}
