import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { findCategory, findOrCreateCategoryByExactName, renameCategory } from '../../diary/document/categories';
import type { Diary } from '../../diary/types';
import { applyHoldingsChangeToDiary } from '../../forms/holdings/holdings-change';
import { prepareAssetCategoryChange } from '../../forms/holdings/asset-category';
import { prepareCategoryDeletion } from '../../forms/holdings/category-deletion';
import { deepCopy } from '../../foundation/helpers';
import { createTestBackup, doc, op, findUnlistedCategories } from './fixture';
import { mergeBackups } from './merge';

const d = '2026-03-05';
const moment = (n: number): number => new Date(2026, 2, 5).getTime() + n;
const start = doc('main', {
  categories: [{ name: 'Fund', fund: true }, { name: 'X' }, { name: 'Y' }],
  assets: ['SOL', 'BTC'].map((id) => ({ id, cat: 'X', kind: 'market' })),
  ops: ['X', 'Y'].flatMap((cat) => ['SOL', 'BTC'].map((asset) => op(`${cat} ${asset}`, { asset, price: 1, cat }))),
});
/**
 * The names that random changes give to categories. There are only a few, so that a category often gets the former name
 * of another one.
 */
const NAMES = ['X', 'Y', 'Z'];
const nameAt = (pick: number): string => NAMES[pick % NAMES.length] ?? '';

/**
 * Changes that a user can make to a diary. `cat` is the category to change, and `pick` is a random number that chooses
 * the operation, asset or name. `n` is unique and grows with time.
 */
const CHANGES: Record<string, (diary: Diary, cat: string, pick: number, n: number) => unknown> = {
  add: ({ ops }, cat, _, n) => ops.push(op(`${n}`, { asset: 'SOL', price: 1, cat, d, t: moment(n) })),
  edit: ({ ops }, _, pick, n) => Object.assign(ops[pick % ops.length] ?? {}, { qty: n }),
  remove: ({ ops }, _, pick) => ops.splice(pick, 1),
  found: (diary, _, pick) => findOrCreateCategoryByExactName(diary, nameAt(pick)),
  rename: (diary, cat, pick, n) =>
    renameCategory(diary, cat, findCategory(diary, nameAt(pick)) ? `Name ${n}` : nameAt(pick)),
  close(diary, cat, pick, n) {
    const heir = diary.categories.find(({ name }) => name !== cat);
    const standing = { doc: diary, now: moment(n), price: () => 1 };
    if (heir)
      applyHoldingsChangeToDiary(diary, prepareCategoryDeletion(standing, cat, heir.name, pick % 2 ? 'move' : 'drop'));
  },
  moveAsset(diary, cat, pick, n) {
    const asset = diary.assets[pick % diary.assets.length];
    const standing = { doc: diary, now: moment(n), price: () => 1 };
    if (asset) applyHoldingsChangeToDiary(diary, prepareAssetCategoryChange(standing, asset, cat));
  },
  sellOut(diary, _, pick) {
    const id = diary.assets[pick]?.id;
    diary.assets = diary.assets.filter((asset) => asset.id !== id);
    diary.ops = diary.ops.filter(({ asset }) => asset !== id);
  },
  restore(diary) {
    delete diary.formerCats;
    Object.assign(diary, deepCopy(start));
  },
};
const changes = fc.array(fc.tuple(fc.constantFrom(...Object.values(CHANGES)), fc.nat(9)), { maxLength: 8 });
type Changes = typeof changes extends fc.Arbitrary<infer List> ? List : never;

function after(from: Diary, list: Changes, since: number) {
  const diary = deepCopy(from);
  for (const [place, [change, pick]] of list.entries()) {
    const { name = '' } = diary.categories[pick % diary.categories.length] ?? {};
    change(diary, name, pick, since + place);
  }
  return createTestBackup(diary);
}

/**
 * Returns a backup’s operations, assets and categories for a comparison. The lists are sorted, because their order may
 * differ between devices.
 */
function content({ db }: { db: Diary }): unknown {
  const lists = [db.ops, db.assets, db.categories].map((list) => list.map((one) => JSON.stringify(one)).toSorted());
  return [lists, db.formerCats, db.catAlias];
}

test('after any changes, those of one side are kept, merging again changes nothing, and all units are in a listed category', () => {
  fc.assert(
    fc.property(changes, changes, changes, (before, here, there) => {
      const base = after(start, before, 100);
      const [local, remote] = [after(base.db, here, 200), after(base.db, there, 300)];
      expect(content(mergeBackups(base, local, base))).toEqual(content(local));
      expect(content(mergeBackups(base, base, remote))).toEqual(content(remote));

      const merged = mergeBackups(base, local, remote);
      expect(content(mergeBackups(remote, merged, remote))).toEqual(content(merged));
      expect(findUnlistedCategories(merged.db, d)).toEqual([]);
    }),
    { numRuns: 500 },
  );
});
