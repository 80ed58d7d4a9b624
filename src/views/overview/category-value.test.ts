import { expect, test } from 'vitest';
import '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import {
  calculateAssetWeightsInCategory,
  calculateCategoryValueInDollars,
  getOverviewCardCategory,
  listRecentDailyCategoryValues,
} from './category-value';
import { getToday, addDays } from '../../foundation/time/days';

const FUND = 'Валютный фонд';
const yesterday = addDays(getToday(), -1);

function open(settings: object = {}): void {
  const doc = createDiary({
    ops: [
      createOperation(yesterday, 'deposit', { asset: 'USDT', qty: 1000 }),
      createOperation(yesterday, 'deposit', { asset: 'BTC', qty: 1, price: 500, cat: FUND }),
      createOperation(getToday(), 'deposit', { asset: 'USDT', qty: 300, cat: 'BTC' }),
      createOperation(getToday(), 'buy', { asset: 'ETH', qty: 2, price: 100, fund: 'USDT' }),
    ],
    days: [createClosedDay(yesterday, { BTC: 500, ETH: 100 })],
  });
  Object.assign(doc.settings, settings);
  engine.set(doc);
}

const CASES: [what: string, settings: object, name: string, now: number, before: number, mix: string][] = [
  ['the fund counts whole, as on the portfolio’s page', {}, FUND, 1400, 1500, 'USDT 0.57,BTC 0.43'],
  ['without categories it counts those of all', { useCats: false }, FUND, 1100, 1000, 'USDT 1'],
  ['a chosen category counts whole', { kpiCat: 'BTC' }, 'BTC', 300, 0, 'USDT 1'],
  ['one that is gone gives way to the fund', { kpiCat: 'constructor' }, FUND, 1400, 1500, 'USDT 0.57,BTC 0.43'],
  ['another shows what it holds', { kpiCat: 'ETH' }, 'ETH', 220, 0, 'ETH 1'],
];
test.each(CASES)('the overview’s card of a category: %s', (_, settings, name, now, before, mix) => {
  open(settings);
  const live = engine.liveView({ BTC: { p: 600 }, ETH: { p: 110 } });
  const category = getOverviewCardCategory();
  expect([category.name, calculateCategoryValueInDollars(category, live)]).toEqual([name, now]);
  expect(listRecentDailyCategoryValues(category, live).map(({ d, value: worth }) => [d, worth])).toEqual([
    [yesterday, before],
    [null, now],
  ]);
  expect(
    calculateAssetWeightsInCategory(category, live)
      .map(({ ticker, weight: share }) => `${ticker} ${Number(share.toFixed(2))}`)
      .join(),
  ).toBe(mix);
});
