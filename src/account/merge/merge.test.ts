import { describe, expect, test } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import { listPortfolioRecords } from './backup-data';
import { fingerprint } from './fingerprint';
import { createTestBackup, doc, op } from './fixture';
import { merge } from './merge';

type Part = Record<string, unknown>;

const [a, b, c] = [op('a'), op('b'), op('c')];
const closed = (d: string, fx = 1) => ({ d, src: 'auto', fx });
const report = (d: string) => ({ d, src: 'excel', usd: 5 });
const sol = { id: 'SOL', cat: 'X' };
const bought = op('s', { type: 'buy', asset: 'SOL' });
const paper = (fill: number, move: number, cash: number) => ({ cash, fills: [{ at: fill }], moves: [{ at: move }] });
const ids = (...names: string[]) => names.map((id) => ({ id }));
const gone = (name: string, t: number) => ({ name, d: '2026-03-02', t });
const plans = (text: string): Part => ({ subPlans: JSON.parse(text) });
const set = (settings: Part): Part => ({ settings });
const quote = (sym: string, src = 'tv') => ({ src, sym, name: 'Same' });
const rang = (id: string, firedDay: string, lastFired: number) => ({ id, firedDay, lastFired });
const made = (color: string, plan: number) => [{ name: 'Y', plan, color }];
const fired = (id: string, alert: string, t: number) => ({ id, alert, t });

const account = { api: { ex: 'okx' } };
/** Corrections of one day, as an earlier and a later reading left them. */
const corrected = (...moments: number[]) =>
  moments.map((t, i) => op(`adj-${i}`, { t, type: 'adjust', value: t, api: 'adjust' }));

