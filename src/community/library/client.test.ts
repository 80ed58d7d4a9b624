import { beforeEach, expect, test, vi } from 'vitest';
import { fetchArticle, fetchArticles, deleteArticle, saveArticle } from './client';
import { getCachedArticle, getCachedArticleList } from './offline-cache';
import { purgeUnpublishedArticlesFromCache } from './purge-unpublished-articles';
import { uploadArticleVideo } from './upload-video';
import type { LibraryCard } from '../rules/articles';

const { ask, files } = vi.hoisted(() => ({
  ask: vi.fn<(method: string, path: string, body: { at?: number }) => Promise<unknown>>(),
  files: new Map<string, string>(),
}));
vi.mock('../../account/client/requests', async (real) => ({
  ...(await real<object>()),
  requestAppServer: ask,
  requestWithSession: ask,
}));
vi.mock('../../foundation/time/waiting', async (real) => ({ ...(await real<object>()), sleep: async () => {} }));
vi.mock('../../foundation/storage/aux-records', async (real) => ({
  ...(await real<object>()),
  loadRecord: (name: string): unknown => JSON.parse(files.get(name) ?? 'null'),
  saveRecord: (name: string, value: unknown) => files.set(name, JSON.stringify(value)),
}));

vi.mock('./cached-pictures', () => ({ syncCachedArticlePictures: async () => {} }));

beforeEach(() => files.clear());

const refusal = (facts: object): Error => Object.assign(new Error('refused'), facts);
const DOWN = refusal({ status: 503 });

async function read(id: string, status = 'published'): Promise<void> {
  ask.mockResolvedValueOnce({ id, status });
  await fetchArticle(id);
}

test('only the first page of the published articles without a filter is cached', async () => {
  for (const [id, options] of Object.entries({ a: {}, b: { tag: 'x' }, c: { drafts: true }, d: { cursor: '1' } })) {
    ask.mockResolvedValueOnce({ items: [{ id }] });
    await fetchArticles(options);
  }
  expect(getCachedArticleList()).toMatchObject({ items: [{ id: 'a' }], tags: [] });
});

test('the cache holds 30 published articles and drops the one cached first, even if it was read again since', async () => {
  const ids = ['constructor', ...Array.from({ length: 31 }, (_, i) => String(100 - i))];
  for (const id of [...ids.slice(0, 30), 'constructor', ...ids.slice(30)]) await read(id);
  await read('unfinished', 'draft');
  expect([...ids, 'unfinished'].filter((id) => !getCachedArticle(id))).toEqual(['constructor', '100', 'unfinished']);
});

test.each(['"text"', '[]', '{"list":{},"items":{"a":null}}'])('the damaged cache record %s counts as empty', (file) => {
  files.set('qz-lib', file);
  expect([getCachedArticleList(), getCachedArticle('a')]).toEqual([null, null]);
});

test('an invalid response is refused, and an article’s fields of the wrong type are neither returned nor cached', async () => {
  for (const answer of [null, [], {}, { id: 7 }]) {
    ask.mockResolvedValue(answer);
    await expect(fetchArticle('a')).rejects.toThrow('Некорректный ответ');
    await expect(saveArticle('a', {})).rejects.toThrow('Некорректный ответ');
  }
  const damaged = { id: 'a', status: 'published', body: 7, tags: 'x' };
  ask.mockResolvedValueOnce(damaged).mockResolvedValueOnce({ items: [null, damaged], tags: 7 });
  expect([await fetchArticle('a'), getCachedArticle('a')]).toEqual([
    { id: 'a', status: 'published' },
    { id: 'a', status: 'published' },
  ]);
  await fetchArticles();
  expect(getCachedArticleList()).toMatchObject({ items: [{ id: 'a', status: 'published' }], tags: [] });
});

test('an article leaves the cache if the server no longer has it or it is a draft again, but not if its deletion is refused', async () => {
  await read('a');
  ask.mockRejectedValueOnce(refusal({ code: 'forbidden' }));
  await expect(deleteArticle('a')).rejects.toThrow('refused');
  expect(getCachedArticle('a')).not.toBeNull();
  ask.mockRejectedValueOnce(refusal({ code: 'not_found' }));
  await deleteArticle('a');
  expect(getCachedArticle('a')).toBeNull();
  await read('a');
  await read('a', 'draft');
  expect(getCachedArticle('a')).toBeNull();
});

