import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiaryDocument } from '../diary-port';
import type { WriteAheadLog } from './write-ahead-log';
import { createTestNotes, ownerOf } from './notes-fixture';

const files = new Map<string, string>();

const makeNotes = (): WriteAheadLog => createTestNotes(files, { ownerOf, filed: (doc) => doc });

const DAYS = ['2026-01-01', '2026-01-02'].map((d) => ({ d, fx: 1 }));
const FILE = JSON.stringify({ settings: { theme: 'dark', paper: { cash: 1000, pos: {}, fills: [] } }, days: DAYS });

const bought = (coin: string, cash: number) => ({ cash, pos: { [coin]: { qty: 1 } }, fills: [{ id: coin }] });

function openTab() {
  const notes = makeNotes();
  const doc = JSON.parse(FILE) as DiaryDocument;
  notes.applyNotesOnLoad(doc);
  return {
    settings: doc.settings,
    /** The dollar's exchange rate on each day. */
    rates: () => doc.days.map(({ fx }) => fx),
    setRate(place: number, fx: number): void {
      const day = doc.days[place];
      if (day) doc.days[place] = { ...day, fx };
    },
    change(settings: object): void {
      Object.assign(doc.settings, settings);
      notes.recordChanges(doc);
    },
    hear: () => notes.applyAllNotes(doc),
  };
}

beforeEach(() => {
  files.clear();
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

test('when two tabs make a demo trade at the same moment, all tabs end up with the same complete demo account', async () => {
  const [first, second] = [openTab(), openTab()];
  first.change({ paper: bought('BTC', 400), theme: 'light' });
  second.change({ paper: bought('ETH', 900) });
  for (const tab of [first, second, openTab()]) {
    tab.hear();
    expect(tab.settings).toEqual({ theme: 'light', paper: bought('ETH', 900) });
  }
});

test('a demo trade made after the clock was set back reaches the other tab', async () => {
  const [first, second] = [openTab(), openTab()];
  first.change({ paper: bought('BTC', 400) });
  second.hear();
  // Deleting the files simulates a leader that has written the change to the main file and deleted its note.
  files.clear();
  vi.setSystemTime(Date.now() - 3_600_000);
  second.change({ paper: bought('ETH', 900) });
  first.hear();
  expect(first.settings.paper).toEqual(bought('ETH', 900));
});

test('a note that arrives late replaces neither newer notes nor changes that have no note yet', () => {
  const [first, second, third] = [openTab(), openTab(), openTab()];
  first.setRate(0, 2);
  first.setRate(1, 2);
  first.change({ theme: 'light', upColor: 'red' });
  const late = [...files];
  second.hear();
  second.setRate(0, 3);
  second.setRate(1, 3);
  second.change({ theme: 'dark', upColor: 'blue' });
  for (const [key] of late) files.delete(key);
  third.hear();
  Object.assign(third.settings, { upColor: 'green' });
  third.setRate(1, 4);
  for (const [key, text] of late) files.set(key, text);
  third.hear();
  expect(third.settings).toMatchObject({ theme: 'dark', upColor: 'green' });
  expect(third.rates()).toEqual([3, 4]);
});

/**
 * Generators for random diaries with every kind of data. Names typed by users can be any text, even one with a special
 * meaning in JavaScript, such as `__proto__`.
 */
const leaf = fc.oneof(fc.integer({ max: 3, min: 0 }), fc.constantFrom('x', null, undefined, -0, Number.NaN));
const names = fc.constantFrom('BTC', 'constructor', '__proto__', 'a b');
const amounts = fc.dictionary(names, leaf, { maxKeys: 3 });
const list = (by: string) =>
  fc.uniqueArray(fc.record({ [by]: fc.constantFrom('1', '2', '3', '4'), v: leaf, inside: amounts }), {
    selector: (one) => one[by],
    maxLength: 4,
  });
const version = fc.record(
  {
    settings: fc.record({ theme: leaf, paper: fc.dictionary(names, amounts, { maxKeys: 2 }) }, { requiredKeys: [] }),
    ops: list('id'),
    days: list('d').map((days) => days.toSorted((a, b) => Number(a['d']) - Number(b['d']))),
    categories: list('name'),
    formerCats: fc.array(amounts, { maxLength: 2 }),
    baseline: fc.option(amounts),
    subPlans: fc.dictionary(names, amounts, { maxKeys: 2 }),
  },
  { requiredKeys: ['settings', 'ops', 'days', 'categories', 'subPlans'] },
);

const inOrder = (list: unknown[]): unknown[] =>
  list.toSorted((a, b) => JSON.stringify(a).localeCompare(JSON.stringify(b)));

/**
 * Returns the diary as it is after being stored and read again. Keys and days are sorted, because their order doesn't
 * matter. With `sortsAll`, all other lists are sorted, too.
 */
function filed(doc: DiaryDocument, sortsAll = false): unknown {
  const plain = (one: unknown, sorts: boolean): unknown => {
    if (Array.isArray(one))
      return (sorts ? inOrder : (list: unknown[]) => list)(one.map((inner) => plain(inner, sorts)));
    if (typeof one !== 'object' || one === null) return one;
    return inOrder(Object.entries(one).map(([key, inner]) => [key, plain(inner, sorts || key === 'days')]));
  };
  return plain(JSON.parse(JSON.stringify({ ...doc, updatedAt: 0 })), sortsAll);
}

test('applying the notes to the file restores the latest diary, also when they are applied twice', () => {
  fc.assert(
    fc.property(version, fc.array(version, { minLength: 1, maxLength: 4 }), (first, versions) => {
      files.clear();
      const notes = makeNotes();
      const file = JSON.stringify(first);
      const doc = JSON.parse(file) as DiaryDocument;
      notes.applyNotesOnLoad(doc);
      for (const next of versions) {
        for (const key of Object.keys(doc)) if (!(key in next)) Reflect.deleteProperty(doc, key);
        Object.assign(doc, next);
        // Some changes can't be expressed by a note, and the app then writes the whole file. Such cases are skipped
        // here.
        fc.pre(notes.recordChanges(doc));
      }
      const again = JSON.parse(file) as DiaryDocument;
      notes.applyNotesOnLoad(again);
      expect(filed(again)).toEqual(filed(doc));
      // After a crash the file may already contain some of the notes.
      notes.applyNotesOnLoad(again);
      expect(filed(again, true)).toEqual(filed(doc, true));
    }),
    { numRuns: 1000 },
  );
});
