/** The feeds beside a chart. By default they show only posts about the chart's coin. */
import type { Picture } from '../../account/outbox/outbox';
import { server } from '../../account/server';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { on } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { preserveFocus } from '../../foundation/ui/focus';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { createPostCardClickHandlers } from '../cards/click-handlers';
import { runWhenUserHasName, openPostComposer } from '../compose/composer';
import { type PageInstance, PageStateCache } from '../kit/persistent-view';
import { getCoinSearchTerms, type CoinSearchTerms } from '../rules/coin-search-terms';
import type { FeedKind, FeedItem } from '../rules/records';
import { openThreadSheet } from '../thread/thread';
import { fetchFeedPage } from './fetch-feed-page';
import { renderEmptyFeed, renderFeedError, FeedList, prependPublishedPost } from './feed-list';
import { parseFeedKind, renderFeedTabs } from './sections';
import { vibrate, createElementFromMarkup } from '../../foundation/ui/elements';
import { shimmerPlaceholders } from '../../foundation/ui/motion/shimmer';

export interface PanelOptions {
  /** Returns the coin of the active chart. Without a coin, the panel shows all posts. */
  coin?(): { sym: string; name: string } | null;
  shot?: () => Promise<Picture>;
}

interface PanelChoice {
  tab: FeedKind;
  /** Whether all posts are shown, and not only those about the chart's coin. */
  all: boolean;
}

const RECORD_NAME = 'qz-vpanel';

/**
 * How many loaded feeds are cached. Beyond this number, the feed that was shown longest ago is removed. Each section
 * has a separate feed for each coin.
 */
const MAX_CACHED_COINS = 4;

/**
 * The loaded feeds. They are kept when the panel is destroyed, so that the next panel continues with the same feed at
 * the same position.
 */
const instanceCache = new PageStateCache(MAX_CACHED_COINS);
let activeList: FeedList | null = null;

function renderHeader({ tab, all }: PanelChoice, sym: string | undefined): Markup {
  const coinFilter =
    sym &&
    html`<button type="button" class="chip ${!all && 'active'}" aria-pressed="${String(!all)}" data-vpall><span class="ell">${all ? T('Все записи') : T('Только о {c}', { c: sym })}</span></button>`;
  return html`<div class="v-panel-head">${renderFeedTabs(tab, 'vptab')}${coinFilter}
    <button type="button" class="btn sm primary" data-vpwrite>${icon('edit')}${T('Написать статью')}</button></div>`;
}

function renderEmpty(tab: FeedKind, sym: string | undefined): Markup {
  if (!sym) return renderEmptyFeed(tab, T('Пока пусто'));
  const showAll = html`<button type="button" class="btn sm" data-vpall>${T('Показать всё')}</button>`;
  return renderEmptyFeed(tab, T('О {c} пока ничего нет', { c: sym }), showAll);
}

function createPageInstance(tab: FeedKind, coinTerms: CoinSearchTerms | null): PageInstance<HTMLElement> {
  const feedList = new FeedList(tab, {
    fetchPage: (cursor) => fetchFeedPage(tab, coinTerms, cursor),
    emptyState: renderEmpty(tab, coinTerms?.sym),
    onFirstPageError: (error) => setInnerHtml(feedList.element, renderFeedError(error, 'vpretry')),
  });
  return {
    draw(host) {
      activeList = feedList;
      host.lastElementChild?.replaceChildren(feedList.element);
      feedList.attachTo(host);
    },
    onLeave: () => feedList.detach(),
    onEnd: () => feedList.destroy(),
  };
}

export function mountFeedPanel(host: HTMLElement, options: PanelOptions = {}): { refresh(): void; destroy(): void } {
  const stored = store.loadAux<Partial<PanelChoice>>(RECORD_NAME);
  const choice: PanelChoice = { tab: parseFeedKind(stored?.tab), all: Boolean(stored?.all) };
  const abortController = new AbortController();
  let drawnTicker: string | undefined;
  let userId = server.user()?.id;

  const getCoinTerms = (): ReturnType<typeof getCoinSearchTerms> => getCoinSearchTerms(options.coin?.());

  function draw(isReload = false): void {
    const { tab, all } = choice;
    const coin = getCoinTerms();
    const coinTerms = all ? null : coin;
    const area = createElementFromMarkup(html`<div><p class="v-note sub">${T('Сервер недоступен')}</p></div>`);
    const refocus = preserveFocus('.v-panel');
    drawnTicker = coin?.sym;
    host.replaceChildren(createElementFromMarkup(renderHeader(choice, coin?.sym)), area);
    refocus();
    if (!server.enabled()) return;
    const subject = [tab, coinTerms?.sym, server.user()?.id, i18n.wording].join(' ');
    instanceCache.enter(host, subject, () => createPageInstance(tab, coinTerms), isReload);
    shimmerPlaceholders();
  }

  const reload = (): void => draw(true);

  function choose(change: Partial<PanelChoice>): void {
    vibrate();
    store.saveAux(RECORD_NAME, Object.assign(choice, change));
    reload();
  }

  function writeArticle(): void {
    const chartSymbol = options.coin?.()?.sym ?? '';
    const sym = chartSymbol.toUpperCase().replace(/[-_]?USDT$/, '') || chartSymbol;
    const feed = server.featuresNow()?.voicePics ? 'community' : 'ideas';
    function published(item: FeedItem): void {
      prependPublishedPost(item, feed);
      if (choice.tab !== feed && !abortController.signal.aborted) choose({ tab: feed });
    }
    openPostComposer(feed, { onPublished: published, article: { sym, shot: options.shot } });
  }

  const onClick = delegateClicks({
    vptab: (tab) => choose({ tab: parseFeedKind(tab) }),
    vpall: () => choose({ all: !choice.all }),
    vpretry: reload,
    vnewest: reload,
    vpwrite: () => runWhenUserHasName(writeArticle),
    vmorepage: () => activeList?.loadMore(),
    ...createPostCardClickHandlers(openThreadSheet),
  });
  host.classList.add('v-panel');
  host.addEventListener('click', onClick, { signal: abortController.signal });
  // The posts are loaded again for another account, because they say which posts and reactions are the user's own.
  const unsubscribe = on('server:account', () => {
    if (userId === server.user()?.id) return;
    userId = server.user()?.id;
    draw();
  });
  void server.features();
  draw();

  return {
    refresh() {
      if (abortController.signal.aborted || choice.all || getCoinTerms()?.sym === drawnTicker) return;
      draw();
      host.scrollTop = 0;
    },
    destroy() {
      abortController.abort();
      unsubscribe();
      instanceCache.leave();
      host.classList.remove('v-panel');
      host.replaceChildren();
    },
  };
}