const article = (id: string) => ({ id, status: 'published', at: `2026-12-0${id[0]}T00:00:00.000Z` });

// Articles 1 to 6 are cached, each dated a day later than the one before. A case names the articles in the loaded part
// of the list ("2!" is pinned), the cursor of the next page, the articles that the server still has and those that stay
// in the cache. Only the last case has a next page with articles: its cursor lists their IDs.
test.each<[string, string, string | null, string, string]>([
  ['goes once the list has passed its place', '6 5 3', 'more', '2356', '12356'],
  ['goes with the whole list', '6 5 3', null, '356', '356'],
  ['goes when there is nothing left', '', null, '', ''],
  ['may have been pinned meanwhile', '6 5 3', 'more', '123456', '123456'],
  ['isn’t told from others while only pinned ones are named', '2! 1!', 'more', '12', '123456'],
  ['stays where the server doesn’t say so', '6 5', null, 'down', '123456'],
  ['goes from a page that nobody has scrolled to', '6 5', '431', '13456', '13456'],
])('a cached article that was unpublished %s', async (_, named, next, there, left) => {
  for (const id of '123456') {
    ask.mockResolvedValueOnce(article(id));
    await fetchArticle(id);
  }
  ask.mockImplementation(async (_method, path) => {
    const further = /cursor=(\d+)/.exec(path)?.[1];
    if (further) return { items: [...further].map(article) };
    const id = path.at(-1) ?? '';
    if (there.includes(id)) return article(id);
    throw there === 'down' ? DOWN : refusal({ code: 'not_found' });
  });
  const items = named.split(' ').filter(Boolean);
  await purgeUnpublishedArticlesFromCache({
    items: items.map((id) => ({ ...article(id), id: id[0], pinned: id.endsWith('!') }) as LibraryCard),
    next,
  });
  expect([...'123456'].filter((id) => getCachedArticle(id)).join('')).toBe(left);
});

const LOST = refusal({});
const back = (got: number): Error => refusal({ code: 'bad_offset', status: 409, body: { got } });
const STUCK = 'Не получилось загрузить видео';

// A video of eight bytes is uploaded in parts of four. A case has the server’s responses, the offsets of the parts that
// are sent, and the result.
test.each<[string, unknown[], number[], string]>([
  ['whole parts', [4, 8], [0, 4], 'done'],
  ['a part taken in half', [2, 6, 8], [0, 2, 6], 'done'],
  ['three tries for each part', [DOWN, LOST, 4, DOWN, DOWN, 8], [0, 0, 0, 4, 4, 4], 'done'],
  ['a third failure', [DOWN, DOWN, DOWN], [0, 0, 0], 'refused'],
  ['a refusal', [refusal({ status: 400 })], [0], 'refused'],
  ['a wrong offset, which is no failure', [4, DOWN, DOWN, back(0), 4, 8], [0, 4, 4, 4, 0, 4], 'done'],
  ['two standstills twice', [0, 0, 4, 4, 4, 8], [0, 0, 0, 4, 4, 4], 'done'],
  ['three standstills', [0, back(0), 0], [0, 0, 0], STUCK],
  ['a fourth step back', [4, 0, 4, back(0), 4, 0, 4, 0], [0, 4, 0, 4, 0, 4, 0, 4], STUCK],
  ...[undefined, -1, 9, 1.5, '4'].map((got): [string, unknown[], number[], string] => [
    `got ${got}`,
    [got],
    [0],
    STUCK,
  ]),
])(
  'a video upload continues where the server says, and fails after too many attempts: %s',
  async (_, answers, offsets, end) => {
    const sent: number[] = [];
    ask.mockImplementation(async (_method, path, { at }) => {
      if (at === undefined) return path.endsWith('/done') ? { id: 'done' } : { upload: 'u', chunk: 4 };
      const answer = answers[sent.push(at) - 1];
      if (answer instanceof Error) throw answer;
      return { got: answer };
    });
    const ended = await uploadArticleVideo('a', new Uint8Array(8)).then(
      ({ id }) => id,
      ({ message }: Error) => message,
    );
    expect([sent, ended]).toEqual([offsets, end]);
  },
);
