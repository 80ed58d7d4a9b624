import { expect, test } from 'vitest';
import { findAssetInDiary } from '../../diary/document/assets';
import { findOrCreateCategoryByExactName, renameCategory } from '../../diary/document/categories';
import { DiaryIndex } from '../../diary/document/diary-index';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Asset, Diary } from '../../diary/types';
import { prepareAssetCategoryChange } from '../../forms/holdings/asset-category';
import { applyHoldingsChangeToDiary } from '../../forms/holdings/holdings-change';
import { prepareCategoryDeletion, type DeletionMode } from '../../forms/holdings/category-deletion';
import { getHoldingsInCategory } from '../../forms/holdings/moves';
import { deepCopy } from '../../foundation/helpers';
import { createTestBackup, doc, op } from './fixture';
import { mergeBackups } from './merge';

type Step = (diary: Diary) => unknown;

const at = (hour: number): number => new Date(2026, 2, 5, hour).getTime();
const deposit = (id: string, cat: string, qty: number, more = {}) =>
  op(id, { asset: 'SOL', price: 1, cat, qty, ...more });
const base = doc('main', {
  categories: [{ name: 'Fund', fund: true }, { name: 'X' }, { name: 'Y' }],
  assets: [{ id: 'SOL', cat: 'X', kind: 'market' }],
  ops: [deposit('a', 'X', 10), deposit('b', 'Y', 30)],
});

const deletes =
  (hour: number, mode: DeletionMode, name = 'X', heir = 'Y'): Step =>
  (diary) =>
    applyHoldingsChangeToDiary(
      diary,
      prepareCategoryDeletion({ doc: diary, now: at(hour), price: () => 1 }, name, heir, mode),
    );
const adds =
  (hour: number): Step =>
  (diary) =>
    diary.ops.push(deposit('c', 'X', 5, { d: '2026-03-05', t: at(hour) }));

function after(steps: Step[]) {
  const diary = deepCopy(base);
  for (const step of steps) step(diary);
  return createTestBackup(diary);
}

/** Returns how many SOL each category in the diary’s list holds, and how many the whole portfolio holds (`all`). */
function units(diary: Diary): Record<string, number | undefined> {
  const { alloc, q } = replayLedger(new DiaryIndex(diary), '2026-03-06').finalState;
  const held = diary.categories.flatMap(({ name }) => getHoldingsInCategory(alloc, name).map((part) => [name, part.q]));
  return { ...Object.fromEntries(held), all: q['SOL'] };
}

test.each<[string, Step[], Step[], Record<string, number>]>([
  ['on both devices, together with its units', [deletes(10, 'drop')], [deletes(12, 'drop')], { Y: 30, all: 30 }],
  ['on both devices, with its units moved', [deletes(10, 'move')], [deletes(12, 'move')], { Y: 40, all: 40 }],
  [
    'on both devices in different ways: the later deletion counts',
    [deletes(10, 'drop')],
    [adds(11), deletes(12, 'move')],
    { Y: 45, all: 45 },
  ],
  ['on one device, after an operation was added on the other', [deletes(10, 'drop')], [adds(9)], { Y: 35, all: 35 }],
  [
    'on one device, before an operation was added on the other',
    [deletes(10, 'drop')],
    [adds(11)],
    { X: 5, Y: 30, all: 35 },
  ],
])('merging a category that was deleted %s', (_, one, other, wanted) => {
  expect(units(mergeBackups(createTestBackup(base), after(one), after(other)).db)).toEqual(wanted);
  expect(units(mergeBackups(createTestBackup(base), after(other), after(one)).db)).toEqual(wanted);
});

test('two assets that leave the same category on two devices keep their earlier operations there', () => {
  const diary = doc('main', {
    ...base,
    assets: [...base.assets, { id: 'ADA', cat: 'X' }],
    ops: [
      op('a', { asset: 'SOL', qty: 10 }),
      op('b', { type: 'adjust', asset: 'SOL', cat: 'X', value: 8 }),
      op('c', { asset: 'ADA' }),
    ],
  });
  const [one, other] = [
    ['SOL', 'Y'],
    ['ADA', 'Fund'],
  ].map(([id = '', category = ''], hour) => {
    const side = deepCopy(diary);
    const context = { doc: side, now: at(hour), price: () => 1 };
    applyHoldingsChangeToDiary(
      side,
      prepareAssetCategoryChange(context, findAssetInDiary(side, id) as Asset, category),
    );
    return createTestBackup(side);
  });
  expect(units(mergeBackups(createTestBackup(diary), one, other).db)).toEqual({ Y: 8, Fund: 1, all: 8 });
});

const leaves: Step = (diary) => {
  const context = { doc: diary, now: at(12), price: () => 1 };
  const asset = findAssetInDiary(diary, 'SOL') as Asset;
  applyHoldingsChangeToDiary(diary, prepareAssetCategoryChange(context, asset, 'Fund'));
};

test('a deleted category stays deleted if an asset has left it on another device since', () => {
  const { categories } = mergeBackups(createTestBackup(base), after([leaves]), after([deletes(10, 'move')])).db;
  expect(categories.map(({ name }) => name)).toEqual(['Fund', 'Y']);
});

const renames =
  (to: string): Step =>
  (diary) =>
    renameCategory(diary, 'X', to);
