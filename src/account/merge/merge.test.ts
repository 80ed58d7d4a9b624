import { describe, expect, test } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import { listPortfolioRecords } from './backup-data';
import { hashBackup } from './fingerprint';
import { createTestBackup, doc, op } from './fixture';
import { mergeBackups } from './merge';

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
/**
 * Creates the corrections of one day that the app adds when it synchronises with a linked account. `moments` are their
 * times.
 */
const corrected = (...moments: number[]) =>
  moments.map((t, i) => op(`adj-${i}`, { t, type: 'adjust', value: t, api: 'adjust' }));

/** Each case has the merge base, this device’s version, the other side’s and the merged result. */
const CASES: Record<string, [Part, Part, Part, Part]> = {
  'operations added on both sides are kept, this device’s first': [
    { ops: [a] },
    { ops: [a, c] },
    { ops: [a, b] },
    { ops: [a, c, b] },
  ],
  'operations deleted on either side are removed': [{ ops: [a, b, c] }, { ops: [a, b] }, { ops: [b, c] }, { ops: [b] }],
  'an operation edited on both sides is taken whole from this device': [
    { ops: [a] },
    { ops: [{ ...a, qty: 2 }] },
    { ops: [{ ...a, note: 'x' }] },
    { ops: [{ ...a, qty: 2 }] },
  ],
  'an edited operation is kept if the other side has deleted it': [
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
  'of corrections that both sides read from a linked account on one day, the later is used': [
    { ...account, ops: corrected(1, 1, 1, 1) },
    { ...account, ops: corrected(5, 9, 5, 9) },
    { ...account, ops: corrected(9, 5, 9, 5) },
    { ...account, ops: corrected(9, 9, 9, 9) },
  ],
  'of operations without an ID, only this device’s are kept': [
    {},
    { ops: [{ qty: 1 }] },
    { ops: [{ qty: 2 }] },
    { ops: [{ qty: 1 }] },
  ],
  'days are sorted, the account’s closed day is used, and an imported report replaces any closed day': [
    {},
    { days: [closed('2026-03-02', 7), closed('2026-03-03')] },
    { days: [closed('2026-03-01'), closed('2026-03-02', 8), report('2026-03-03')] },
    { days: [closed('2026-03-01'), closed('2026-03-02', 8), report('2026-03-03')] },
  ],
  'of two firings of an alert, the one with the later calendar day is used': [
    { alerts: ids('r', 's') },
    { alerts: [rang('r', '2026-03-02', 8), rang('s', '2026-03-03', 7)] },
    { alerts: [rang('r', '2026-03-03', 7), rang('s', '2026-03-02', 8)] },
    { alerts: [rang('r', '2026-03-03', 7), rang('s', '2026-03-03', 7)] },
  ],
  'an alert that fired on both devices at almost the same time is logged once, and later firings are kept': [
    {},
    { alertLog: [fired('r-3', 'r', 7 * HOUR), fired('r-2', 'r', 2000), fired('s-2', 's', 1000)] },
    { alertLog: [fired('r-1', 'r', 0)] },
    { alertLog: [fired('r-3', 'r', 7 * HOUR), fired('s-2', 's', 1000), fired('r-1', 'r', 0)] },
  ],
  'an alert that fired on one device, and the next day on both, is logged once for each day': [
    {},
    { alertLog: [fired('r-1', 'r', 31 * HOUR)] },
    { alertLog: [fired('r-2', 'r', 31 * HOUR + 1), fired('r-1', 'r', 7 * HOUR)] },
    { alertLog: [fired('r-2', 'r', 31 * HOUR + 1), { ...fired('r-1', 'r', 7 * HOUR), read: false }] },
  ],
  'the history of alerts is sorted with the newest first': [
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
  'settings are merged two levels deep': [
    set({ fiats: { RUB: { bank: 1 }, KZT: { src: 'cbr' } } }),
    set({ fiats: { RUB: { bank: 2 }, KZT: { src: 'cbr' } } }),
    set({ fiats: { RUB: { bank: 3, manual: 9 }, KZT: { src: 'manual' } }, fxBest: { t: 1 }, lang: 'de' }),
    set({ fiats: { RUB: { bank: 2, manual: 9 }, KZT: { src: 'manual' } }, lang: 'de' }),
  ],
  'exchange rates of days before the first closed one are combined, and this device’s are preferred': [
    set({ ratesBefore: { '0': { RUB: { rate: 7 } } } }),
    set({ ratesBefore: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 2 } } } }),
    set({ ratesBefore: { '0': { RUB: { rate: 7 } }, '1': { RUB: { rate: 3 }, BTC: { rate: 4 } } } }),
    set({ ratesBefore: { '1': { RUB: { rate: 1 }, BTC: { rate: 4 } }, '2': { RUB: { rate: 2 } } } }),
  ],
  'exchanger quotes of both sides are combined, and the account’s are preferred': [
    set({ heard: { '1': { RUB: { rate: 1 } } } }),
    set({ heard: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 2 } }, '3': { RUB: { rate: 3 } } } }),
    set({ heard: { '2': { RUB: { rate: 4 }, KZT: { rate: 5 } } } }),
    set({
      heard: { '1': { RUB: { rate: 1 } }, '2': { RUB: { rate: 4 }, KZT: { rate: 5 } }, '3': { RUB: { rate: 3 } } },
    }),
  ],
  'the demo account that was used last is taken whole': [
    set({ paper: paper(1, 1, 1) }),
    set({ paper: paper(5, 1, 2) }),
    set({ paper: paper(1, 6, 3) }),
    set({ paper: paper(1, 6, 3) }),
  ],
  'of demo accounts that were used at the same time, this device’s is taken': [
    {},
    set({ paper: paper(5, 1, 2) }),
    set({ paper: paper(1, 5, 3) }),
    set({ paper: paper(5, 1, 2) }),
  ],
  'drawings are merged by ID, also if one side has deleted the last one of a chart': [
    set({ chartDraw: { BTC: ids('1'), ETH: ids('2'), SOL: ids('6') } }),
    set({ chartDraw: { BTC: ids('1', '3'), SOL: ids('6') } }),
    set({ chartDraw: { BTC: ids('1', '4'), ETH: ids('2', '5') } }),
    set({ chartDraw: { BTC: ids('1', '3', '4'), ETH: ids('5') } }),
  ],
  'a deleted alert or drawing stays deleted if a share split has changed its price on the other side': [
    { alerts: [{ id: 'r', value: 650 }], ...set({ chartDraw: { TV: [{ id: '1', a: { v: 650 } }] } }) },
    {
      alerts: [{ id: 'r', value: 216.666666667, units: 3, setAt: 1 }],
      ...set({ chartDraw: { TV: [{ id: '1', a: { v: 216.666666667 }, units: 3, setAt: 1 }] } }),
    },
    { alerts: [], ...set({ chartDraw: {} }) },
    { alerts: [], ...set({ chartDraw: {} }) },
  ],
  'an alert price that the user has changed since a share split is kept, also from an app version without splits': [
    { alerts: [{ id: 'r', value: 650 }] },
    { alerts: [{ id: 'r', value: 65, units: 10, setAt: 1 }] },
    { alerts: [{ id: 'r', value: 70, units: 10, setAt: 1 }] },
    { alerts: [{ id: 'r', value: 70, units: 10, setAt: 1 }] },
  ],
  'favourites are merged by ID within their groups': [
    set({ watchlist: { groups: [{ id: 'g', name: 'A', items: ids('1', '2') }] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'A', items: ids('1', '2', '3') }] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'B', items: ids('1', '4') }, ...ids('h')] } }),
    set({ watchlist: { groups: [{ id: 'g', name: 'B', items: ids('1', '3', '4') }, ...ids('h')] } }),
  ],
  'quotes and currencies added on either side are kept, deleted ones are removed, and a changed order is used': [
    set({ quotes: [quote('A'), quote('B')], curList: ['USD', 'RUB', 'BTC'] }),
    set({ quotes: [quote('A'), quote('C')], curList: ['USD', 'BTC', 'EUR'] }),
    set({ quotes: [quote('D'), quote('B'), quote('A'), quote('A', 'mexc')], curList: ['BTC', 'USD', 'RUB', 'KZT'] }),
    set({
      quotes: [quote('D'), quote('A'), quote('A', 'mexc'), quote('C')],
      curList: ['BTC', 'USD', 'KZT', 'EUR'],
    }),
  ],
  'a value from one side is kept if the merge base has none and the other side has null': [
    { baseline: undefined, ...set({ quotes: undefined, analyticsOrder: undefined }) },
    { baseline: null, ...set({ quotes: null, analyticsOrder: ['a'] }) },
    { baseline: { d: '1', q: {} }, ...set({ quotes: [quote('A')], analyticsOrder: null }) },
    { baseline: { d: '1', q: {} }, ...set({ quotes: [quote('A')], analyticsOrder: ['a'] }) },
  ],
  'lists without a merge rule are merged by entry, but taken whole if positions in them have a meaning': [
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
  'corrections of the inflow are merged by ID': [
    {},
    { inflowEdits: { items: { a: 1 }, extra: ids('1') } },
    { inflowEdits: { items: { b: 2 }, extra: ids('2') } },
    { inflowEdits: { items: { a: 1, b: 2 }, extra: ids('1', '2') } },
  ],
  'the baseline is taken whole': [
    { baseline: { d: '1', q: { A: 1 } } },
    { baseline: { d: '2', q: { A: 2 } } },
    { baseline: { d: '3', q: { A: 1, B: 1 } } },
    { baseline: { d: '2', q: { A: 2 } } },
  ],
  'deleted categories of both sides are sorted by the time of their deletion': [
    {},
    { formerCats: [gone('X', 5)] },
    { formerCats: [gone('Y', 2)] },
    { formerCats: [gone('Y', 2), gone('X', 5)] },
  ],
  'a deleted asset is kept if a new operation uses it': [
    { assets: [sol] },
    { assets: [] },
    { assets: [sol], ops: [bought] },
    { assets: [sol], ops: [bought] },
  ],
  'a deleted asset is kept if a new stake uses it': [
    { assets: [sol] },
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL' }] },
    {},
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL' }] },
  ],
  'an asset deleted with its operations stays deleted if the app has only searched for its logo': [
    { assets: [sol], ops: [bought] },
    { assets: [{ ...sol, logoTried: 1 }], ops: [bought] },
    {},
    {},
  ],
  'the user’s edit of an asset is preferred to a change by the app': [
    { assets: [sol] },
    { assets: [{ ...sol, logoTried: 1 }] },
    { assets: [{ ...sol, cat: 'Y' }] },
    { assets: [{ ...sol, cat: 'Y' }] },
  ],
  'the user’s edit of a stake is preferred to the rate of a renewed term, which the app takes by itself': [
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL', qty: 1, src: { days: 30, at: 1 } }] },
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL', qty: 1, src: { days: 30, at: 2 } }] },
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL', qty: 5, src: { days: 30, at: 1 } }] },
    { assets: [sol], stakes: [{ id: 'k', asset: 'SOL', qty: 5, src: { days: 30, at: 1 } }] },
  ],
  'a category’s planned share and colour can come from different sides, also if both sides have created it': [
    { categories: [{ name: 'X', plan: 0.1, color: 'a' }] },
    { categories: [{ name: 'X', plan: 0.2, color: 'a' }, ...made('b', 0)] },
    { categories: [{ name: 'X', plan: 0.1, color: 'c' }, ...made('d', 0.5)] },
    { categories: [{ name: 'X', plan: 0.2, color: 'c' }, ...made('b', 0.5)] },
  ],
  'a purchase in a category that the other side has renamed gets the new name': [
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
  'categories named like built-in properties of objects are merged': [
    {},
    plans('{"__proto__":{"A":1}}'),
    plans('{"__proto__":{"B":1},"constructor":{"C":1}}'),
    plans('{"__proto__":{"A":1,"B":1},"constructor":{"C":1}}'),
  ],
};

test.each(Object.entries(CASES))('%s', (_, parts) => {
  const [base, local, remote, wanted] = parts.map((part) => createTestBackup(doc('main', part)));
  const given = JSON.stringify([base, local, remote]);
  expect(JSON.parse(JSON.stringify(mergeBackups(base, local, remote).db))).toEqual(
    JSON.parse(JSON.stringify(wanted?.db)),
  );
  expect(JSON.stringify([base, local, remote])).toBe(given);
});

describe('portfolios', () => {
  const [x, y] = [(more = {}) => doc('x', { ops: [a], ...more }), (more = {}) => doc('y', { ops: [a], ...more })];

  test('each portfolio is merged with its own version, and shared data with shared data, whichever portfolio is open', () => {
    const merged = mergeBackups(
      createTestBackup(x(), y()),
      createTestBackup(x({ ops: [a, b], alerts: ids('1'), settings: { theme: 'light' } }), y()),
      createTestBackup(y({ ops: [a, c], alerts: ids('2'), settings: { lang: 'de', portfolioName: 'Y' } }), x()),
    );
    const open = x({ ops: [a, b], alerts: ids('1', '2'), settings: { theme: 'light', lang: 'de' } });
    expect(merged.db).toEqual(open);
    expect(hashBackup(merged)).toBe(
      hashBackup(createTestBackup(open, y({ ops: [a, c], settings: { portfolioName: 'Y' } }))),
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
  ])('merging a portfolio that was deleted on one side, and on the other %s', (_, change, left) => {
    const [base, deleted, kept] = [createTestBackup(x(), y()), createTestBackup(x()), createTestBackup(y(change), x())];
    for (const merged of [mergeBackups(base, deleted, kept), mergeBackups(base, kept, deleted)]) {
      expect(
        listPortfolioRecords(merged)
          .map(({ id }) => id)
          .toSorted(),
      ).toEqual(left);
    }
  });

  test('if each side has deleted the other’s last portfolio, this device keeps its own', () => {
    expect(mergeBackups(createTestBackup(x(), y()), createTestBackup(x()), createTestBackup(y())).db).toEqual(x());
    expect(mergeBackups(null, null, null)).toEqual({ exportedAt: expect.any(String), db: {} });
  });
});
