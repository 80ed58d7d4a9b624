import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { PaperAccount } from './account';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from './fixture';
import { createPaperRecord } from './record';
import { repairPaperRecord } from './repair';
import { createFillMessage, createPaperAccountLines } from './texts';

const BARE = { start: 500, cash: 500, pos: {}, orders: [] };
const STOP = { id: 'a', key: INSTRUMENT_KEY, side: 'sell', type: 'stop', status: 'open', reduce: true, role: 'sl' };

test.each([null, 'text', [], { ...BARE, cash: 'much' }, { ...BARE, pos: null }, { ...BARE, orders: {} }])(
  '%j is replaced by an empty record',
  (stored) => expect(repairPaperRecord(stored)).toEqual(createPaperRecord(0)),
);

test('numbers stored as text are converted, and invalid entries are removed one by one', () => {
  const stored = {
    start: '1000',
    cash: '1000',
    fee: 'high',
    lev: '10',
    pos: { [INSTRUMENT_KEY]: { qty: '2', avg: '100' }, 'x:A': null, 'x:B': { qty: 1, avg: 0 } },
    orders: [7, { ...STOP, qty: '2', price: '90', _drag: 95 }, { ...STOP, qty: 2 }],
    fills: 'none',
    moves: [null, { kind: 'in', v: '5' }, { kind: 'gift', v: 5 }],
  };
  const account = new PaperAccount(repairPaperRecord(stored));
  expect(account.d).toBe(stored);
  expect([Object.keys(stored.pos), account.lev(), stored.moves.length]).toEqual([[INSTRUMENT_KEY], 10, 1]);
  expect(createPaperAccountLines(account, INSTRUMENT_KEY).map(({ v }) => v)).toEqual([100, 90]);
  account.tick(INSTRUMENT_KEY, 90);
  expect(account.summary()).toMatchObject({ cash: 980, pnl: -20, funded: true });
});

test('a record from before deposits existed keeps its money only if the account was used', () => {
  expect(repairPaperRecord({ ...BARE })).toMatchObject({ funded: false, start: 0, cash: 0 });
  expect(repairPaperRecord({ ...BARE, pos: { [INSTRUMENT_KEY]: { qty: 1, avg: 1 } } })).toMatchObject({
    funded: true,
    cash: 500,
  });
});

test('a deposit that an earlier version had reduced below zero is restored', () => {
  const moves = [
    { id: 'b', kind: 'out', v: 1500, at: 2 },
    { id: 'a', kind: 'fund', v: 1000, at: 1 },
  ];
  const account = new PaperAccount(repairPaperRecord({ ...BARE, start: -500, cash: 1459, funded: true, moves }));
  expect(account.summary()).toMatchObject({ start: 1000, pnl: 1959 });
});

function places(value: unknown): [Record<string, unknown>, string][] {
  if (typeof value !== 'object' || !value) return [];
  return Object.entries(value).flatMap(([name, inner]) => [[value as Record<string, unknown>, name], ...places(inner)]);
}

test('with any damaged values, the account can still trade and all its figures are finite', () => {
  const damage = fc.tuple(
    fc.nat(),
    fc.oneof(fc.jsonValue({ maxDepth: 1 }), fc.constantFrom('1e999', '__proto__', -1, 0)),
  );
  fc.assert(
    fc.property(fc.array(damage, { minLength: 1 }), (damages) => {
      const sound = createFundedAccount(1000, { fee: 0.1, lev: 5 });
      sound.deposit(10);
      placeMarketOrder(sound, 'buy', 2, 100, { tp: 120, sl: 90 });
      const all = places(sound.d);
      for (const [i, value] of damages) {
        const [holder, name] = all[i % all.length] ?? [{}, ''];
        holder[name] = value;
      }
      const account = new PaperAccount(repairPaperRecord(JSON.parse(JSON.stringify(sound.d))));
      placeMarketOrder(account, 'buy', 1, 100);
      account.tick(INSTRUMENT_KEY, 50);
      const shown = [
        ...Object.values(account.summary(() => 60)),
        ...Object.values(account.totals()),
        ...account.d.fills.map(createFillMessage),
      ];
      expect(shown.join()).not.toMatch(/NaN|Infinity|undefined|\[object/);
    }),
    { numRuns: 500, seed: 1 },
  );
});