/** What both agreed on, this device's, the other side's, and what comes of them. */
const CASES: Record<string, [Part, Part, Part, Part]> = {
  'additions of both, this device’s first': [{ ops: [a] }, { ops: [a, c] }, { ops: [a, b] }, { ops: [a, c, b] }],
  'deletions of both': [{ ops: [a, b, c] }, { ops: [a, b] }, { ops: [b, c] }, { ops: [b] }],
  'an operation edited on both is never mixed': [
    { ops: [a] },
    { ops: [{ ...a, qty: 2 }] },
    { ops: [{ ...a, note: 'x' }] },
    { ops: [{ ...a, qty: 2 }] },
  ],
  'an edit outlives a deletion': [
    { ops: [a, b] },
    { ops: [{ ...a, qty: 2 }] },
    { ops: [{ ...b, qty: 3 }] },
    {
      ops: [
        { ...a, qty: 2 },
        { ...b, qty: 3 },
      ],
    },
  ],
  'of what both read from an account on one day, the later': [
    { ...account, ops: corrected(1, 1, 1, 1) },
    { ...account, ops: corrected(5, 9, 5, 9) },
    { ...account, ops: corrected(9, 5, 9, 5) },
    { ...account, ops: corrected(9, 9, 9, 9) },
  ],
  'a record without a key stays only here': [{}, { ops: [{ qty: 1 }] }, { ops: [{ qty: 2 }] }, { ops: [{ qty: 1 }] }],
  'days in order, the account’s close, and a report before any close': [
    {},
    { days: [closed('2026-03-02', 7), closed('2026-03-03')] },
    { days: [closed('2026-03-01'), closed('2026-03-02', 8), report('2026-03-03')] },
    { days: [closed('2026-03-01'), closed('2026-03-02', 8), report('2026-03-03')] },
  ],
  'rules that fired where another day had begun': [
    { alerts: ids('r', 's') },
    { alerts: [rang('r', '2026-03-02', 8), rang('s', '2026-03-03', 7)] },
    { alerts: [rang('r', '2026-03-03', 7), rang('s', '2026-03-02', 8)] },
    { alerts: [rang('r', '2026-03-03', 7), rang('s', '2026-03-03', 7)] },
  ],
  'what a rule said on both sides of midnight at once, and what it said later': [
    {},
    { alertLog: [fired('r-3', 'r', 7 * HOUR), fired('r-2', 'r', 2000), fired('s-2', 's', 1000)] },
    { alertLog: [fired('r-1', 'r', 0)] },
    { alertLog: [fired('r-3', 'r', 7 * HOUR), fired('s-2', 's', 1000), fired('r-1', 'r', 0)] },
  ],
  'what a rule said on one device, and the next day on both': [
    {},
    { alertLog: [fired('r-1', 'r', 31 * HOUR)] },
    { alertLog: [fired('r-2', 'r', 31 * HOUR + 1), fired('r-1', 'r', 7 * HOUR)] },
    { alertLog: [fired('r-2', 'r', 31 * HOUR + 1), { ...fired('r-1', 'r', 7 * HOUR), read: false }] },
  ],
  'the alerts’ history, newest first': [
    {},
    {
      alertLog: [
        { id: 'x', t: 1 },
        { t: 0, alert: 'r' },
      ],
    },
    {
      alertLog: [
        { id: 'y', t: 2 },
        { t: 0, alert: 'r' },
      ],
    },
    {
      alertLog: [
        { id: 'y', t: 2 },
        { id: 'x', t: 1 },
        { t: 0, alert: 'r' },
      ],
    },
  ],
  'settings two levels down': [
    set({ fiats: { RUB: { bank: 1 }, KZT: { src: 'cbr' } } }),
    set({ fiats: { RUB: { bank: 2 }, KZT: { src: 'cbr' } } }),
    set({ fiats: { RUB: { bank: 3, manual: 9 }, KZT: { src: 'manual' } }, fxBest: { t: 1 }, lang: 'de' }),
    set({ fiats: { RUB: { bank: 2, manual: 9 }, KZT: { src: 'manual' } }, lang: 'de' }),
  ],
  'what a dollar cost on days before all closed ones, and of a day that both have asked for this device’s': [
    set({ ratesBefore: { '0': { RUB: { rate: 7 } } } }),
    set({ ratesBefore: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 2 } } } }),
    set({ ratesBefore: { '0': { RUB: { rate: 7 } }, '1': { RUB: { rate: 3 }, BTC: { rate: 4 } } } }),
    set({ ratesBefore: { '1': { RUB: { rate: 1 }, BTC: { rate: 4 } }, '2': { RUB: { rate: 2 } } } }),
  ],
  'what each heard of the exchangers, and the account’s word of a day that both heard': [
    set({ heard: { '1': { RUB: { rate: 1 } } } }),
    set({ heard: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 2 } }, '3': { RUB: { rate: 3 } } } }),
    set({ heard: { '2': { RUB: { rate: 4 }, KZT: { rate: 5 } } } }),
    set({
      heard: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 4 }, KZT: { rate: 5 } }, '3': { RUB: { rate: 3 } } },
    }),
  ],
  'the demo account that was used last, whole': [
    set({ paper: paper(1, 1, 1) }),
    set({ paper: paper(5, 1, 2) }),
    set({ paper: paper(1, 6, 3) }),
    set({ paper: paper(1, 6, 3) }),
  ],
  'the demo account on a tie': [
    {},
    set({ paper: paper(5, 1, 2) }),
    set({ paper: paper(1, 5, 3) }),
    set({ paper: paper(5, 1, 2) }),
  ],
  'drawings by id, also where the last one went with its key': [
    set({ chartDraw: { BTC: ids('1'), ETH: ids('2'), SOL: ids('6') } }),
    set({ chartDraw: { BTC: ids('1', '3'), SOL: ids('6') } }),
    set({ chartDraw: { BTC: ids('1', '4'), ETH: ids('2', '5') } }),
    set({ chartDraw: { BTC: ids('1', '3', '4'), ETH: ids('5') } }),
  ],
  'what was deleted goes, though a share’s split has changed its price elsewhere': [
    { alerts: [{ id: 'r', value: 650 }], ...set({ chartDraw: { TV: [{ id: '1', a: { v: 650 } }] } }) },
    {
      alerts: [{ id: 'r', value: 216.666666667, units: 3, setAt: 1 }],
      ...set({ chartDraw: { TV: [{ id: '1', a: { v: 216.666666667 }, units: 3, setAt: 1 }] } }),
    },
    { alerts: [], ...set({ chartDraw: {} }) },
    { alerts: [], ...set({ chartDraw: {} }) },
  ],
  'a price that a person has changed since its share was split, also where the app knows nothing of splits': [
    { alerts: [{ id: 'r', value: 650 }] },
    { alerts: [{ id: 'r', value: 65, units: 10, setAt: 1 }] },
    { alerts: [{ id: 'r', value: 70, units: 10, setAt: 1 }] },
    { alerts: [{ id: 'r', value: 70, units: 10, setAt: 1 }] },
  ],
  'favourites by id, in their groups': [
    set({ watchlist: { groups: [{ id: 'g', name: 'A', items: ids('1', '2') }] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'A', items: ids('1', '2', '3') }] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'B', items: ids('1', '4') }, ...ids('h')] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'B', items: ids('1', '3', '4') }, ...ids('h')] } }),
  ],
  'quotes and currencies that each has added, none that one has deleted, in the order that one has changed': [
    set({ quotes: [quote('A'), quote('B')], curList: ['USD', 'RUB', 'BTC'] }),
    set({ quotes: [quote('A'), quote('C')], curList: ['USD', 'BTC', 'EUR'] }),
    set({ quotes: [quote('D'), quote('B'), quote('A'), quote('A', 'mexc')], curList: ['BTC', 'USD', 'RUB', 'KZT'] }),
    set({
      quotes: [quote('D'), quote('A'), quote('A', 'mexc'), quote('C')],
      curList: ['BTC', 'USD', 'KZT', 'EUR'],
    }),
  ],
  'what one side has chosen, where nothing was agreed and the other says null': [
    { baseline: undefined, ...set({ quotes: undefined, analyticsOrder: undefined }) },
    { baseline: null, ...set({ quotes: null, analyticsOrder: ['a'] }) },
    { baseline: { d: '1', q: {} }, ...set({ quotes: [quote('A')], analyticsOrder: null }) },
    { baseline: { d: '1', q: {} }, ...set({ quotes: [quote('A')], analyticsOrder: ['a'] }) },
  ],
  'lists without a rule entry by entry, but whole where each place has a meaning': [
    { sum: { members: ['a', 'b'] }, new: [{ id: 1 }, { id: 2, v: 1 }], bare: [{ v: 1 }], pair: [1, 2], twice: ['a'] },
    {
      sum: { members: ['a', 'c'] },
      new: [{ id: 2, v: 1 }, { id: 3 }],
      bare: [{ v: 2 }],
      pair: [1, 3],
      twice: ['a', 'a'],
    },
    {
      sum: { members: ['a', 'b', 'd'] },
      new: [{ id: 1 }, { id: 2, v: 2 }],
      bare: [{ v: 1 }, { v: 3 }],
      pair: [2, 2],
      twice: ['b'],
    },
    {
      sum: { members: ['a', 'c', 'd'] },
      new: [{ id: 2, v: 2 }, { id: 3 }],
      bare: [{ v: 2 }, { v: 3 }],
      pair: [1, 3],
      twice: ['a', 'a'],
    },
  ],
  'corrections of the inflow by id': [
    {},
    { inflowEdits: { items: { a: 1 }, extra: ids('1') } },
    { inflowEdits: { items: { b: 2 }, extra: ids('2') } },
    { inflowEdits: { items: { a: 1, b: 2 }, extra: ids('1', '2') } },
  ],
  'the baseline whole': [
    { baseline: { d: '1', q: { A: 1 } } },
    { baseline: { d: '2', q: { A: 2 } } },
    { baseline: { d: '3', q: { A: 1, B: 1 } } },
    { baseline: { d: '2', q: { A: 2 } } },
  ],
  'deleted categories of both, in the order in which they went': [
    {},
    { formerCats: [gone('X', 5)] },
    { formerCats: [gone('Y', 2)] },
    { formerCats: [gone('Y', 2), gone('X', 5)] },
  ],
  'an asset that a new operation names': [
    { assets: [sol] },
    { assets: [] },
    { assets: [sol], ops: [bought] },
    { assets: [sol], ops: [bought] },
  ],
  'an asset that a new stake names': [
    { assets: [sol] },
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL' }] },
    {},
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL' }] },
  ],
  'an asset deleted with its operations, though its logo was looked for': [
    { assets: [sol], ops: [bought] },
    { assets: [{ ...sol, logoTried: 1 }], ops: [bought] },
    {},
    {},
  ],
  'the person’s edit of an asset before the app’s note': [
    { assets: [sol] },
    { assets: [{ ...sol, logoTried: 1 }] },
    { assets: [{ ...sol, cat: 'Y' }] },
    { assets: [{ ...sol, cat: 'Y' }] },
  ],
  'the plan of a category from one side and its colour from the other, also where each has made it by itself': [
    { categories: [{ name: 'X', plan: 0.1, color: 'a' }] },
    { categories: [{ name: 'X', plan: 0.2, color: 'a' }, ...made('b', 0)] },
    { categories: [{ name: 'X', plan: 0.1, color: 'c' }, ...made('d', 0.5)] },
    { categories: [{ name: 'X', plan: 0.2, color: 'c' }, ...made('b', 0.5)] },
  ],
  'a purchase into a category that was renamed meanwhile': [
    { categories: [{ name: 'X' }] },
    { categories: [{ name: 'X' }], assets: [sol], ops: [{ ...bought, cat: 'X' }] },
    { categories: [{ name: 'Z' }], catAlias: { X: 'Y', Y: 'Z' } },
    {
      categories: [{ name: 'Z' }],
      catAlias: { X: 'Y', Y: 'Z' },
      assets: [{ ...sol, cat: 'Z' }],
      ops: [{ ...bought, cat: 'Z' }],
    },
  ],
  'categories with the names of an object’s own parts': [
    {},
    plans('{"__proto__":{"A":1}}'),
    plans('{"__proto__":{"B":1},"constructor":{"C":1}}'),
    plans('{"__proto__":{"A":1,"B":1},"constructor":{"C":1}}'),
  ],
};

