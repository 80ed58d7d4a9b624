/*
 * Checks `ListColumns` against a replaced store: how damaged or extreme stored settings turn into
 * a grid, and which changes are written. `over` supplies the stored value, and the favourites'
 * real columns serve as definitions.
 */
import { expect, test, vi } from 'vitest';
import { store } from '../../foundation/store';
import { FAVOURITE_COLUMNS } from '../favourites/markup';
import { clearColumnSettingsCache } from './column-settings';
import { ListColumns } from './list-columns';

/**
 * With a gap of 6 per column, the least width is 84 + 76 + 62 + 76 = 298.
 */
const USUAL = 'minmax(78px, 1fr) 70px 56px 70px';

function over(stored: unknown): ListColumns {
  vi.spyOn(store, 'loadAux').mockReturnValue(stored);
  // The settings are cached in the module, so without this a case would see the previous one's
  // values.
  clearColumnSettingsCache();
  return new ListColumns('list', FAVOURITE_COLUMNS);
}

test.each<[unknown, string, number]>([
  [null, USUAL, 298],
  [[1], USUAL, 298],
  [{ list: 'x' }, USUAL, 298],
  [{ list: { w: [], vis: 3 } }, USUAL, 298],
  [{ list: { w: { price: 0, chg: -5, abs: '90px;color:red' } } }, USUAL, 298],
  [{ list: { w: { price: 500, chg: 10 } } }, 'minmax(78px, 1fr) 320px 40px 70px', 532],
  [{ list: { vis: { name: false, price: 0, chg: false, abs: '' } } }, 'minmax(78px, 1fr)', 84],
])('the stored settings %j give the columns %s', (stored, template, least) => {
  const set = over(stored);
  expect([set.style(), set.minWidth()]).toEqual([template, least]);
});

test('a new width is saved with the next change, hiding a column is saved at once, and a reset keeps the settings of other lists', () => {
  const files: string[] = [];
  vi.spyOn(store, 'saveAux').mockImplementation((_, record) => files.push(JSON.stringify(record)) > 0);
  const set = over({ port: { w: { value: 99 } } });
  set.setWidth('price', 90.6);
  // This column is fixed, so the call writes nothing and only two records are expected.
  set.show('name', false);
  set.show('abs', false);
  set.reset();
  expect(files).toEqual([
    '{"port":{"w":{"value":99}},"list":{"w":{"price":91},"vis":{"abs":false}}}',
    '{"port":{"w":{"value":99}}}',
  ]);
});
