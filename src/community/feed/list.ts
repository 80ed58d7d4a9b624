/** The posts of one feed, loaded page by page. Used on the community page and in the panel beside a chart. */
import { showRequestError } from '../../account/client/show-request-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import { emptyState } from '../../foundation/ui/empty-state';
import { authorHtml } from '../cards/author';
import { renderSkeleton } from '../cards/card';
import { hold, type PostHolder, postHolders, type Post } from '../cards/post-registry';
import { type PageResponse, Pager } from '../kit/pager';
import { parseRecords } from '../kit/parse-records';
import { VisibleRefreshTimer } from '../kit/visible-refresh-timer';
import type { FeedKind, FeedItem } from '../rules/records';
import { VirtualPostList } from './virtual-post-list';
import { SUBS } from './sections';
import './feed.css';
import { el } from '../../foundation/ui/elements';

export interface FeedListOptions {
  ask(cursor: string | null): Promise<PageResponse<FeedItem>>;
  empty: Markup;
  /** Called when the first page couldn't be loaded. */
  failed(error: unknown): void;
}

/** How many pages without posts are skipped in a row. */
const MOST_EMPTY = 10;
/** How many pages are read to find the posts that were published while the list was off the screen. */
const MOST_MISSED = 5;

const lists = new Set<FeedList>();

export function emptyHtml(feed: FeedKind, heading: string, rest?: MarkupPart): Markup {
  return html`<div class="v-note">${emptyState(SUBS[feed].icon, { title: heading, more: rest })}</div>`;
}

export function failureHtml(error: unknown, retryAttribute: string): Markup {
  return html`<div class="v-note v-failure"><p class="warnbox">${icon('info')}${T('Сервер недоступен: {e}', { e: server.errorText(error) })}</p>
    <button type="button" class="btn sm" data-${retryAttribute}>${icon('refresh')}${T('Повторить')}</button></div>`;
}

/** Updates the name and look in the user's own posts. Returns whether they have changed. */
function sign(post: Post): boolean {
  const user = server.user();
  if (!user?.nick || post.authorId !== user.id) return false;
  const before = String(authorHtml(post));
  const { nick, avatar, badge, glow } = user;
  return String(authorHtml(Object.assign(post, { author: nick, avatar, badge, glow }))) !== before;
}

const waiting = (): Markup => html`<div class="v-note">${renderSkeleton(3)}</div>`;

export class FeedList implements PostHolder {
  readonly element = el(html`<div>${waiting()}</div>`);
  private readonly pager = new Pager<FeedItem>((item) => hold(item, this.feed));
  private readonly reel = new VirtualPostList();
  private readonly empty: HTMLElement;
  private readonly newer = el(
    html`<button type="button" class="btn plain v-more" data-vnewest hidden>${icon('refresh')}${T('Обновить')}</button>`,
  );
  private readonly button = el(
    html`<button type="button" class="btn plain v-more" data-vmorepage>${icon('chevD')}${T('Показать ещё')}</button>`,
  );
  private away = false;
  private readonly reading = new VisibleRefreshTimer(this.element, () => this.moveOn());
  /** Whether the first page couldn't be loaded, so that only an error is shown. */
  failed = false;

  constructor(
    readonly feed: FeedKind,
    private readonly options: FeedListOptions,
  ) {
    this.empty = el(options.empty);
    postHolders.add(this);
    lists.add(this);
    void this.start();
  }

  /** Called when the list is placed on the page; `scroller` is the element that scrolls the list. */
  draw(scroller: HTMLElement): void {
    for (const post of this.pager.items as Post[]) if (sign(post)) this.reel.redraw(post);
    this.reel.attachTo(scroller);
    if (this.failed) setInnerHtml(this.element, waiting());
    if (this.away || this.failed) void this.catchUp();
    this.away = this.failed = false;
    this.reading.begin();
  }

  left(): void {
    this.away = true;
    this.rest();
  }

