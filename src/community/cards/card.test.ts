import { afterAll, expect, test, vi } from 'vitest';
import type { FeedItem } from '../rules/records';
import { renderPost } from './card';

vi.stubGlobal('QZ_SERVER_BASE', 'https://own.example');
afterAll(() => vi.unstubAllGlobals());

const outlets = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ name: `O${i}`, url: `https://o${i}.example` }));
const picture = (url: string, w = 0, h = 0) => ({ url, w, h });
const OWN = '/v1/media/a';

/** Each case has a post, and how often the HTML of its card must contain certain texts. */
test.each<[string, Partial<FeedItem>, Record<string, number>, inThread?: boolean]>([
  ['nobody’s post', {}, { Аноним: 1, '>JV<': 1, 'v-time': 0, 'data-vuser': 0, 'data-vshare': 1, 'data-vread': 0 }],
  [
    'news of eight outlets',
    { feed: 'news', sources: outlets(8), authorRole: 'official' },
    { 'изданиями: 6': 1, 'data-vurl': 6, команда: 0, 'data-vshare': 0, 'Читать полностью': 1 },
  ],
  [
    'the staff’s post with a link',
    { authorRole: 'admin', url: 'https://a.example', important: true },
    { команда: 1, Источник: 1, Важно: 0 },
  ],
  [
    'a post from X',
    { feed: 'news', kind: 'x', authorId: 'u', sources: outlets(2) },
    { 'Открыть в X': 1, 'data-vurl': 1, 'data-vuser': 0, 'data-vread': 0 },
  ],
  [
    'news in its thread',
    { feed: 'news', title: 'T', image: 'https://a.example/c.jpg' },
    { 'v-cover': 1, 'data-vread': 0, 'data-vthread': 0 },
    true,
  ],
  ['five pictures', { images: Array(5).fill(picture(OWN)) }, { 'data-vimg': 4 }],
  [
    'a panorama after a stranger’s address',
    { images: [picture('https://spy.example/a'), picture(OWN, 4000, 1000)] },
    { spy: 0, 'data-vimg="1|0"': 1, '--ratio:2"': 1 },
  ],
])('a post’s card shows the right parts for %s', (_, item, pieces, inThread = false) => {
  const markup = String(renderPost({ id: '1', feed: 'community', text: 'text', ...item }, inThread));
  const counted = Object.keys(pieces).map((piece) => [piece, markup.split(piece).length - 1]);
  expect(Object.fromEntries(counted)).toEqual(pieces);
});
