import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { mergeSettings } from '../../account/merge/merge-settings';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { i18n } from '../../foundation/i18n';
import {
  addFavourite,
  createFavouriteGroup,
  moveFavourite,
  moveFavouriteGroup,
  removeFavouriteGroup,
  removeFavouriteInstrument,
  renameFavouriteGroup,
  setFavouriteColour,
} from './changes';
import { getDropIndex } from './drop-index';
import { formatFavouritePriceColumns } from './favourite-price-updater';
import { parseFavourites, getFavouriteKey, parseFavouriteInstrument } from './favourites-model';
import {
  isFavourite,
  getFavouriteColourName,
  onFavouritesChange,
  reloadFavourites,
  getFavourites,
} from './favourites-store';

vi.mock('../../app/save');

const coin = (base: string) => ({ src: 'mexc', sym: `${base}USDT`, name: base });
const group = (id: string, bases: readonly string[]) => ({
  id,
  name: id,
  items: bases.map((base) => ({ id: base, q: coin(base) })),
});
const settings = (): Partial<Settings> => engine.get()?.settings ?? {};
const listed = (): string =>
  getFavourites()
    .groups.map(({ name, items }) => `${name}:${items.map(({ q }) => q.name).join('')}`)
    .join(' ');
const many = (count: number): string[] => Array.from({ length: count }, (_, i) => `C${i}`);

beforeEach(() => {
  engine.set(engine.newDb());
  settings().watchlist = { groups: [group('one', ['A', 'B', 'C']), group('two', ['D'])] };
});

test.each<[unknown, string]>([
  [{ src: 'okx', sym: 'BTC-USDT' }, 'aggregate:BTCUSDT'],
  [{ sym: ' btcusdt ' }, 'aggregate:BTCUSDT'],
  [{ src: 'mexc', sym: 'BTCUSDC' }, 'mexc:BTCUSDC'],
  [{ src: 'tv', sym: 'BTCUSDT' }, 'tv:BTCUSDT'],
  [{ src: 'cbr', sym: 'USDRUB' }, ''],
  [{ src: 'constructor', sym: 'X' }, ''],
  [{ sym: 5 }, ''],
  ['BTCUSDT', ''],
])('the key of %j is "%s"', (given, expected) => expect(getFavouriteKey(given)).toBe(expected));

test('a favourite keeps only valid text fields, and no logo with a path to another folder', () => {
  const given = { src: 'tv', sym: 'X', name: {}, sub2: 1, logo: '../x', alt: many(12), tr: 1, cur: ' EUR ' };
  expect(parseFavouriteInstrument(given)).toEqual({ src: 'tv', sym: 'X', name: 'X', cur: 'EUR', alt: many(8) });
});

test.each([undefined, null, 5, [], { groups: 'x' }, { groups: [{ name: 7, items: [null, 1, { q: [] }] }, 'x'] }])(
  'the stored value %j is read as one empty group',
  (stored) => expect(parseFavourites(stored).groups).toMatchObject([{ name: 'Избранное', items: [] }]),
);

test('reading removes duplicates and whatever exceeds the limits', () => {
  const twice = { id: 'A', q: coin('B'), mark: 'purple' };
  const { groups } = parseFavourites({
    groups: [group('g', ['A']), { id: 'g', items: [{ q: { src: 'okx', sym: 'A-USDT' } }, twice] }],
  });
  expect(groups[1]?.id).not.toBe('g');
  expect(groups[1]?.items).toEqual([{ id: expect.not.stringMatching(/^A$/), q: parseFavouriteInstrument(coin('B')) }]);
  const crowded = parseFavourites({ groups: many(45).map((id) => group(id, many(501))) }).groups;
  expect([crowded.length, crowded.flatMap(({ items }) => items).length]).toEqual([40, 500]);
});