  /** A response that arrives afterwards is ignored. */
  ended(): void {
    this.rest();
    this.pager.clear();
    postHolders.delete(this);
    lists.delete(this);
  }

  find(id: string): Post | undefined {
    return this.pager.get(id) as Post | undefined;
  }

  drop(id: string): void {
    this.pager.remove(id);
    this.reel.remove(id);
    this.settle();
  }

  add(...items: FeedItem[]): void {
    const held = items.map((item) => hold(item, this.feed));
    const fresh = held.filter(({ id }) => !this.pager.get(id));
    for (const post of fresh.toReversed()) this.pager.add(post, 'first');
    this.reel.add(fresh, 'first');
    this.settle();
  }

  async more(): Promise<void> {
    this.button.ariaBusy = 'true';
    const outcome = await this.passEmpty(this.pager.more());
    if (!outcome) return;
    this.button.ariaBusy = null;
    const hadFocus = document.activeElement === this.button;
    if (outcome.ok) this.reel.add(outcome.added as Post[], 'last');
    else showRequestError(outcome.error);
    // For users of a keyboard or a screen reader, the focus moves from the button to the first new post.
    if (outcome.ok && hadFocus && outcome.added[0]) this.reel.focus(outcome.added[0].id);
    this.settle();
  }

  private async start(): Promise<void> {
    const outcome = await this.passEmpty(this.pager.start(this.options.ask));
    if (!outcome) return;
    if (!outcome.ok) {
      this.failed = this.pager.size === 0;
      if (this.failed) this.options.failed(outcome.error);
      return;
    }
    this.element.replaceChildren(this.newer, this.empty, this.reel.element, this.button);
    this.reel.set(this.pager.items as Post[]);
    this.settle();
  }

  /** A page of a search for a coin may be empty although there are more pages. */
  private async passEmpty(request: ReturnType<typeof this.pager.more>): ReturnType<typeof this.pager.more> {
    let outcome = await request;
    for (let skipped = 0; skipped < MOST_EMPTY; skipped++) {
      if (!outcome?.ok || outcome.page.items?.length || this.pager.next === null) break;
      outcome = await this.pager.more();
    }
    return outcome;
  }

  /**
   * Adds the posts that were published while the list was off the screen, and removes deleted ones. The scroll position
   * stays at the same post.
   */
  private async catchUp(): Promise<void> {
    if (this.pager.loading) return;
    if (this.pager.size === 0) return this.start();
    const before = this.pager.items;
    const seen = new Set<string>();
    const fresh: FeedItem[] = [];
    let cursor: string | null = null;
    for (let pageCount = 0; pageCount < MOST_MISSED; pageCount++) {
      const page: PageResponse<FeedItem> | null = await this.options.ask(cursor).catch(() => null);
      if (!page || !lists.has(this)) return;
      const rows = parseRecords<FeedItem>(page.items);
      const known = rows.filter(({ id }) => this.pager.get(id));
      for (const { id } of rows) seen.add(id);
      for (const row of known) hold(row, this.feed);
      fresh.push(...rows.slice(0, known[0] ? rows.indexOf(known[0]) : rows.length));
      cursor = page.next ?? null;
      if (known.length === 0 && cursor !== null) continue;
      const end = known.at(-1)?.id;
      for (const { id } of before.slice(0, end ? before.findIndex((one) => one.id === end) : before.length))
        if (!seen.has(id)) this.drop(id);
      return this.add(...fresh);
    }
    if (this.reel.isScrolled) this.newer.hidden = false;
    else await this.start();
  }

  private moveOn(): void {
    this.reel.renewAges();
    void this.catchUp();
  }

  private rest(): void {
    this.reading.end();
    this.reel.rest();
  }

  private settle(): void {
    this.empty.hidden = this.pager.size > 0 || this.pager.next !== null;
    this.button.hidden = this.pager.next === null;
  }
}

/** Puts a new post first in every list of its feed. */
export function prependPublishedPost(item: FeedItem, feed: FeedKind): void {
  for (const list of lists) if (list.feed === feed) list.add(item);
}