test.each(Object.entries(CASES))('%s', (_, parts) => {
  const [base, local, remote, wanted] = parts.map((part) => createTestBackup(doc('main', part)));
  const given = JSON.stringify([base, local, remote]);
  expect(JSON.parse(JSON.stringify(merge(base, local, remote).db))).toEqual(JSON.parse(JSON.stringify(wanted?.db)));
  expect(JSON.stringify([base, local, remote])).toBe(given);
});

describe('portfolios', () => {
  const [x, y] = [(more = {}) => doc('x', { ops: [a], ...more }), (more = {}) => doc('y', { ops: [a], ...more })];

  test('each merges with itself and the shared part with the shared part, whichever is open', () => {
    const merged = merge(
      createTestBackup(x(), y()),
      createTestBackup(x({ ops: [a, b], alerts: ids('1'), settings: { theme: 'light' } }), y()),
      createTestBackup(y({ ops: [a, c], alerts: ids('2'), settings: { lang: 'de', portfolioName: 'Y' } }), x()),
    );
    const open = x({ ops: [a, b], alerts: ids('1', '2'), settings: { theme: 'light', lang: 'de' } });
    expect(merged.db).toEqual(open);
    expect(fingerprint(merged)).toBe(
      fingerprint(createTestBackup(open, y({ ops: [a, c], settings: { portfolioName: 'Y' } }))),
    );
  });

  test.each([
    [
      'was only open there',
      { live: { ts: 1 }, updatedAt: 5, alerts: ids('1'), settings: { lang: 'de', repair150: true } },
      ['x'],
    ],
    ['had a day closed by the app', { days: [closed('2026-03-02')] }, ['x']],
    ['got an operation', { ops: [a, b] }, ['x', 'y']],
    ['got a report', { days: [report('2026-03-02')] }, ['x', 'y']],
    ['was renamed', { settings: { portfolioName: 'New' } }, ['x', 'y']],
  ])('one that was deleted on one side, and on the other %s', (_, change, left) => {
    const [base, deleted, kept] = [createTestBackup(x(), y()), createTestBackup(x()), createTestBackup(y(change), x())];
    for (const merged of [merge(base, deleted, kept), merge(base, kept, deleted)]) {
      expect(
        listPortfolioRecords(merged)
          .map(({ id }) => id)
          .toSorted(),
      ).toEqual(left);
    }
  });

  test('when each side deleted the other’s last one, this device keeps its own', () => {
    expect(merge(createTestBackup(x(), y()), createTestBackup(x()), createTestBackup(y())).db).toEqual(x());
    expect(merge(null, null, null)).toEqual({ exportedAt: expect.any(String), db: {} });
  });
});
