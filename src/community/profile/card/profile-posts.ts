/** A user's ideas and articles in two tabs, each with a list of its own. */
import { showRequestError } from '../../../account/client/show-request-error';
import { server } from '../../../account/server';
import { waiting, warningBox } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { num } from '../../../foundation/text/numbers';
import { relTime } from '../../../foundation/time/date-text';
import { emptyState } from '../../../foundation/ui/empty-state';
import { Pager } from '../../kit/pager';
import type { FeedItem, PageOfRecords, PublicProfile } from '../../rules/records';
import { seg } from '../../../foundation/ui/choices';

type Tab = 'ideas' | 'community';

interface List {
  pager: Pager<FeedItem>;
  /** Why the first page couldn't be loaded. Empty if it was loaded. */
  error: string;
}

const count = (sign: string, n = 0): MarkupPart => n > 0 && html`<span>${icon(sign)}${num(n, 0)}</span>`;

function rowHtml({ id, title, text, at, reactions, comments }: FeedItem): Markup {
  const written = Date.parse(at ?? '');
  const liked = Object.values(reactions ?? {}).reduce((all, n) => all + (Number(n) || 0), 0);
  return html`<button type="button" class="row pv-item" data-item="${id}">${title && html`<b class="pv-text">${title}</b>`}<span class="pv-text">${text}</span>
    <small><span>${written > 0 && relTime(written)}</span>${count('heart', liked)}${count('chat', comments)}</small></button>`;
}

export class ProfilePosts {
  tab: Tab = 'ideas';
  private readonly lists = new Map<Tab, List>();

  constructor(
    private readonly person: string,
    private readonly changed: () => void,
  ) {}

  item(id: string): FeedItem | undefined {
    return this.lists.get(this.tab)?.pager.get(id);
  }

  /** Shows a tab. Loads its list if that wasn't loaded yet or has failed. */
  async show(tab = this.tab): Promise<void> {
    this.tab = tab;
    if (this.lists.get(tab)?.error === '') return this.changed();
    const list = { pager: new Pager<FeedItem>(), error: '' };
    this.lists.set(tab, list);
    const request = list.pager.start((cursor) => server.userItems<PageOfRecords<FeedItem>>(this.person, tab, cursor));
    this.changed();
    const outcome = await request;
    if (outcome?.ok === false) list.error = server.errorText(outcome.error);
    this.changed();
  }

  async more(): Promise<void> {
    const request = this.lists.get(this.tab)?.pager.more();
    this.changed();
    const outcome = await request;
    if (outcome?.ok === false) showRequestError(outcome.error);
    this.changed();
  }

  html({ ideas, articles, posts }: PublicProfile): Markup {
    const tabs = seg(
      [
        ['ideas', `${T('Идеи')} · ${num(ideas ?? 0, 0)}`, 'bulb'],
        ['community', `${T('Статьи')} · ${num(articles ?? posts ?? 0, 0)}`, 'news'],
      ],
      this.tab,
      'tab',
    );
    return html`<section class="pv-part pv-writings">${tabs}${this.listHtml()}</section>`;
  }

  private listHtml(): Markup {
    const { pager, error } = this.lists.get(this.tab) ?? {};
    if (error) return warningBox(error);
    if (!pager || (pager.loading && pager.size === 0)) return waiting(T('Загружаю…'));
    if (pager.size === 0)
      return this.tab === 'ideas'
        ? emptyState('bulb', { text: T('Идей пока нет') })
        : emptyState('news', { text: T('Статей пока нет') });
    const more = html`<button type="button" class="btn" data-more ${pager.loading && 'disabled'}>${T('Показать ещё')}</button>`;
    return html`<div class="rows">${pager.items.map(rowHtml)}</div>${pager.next !== null && more}`;
  }
}
