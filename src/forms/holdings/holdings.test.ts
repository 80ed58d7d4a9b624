import { array, assert, boolean, constantFrom, integer, option, property, record } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { createLiveView } from '../../diary/days/live-view';
import { findAssetInDiary } from '../../diary/document/assets';
import { findCategory, renameCategory } from '../../diary/document/categories';
import { getMomentAtTimeOfDay } from '../../diary/document/moments';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../diary/fixture';
import { OPERATION_TYPE_NAMES } from '../../diary/ledger/operations';
import { migrateDiary } from '../../diary/opening/migrate';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../diary/rates/market-snapshot';
import type { Asset, Category, Diary, Operation, OperationType, Stake } from '../../diary/types';
import {
  applyHoldingsChangeToDiary,
  type HoldingsChange,
  calculateCurrentHoldingsByCategory,
  type ChangeContext,
} from './holdings-change';
import { findNewUnitsOfChangedAssets, prepareCompositionChange } from './category-composition';
import { prepareAssetCategoryChange } from './asset-category';
import { prepareAssetDeletionOrArchiving, hasAssetHistory } from './asset-deletion';
import { prepareCategoryDeletion } from './category-deletion';
import {
  prepareAssetWriteOff,
  prepareMoveToCategory,
  getHoldingsInCategory,
  getCategoryHoldingsOfAsset,
} from './moves';

const FUND = 'Валютный фонд';
const TODAY = '2024-03-13';
const NOW = getMomentAtTimeOfDay(TODAY, '15:00');
const PRICES: Record<string, number> = { USDT: 1, BTC: 30, ETH: 7 };
const CATS = [FUND, 'BTC', 'ETH', 'Трейдинг'];
const WEEKLY: Stake = { id: 's', asset: 'ETH', qty: 10, apr: 50, term: 0, start: '2024-03-02', payout: 'N', every: 7 };

const standing = (doc: Diary): ChangeContext => ({ doc, now: NOW, price: (id) => PRICES[id] ?? 0 });
const near = (value: number) => expect.closeTo(value, 5);

function figures(doc: Diary) {
  const book = computeDiaryOn(doc, TODAY);
  const live = createLiveView(book, { BTC: { p: 30 }, ETH: { p: 7 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES);
  return {
    past: book.views.map(({ d, usd, pnl, flow, cats }) => ({ d, usd, pnl, flow, cats })),
    usd: live?.usd ?? 0,
    /** The total value less the money brought in, from which the return is calculated. */
    earned: (live?.usd ?? 0) - book.ledger.steps.reduce((sum, { flow }) => sum + flow, 0),
    inCategories: doc.categories.reduce((sum, { name }) => sum + (live?.cats[name] ?? 0), 0),
  };
}

function withOps(ops: Operation[], fields: Partial<Diary> = {}): Diary {
  const doc = createDiary({
    ops,
    days: ['03', '07', '12'].map((n) => createClosedDay(`2024-03-${n}`, { BTC: 20, ETH: 9 })),
    ...fields,
  });
  doc.categories.push({ name: 'Трейдинг', plan: 0, color: '#000000', manual: true });
  return doc;
}

const amount = integer({ min: 0, max: 4000 }).map((n) => n / 100);
const cat = constantFrom(...CATS);
const id = constantFrom(...Object.keys(PRICES));
const maybeCat = option(cat, { nil: undefined, freq: 2 });

/**
 * Random operations, including some that no form would save: they may leave a negative quantity, or be dated later on
 * the day of the tested change.
 */
const operation = record({
  d: integer({ min: 1, max: 13 }).map((n) => `2024-03-${String(n).padStart(2, '0')}`),
  time: constantFrom('09:00', '18:30'),
  type: constantFrom(...(Object.keys(OPERATION_TYPE_NAMES) as OperationType[])),
  asset: id,
  toAsset: id,
  qty: amount,
  toQty: amount,
  price: amount,
  value: amount,
  fund: constantFrom('USDT', 'ETH', 'ext'),
  cat: maybeCat,
  payCat: maybeCat,
  fromCat: cat,
  toCat: cat,
  parts: record({ BTC: amount, USDT: amount }),
  source: constantFrom<Operation['source'][]>('fund', 'income', 'ext'),
}).map(({ d, type, ...fields }) => createOperation(d, type, fields));

const history = array(operation, { minLength: 1, maxLength: 20 }).map((ops) => [
  createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 500, time: '08:00' }),
  ...ops,
]);

