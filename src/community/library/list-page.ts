/**
 * The page with the library's articles. The search only covers articles that are already loaded, whereas the server
 * filters by tag.
 */
import { hasServerAddress } from '../../account/client/server-addresses';
import { isAdmin } from '../../account/client/account-record';
import { showRequestError } from '../../account/client/show-request-error';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { type PageLoadResult, Pager } from '../kit/pager';
import type { LibraryCard, LibraryPage } from '../rules/articles';
import { fetchArticles } from './client';
import { getCachedArticleList } from './offline-cache';
import { findArticles } from './find-articles';
import {
  scheduleLibraryPageRetry,
  renderButton,
  renderArticleCover,
  renderArticleMeta,
  renderServerNotConfiguredMessage,
  renderMessageCard,
  renderArticleBadges,
  renderLoadingCard,
} from './shared-markup';
import { addCachedPictureFallback } from './cached-pictures';
import { purgeUnpublishedArticlesFromCache } from './purge-unpublished-articles';
import { createViewPreservedOnRedraw } from '../kit/persistent-view';
import { explainIfLibraryClosed, openArticleEditor, openArticlePage } from './navigation';
import { vibrate, $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderChoiceChips } from '../../foundation/ui/choices';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

const MAX_CARD_TAGS = 3;

/**
 * The selected tag, whether drafts are shown, and the search text. They are kept while the app runs, so that the user
 * finds the same filter when returning to the page.
 */
const filter = { tag: '', drafts: false, q: '' };

function renderArticleCard(item: LibraryCard): Markup {
  const summary = item.summary && html`<span class="lib-sum" dir="auto">${item.summary}</span>`;
  return html`<div class="win"><button type="button" class="card lib-card" data-libopen="${item.id}">${renderArticleCover(item.cover)}
    ${renderArticleBadges(item.status, (item.tags ?? []).slice(0, MAX_CARD_TAGS), item.pinned)}
    <b class="title" dir="auto">${item.title}</b>${summary}${renderArticleMeta(item)}</button></div>`;
}

function renderArticles(items: readonly LibraryCard[]): Markup {
  if (items.length === 0) {
    if (filter.drafts) return renderMessageCard(T('Черновиков нет'));
    return renderMessageCard(
      filter.tag ? T('Статей с этим тегом пока нет') : T('Статей пока нет — команда скоро напишет первые.'),
    );
  }
  const found = findArticles(items, filter.q);
  return found.length > 0
    ? html`<div class="lib-grid">${found.map(renderArticleCard)}</div>`
    : renderMessageCard(T('Ничего не нашлось'), 'search');
}

function renderAdminActions(drafts = 0): Markup {
  const label = T('Черновики') + (drafts > 0 ? ` · ${drafts}` : '');
  return html`${renderButton('libnew', T('Статья'), 'plus', 'primary')}
    <button type="button" class="btn" aria-pressed="${String(filter.drafts)}" data-libdrafts>${icon('edit')}${label}</button>`;
}

function renderTagChips(tags: readonly string[]): Markup {
  if (tags.length === 0 || filter.drafts) return html``;
  return renderChoiceChips([['', T('Все')], ...tags.map((tag) => [tag, `#${tag}`] as const)], filter.tag, 'libtag');
}

function renderFrame(): Markup {
  const search = T('Поиск по статьям');
  return html`<div class="lib-list"><div class="win"><section class="card lib-tools"><div class="lib-acts"></div>
    <label class="in">${icon('search')}<input type="search" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${filter.q}"></label>
    <div class="lib-tags"></div></section></div><div class="lib-stale"></div><div class="lib-found"></div></div>`;
}

