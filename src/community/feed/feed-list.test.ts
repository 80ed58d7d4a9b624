// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { html } from '../../foundation/text/markup';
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
