import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import type { Diary, LiveView } from '../../diary/types';
import { listCategoryAllocations } from './category-allocations';
import { renderAssetPlansByCategory, findCategoriesWithoutPlannedAssetWeights } from './category-plans';
import { renderAllocationPlan } from './allocation-plan';

const DAY = '2024-03-01';

/**
 * Opens a portfolio with $304 in BTC and $696 in the cash fund, and returns its live figures. `plans` holds the planned
 * shares of the categories, beginning with the cash fund.
 */
function opened(plans: number[], ...more: ReturnType<typeof createOperation>[]): LiveView {
  const ops = [
    createOperation(DAY, 'deposit', { asset: 'BTC', qty: 1 }),
    createOperation(DAY, 'deposit', { asset: 'USDT', qty: 696 }),
    ...more,
  ];
  const doc = engine.set(createDiary({ ops }));
  for (const [place, plan] of plans.entries()) Object.assign(doc.categories[place] ?? {}, { plan });
  return engine.liveView({ BTC: { p: 304 }, ETH: { p: 10 } }) as LiveView;
}

const said = (markup: unknown): string =>
  String(markup)
    .replace(/<b class="num (pos|neg)">/g, '[$1]')
    .replace(/<[^>]*>/g, '')
    .replace(/\s+/g, ' ');

test.each<[plans: number[], says: string[], silent: string[]]>([
  [[0, 0], ['30,4%'], ['Отклонение', 'Сократить', 'Сумма плана']],
  [
    [0.7, 0.3],
    ['Отклонение: +0,4%Сократить на 4,00 $', 'Докупить 4,00 $'],
    ['[neg]', 'Сумма плана'],
  ],
  [[0.708, 0.29], ['[neg]+1,4%', '[pos]−1,2%', 'Сумма плана: 99,8%'], []],
  [[0.695, 0.304], ['В норме'], ['Докупить', 'Сократить', 'Сумма плана']],
])(
  'the planned shares %j are compared with the real ones, with advice on what to buy or sell',
  (plans, says, silent) => {
    const live = opened(plans);
    const text = said(renderAllocationPlan(listCategoryAllocations(live), live));
    for (const words of says) expect(text).toContain(words);
    for (const words of silent) expect(text).not.toContain(words);
  },
);

test('the bars of the real shares and the marks of the planned ones have the same scale', () => {
  const live = opened([0.15, 0.7]);
  const lengths =
    String(renderAllocationPlan(listCategoryAllocations(live), live)).match(/(?<=(?:width|left):)[\d.]+/g) ?? [];
  const scale = Number(lengths[0]) / 0.696;
  expect(lengths.map((length) => (Number(length) / scale).toFixed(2))).toEqual(['0.70', '0.15', '0.30', '0.70']);
});

test.each([
  [0.3, true],
  [0.5, false],
])('a combined portfolio has a plan if its members’ planned shares, 0.7 and %s, add up to 1: %s', (second, advised) => {
  const live = opened([0.7, second]);
  const doc = engine.get() as Diary;
  Object.assign(doc.subPlans, { BTC: { BTC: 0.7, USDT: second } });
  doc.settings.pfKind = 'sum';
  const groups = listCategoryAllocations(live);
  const text = [
    renderAllocationPlan(groups, live),
    renderAssetPlansByCategory(groups, live, { places: (_, __, items, row) => items.map(row) }),
  ]
    .map(said)
    .join();
  expect(/План|Докупить|Сократить|Сумма/.test(text)).toBe(advised);
  expect(text).toContain('30,4%');
});

test('the categories add up to the total, also with a debt and with a category that was deleted from the diary', () => {
  const live = opened(
    [],
    createOperation(DAY, 'withdraw', { asset: 'ETH', qty: 2 }),
    createOperation(DAY, 'deposit', { asset: 'BTC', qty: 1, cat: 'Старая' }),
  );
  engine.get()?.categories.pop();
  const groups = listCategoryAllocations(live);
  expect(groups.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(live.usd);
  // ETH isn't listed, because its value is negative. "Старая" isn't listed, because the diary has no such category.
  expect(findCategoriesWithoutPlannedAssetWeights(groups).map(({ name }) => name)).toEqual(['BTC']);
});

test('stablecoins without a planned share are free money, a coin without a price isn’t shown as zero, and a plan of deleted assets only is no plan', () => {
  const live = opened(
    [],
    createOperation(DAY, 'deposit', { asset: 'USDT', qty: 50, cat: 'BTC' }),
    createOperation(DAY, 'income', { asset: 'NEW', qty: 3, cat: 'BTC' }),
  );
  Object.assign(engine.get()?.subPlans ?? {}, { BTC: { BTC: 1 } });
  const text = said(
    renderAssetPlansByCategory(listCategoryAllocations(live), live, {
      places: (_name, _cls, items, row) => items.map(row),
    }),
  );
  expect(text).toContain('Свободно 50,00 $');
  expect(text).toContain('—нет котировки');
  Object.assign(engine.get()?.subPlans ?? {}, { BTC: { GONE: 1 } });
  expect(findCategoriesWithoutPlannedAssetWeights(listCategoryAllocations(live)).map(({ name }) => name)).toEqual([
    'BTC',
  ]);
});