/**
 * Applies a change to the diary. Checks that closed days and the return stay the same, and that the categories together
 * contain the portfolio's whole value afterwards.
 */
function expectSound(doc: Diary, change: HoldingsChange, total: 'stays' | 'may change'): void {
  // If the change ends a stake, the stake pays its last reward, which is income. The figures before the change must
  // include this reward, too.
  const before = figures({ ...doc, stakes: doc.stakes.map((stake) => change.stakes?.[0] ?? stake) });
  const { past } = figures(doc);
  applyHoldingsChangeToDiary(doc, change);
  const after = figures(doc);
  expect(after.past).toEqual(past);
  expect(after.earned).toEqual(near(before.earned));
  expect(after.inCategories).toEqual(near(after.usd));
  expect(total === 'stays' ? after.usd - before.usd : 0).toEqual(near(0));
}

const diaries = record({ ops: history, staked: boolean() });
const made = ({ ops, staked }: { ops: Operation[]; staked: boolean }): Diary =>
  withOps(structuredClone(ops), { stakes: staked ? [WEEKLY] : [] });

describe('with any random history', () => {
  it('deleting categories one after another, the cash fund included, leaves nothing in them', () => {
    const step = record({ gone: integer({ min: 0, max: 11 }), heir: integer({ min: 0, max: 11 }), drop: boolean() });
    assert(
      property(diaries, array(step, { minLength: 1, maxLength: 3 }), (given, steps) => {
        const doc = made(given);
        for (const { gone, heir, drop } of steps) {
          const names = doc.categories.map(({ name }) => name);
          const [name = ''] = names.splice(gone % names.length, 1);
          const change = prepareCategoryDeletion(
            standing(doc),
            name,
            names[heir % names.length] ?? '',
            drop ? 'drop' : 'move',
          );
          expectSound(doc, change, drop ? 'may change' : 'stays');
          expect(getHoldingsInCategory(calculateCurrentHoldingsByCategory(standing(doc)), name)).toEqual([]);
          expect(doc.categories.filter(({ fund }) => fund)).toHaveLength(1);
        }
      }),
      { numRuns: 200 },
    );
  });

  it('a deleted asset is in no category and earns nothing later', () => {
    assert(
      property(diaries, id, (given, gone) => {
        const doc = made(given);
        expectSound(doc, prepareAssetDeletionOrArchiving(standing(doc), gone), 'may change');
        expect(getCategoryHoldingsOfAsset(computeDiaryOn(doc, '2024-06-01').ledger.finalState.alloc, gone)).toEqual([]);
      }),
    );
  });

  it('an asset, or a debt of it, is moved to another category or written off completely', () => {
    assert(
      property(diaries, cat, option(cat), (given, from, to) => {
        const doc = made(given);
        const [part] = getHoldingsInCategory(calculateCurrentHoldingsByCategory(standing(doc)), from);
        if (!part || from === to) return;
        const change = to
          ? prepareMoveToCategory(standing(doc), part, to)
          : prepareAssetWriteOff(standing(doc), from, part.id);
        expectSound(doc, change, to ? 'stays' : 'may change');
        expect(calculateCurrentHoldingsByCategory(standing(doc))[from]?.a[part.id] ?? 0).toEqual(near(0));
      }),
    );
  });

  it('an asset that gets another category leaves nothing in the former one, and its earlier days stay the same', () => {
    assert(
      property(diaries, id, array(cat, { minLength: 1, maxLength: 3 }), (given, moved, categories) => {
        const doc = made(given);
        // The past of an asset changes only while no operation names a category.
        doc.ops.push(...CATS.map((name) => createOperation('2024-03-01', 'note', { cat: name })));
        for (const name of categories) {
          const asset = findAssetInDiary(doc, moved) as Asset;
          const { cat: from } = asset;
          expectSound(doc, prepareAssetCategoryChange(standing(doc), asset, name), 'stays');
          if (name === from) continue;
          const { alloc } = computeDiaryOn(doc, '2024-06-01').ledger.finalState;
          expect(alloc[from]?.a[moved] ?? 0).toEqual(near(0));
        }
      }),
    );
  });

  it('the cash fund pays for a new composition, or the change is refused', () => {
    assert(
      property(diaries, constantFrom('BTC', 'ETH'), id, amount, (given, name, one, units) => {
        const doc = made(given);
        const owed = (): number => Math.min(0, calculateCurrentHoldingsByCategory(standing(doc))[FUND]?.a['USDT'] ?? 0);
        const before = owed();
        const change = prepareCompositionChange(
          standing(doc),
          findCategory(doc, name) as Category,
          new Map([[one, units]]),
        );
        if ('short' in change) return;
        expectSound(doc, change, 'stays');
        expect(calculateCurrentHoldingsByCategory(standing(doc))[name]?.a[one] ?? 0).toEqual(near(units));
        expect(owed()).toBeGreaterThanOrEqual(before - 1e-6);
      }),
    );
  });
});

