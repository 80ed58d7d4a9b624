/** A user's ideas and articles in two tabs, each with a list of its own. */
import { showRequestError } from '../../../account/client/show-request-error';
import { server } from '../../../account/server';
import { renderTextWithSpinner, renderWarningBox } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import { formatRelativeTime } from '../../../foundation/time/date-text';
import { renderEmptyState } from '../../../foundation/ui/empty-state';
import { Pager } from '../../kit/pager';
import type { FeedItem, PageOfRecords, PublicProfile } from '../../rules/records';
import { renderSegmentedControl } from '../../../foundation/ui/choices';

type PostTab = 'ideas' | 'community';

interface LoadedList {
  pager: Pager<FeedItem>;
  /** The error message if the first page couldn't be loaded, otherwise empty. */
  error: string;
}

const renderCount = (sign: string, n = 0): MarkupPart => n > 0 && html`<span>${icon(sign)}${formatNumber(n, 0)}</span>`;

function renderRow({ id, title, text, at, reactions, comments }: FeedItem): Markup {
  const written = Date.parse(at ?? '');
  const liked = Object.values(reactions ?? {}).reduce((all, n) => all + (Number(n) || 0), 0);
  return html`<button type="button" class="row pv-item" data-item="${id}">${title && html`<b class="pv-text">${title}</b>`}<span class="pv-text">${text}</span>
    <small><span>${written > 0 && formatRelativeTime(written)}</span>${renderCount('heart', liked)}${renderCount('chat', comments)}</small></button>`;
}

export class ProfileIdeaAndArticleTabs {
  tab: PostTab = 'ideas';
  private readonly lists = new Map<PostTab, LoadedList>();

  constructor(
    private readonly userId: string,
    private readonly onChange: () => void,
  ) {}

  findPost(id: string): FeedItem | undefined {
    return this.lists.get(this.tab)?.pager.get(id);
  }

  /** Removes a post that was deleted or hidden. Returns whether a loaded list contained it. */
  removePost(id: string): boolean {
    return [...this.lists.values()].some(({ pager }) => pager.remove(id));
  }

  /** Shows a tab, by default the current one. Loads the tab's list if this hasn't been tried yet or has failed. */
  async showTab(tab = this.tab): Promise<void> {
    this.tab = tab;
    if (this.lists.get(tab)?.error === '') return this.onChange();
    const list = { pager: new Pager<FeedItem>(), error: '' };
    this.lists.set(tab, list);
    const request = list.pager.loadFirstPage((cursor) =>
      server.userItems<PageOfRecords<FeedItem>>(this.userId, tab, cursor),
    );
    this.onChange();
    const outcome = await request;
    if (outcome?.ok === false) list.error = server.errorText(outcome.error);
    this.onChange();
  }

  async loadMore(): Promise<void> {
    const request = this.lists.get(this.tab)?.pager.loadNextPage();
    this.onChange();
    const outcome = await request;
    if (outcome?.ok === false) showRequestError(outcome.error);
    this.onChange();
  }

  render({ ideas, articles, posts }: PublicProfile): Markup {
    const tabs = renderSegmentedControl(
      [
        ['ideas', `${T('Идеи')} · ${formatNumber(ideas ?? 0, 0)}`, 'bulb'],
        ['community', `${T('Статьи')} · ${formatNumber(articles ?? posts ?? 0, 0)}`, 'news'],
      ],
      this.tab,
      'tab',
    );
    return html`<section class="pv-part pv-writings">${tabs}${this.renderList()}</section>`;
  }

  private renderList(): Markup {
    const { pager, error } = this.lists.get(this.tab) ?? {};
    if (error) return renderWarningBox(error);
    if (!pager || (pager.isLoading && pager.size === 0)) return renderTextWithSpinner(T('Загружаю…'));
    if (pager.size === 0)
      return this.tab === 'ideas'
        ? renderEmptyState('bulb', { text: T('Идей пока нет') })
        : renderEmptyState('news', { text: T('Статей пока нет') });
    const more = html`<button type="button" class="btn" data-more ${pager.isLoading && 'disabled'}>${T('Показать ещё')}</button>`;
    return html`<div class="rows">${pager.items.map(renderRow)}</div>${pager.next !== null && more}`;
  }
}
