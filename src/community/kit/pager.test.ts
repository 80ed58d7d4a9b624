import { expect, test } from 'vitest';
import { type PageResponse, Pager } from './pager';

type Row = { id: string };

/** Creates a pager whose requests the test answers by hand, in any order. */
function list() {
  const asked: { cursor: string | null; give(ids: string, next?: string): void; fail(): void }[] = [];
  const pager = new Pager<Row>();
  const ask = (cursor: string | null): Promise<PageResponse<Row>> =>
    new Promise((done, fail) =>
      asked.push({
        cursor,
        give: (ids, next) => done({ items: ids.split('').map((id) => ({ id })), next: next ?? null }),
        fail: () => fail(new Error('down')),
      }),
    );
  const start = () => pager.loadFirstPage(ask);
  const filled = async (ids: string, next: string): Promise<void> => {
    const first = start();
    asked.at(-1)?.give(ids, next);
    await first;
  };
  return { pager, asked, start, filled, ids: () => pager.items.map(({ id }) => id).join('') };
}

test('one next page is loaded at a time and adds only new rows; a failed request keeps the rows and the cursor', async () => {
  const { pager, asked, filled, ids } = list();
  await filled('ab', 'p2');
  const failing = pager.loadNextPage();
  expect(await pager.loadNextPage()).toBeNull();
  asked[1]?.fail();
  expect([(await failing)?.ok, ids(), pager.next]).toEqual([false, 'ab', 'p2']);

  const further = pager.loadNextPage();
  asked[2]?.give('bc');
  expect(await further).toMatchObject({ added: [{ id: 'c' }] });
  expect([await pager.loadNextPage(), ids(), asked.map(({ cursor }) => cursor)]).toEqual([
    null,
    'abc',
    [null, 'p2', 'p2'],
  ]);
});

test.each([
  ['first', 'answer'],
  ['first', 'failure'],
  ['further', 'answer'],
  ['further', 'failure'],
])('a %s page’s late %s is ignored if the same list has been reloaded since', async (page, end) => {
  const { pager, asked, start, filled, ids } = list();
  await filled('ab', 'p2');
  const late = page === 'first' ? start() : pager.loadNextPage();
  const anew = start();
  if (end === 'answer') asked[1]?.give('xy', 'stale');
  else asked[1]?.fail();
  expect([await late, pager.isLoading]).toEqual([null, true]);
  asked[2]?.give('c', 'fresh');
  await anew;
  expect([ids(), pager.next]).toEqual(['c', 'fresh']);
});

test('a response requested before a row was added or removed doesn’t undo the change or add a duplicate', async () => {
  const { pager, asked, start, filled, ids } = list();
  await filled('ab', 'p2');
  const reload = start();
  expect([pager.add({ id: 'n' }, 'first'), pager.add({ id: 'n' }, 'first'), pager.remove('b')]).toEqual([
    true,
    false,
    true,
  ]);
  asked[1]?.give('abc');
  await reload;
  expect(ids()).toBe('nac');
});

test('rows without an ID are left out, and fields of the wrong type are removed', async () => {
  const pager = new Pager<Row>();
  const items = [null, 'a', { text: 'No id' }, { id: 'b', text: 7, symbols: 'BTC', sources: [null], comments: 2 }];
  await pager.loadFirstPage(async () => ({ items }) as unknown as PageResponse<Row>);
  expect(pager.items).toEqual([{ id: 'b', sources: [], comments: 2 }]);
});
