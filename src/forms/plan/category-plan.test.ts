import { expect, test } from 'vitest';
import { createCoin, createDiary } from '../../diary/fixture';
import {
  splitPercentEqually,
  getPlannedAssetWeightsInCategory,
  setPlannedAssetWeightsInCategory,
  compareAssetValuesWithPlan,
  distributeRemainingPercent,
} from './category-plan';

const mapOf = (record: Record<string, number>) => new Map(Object.entries(record));

test('the differences of all assets from the plan add up to that of their category', () => {
  const items = [
    { id: 'USDT', v: 100 },
    { id: 'ETH', v: 500 },
  ];
  const { list } = compareAssetValuesWithPlan(
    { plan: 0.5, planValue: 1000, value: 600 },
    { ETH: 0.4, SOL: 0.6 },
    items,
  );
  expect(list.map(({ id, target, v }) => [id, target - v])).toEqual([
    ['SOL', 600],
    ['ETH', -100],
    ['USDT', -100],
  ]);
  expect(compareAssetValuesWithPlan({ plan: 0, planValue: 0, value: 600 }, { ETH: 1 }, items).base).toBe(600);
  const thirds = compareAssetValuesWithPlan(
    { plan: 0, planValue: 0, value: 1500 },
    { ETH: 0.333, A: 0.333, B: 0.333 },
    [],
  );
  expect(thirds.list.map(({ target }) => target)).toEqual([500, 500, 500].map((target) => expect.closeTo(target)));
});

test('the plan leaves out deleted assets, and archived ones unless they are held', () => {
  const doc = createDiary({ subPlans: { ETH: { ETH: 0.4, GONE: 0.2, OLD: 0.2, KEPT: 0.2 } } });
  doc.assets.push(createCoin('OLD', { archived: true }), createCoin('KEPT', { archived: true }));
  expect(getPlannedAssetWeightsInCategory(doc, 'ETH', [{ id: 'KEPT' }])).toEqual({ ETH: 0.4, KEPT: 0.2 });
});

test('percentages that are split equally add up to 100', () => {
  expect([splitPercentEqually(3), splitPercentEqually(7).slice(0, 2)]).toEqual([
    [33.34, 33.33, 33.33],
    [14.32, 14.28],
  ]);
});

test.each<[given: Record<string, number>, stored: Record<string, number> | undefined]>([
  [{ A: 30 }, { A: 0.3, B: 0.525, C: 0.175 }],
  [{ A: 100.0004 }, { A: 1 }],
  [{ A: 99.99 }, { A: 0.9999 }],
  [
    { X: 33.3, Y: 33.3, Z: 33.3 },
    { X: 0.333, Y: 0.333, Z: 0.333 },
  ],
  [
    { B: 12.3456, C: 40 },
    { B: 0.12346, C: 0.4 },
  ],
  [{}, undefined],
])('with the percentages %j given, the other assets get the rest in proportion to their value', (given, stored) => {
  const doc = createDiary({ subPlans: { ETH: { X: 1 } } });
  setPlannedAssetWeightsInCategory(doc, 'ETH', distributeRemainingPercent(mapOf(given), mapOf({ B: 600, C: 200 })));
  expect(doc.subPlans['ETH']).toEqual(stored);
});
