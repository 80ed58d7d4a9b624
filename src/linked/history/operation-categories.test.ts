import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createTestBackup, doc, op, findUnlistedCategories } from '../../account/merge/fixture';
import { mergeBackups } from '../../account/merge/merge';
import { findCategory, findOrCreateCategoryByExactName, renameCategory } from '../../diary/document/categories';
import type { Diary } from '../../diary/types';
import { applyHoldingsChangeToDiary, calculateCurrentHoldingsByCategory } from '../../forms/holdings/holdings-change';
import { prepareCategoryDeletion } from '../../forms/holdings/category-deletion';
import { prepareMoveToCategory, getHoldingsInCategory } from '../../forms/holdings/moves';
import { deepCopy } from '../../foundation/helpers';
import { applyCoinCategoriesToOperations } from './operation-categories';

const d = '2026-03-05';
const standing = (diary: Diary, n: number) => ({ doc: diary, now: new Date(d).getTime() + n, price: () => 1 });
const start = doc('main', {
  settings: { pfKind: 'api' },
  api: { ex: 'okx' },
  categories: [{ name: 'Fund', fund: true }, { name: 'X' }, { name: 'Y' }],
  assets: ['X', 'Y'].map((cat) => ({ id: `coin of ${cat}`, cat, kind: 'market' })),
  ops: ['X', 'Y'].map((cat) => op(cat, { asset: `coin of ${cat}`, qty: 8, price: 1, cat, api: 'move' })),
});

function put(diary: Diary, coin: number, cat: string): void {
  Object.assign(diary.assets[coin] ?? {}, { cat });
  applyCoinCategoriesToOperations(diary);
}

function remove(diary: Diary, cat: string, heir: string, n: number): void {
  applyHoldingsChangeToDiary(diary, prepareCategoryDeletion(standing(diary, n), cat, heir, 'move'));
  applyCoinCategoriesToOperations(diary);
}

function moveHalf(diary: Diary, cat: string, to: string, n: number): void {
  const part = getHoldingsInCategory(calculateCurrentHoldingsByCategory(standing(diary, n)), cat)[0];
  if (part && cat !== to)
    applyHoldingsChangeToDiary(diary, prepareMoveToCategory(standing(diary, n), { ...part, q: part.q / 2 }, to));
}

/** Returns how many units of the first coin each category holds. */
function held(diary: Diary): Record<string, number> {
  const alloc = calculateCurrentHoldingsByCategory(standing(diary, 99));
  return Object.fromEntries(
    diary.categories.flatMap(({ name }) =>
      getHoldingsInCategory(alloc, name).flatMap(({ id, q }) => (id === 'coin of X' ? [[name, q]] : [])),
    ),
  );
}

function moves({ ops }: Diary): string[] {
  return ops.flatMap(({ type, fromCat, toCat }) => (type === 'realloc' ? [`${fromCat} → ${toCat}`] : []));
}

test('a replacement category takes the place of a deleted one in all past moves, and its coins can move on to any other', () => {
  const diary = deepCopy(start);
  moveHalf(diary, 'X', 'Y', 1);
  remove(diary, 'Y', 'Fund', 2);
  expect(held(diary)).toEqual({ X: 4, Fund: 4 });
  expect(moves(diary)).toEqual(['X → Fund']);
  remove(diary, 'X', 'Fund', 3);
  expect(held(diary)).toEqual({ Fund: 8 });
  expect(moves(diary)).toEqual([]);
  put(diary, 0, findOrCreateCategoryByExactName(diary, 'X').name);
  expect(held(diary)).toEqual({ X: 8 });
});

test('coins that an earlier version moved to the replacement category can move on, too', () => {
  const diary = deepCopy(start);
  diary.categories = diary.categories.filter(({ name }) => name !== 'X');
  diary.ops.push(op('old', { type: 'realloc', asset: 'coin of X', qty: 8, fromCat: 'X', toCat: 'Y' }));
  put(diary, 0, 'Y');
  expect(held(diary)).toEqual({ Y: 8 });
  put(diary, 0, 'Fund');
  expect(held(diary)).toEqual({ Fund: 8 });
});

test('coins that were moved out before their category was deleted stay where they were put', () => {
  const diary = deepCopy(start);
  diary.categories = diary.categories.filter(({ name }) => name !== 'X');
  const moved = { type: 'realloc', asset: 'coin of X', qty: 4, fromCat: 'X' } as const;
  diary.ops.push(op('by hand', { ...moved, toCat: 'Y', t: 1 }), op('deletion', { ...moved, toCat: 'Fund', t: 2 }));
  put(diary, 0, 'Fund');
  expect(held(diary)).toEqual({ Fund: 4, Y: 4 });
});

const NAMES = ['X', 'Y', 'Z'];

/**
 * The changes from which random sequences are made. `cat` and `other` are names of categories, `pick` selects a coin or
 * a new name, and `n` is the time of the change.
 */
const CHANGES: Record<string, (diary: Diary, cat: string, other: string, pick: number, n: number) => unknown> = {
  read({ ops, assets }, _, __, pick, n) {
    const { id: asset, cat } = assets[pick % 2] ?? {};
    ops.push(op(`read ${n}`, { asset, cat, qty: 1, price: 1, api: 'move', d, t: n }));
  },
  put: (diary, cat, _, pick) => put(diary, pick % 2, cat),
  move: (diary, cat, other, _, n) => moveHalf(diary, cat, other, n),
  found: (diary, _, __, pick) => findOrCreateCategoryByExactName(diary, NAMES[pick % 3] ?? ''),
  rename(diary, cat, _, pick) {
    const to = NAMES[pick % 3] ?? '';
    if (!findCategory(diary, to)) renameCategory(diary, cat, to);
  },
  remove: (diary, cat, other, _, n) => cat !== other && !findCategory(diary, cat)?.fund && remove(diary, cat, other, n),
  restore: (diary) => Object.assign(diary, deepCopy(start)),
};
const changes = fc.array(fc.tuple(fc.constantFrom(...Object.values(CHANGES)), fc.nat(9), fc.nat(9)), { maxLength: 6 });
type Changes = typeof changes extends fc.Arbitrary<infer List> ? List : never;

function after(from: Diary, list: Changes, since: number) {
  const diary = deepCopy(from);
  for (const [place, [change, pick, to]] of list.entries()) {
    const [cat = '', other = ''] = [pick, to].map((at) => diary.categories[at % diary.categories.length]?.name);
    change(diary, cat, other, pick, since + place);
  }
  return createTestBackup(diary);
}

test('whatever two devices do to the categories of an account, no coin is left without a category', () => {
  fc.assert(
    fc.property(changes, changes, changes, (before, here, there) => {
      const base = after(start, before, 100);
      const [local, remote] = [after(base.db, here, 200), after(base.db, there, 300)];
      const { db } = mergeBackups(base, local, remote);
      const both = [local.db, db, deepCopy(db)];
      applyCoinCategoriesToOperations(both[2]);
      expect(both.flatMap((diary) => findUnlistedCategories(diary))).toEqual([]);
    }),
    { numRuns: Number(process.env['RUNS'] ?? 300) },
  );
});