const edits: Step = (diary) => Object.assign(diary.ops[0] ?? {}, { qty: 12 });
const removes: Step = (diary) => diary.ops.shift();
const makesX: Step = (diary) => findOrCreateCategoryByExactName(diary, 'X');
const makesZ: Step = (diary) => diary.categories.push({ name: 'Z', plan: 0, color: '' });
const plans: Step = (diary) => Object.assign(diary.categories[1] ?? {}, { plan: 50 });

test.each<[string, Step[], Step[], Record<string, number>]>([
  ['an edited operation', [renames('Z')], [edits], { Z: 12, Y: 30, all: 42 }],
  ['a deleted operation', [renames('Z')], [removes], { Y: 30, all: 30 }],
  [
    'a new operation and a new planned share',
    [renames('W'), (diary) => renameCategory(diary, 'W', 'Z')],
    [adds(9), plans],
    { Z: 15, Y: 30, all: 45 },
  ],
  ['the deletion of the category', [renames('Z')], [deletes(10, 'move')], { Y: 40, all: 40 }],
  [
    'the deletion of the category, which was used again later',
    [renames('Z'), (diary) => diary.ops.push(deposit('c', 'Z', 5, { d: '2026-03-05', t: at(11) }))],
    [deletes(10, 'drop')],
    { Z: 5, Y: 30, all: 35 },
  ],
  [
    'the deletion of another category, whose units moved to this one',
    [renames('Z'), deletes(10, 'move', 'Z', 'Fund')],
    [deletes(12, 'move', 'Y', 'X')],
    { Fund: 10, Z: 30, all: 40 },
  ],
])('renaming a category on one device keeps the other device’s change: %s', (_, one, other, wanted) => {
  for (const { db } of [
    mergeBackups(createTestBackup(base), after(one), after(other)),
    mergeBackups(createTestBackup(base), after(other), after(one)),
  ]) {
    expect(units(db)).toEqual(wanted);
  }
});

test.each<[string, Step, number]>([
  ['edited', edits, 42],
  ['deleted', removes, 30],
])(
  'an operation of a deleted category that was %s stays so if another device reuses the category’s name',
  (_, step, all) => {
    const agreed = after([deletes(10, 'move')]);
    const side = (change: Step) => {
      const diary = deepCopy(agreed.db);
      change(diary);
      return createTestBackup(diary);
    };
    const takeName: [Step, string][] = [
      [makesX, 'Y'],
      [(diary) => renameCategory(diary, 'Y', 'X'), 'X'],
    ];
    for (const [taken, heir] of takeName) {
      for (const { db } of [
        mergeBackups(agreed, side(step), side(taken)),
        mergeBackups(agreed, side(taken), side(step)),
      ])
        expect(units(db)).toEqual({ [heir]: all, all });
    }
  },
);

test('a category that was renamed on both devices stays one category, with this device’s name', () => {
  const { db } = mergeBackups(createTestBackup(base), after([renames('V')]), after([renames('W'), edits]));
  expect(units(db)).toEqual({ V: 12, Y: 30, all: 42 });
  expect(db.categories.map(({ name }) => name)).toEqual(['Fund', 'V', 'Y']);
});

test('a renamed cash fund stays the cash fund if another device has created a category with its new name', () => {
  const renamed = after([(diary) => renameCategory(diary, 'Fund', 'Z')]);
  const made = after([makesZ, (diary) => diary.ops.push(deposit('c', 'Z', 5), deposit('d', 'Fund', 2))]);
  for (const { db } of [
    mergeBackups(createTestBackup(base), renamed, made),
    mergeBackups(createTestBackup(base), made, renamed),
  ]) {
    expect(db.categories).toEqual([{ name: 'Z', fund: true }, { name: 'X' }, { name: 'Y' }]);
    expect(units(db)).toEqual({ Z: 7, X: 10, Y: 30, all: 47 });
  }
});

test.each(CATEGORY_FIELDS)(
  'another device’s operation with the former category name in %s gets the new name',
  (field) => {
    const enters: Step = (diary) => diary.ops.push(op('c', { d: '2026-03-05', type: 'note', [field]: 'X' }));
    for (const steps of [[enters], [makesZ, enters]]) {
      const { db } = mergeBackups(createTestBackup(base), after([renames('Z')]), after(steps));
      expect(db.ops.at(-1)).toMatchObject({ id: 'c', [field]: 'Z' });
    }
  },
);

const SIDES: Record<string, Step[]> = {
  deletes: [deletes(10, 'move')],
  renames: [renames('Z')],
  uses: [adds(11)],
};

test.each([
  ['deletes', 'renames', 'uses'],
  ['renames', 'deletes', 'uses'],
  ['deletes', 'uses', 'renames'],
  ['renames', 'uses', 'deletes'],
  ['uses', 'deletes', 'renames'],
  ['uses', 'renames', 'deletes'],
])(
  'if one device %s a category, the next %s it and the last %s it, all units stay in a listed category',
  (...order) => {
    const [first, ...others] = order.map((side) => after(SIDES[side] ?? []));
    const { db } = others.reduce(
      (account, device) => mergeBackups(createTestBackup(base), device, account),
      first ?? createTestBackup(base),
    );
    expect(units(db)).toEqual({ Z: 5, Y: 40, all: 45 });
  },
);
