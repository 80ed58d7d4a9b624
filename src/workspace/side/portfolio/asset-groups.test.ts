import { expect, test } from 'vitest';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { groupAssetRows } from './asset-groups';
import { getPortfolioColumns, removeCentsFromLargeAmount, renderAssetRow } from './markup';

const row = (id: string, cat: string, v: number, dayAbs: number | null, gain: number | null, kind = 'market') =>
  ({ id, cat, asset: { kind }, v, before: v - (dayAbs ?? 0), dayAbs, gain, cost: v - (gain ?? 0) }) as AssetRow;

const ROWS = [
  row('USDT', 'Фонд', 50, 0.004, 5, 'cash'),
  row('ETH', 'constructor', 90, -10, 30),
  row('BTC', 'constructor', 120, 20, -30),
  row('NEW', '', 400, null, null),
];

test.each([
  [
    'cat',
    [
      ['Прочее', 'NEW', 400, null, null],
      ['constructor', 'ETH,BTC', 210, 10, 0.05],
      ['Фонд', 'USDT', 50, 0.004, expect.closeTo(0.00008, 6)],
    ],
  ],
  [
    'day',
    [
      ['В плюсе', 'BTC', 120, 20, 0.2],
      ['В минусе', 'ETH', 90, -10, -0.1],
      ['Без изменения', 'USDT,NEW', 450, 0.004, expect.closeTo(0)],
    ],
  ],
  [
    'gain',
    [
      ['В плюсе', 'ETH', 90, 30, 0.5],
      ['В минусе', 'BTC', 120, -30, -0.2],
      ['Без изменения', 'USDT,NEW', 450, null, null],
    ],
  ],
])('assets are grouped by %s, with the sums of each group', (grouping, expected) => {
  const buckets = groupAssetRows(ROWS, grouping);
  expect(
    buckets.map(({ name, rows, value, amount, fraction }) => [
      name,
      rows.map(({ id }) => id).join(),
      value,
      amount,
      fraction,
    ]),
  ).toEqual(expected);
});

test('an asset that was sold today still counts in its category’s change of the day', () => {
  const sold = { ...row('SOL', 'Альта', 0, 30, null), before: 100 };
  const partly = { ...row('ETH', 'Альта', 10, 10, 1), before: 100 };
  expect(groupAssetRows([sold], 'cat')).toMatchObject([{ value: 0, amount: 30, fraction: 0.3 }]);
  expect(groupAssetRows([sold, partly], 'cat')).toMatchObject([{ value: 10, amount: 40, fraction: 0.2 }]);
});

test.each([
  [25_000, '25 000,49 $', '25 000 $'],
  [-25_000, '−$25,000.49', '−$25,000'],
  [9999.99, '9 999,99 $', '9 999,99 $'],
  [25_000, '2,000,000 ₽', '2,000,000 ₽'],
  [25_000, '0,250000 ₿', '0,250000 ₿'],
])('%d dollars, written as %s, are shortened to %s in a column', (usd, text, short) =>
  expect(removeCentsFromLargeAmount(usd, text)).toBe(short),
);

test('a price in dollars has its sign, so that nobody takes it for rubles', () => {
  const bitcoin = { ...row('BTC', '', 0, 0, 0), q: 1, p: 91_953.79, avg: 0.5 };
  const columns = getPortfolioColumns(false).filter(({ id }) => ['name', 'avg', 'price'].includes(id));
  const text = String(renderAssetRow(bitcoin, columns, false, '')).replaceAll('\u00a0', ' ');
  expect(text.match(/(?<=>)[^<>]+\$(?=<\/span>)/g)).toEqual(['0,5000 $', '91 953,79 $']);
});
