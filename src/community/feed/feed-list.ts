/** The posts of one feed, loaded page by page. Used on the community page and in the panel beside a chart. */
import { showRequestError } from '../../account/client/show-request-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { renderAuthor } from '../cards/author';
import { renderSkeleton } from '../cards/card';
import { updateOrCreatePost, type PostCollection, postCollections, type Post } from '../cards/post-registry';
import { type PageResponse, Pager } from '../kit/pager';
import { parseRecords } from '../kit/parse-records';
import { VisibleRefreshTimer } from '../kit/visible-refresh-timer';
import type { FeedKind, FeedItem } from '../rules/records';
import { VirtualPostList } from './virtual-post-list';
import { FEED_SECTIONS } from './sections';
import './feed.css';
import { createElementFromMarkup } from '../../foundation/ui/elements';

export interface FeedListOptions {
  fetchPage(cursor: string | null): Promise<PageResponse<FeedItem>>;
  emptyState: Markup;
  /**
   * Called when the first page couldn't be loaded and the list has no earlier posts to show. The caller has to show the
   * error.
   */
  onFirstPageError(error: unknown): void;
}

/** At most this many pages without posts are skipped in a row. After that, the user can load more with a button. */
const MAX_EMPTY_PAGES = 10;
/**
 * At most this many pages are read to find the posts that were published since the last request. If there are more, the
 * list is loaded again from its first page, or a button offers this.
 */
const MAX_MISSED_PAGES = 5;

const feedLists = new Set<FeedList>();

export function renderEmptyFeed(feed: FeedKind, heading: string, details?: MarkupPart): Markup {
  return html`<div class="v-note">${renderEmptyState(FEED_SECTIONS[feed].icon, { title: heading, more: details })}</div>`;
}

export function renderFeedError(error: unknown, retryAttribute: string): Markup {
  return html`<div class="v-note v-failure"><p class="warnbox">${icon('info')}${T('Сервер недоступен: {e}', { e: server.errorText(error) })}</p>
    <button type="button" class="btn sm" data-${retryAttribute}>${icon('refresh')}${T('Повторить')}</button></div>`;
}

/**
 * If the post is the user's own, updates the author's name, photo, sticker and highlight in it. Returns whether any of
 * them has changed.
 */
function updateOwnAuthor(post: Post): boolean {
  const user = server.user();
  if (!user?.nick || post.authorId !== user.id) return false;
  const before = String(renderAuthor(post));
  const { nick, avatar, badge, glow } = user;
  return String(renderAuthor(Object.assign(post, { author: nick, avatar, badge, glow }))) !== before;
}

/** Returns the part of a post that changes when the user reacts or replies to it. Undefined without a post. */
function serializeUserChanges(post: FeedItem | undefined): string | undefined {
  return post && JSON.stringify([post.my, post.comments]);
}

const renderLoading = (): Markup => html`<div class="v-note">${renderSkeleton(3)}</div>`;

export class FeedList implements PostCollection {
  readonly element = createElementFromMarkup(html`<div>${renderLoading()}</div>`);
  private readonly pager = new Pager<FeedItem>((item) => updateOrCreatePost(item, this.feed));
  private readonly postList = new VirtualPostList();
  private readonly emptyElement: HTMLElement;
  private readonly refreshButton = createElementFromMarkup(
    html`<button type="button" class="btn plain v-more" data-vnewest hidden>${icon('refresh')}${T('Обновить')}</button>`,
  );
  private readonly moreButton = createElementFromMarkup(
    html`<button type="button" class="btn plain v-more" data-vmorepage>${icon('chevD')}${T('Показать ещё')}</button>`,
  );
  /**
   * The ids of the user's own new posts, which were put first in the list, above posts of others that may still be
   * missing.
   */
  private readonly publishedIds = new Set<string>();
  private wasLeft = false;
  private readonly refreshTimer = new VisibleRefreshTimer(this.element, () => this.refresh());
  /** Whether the first page couldn't be loaded, so that only an error is shown. */
  hasFailed = false;

  constructor(
    readonly feed: FeedKind,
    private readonly options: FeedListOptions,
  ) {
    this.emptyElement = createElementFromMarkup(options.emptyState);
    postCollections.add(this);
    feedLists.add(this);
    void this.loadFirstPage();
  }

  /** Called when the list is placed on the page; `scroller` is the element that scrolls the list. */
  attachTo(scroller: HTMLElement): void {
    for (const post of this.pager.items as Post[]) if (updateOwnAuthor(post)) this.postList.redrawPost(post);
    this.postList.attachTo(scroller);
    if (this.hasFailed) setInnerHtml(this.element, renderLoading());
    if (this.wasLeft || this.hasFailed) void this.loadMissedPosts();
    this.wasLeft = this.hasFailed = false;
    this.refreshTimer.start();
  }

  detach(): void {
    this.wasLeft = true;
    this.pauseUpdates();
  }

  /** Stops the updates and removes the loaded posts. A response that arrives afterwards is ignored. */
  destroy(): void {
    this.pauseUpdates();
    this.pager.clear();
    postCollections.delete(this);
    feedLists.delete(this);
  }

  find(id: string): Post | undefined {
    return this.pager.get(id) as Post | undefined;
  }

  removePost(id: string): void {
    this.pager.remove(id);
    this.postList.remove(id);
    this.updateControls();
  }

