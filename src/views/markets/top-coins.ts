/** The card with the hundred largest coins, which can be searched and sorted and open the coins' charts. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { kept } from '../../market/documents/document-cache';
import { STABLE, top, TOP_COINS_MAX_AGE, topFind } from '../../market/documents/top-coins';
import type { TopCoin, TopList } from '../../market/documents/types';
import { renderMissingData } from './kit/pieces';
import { getInitialSort, toggleSort, type TableSort, sorted, table } from './kit/table';
import { savePageSetting, type PageSession } from './kit/page-session';
import { createTopCoinColumns } from './top-columns';
import { renderDotSeparatedList } from '../../foundation/ui/dot-separated';
import { toast } from '../../foundation/ui/toasts';
import { fmtTime } from '../../foundation/time/clock';
import { isRecord } from '../../foundation/type-guards';

const AT_FIRST = 20;
/** Whether all rows are shown. The choice is kept until the app is closed. */
let showsAll = false;

function storedSort(): TableSort | null {
  const stored = engine.get()?.settings.mkTopSort;
  if (!isRecord(stored) || typeof stored['k'] !== 'string') return null;
  const { k, dir } = stored;
  return dir === 1 || dir === -1 ? { k, dir } : getInitialSort(createTopCoinColumns(), k);
}

/** Returns the user's sort order, or the largest coins first. */
const shownSort = (): TableSort => storedSort() ?? getInitialSort(createTopCoinColumns(), 'r');

function openChart(symbol: string, name = symbol): void {
  if (STABLE.has(symbol)) toast(T('{t} — стейблкоин: его цена держится около 1 $', { t: symbol }));
  else vc.quoteSheet({ src: 'mexc', sym: `${symbol}USDT`, name });
}

function notFound(query: string): Markup {
  const ticker = query.toUpperCase();
  const chart =
    /^[A-Z0-9]{2,12}$/.test(ticker) &&
    !STABLE.has(ticker) &&
    html`<button type="button" class="btn sm" data-coin="${ticker}">${icon('candles')}${T('График {t}/USDT', { t: ticker })}</button>`;
  return renderMissingData(T('В топ-100 нет «{q}»', { q: query }), 'search', chart);
}

const pressed = ({ s }: TopCoin): Markup => html`data-coin="${s}" class="${STABLE.has(s) && 'stable'}"`;

function listed({ rows }: TopList, query: string): Markup {
  const columns = createTopCoinColumns();
  const sort = shownSort();
  const found = topFind(sorted(rows, columns, sort), query);
  if (found.length === 0) return notFound(query);
  const shown = query || showsAll ? found : found.slice(0, AT_FIRST);
  const toggleText = showsAll ? T('Свернуть') : T('Показать все {n}', { n: rows.length });
  const footer = query
    ? html`<p class="hint mk-under">${T('Найдено: {n}', { n: found.length })}</p>`
    : rows.length > AT_FIRST && html`<button type="button" class="link more" data-fold>${toggleText}</button>`;
  return html`${table(shown, columns, { cls: 'top-tbl', sort, press: pressed })}${footer}`;
}

export function topHelp(): void {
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

export class TopCard {
  private words = '';
  private failed = false;

  readonly presses: ClickHandlers = {
    order: (key) => savePageSetting('mkTopSort', toggleSort(createTopCoinColumns(), shownSort(), key)),
    fold: () => (showsAll = !showsAll),
    retry: () => this.load(true),
    coin: (symbol) => openChart(symbol, kept('top100')?.rows.find(({ s }) => s === symbol)?.n),
  };

  constructor(
    session: PageSession,
    private readonly paint: () => void,
  ) {
    session.host.addEventListener('input', ({ target }) => this.search(target));
    session.host.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || !this.words || !(event.target instanceof HTMLInputElement)) return;
      // The app would go back to the previous page otherwise.
      event.preventDefault();
      event.target.value = '';
      this.search(event.target);
    });
    void this.load(false);
    // The load is forced, because the stored list may be a few milliseconds too young at this moment.
    session.every(TOP_COINS_MAX_AGE, () => this.load(true));
  }

  private search(field: EventTarget | null): void {
    if (field instanceof HTMLInputElement) this.words = field.value;
    this.paint();
  }

  private async load(isForced: boolean): Promise<void> {
    this.failed = false;
    this.failed = !(await top(isForced).catch(() => null));
    this.paint();
  }

  private body(): Markup {
    const list = kept('top100');
    if (list) {
      const sourceText = renderDotSeparatedList([list.src, list.at && T('обновлено {t}', { t: fmtTime(list.at) })]);
      return html`${listed(list, this.words.trim())}<p class="hint mk-under">${sourceText}</p>`;
    }
    const retry = html`<button type="button" class="btn sm" data-retry>${icon('refresh')}${T('Повторить')}</button>`;
    return this.failed
      ? renderMissingData(T('Список монет сейчас недоступен'), 'cloud', retry)
      : renderMissingData(T('Загрузка…'));
  }

  markup(): Markup {
    const hint = T('Поиск монеты: название или тикер');
    return html`<section class="card" id="mk-top"><div class="card-head mk-head"><h2 class="title">${T('Топ-100 по капитализации')} ${vc.helpBtn('mktop')}</h2>
      <label class="in search">${icon('search')}<input type="search" enterkeyhint="search" autocomplete="off" spellcheck="false" placeholder="${hint}" aria-label="${hint}" value="${this.words}"></label></div>
      <div>${this.body()}</div></section>`;
  }
}