it.each<[does: string, later: Operation[], moves: number, valueThen: number | undefined]>([
  ['follows it while no operation names a category', [], 0, 25],
  [
    'stays where it was if other coins would have been spent otherwise',
    [createOperation('2024-03-02', 'buy', { asset: 'SOL', qty: 1, price: 15, fund: 'USDT', time: '18:00' })],
    1,
    undefined,
  ],
])('the history of an asset that gets another category %s', (_, later, moves, valueThen) => {
  const doc = withOps([
    createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1 }),
    createOperation('2024-03-01', 'deposit', { asset: 'USDC', qty: 15 }),
    createOperation('2024-03-02', 'sell', { asset: 'BTC', qty: 0.5, price: 30, fund: 'USDT' }),
    ...later,
  ]);
  doc.assets.push(createCoin('SOL', { cat: 'BTC' }), { ...USDT, id: 'USDC', ticker: 'USDC' });
  const change = prepareAssetCategoryChange(standing(doc), findAssetInDiary(doc, 'BTC') as Asset, 'ETH');
  applyHoldingsChangeToDiary(doc, change);
  expect([change.ops.length, figures(doc).past[0]?.cats?.['ETH']]).toEqual([moves, valueThen]);
  expect(computeDiaryOn(doc, TODAY).ledger.finalState.q).toMatchObject({ BTC: 0.5, USDC: 15 });
});

function deleted(): Diary {
  const doc = withOps([
    createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1200 }),
    createOperation('2024-03-02', 'valuation', { cat: 'Трейдинг', value: 100 }),
    createOperation('2024-03-04', 'valuation', { cat: FUND, value: 1100 }),
  ]);
  applyHoldingsChangeToDiary(doc, prepareCategoryDeletion(standing(doc), FUND, 'Трейдинг', 'move'));
  return doc;
}

describe('after the cash fund is deleted', () => {
  it('the replacement category is the cash fund and no longer valued by hand, also when the diary is opened again', () => {
    const doc = JSON.parse(JSON.stringify(deleted())) as Diary;
    migrateDiary(doc);
    expect(findCategory(doc, 'Трейдинг')).toMatchObject({ fund: true, manual: false });
    expect(figures(doc).usd).toBe(1200);
  });

  it('a deposit that is added before the deletion goes to the replacement category', () => {
    const doc = deleted();
    doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 50 }));
    expect(figures(doc)).toMatchObject({ usd: 1250, inCategories: 1250 });
  });

  it.each(['Трейдинг', 'BTC'])('renaming %s to the deleted fund’s name changes no past figures', (name) => {
    const doc = deleted();
    renameCategory(doc, name, FUND);
    migrateDiary(doc);
    expect(figures(doc).past.map(({ usd }) => usd)).toEqual([1200, 1200, 1200]);
    expect(figures(doc)).toMatchObject({ usd: 1200, inCategories: 1200 });
    expect(doc.categories.filter(({ fund }) => fund)).toHaveLength(1);
  });
});