  addPublishedPost(item: FeedItem): void {
    this.publishedIds.add(item.id);
    this.prepend(item);
  }

  private prepend(...items: FeedItem[]): void {
    const held = items.map((item) => updateOrCreatePost(item, this.feed));
    const fresh = held.filter(({ id }) => !this.pager.get(id));
    for (const post of fresh.toReversed()) this.pager.add(post, 'first');
    this.postList.add(fresh, 'first');
    this.updateControls();
  }

  async loadMore(): Promise<void> {
    this.moreButton.ariaBusy = 'true';
    const outcome = await this.skipEmptyPages(this.pager.loadNextPage());
    if (!outcome) return;
    this.moreButton.ariaBusy = null;
    const hadFocus = document.activeElement === this.moreButton;
    if (outcome.ok) this.postList.add(outcome.added as Post[], 'last');
    else showRequestError(outcome.error);
    // For users of a keyboard or a screen reader, the focus moves from the button to the first new post.
    if (outcome.ok && hadFocus && outcome.added[0]) this.postList.focusPost(outcome.added[0].id);
    this.updateControls();
  }

  private async loadFirstPage(): Promise<void> {
    const outcome = await this.skipEmptyPages(this.pager.loadFirstPage(this.options.fetchPage));
    if (!outcome) return;
    if (!outcome.ok) {
      this.hasFailed = this.pager.size === 0;
      if (this.hasFailed) this.options.onFirstPageError(outcome.error);
      return;
    }
    this.element.replaceChildren(this.refreshButton, this.emptyElement, this.postList.element, this.moreButton);
    this.postList.setPosts(this.pager.items as Post[]);
    this.updateControls();
  }

  /**
   * Loads further pages, up to a limit, while the last one has no posts. A search for a coin may return an empty page
   * although more pages follow.
   */
  private async skipEmptyPages(
    request: ReturnType<typeof this.pager.loadNextPage>,
  ): ReturnType<typeof this.pager.loadNextPage> {
    let outcome = await request;
    for (let skipped = 0; skipped < MAX_EMPTY_PAGES; skipped++) {
      if (!outcome?.ok || outcome.page.items?.length || this.pager.next === null) break;
      outcome = await this.pager.loadNextPage();
    }
    return outcome;
  }

  /**
   * Adds the posts that were published since the last request, and removes deleted ones from the part of the list that
   * was read again. The scroll position stays at the same post. If there are too many new posts, the list is loaded
   * again from its first page, or a button offers this if the user has scrolled down.
   */
  private async loadMissedPosts(): Promise<void> {
    if (this.pager.isLoading) return;
    if (this.pager.size === 0) return this.loadFirstPage();
    const before = this.pager.items;
    const earlier = new Map(before.map((post) => [post.id, serializeUserChanges(post)]));
    // The responses may not include what the user changes during the requests. Such a post keeps its current state, and
    // a deleted one stays deleted.
    const keepUserChanges = (rows: readonly FeedItem[]): FeedItem[] =>
      rows.flatMap((row) => {
        const post = this.pager.get(row.id);
        return serializeUserChanges(post) === earlier.get(row.id) ? row : (post ?? []);
      });
    const seen = new Set<string>();
    const fresh: FeedItem[] = [];
    let cursor: string | null = null;
    for (let pageCount = 0; pageCount < MAX_MISSED_PAGES; pageCount++) {
      const page: PageResponse<FeedItem> | null = await this.options.fetchPage(cursor).catch(() => null);
      if (!page || !feedLists.has(this)) return;
      const rows = keepUserChanges(parseRecords<FeedItem>(page.items));
      const firstKnown = rows.findIndex(({ id }) => this.pager.get(id) && !this.publishedIds.has(id));
      const newCount = firstKnown < 0 ? rows.length : firstKnown;
      const known = rows.slice(newCount).filter(({ id }) => this.pager.get(id));
      for (const { id } of known) seen.add(id);
      for (const row of known) updateOrCreatePost(row, this.feed);
      fresh.push(...rows.slice(0, newCount));
      cursor = page.next ?? null;
      if (known.length === 0 && cursor !== null) continue;
      const added = keepUserChanges(fresh);
      // If posts are missing below the user's own new ones, all of them are added again in the right order.
      if (added.every(({ id }) => this.pager.get(id))) for (const { id } of added) seen.add(id);
      for (const { id } of [...added, ...known]) this.publishedIds.delete(id);
      const end = known.at(-1)?.id;
      for (const { id } of before.slice(0, end ? before.findIndex((one) => one.id === end) : before.length))
        if (!seen.has(id)) this.removePost(id);
      return this.prepend(...added);
    }
    if (this.postList.isScrolled) this.refreshButton.hidden = false;
    else await this.loadFirstPage();
  }

  private refresh(): void {
    this.postList.updateAges();
    void this.loadMissedPosts();
  }

  private pauseUpdates(): void {
    this.refreshTimer.stop();
    this.postList.detach();
  }

  private updateControls(): void {
    this.emptyElement.hidden = this.pager.size > 0 || this.pager.next !== null;
    this.moreButton.hidden = this.pager.next === null;
  }
}

/** Puts a new post first in every list of its feed. */
export function prependPublishedPost(item: FeedItem, feed: FeedKind): void {
  for (const list of feedLists) if (list.feed === feed) list.addPublishedPost(item);
}