test.each<[string, () => unknown, string]>([
  ['a move inside its group', () => moveFavourite('A', 'one', 1), 'one:BAC two:D'],
  ['a move past the end', () => moveFavourite('A', 'one', 99), 'one:BCA two:D'],
  ['a move into another group', () => moveFavourite('B', 'two'), 'one:AC two:DB'],
  ['a move into no group', () => moveFavourite('B', 'none', 0), 'one:ABC two:D'],
  ['a group moved', () => moveFavouriteGroup('two', NaN), 'two:D one:ABC'],
  ['adding to an unknown group', () => addFavourite('none', coin('E')), 'one:ABCE two:D'],
  ['adding what is there', () => addFavourite('two', { src: 'okx', sym: 'A-USDT' }), 'one:ABC two:D'],
  [
    'adding without groups',
    () => [removeFavouriteGroup('one'), removeFavouriteGroup('two'), addFavourite(null, coin('E'))],
    'Избранное:E',
  ],
  ['removing by instrument', () => removeFavouriteInstrument({ src: 'gate', sym: 'B_USDT' }), 'one:AC two:D'],
  ['names of blanks', () => [createFavouriteGroup('  '), renameFavouriteGroup('one', ' ')], 'one:ABC two:D'],
])('the groups are right after this change: %s', (_, change, after) => {
  change();
  expect(listed()).toBe(after);
  // A copy of the stored favourites makes the app read them again, as after a restart.
  settings().watchlist = structuredClone(settings().watchlist);
  expect(listed()).toBe(after);
});

test('nothing can be added to full lists, and an unknown color removes the mark', () => {
  settings().watchlist = { groups: many(40).map((id) => group(id, many(500))) };
  expect([addFavourite(null, coin('NEW')), createFavouriteGroup('more')]).toEqual([null, null]);
  const marks = ['red', 'purple'].map((mark) => setFavouriteColour('C1', mark) && getFavouriteColourName(coin('C1')));
  expect(marks).toEqual(['red', null]);
});

test('reading empty favourites stores nothing, so the first group’s name follows the language', () => {
  onTestFinished(() => void i18n.set('ru'));
  engine.set(engine.newDb());
  expect([listed(), isFavourite(coin('A')), settings().watchlist]).toEqual(['Избранное:', false, undefined]);
  i18n.add('en', { Избранное: 'Favorites' });
  i18n.set('en');
  expect(listed()).toBe('Favorites:');
});

test('the first favourites of two devices are merged into one group', () => {
  const devices = ['A', 'B'].map((base) => {
    engine.set(engine.newDb());
    addFavourite(null, coin(base));
    return { watchlist: settings().watchlist };
  });
  Object.assign(settings(), mergeSettings({}, devices[0], devices[1]));
  expect(listed()).toBe('Избранное:AB');
});

test('favourites added by another tab are shown, and stay after the next change in this tab', () => {
  const stored = settings().watchlist as { groups: object[] };
  const heard = vi.fn<() => void>();
  onTestFinished(onFavouritesChange(heard));
  getFavourites();
  reloadFavourites();
  stored.groups.push(group('theirs', ['T']));
  reloadFavourites();
  expect(heard).toHaveBeenCalledOnce();
  addFavourite('two', coin('E'));
  expect(listed()).toBe('one:ABC two:DE theirs:T');
});

test.each([
  [0, 1, true, 1],
  [0, 1, false, 0],
  [2, 0, true, 1],
  [1, 1, true, 1],
  [1, 1, false, 1],
  [-1, 1, true, 2],
])('a row dragged from %i over row %i, over its lower half: %s, gets the index %i', (from, over, below, place) => {
  expect(getDropIndex(from, over, below)).toBe(place);
});

test.each([
  [{ p: 102, ch: 0.02 }, '+2,00%', '+2,00'],
  [{ p: 0.00000375, ch: -0.0012 }, '−0,12%', '−0,000000005'],
  [{ p: 0.5, ch: -1 }, '−100,00%', '—'],
  [{ p: null, ch: 0.00004 }, '0,00%', '—'],
  [{}, '—', '—'],
])('the price %j has the changes %s and %s', (price, chg, abs) =>
  expect(formatFavouritePriceColumns(price)).toEqual({ price: '—', chg, abs }),
);

test('the change of an exchange rate has as many decimals as the rate', () => {
  expect(formatFavouritePriceColumns({ text: '1,1596 $', p: 1.1596, ch: 0.0012 }).abs).toBe('+0,0014');
});

test('the capitalisation of a whole market is shortened', () => {
  const texts = Object.values(
    formatFavouritePriceColumns({ text: '4 946 038 434 195,49', p: 4_946_038_434_195.49, ch: 0.01 }),
  );
  expect(texts.map((text) => text.replace(/\s/g, ' '))).toEqual(['4 946,04B', '+1,00%', '+48,97B']);
});
