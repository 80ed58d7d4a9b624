/*
 * Lays the settings of each case over a new, migrated diary and checks whether hasLocalData finds
 * something worth keeping. Values that the app fills in by itself must give false, and a user's
 * own choice true.
 */
import { expect, test } from 'vitest';
import { DEFAULT_QUOTES } from '../../app/quotes/quote-list';
import { migrate } from '../../diary/opening/migrate';
import { copyOf, doc, op } from '../merge/fixture';
import { hasLocalData } from './local-data';

test.each([
  ['nothing but its first start', {}, false],
  ['what the app sets by itself', { quotes: DEFAULT_QUOTES, setup: 'done', fxCbr: { value: 90 }, skin: 'spb' }, false],
  [
    'the untouched favourites',
    { watchlist: { groups: [{ name: 'Избранное', items: [] }] }, chartDraw: { A: [] } },
    false,
  ],
  ['renamed favourites', { watchlist: { groups: [{ name: 'Мои', items: [] }] } }, true],
  ['a drawing', { chartDraw: { A: [{ id: '1' }] } }, true],
  ['a demo trade', { paper: { fills: [{}] } }, true],
  ['another currency', { displayCur: 'RUB' }, true],
])('a new diary with %s', (_, settings, worthKeeping) => {
  const db = doc('main');
  migrate(db);
  Object.assign(db.settings, settings);
  expect(hasLocalData(copyOf(db))).toBe(worthKeeping);
  // Whatever the settings are, one operation or a second portfolio is enough, so this also holds
  // for the rows that expect false.
  expect(hasLocalData(copyOf({ ...db, ops: [op('a')] }))).toBe(true);
  expect(hasLocalData(copyOf(db, doc('p1')))).toBe(true);
});
