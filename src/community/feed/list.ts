/** One feed's cards, page by page. The community's page and the panel beside a chart each have their own. */
import { tellFailure } from '../../account/client/tell-failure';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type Part } from '../../foundation/text/markup';
import { emptyState } from '../../foundation/ui/empty';
import { postHtml } from '../cards/card';
import { hold, type Holder, holders, type Post } from '../cards/held';
import { type Paged, Pager } from '../kit/pager';
import type { Feed, FeedItem } from '../rules/records';
import { SUBS } from './sections';
import './feed.css';
import { $, el } from '../../foundation/ui/elements';

export interface ListOptions {
  ask(cursor: string | null): Promise<Paged<FeedItem>>;
  empty: Markup;
  /** The first page has failed. */
  failed(error: unknown): void;
}

const lists = new Set<FeedList>();

export function emptyHtml(feed: Feed, heading: string, rest?: Part): Markup {
  return html`<div class="v-note">${emptyState(SUBS[feed].icon, { title: heading, more: rest })}</div>`;
}

export function failureHtml(error: unknown, retry: string): Markup {
  return html`<div class="v-note v-failure"><p class="warnbox">${icon('info')}${T('Сервер недоступен: {e}', { e: server.errorText(error) })}</p>
    <button type="button" class="btn sm" data-${retry}>${icon('refresh')}${T('Повторить')}</button></div>`;
}

/** A page's cards stand in a box of their own, which the browser passes over whole while it is out of sight. */
function batch(posts: readonly FeedItem[]): HTMLElement {
  return el(html`<div class="v-batch" style="--cards:${posts.length}">${posts.map((post) => postHtml(post))}</div>`);
}

export class FeedList implements Holder {
  private readonly pager = new Pager<FeedItem>((item) => hold(item, this.feed));
  private readonly cards = el(html`<div></div>`);
  private readonly empty: HTMLElement;
  private readonly button = el(
    html`<button type="button" class="btn plain v-more" data-vmorepage>${icon('chevD')}${T('Показать ещё')}</button>`,
  );

  /** What `area` holds stays there until the first page arrives. */
  constructor(
    private readonly area: HTMLElement,
    readonly feed: Feed,
    private readonly options: ListOptions,
  ) {
    this.empty = el(options.empty);
    holders.add(this);
    lists.add(this);
    void this.start();
  }

  find(id: string): Post | undefined {
    return this.pager.get(id) as Post | undefined;
  }

  drop(id: string): void {
    this.pager.remove(id);
    $(`[data-vpost="${CSS.escape(id)}"]`, this.cards)?.remove();
    this.settle();
  }

  add(item: FeedItem): void {
    const post = hold(item, this.feed);
    if (this.pager.add(post, 'first')) this.cards.prepend(batch([post]));
    this.settle();
  }

  async more(): Promise<void> {
    this.button.ariaBusy = 'true';
    const outcome = await this.pager.more();
    if (!outcome) return;
    this.button.ariaBusy = null;
    if (outcome.ok) this.cards.append(batch(outcome.added));
    else tellFailure(outcome.error);
    this.settle();
  }

  /** An answer still to come draws nothing. */
  destroy(): void {
    this.pager.clear();
    holders.delete(this);
    lists.delete(this);
  }

  private async start(): Promise<void> {
    const outcome = await this.pager.start(this.options.ask);
    if (!outcome) return;
    if (!outcome.ok) return this.options.failed(outcome.error);
    this.cards.replaceChildren(batch(outcome.added));
    this.area.replaceChildren(this.empty, this.cards, this.button);
    this.settle();
  }

  private settle(): void {
    this.empty.hidden = this.pager.size > 0;
    this.button.hidden = this.pager.next === null;
  }
}

/** Puts a new post first in every list of its feed. */
export function showPublished(item: FeedItem, feed: Feed): void {
  for (const list of lists) if (list.feed === feed) list.add(item);
}
