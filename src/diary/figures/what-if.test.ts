import { expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../fixture';
import { previewOperationRemoval, findShortfallsCausedByEdit } from './what-if';

const TODAY = '2024-06-20';
const FUND = 'Валютный фонд';
const money = (day: string, qty: number) => createOperation(day, 'deposit', { asset: 'USDT', qty, price: 1 });

it('the preview of a removal considers later corrections, and shows the new average price', () => {
  const first = money('2024-03-01', 200);
  const cheap = createOperation('2024-03-02', 'buy', { asset: 'BTC', qty: 1, price: 100, fund: 'ext' });
  const ops = [
    first,
    money('2024-03-01', 1000),
    cheap,
    createOperation('2024-03-03', 'buy', { asset: 'BTC', qty: 1, price: 300, fund: 'ext' }),
    createOperation('2024-03-04', 'adjust', { asset: 'USDT', value: 1150, cat: FUND }),
  ];
  const computed = computeDiaryOn(createDiary({ ops, days: [createClosedDay('2024-03-05', { BTC: 300 })] }), TODAY);
  expect(previewOperationRemoval(computed, first, true, TODAY)).toEqual({
    units: [],
    averages: [],
    flow: 200,
    undone: false,
    short: [],
  });
  expect(previewOperationRemoval(computed, cheap, true, TODAY)).toEqual({
    units: [{ cat: 'BTC', id: 'BTC', now: 2, after: 1 }],
    averages: [{ id: 'BTC', now: 200, after: 300 }],
    flow: 100,
    undone: true,
    short: [],
  });
});

it('the preview of a removal shows the units of the whole portfolio if the user has no categories', () => {
  const sale = createOperation('2024-03-03', 'sell', { asset: 'BTC', qty: 1, price: 300, fund: 'USDT' });
  const bought = createOperation('2024-03-02', 'buy', { asset: 'BTC', qty: 2, price: 100, fund: 'USDT' });
  const computed = computeDiaryOn(createDiary({ ops: [money('2024-03-01', 1000), bought, sale] }), TODAY);
  const { units, undone } = previewOperationRemoval(computed, sale, false, TODAY);
  expect(units).toEqual([
    { cat: null, id: 'USDT', now: 1100, after: 800 },
    { cat: null, id: 'BTC', now: 1, after: 2 },
  ]);
  expect(undone).toBe(true);
});

it('the preview of a removal shows no flow if a later correction brings in the money instead', () => {
  const first = money('2024-03-01', 200);
  const counted = createOperation('2024-03-04', 'adjust', { asset: 'USDT', value: 1150, cat: FUND, asFlow: true });
  const computed = computeDiaryOn(createDiary({ ops: [first, money('2024-03-01', 1000), counted] }), TODAY);
  expect(previewOperationRemoval(computed, first, true, TODAY).flow).toBe(0);
});

it('the preview of a removal or an edit shows from when to when money would newly be missing', () => {
  const first = money('2024-01-01', 1000);
  const ops = [
    first,
    createOperation('2024-01-10', 'buy', { asset: 'BTC', qty: 9, price: 100, fund: 'USDT', cat: 'BTC', payCat: FUND }),
    money('2024-06-01', 5000),
  ];
  const computed = computeDiaryOn(createDiary({ ops }), TODAY);
  const missing = { cat: FUND, id: 'USDT', from: '2024-01-10', to: '2024-05-31' };
  expect(previewOperationRemoval(computed, first, true, TODAY).short).toEqual([{ ...missing, units: 900 }]);
  expect(findShortfallsCausedByEdit(computed, { ...first, qty: 600 }, true, TODAY)).toEqual([
    { ...missing, units: 300 },
  ]);
  expect(findShortfallsCausedByEdit(computed, { ...first, qty: 600 }, false, TODAY)).toEqual([
    { ...missing, cat: null, units: 300 },
  ]);
  expect(findShortfallsCausedByEdit(computed, { ...first, qty: 950 }, true, TODAY)).toEqual([]);
  // In this diary the units are missing even before the change, so the change causes no new shortfall.
  const owing = computeDiaryOn(createDiary({ ops: ops.slice(1) }), TODAY);
  expect(findShortfallsCausedByEdit(owing, { ...first, qty: 10 }, true, TODAY)).toEqual([]);
});
