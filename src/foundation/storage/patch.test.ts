/*
 * Checks that a patch between two JSON documents rebuilds the second from the first, and that it
 * carries one side's changes into a version edited elsewhere. Random documents cover the first
 * claim, hand-written versions the second. Those merges share a helper that compares the base with
 * one side and applies the result to the other.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { applyPatch, createPatch } from './patch';

const copy = <V>(value: V): V => JSON.parse(JSON.stringify(value)) as V;

/** Merges two changed versions of `base`: applies the changes made in `mine` to `theirs`. */
function joined<Doc>(base: Doc, mine: Doc, theirs: Doc): Doc {
  const patch = createPatch(base, mine);
  // Applying changes its target in place and puts the patch's own records into it, so both are
  // copied: the callers use the same versions again. A null patch means that `mine` changed
  // nothing.
  return patch ? (applyPatch(copy(theirs), copy(patch)) as Doc) : theirs;
}

/**
 * Plain objects inherit `constructor`, and assigning to `__proto__` sets the prototype, so these
 * names fail unless properties are read and set as own ones.
 */
const name = fc.constantFrom('BTC', 'constructor', '__proto__', 'a b');
const leaf = fc.oneof(fc.integer(), fc.constantFrom('x', '', null, true));
const record = fc.record(
  { id: fc.constantFrom('1', '2', '3', '4', '5'), v: leaf, tags: fc.array(leaf, { maxLength: 2 }) },
  { requiredKeys: ['id'] },
);
/**
 * Ids are unique in `ops`, so its records can be matched; `mixed` may repeat ids or hold bare
 * values, which can force a replacement of the whole list.
 */
const doc = fc.record(
  {
    ops: fc.uniqueArray(record, { selector: ({ id }) => id }),
    cats: fc.dictionary(name, fc.dictionary(name, leaf)),
    mixed: fc.oneof(fc.array(fc.oneof(leaf, record)), leaf),
  },
  { requiredKeys: [] },
);

test('a patch turns the old version into the new one, in place', () => {
  fc.assert(
    fc.property(doc, doc, (before, after) => {
      const old = copy(before);
      const now = copy(after);
      const patch = createPatch(old, now);
      const patched = patch === null ? old : applyPatch(old, copy(patch));
      expect(JSON.stringify(sorted(patched))).toBe(JSON.stringify(sorted(now)));
    }),
    { numRuns: 500 },
  );
});

/** Sorts the keys of records, because their order doesn't matter. */
function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted);
  if (value === null || typeof value !== 'object') return value;
  return Object.entries(value)
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, inner]) => [key, sorted(inner)]);
}

test('changes of two sides are combined', () => {
  const base = {
    ops: [
      { id: 'a', note: '' },
      { id: 'b', note: '' },
      { id: 'c', note: '' },
    ],
    settings: { theme: 'dark', fiats: { RUB: { bank: 1, src: 'cbr' } } },
  };
  const mine = copy(base);
  mine.ops = [
    { id: 'a', note: 'mine' },
    { id: 'b', note: '' },
    { id: 'new-1', note: '' },
  ];
  mine.settings.fiats.RUB.bank = 2;
  const theirs = copy(base);
  theirs.ops.push({ id: 'new-2', note: '' });
  theirs.settings.theme = 'light';
  theirs.settings.fiats.RUB.src = 'bestchange';

  for (const both of [joined(base, mine, theirs), joined(base, theirs, mine)]) {
    // Sorted because the order depends on the direction: `mine` applied to `theirs` ends in new-2,
    // new-1, the reverse in new-1, new-2.
    expect(both.ops.map(({ id }) => id).toSorted()).toEqual(['a', 'b', 'new-1', 'new-2']);
    expect(both.ops[0]).toEqual({ id: 'a', note: 'mine' });
    expect(both.settings).toEqual({ theme: 'light', fiats: { RUB: { bank: 2, src: 'bestchange' } } });
  }
});

test('a record that one side deleted and the other one changed stays deleted', () => {
  const base = { ops: [{ id: 'a', d: '2026-01-01', note: '' }], fiats: { RUB: { bank: 1, src: 'cbr' } } };
  const touched = { ops: [{ id: 'a', d: '2026-01-01', note: 'x' }], fiats: { RUB: { bank: 2, src: 'cbr' } } };
  // The patch only has changes inside `a` and `RUB`; neither is found in the target, so both are
  // skipped.
  expect(joined(base, touched, { ops: [], fiats: {} } as unknown as typeof base)).toEqual({ ops: [], fiats: {} });
});

/**
 * Merges two changed versions of a list of records and returns the ids of the merged list in order. The arguments are
 * the original list and the two versions; each letter is the id of a record.
 */
function order(...sides: [string, string, string]): string {
  const [base, mine, theirs] = sides.map((ids) => Array.from(ids, (id) => ({ id })));
  return (joined(base, mine, theirs) ?? []).map(({ id }) => id).join('');
}

test('a merged list keeps its order, with new and moved records where they were put', () => {
  expect(order('ab', 'nab', 'abc')).toBe('nabc');
  expect(order('ab', 'anb', 'abc')).toBe('anbc');
  // The new order is c, a, b, with places 0, 1, 2. The unknown x takes place 1 from a before it,
  // and the stable sort gives c, a, x, b.
  expect(order('abc', 'cab', 'axbc')).toBe('caxb');
});
