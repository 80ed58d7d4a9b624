import { beforeEach, expect, test } from 'vitest';
import { createEmptyDiary } from './document/document';
import { setOpenDiary } from './opening/open-diary';
import { operationActions } from './operationActions';

const { actions, groups, replace, create, rename, remove, moveGroup, move, reset } = operationActions;
const ALL = actions.map(([id]) => id);
const shown = (): string[] => groups().map(({ name, items }) => `${name}: ${items.join(' ')}`);

function open(settings: Record<string, unknown> = {}): void {
  const doc = createEmptyDiary();
  Object.assign(doc.settings, settings);
  setOpenDiary(doc);
}
beforeEach(() => open());

test.each<[name: string, settings: Record<string, unknown>, found: string[]]>([
  ['nothing', {}, [`Операции: ${ALL.join(' ')}`]],
  [
    'an order from before there were groups',
    { opOrder: ['stake', 'buy', 'x', 'buy'] },
    [`Операции: stake buy ${ALL.filter((id) => id !== 'stake' && id !== 'buy').join(' ')}`],
  ],
  ['no lists', { opActionGroups: 7, opOrder: {} }, [`Операции: ${ALL.join(' ')}`]],
  [
    'broken groups',
    {
      opActionGroups: [
        null,
        { id: 'a b', items: ['buy'] },
        { id: 'x'.repeat(81) },
        { id: 'one', name: `  ${'n'.repeat(70)}`, items: ['sell', 'sell', 'x'] },
        { id: 'one', items: ['loss'] },
        { id: 'two', name: ' ', items: ['sell', 'buy'] },
      ],
    },
    [`${'n'.repeat(60)}: sell ${ALL.filter((id) => id !== 'sell' && id !== 'buy').join(' ')}`, 'Операции: buy'],
  ],
])('settings with %s give a complete arrangement of the shortcuts', (_, settings, found) => {
  open(settings);
  expect(shown()).toEqual(found);
});

test('shortcuts and groups can be moved, and invalid changes do nothing', () => {
  const trades = create(' Trades ') ?? '';
  expect(trades).toMatch(/^opg_\w+$/);
  expect([move('sell', trades), move('buy', trades, -5), move('stake', trades, 99), move('buy', trades, 1.9)]).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(groups()[1]?.items).toEqual(['sell', 'buy', 'stake']);
  expect([
    moveGroup(trades, -1),
    moveGroup(trades, -1),
    moveGroup('main', 1),
    rename(trades, ' Deals '),
    rename(trades, ' '),
  ]).toEqual([true, false, false, true, false]);
  expect([move('x', trades), move('buy', 'x'), remove('x'), create('')]).toEqual([false, false, false, null]);
  expect(shown()[0]).toBe('Deals: sell buy stake');
  expect(remove(trades)).toBe(true);
  expect(groups()[0]?.items.slice(-3)).toEqual(['sell', 'buy', 'stake']);
  expect(remove('main')).toBe(false);
  expect(reset()).toEqual([{ id: 'main', name: 'Операции', items: ALL }]);

  replace(Array.from({ length: 25 }, (_, i) => ({ id: `g${i}`, name: `${i}`, items: [] })));
  expect([groups().length, create('one more')]).toEqual([20, null]);
});
