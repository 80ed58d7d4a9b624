// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { html } from '../../foundation/text/markup';
import { removePostEverywhere } from '../cards/post-registry';
import type { PageResponse } from '../kit/pager';
import type { FeedItem } from '../rules/records';
import { FeedList, prependPublishedPost } from './feed-list';

const toPost = (id: string) => ({ id, text: id });

test.each([[['1']], [[]]])(
  'a post that another member wrote shortly before the user’s own appears in a feed with the posts %j',
  async (first) => {
    let published: string[] = first;
    const list = new FeedList('community', {
      fetchPage: async () => ({ items: published.map(toPost), next: null }),
      emptyState: html`<p></p>`,
      onFirstPageError: () => {},
    });
    await expect.poll(() => list.element.querySelector('[data-vmorepage]')).toBeTruthy();
    prependPublishedPost(toPost('3'), 'community');
    published = ['3', '2', ...first];
    list.detach();
    list.attachTo(document.body);
    const getCards = () => [...list.element.querySelectorAll<HTMLElement>('[data-vpost]')];
    await expect.poll(() => getCards().map((card) => card.dataset['vpost'])).toEqual(['3', '2']);
  },
);

test('the user’s own post stays in the feed if a refresh has found it before the response to its publication', async () => {
  let published = ['1'];
  const fetchPage = vi.fn<() => Promise<PageResponse<FeedItem>>>(async () => ({
    items: published.map(toPost),
    next: null,
  }));
  const list = new FeedList('community', { fetchPage, emptyState: html`<p></p>`, onFirstPageError: () => {} });
  const refresh = async (): Promise<void> => {
    list.detach();
    list.attachTo(document.body);
    await vi.waitUntil(() => list.find(published[0] ?? ''));
    await fetchPage.mock.results.at(-1)?.value;
  };
  await refresh();
  published = ['3', '2', '1'];
  await refresh();
  prependPublishedPost(toPost('2'), 'community');
  await refresh();
  expect(list.find('2')).toBeDefined();
});

test('a late response to a refresh brings back neither a post that was deleted meanwhile nor an earlier reaction', async () => {
  let respond: ((page: PageResponse<FeedItem>) => void) | undefined;
  const fetchPage = vi
    .fn<() => Promise<PageResponse<FeedItem>>>()
    .mockResolvedValueOnce({ items: ['3', '2', '1'].map(toPost) })
    .mockResolvedValueOnce({ items: ['5', '4'].map(toPost), next: 'page 2' })
    .mockImplementationOnce(() => new Promise((resolve) => (respond = resolve)));
  const list = new FeedList('community', { fetchPage, emptyState: html`<p></p>`, onFirstPageError: () => {} });
  await vi.waitUntil(() => list.find('1'));
  prependPublishedPost(toPost('4'), 'community');
  list.detach();
  list.attachTo(document.body);
  await vi.waitUntil(() => respond);
  for (const id of ['4', '3']) removePostEverywhere(id);
  Object.assign(list.find('2') ?? {}, { my: ['like'] });
  respond?.({ items: ['3', '2', '1'].map((id) => ({ ...toPost(id), my: [], comments: 5 })) });
  await vi.waitUntil(() => list.find('5'));
  expect(['4', '3', '2', '1'].map((id) => list.find(id))).toMatchObject([
    undefined,
    undefined,
    { my: ['like'] },
    { comments: 5 },
  ]);
});