it.each<[name: string, stakes: Stake[], withoutBitcoin: string[], withoutEther: string[]]>([
  ['a stake continues while other categories hold enough of its asset', [WEEKLY], [], ['s']],
  ['a stake continues although a fee has made its units a little fewer', [{ ...WEEKLY, qty: 10.15 }], [], ['s']],
  [
    'only those stakes end for which too few units remain',
    [{ ...WEEKLY, id: 'small', qty: 1 }, WEEKLY],
    ['small'],
    ['s'],
  ],
])('%s', (_, stakes, withoutBitcoin, withoutEther) => {
  const doc = withOps(
    [
      createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 10, price: 9 }),
      createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 1, price: 9, cat: 'BTC' }),
    ],
    { stakes },
  );
  const ended = (name: string) =>
    prepareCategoryDeletion(standing(doc), name, FUND, 'drop').stakes?.map((one) => [one.id, one.ended]);
  expect([ended('BTC'), ended('ETH')]).toEqual(
    [withoutBitcoin, withoutEther].map((ids) => ids.map((id) => [id, TODAY])),
  );
});

const used = (fields: Partial<Diary>): boolean => hasAssetHistory(createDiary(fields), 'ETH');

it('an asset is removed from the diary only if nothing refers to it', () => {
  expect([
    used({ ops: [createOperation(TODAY, 'compose', { cat: 'BTC', parts: { ETH: 1 } })] }),
    used({ ops: [createOperation(TODAY, 'valuation', { cat: 'BTC', stable: 'ETH' })] }),
    used({ baseline: { d: '2024-01-01', q: { ETH: 1 }, alloc: {}, flow: 0 } }),
  ]).toEqual([true, true, true]);
  const doc = createDiary();
  applyHoldingsChangeToDiary(doc, prepareAssetDeletionOrArchiving(standing(doc), 'ETH'));
  expect(doc.assets.map((one) => one.id)).toEqual(['USDT', 'BTC']);
});

it('a coin that never had a price is written off at zero, not at one dollar a unit', () => {
  const doc = withOps([createOperation('2024-03-01', 'income', { asset: 'NEW', qty: 5000 })]);
  doc.assets.push(createCoin('NEW', { cat: 'ETH' }));
  expectSound(doc, prepareAssetDeletionOrArchiving(standing(doc), 'NEW'), 'stays');
  expect(doc.ops.at(-1)).toMatchObject({ type: 'withdraw', qty: 5000 });
});

it('deleting a category also works on the day of an imported report', () => {
  const doc = createDiary({ baseline: { d: TODAY, q: { BTC: 1 }, alloc: { BTC: { a: { BTC: 1 } } }, flow: 0 } });
  applyHoldingsChangeToDiary(doc, prepareCategoryDeletion(standing(doc), 'BTC', 'ETH', 'move'));
  expect(calculateCurrentHoldingsByCategory(standing(doc))['ETH']?.a).toEqual({ BTC: 1 });
});

const held = (): Diary => withOps([createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 20 })]);
const compose = (doc: Diary, units: number) =>
  prepareCompositionChange(
    standing(doc),
    findCategory(doc, 'BTC') as Category,
    findNewUnitsOfChangedAssets({ BTC: 1 }, { BTC: units }),
  );

describe('a changed composition', () => {
  it('writes no operation for a difference that is only rounding', () => {
    expect(compose(held(), 1.000000004)).toEqual({ ops: [] });
  });

  it('is refused when the cash fund lacks the money', () => {
    expect(compose(held(), 2)).toMatchObject({ short: { need: 30, have: 0, c: FUND } });
  });

  it('leaves the other assets to their own operations, also to one that is entered later for an earlier day', () => {
    const doc = held();
    applyHoldingsChangeToDiary(doc, compose(doc, 0.5) as HoldingsChange);
    doc.ops.push(createOperation('2024-03-02', 'deposit', { asset: 'ETH', qty: 2, cat: 'BTC' }));
    expect(calculateCurrentHoldingsByCategory(standing(doc))['BTC']?.a).toEqual({ BTC: 0.5, ETH: 2 });
  });

  it('adds the asset USDT when the cash fund receives the difference', () => {
    const doc = held();
    doc.assets = doc.assets.filter((one) => one.id !== 'USDT');
    expectSound(doc, compose(doc, 0.5) as HoldingsChange, 'stays');
    expect(doc.assets.at(-1)).toMatchObject({ id: 'USDT', cat: FUND });
  });
});