function createRenderer(isOnScreen: () => boolean): (host: HTMLElement) => void {
  const pager = new Pager<LibraryCard, LibraryPage>();
  let cached = getCachedArticleList();
  /**
   * The first page of articles that the server returned for the current filter, or null until it has responded. Its
   * tags and its number of drafts cover the whole library.
   */
  let first: LibraryPage | null = null;
  let failed = false;
  let page: HTMLElement | null = null;

  function renderFound(items: readonly LibraryCard[] | undefined): Markup {
    // If the search had to stop at a page that couldn't be loaded, the article may still be there.
    const isSearchInterrupted = failed && pager.next !== null && findArticles(pager.items, filter.q).length === 0;
    if (items && !isSearchInterrupted)
      return html`${renderArticles(items)}${pager.next !== null && renderButton('libmore', T('Ещё'), '', 'lib-more')}`;
    if (!hasServerAddress()) return renderServerNotConfiguredMessage();
    return failed
      ? renderMessageCard(T('Нет связи с сервером. Статьи появятся, когда связь будет.'), 'cloud')
      : renderLoadingCard();
  }

  function draw(): void {
    if (!page || !isOnScreen()) return;
    const cachedList = first || filter.tag || filter.drafts ? null : cached;
    const day = cachedList && failed && formatDate(getDayOfMoment(cachedList.at), 'short');
    const stale = day && T('Нет связи с сервером — показаны статьи от {t}.', { t: day });
    reconcileHtml($('.lib-acts', page), isAdmin() ? renderAdminActions(first?.drafts) : html``);
    reconcileHtml($('.lib-tags', page), renderTagChips(first?.tags ?? cached?.tags ?? []));
    reconcileHtml($('.lib-stale', page), html`${stale && html`<p class="warnbox">${icon('info')}${stale}</p>`}`);
    reconcileHtml($('.lib-found', page), renderFound(first ? pager.items : cachedList?.items));
  }

  function handleResult(outcome: PageLoadResult<LibraryCard, LibraryPage>): void {
    if (!outcome) return;
    failed = !outcome.ok;
    if (failed) scheduleLibraryPageRetry(isOnScreen, first ? searchFurther : load);
    if (outcome.ok) first ??= outcome.page;
    if (outcome.ok && !filter.tag && !filter.drafts) void purgeUnpublishedArticlesFromCache(pager);
    draw();
    if (outcome.ok) searchFurther();
  }

  /** Loads further pages while none of the loaded articles matches the search. */
  function searchFurther(): void {
    if (isOnScreen() && first && findArticles(pager.items, filter.q).length === 0)
      void pager.loadNextPage().then(handleResult);
  }

  async function loadMore(): Promise<void> {
    const outcome = await pager.loadNextPage();
    if (outcome?.ok === false) showRequestError(outcome.error);
    handleResult(outcome);
  }

  function load(): void {
    const { tag, drafts } = filter;
    if (hasServerAddress())
      void pager.loadFirstPage((cursor) => fetchArticles({ tag, drafts, cursor })).then(handleResult);
  }

  function choose(tag: string, drafts: boolean): void {
    vibrate();
    Object.assign(filter, { tag, drafts });
    [cached, first] = [getCachedArticleList(), null];
    pager.clear();
    draw();
    load();
  }

  const handleClick = delegateClicks({
    libopen(id) {
      vibrate();
      openArticlePage(id);
    },
    libnew() {
      vibrate();
      openArticleEditor();
    },
    libtag: (tag) => choose(tag, false),
    libdrafts: () => choose('', !filter.drafts),
    libmore: loadMore,
  });

  filter.drafts &&= isAdmin();
  load();
  return (host) => {
    page = host;
    setInnerHtml(host, renderFrame());
    addCachedPictureFallback(host);
    host.addEventListener('click', handleClick);
    host.addEventListener('input', ({ target }) => {
      filter.q = (target as HTMLInputElement).value;
      draw();
      searchFurther();
    });
    draw();
  };
}

export const listPage = createViewPreservedOnRedraw({
  renderIfUnavailable: explainIfLibraryClosed,
  getSubject: isAdmin,
  createRenderer,
});
