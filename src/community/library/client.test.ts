import { beforeEach, expect, test, vi } from 'vitest';
import { get, list, remove, save } from './client';
import { keptArticle, keptList } from './copy';
import { video } from './video';

const { ask, files } = vi.hoisted(() => ({
  ask: vi.fn<(method: string, path: string, body: { at?: number }) => Promise<unknown>>(),
  files: new Map<string, string>(),
}));
vi.mock('../../account/client/requests', async (real) => ({ ...(await real<object>()), request: ask, authed: ask }));
vi.mock('../../foundation/time/waiting', async (real) => ({ ...(await real<object>()), pause: async () => {} }));
vi.mock('../../foundation/storage/aux-records', async (real) => ({
  ...(await real<object>()),
  loadAux: (name: string): unknown => JSON.parse(files.get(name) ?? 'null'),
  saveAux: (name: string, value: unknown) => files.set(name, JSON.stringify(value)),
}));

beforeEach(() => files.clear());

const refusal = (facts: object): Error => Object.assign(new Error('refused'), facts);

async function read(id: string, status = 'published'): Promise<void> {
  ask.mockResolvedValueOnce({ id, status });
  await get(id);
}

test('only the plain first page is kept', async () => {
  for (const [id, options] of Object.entries({ a: {}, b: { tag: 'x' }, c: { drafts: true }, d: { cursor: '1' } })) {
    ask.mockResolvedValueOnce({ items: [{ id }] });
    await list(options);
  }
  expect(keptList()).toMatchObject({ items: [{ id: 'a' }], tags: [] });
});

test('the 31st article drops the one kept earliest, however it is named and however lately it was read', async () => {
  const ids = ['constructor', ...Array.from({ length: 31 }, (_, i) => String(100 - i))];
  for (const id of [...ids.slice(0, 30), 'constructor', ...ids.slice(30)]) await read(id);
  await read('unfinished', 'draft');
  expect([...ids, 'unfinished'].filter((id) => !keptArticle(id))).toEqual(['constructor', '100', 'unfinished']);
});

test.each(['"text"', '[]', '{"list":{},"items":{"a":null}}'])('the file %s is an empty copy', (file) => {
  files.set('qz-lib', file);
  expect([keptList(), keptArticle('a')]).toEqual([null, null]);
});

test('what no page could draw is neither shown nor kept', async () => {
  for (const answer of [null, [], {}, { id: 7 }]) {
    ask.mockResolvedValue(answer);
    await expect(get('a')).rejects.toThrow('Некорректный ответ');
    await expect(save('a', {})).rejects.toThrow('Некорректный ответ');
  }
  const damaged = { id: 'a', status: 'published', body: 7, tags: 'x' };
  ask.mockResolvedValueOnce(damaged).mockResolvedValueOnce({ items: [null, damaged], tags: 7 });
  expect([await get('a'), keptArticle('a')]).toEqual([
    { id: 'a', status: 'published' },
    { id: 'a', status: 'published' },
  ]);
  await list();
  expect(keptList()).toMatchObject({ items: [{ id: 'a', status: 'published' }], tags: [] });
});

test('an article that the server no longer has counts as deleted; one that it refuses to delete stays', async () => {
  await read('a');
  ask.mockRejectedValueOnce(refusal({ code: 'forbidden' }));
  await expect(remove('a')).rejects.toThrow('refused');
  expect(keptArticle('a')).not.toBeNull();
  ask.mockRejectedValueOnce(refusal({ code: 'not_found' }));
  await remove('a');
  expect(keptArticle('a')).toBeNull();
});

const card = (id: string, day: number) => ({ id, status: 'published', at: `2026-12-0${day}T00:00:00.000Z` });

test('an article that was taken back goes with the next list that would name it', async () => {
  const [old, shown, gone, other] = [card('old', 1), card('shown', 5), card('gone', 6), card('other', 3)];
  for (const article of [old, shown, gone]) {
    ask.mockResolvedValueOnce(article);
    await get(article.id);
  }
  const steps = [
    [{ items: [shown, other], next: 'more' }, [old, shown]],
    [{ items: [shown] }, [shown]],
  ] as const;
  for (const [page, left] of steps) {
    ask.mockResolvedValueOnce(page);
    await list();
    expect([old, shown, gone].filter(({ id }) => keptArticle(id))).toEqual(left);
  }
});

const DOWN = refusal({ status: 503 });
const LOST = refusal({});
const back = (got: number): Error => refusal({ code: 'bad_offset', status: 409, body: { got } });
const STUCK = 'Не получилось загрузить видео';

// Eight bytes in parts of four: what each part is answered, where the parts begin, and how it ends.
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
])('a video upload with %s', async (_, answers, offsets, end) => {
  const sent: number[] = [];
  ask.mockImplementation(async (_method, path, { at }) => {
    if (at === undefined) return path.endsWith('/done') ? { id: 'done' } : { upload: 'u', chunk: 4 };
    const answer = answers[sent.push(at) - 1];
    if (answer instanceof Error) throw answer;
    return { got: answer };
  });
  const ended = await video('a', new Uint8Array(8)).then(
    ({ id }) => id,
    ({ message }: Error) => message,
  );
  expect([sent, ended]).toEqual([offsets, end]);
});
