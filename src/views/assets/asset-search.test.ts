import { afterEach, expect, test } from 'vitest';
import { type AssetRow, divideAssetRowsByCategory } from '../../diary/figures/asset-rows';
import { i18n } from '../../foundation/i18n';
import '../../lang';
import { groupAssetRowsByCategory, searchAssetRows } from './asset-search';

const row = (ticker: string, name: string, cat: string, v: number): AssetRow =>
  ({ asset: { ticker, name }, cat, v }) as AssetRow;
const ROWS = [
  row('BTC', 'Bitcoin', 'Альта', 50),
  row('USDT', 'Tether', 'Валютный фонд', 70),
  row('ETH', 'Ethereum', 'Альта', 40),
  row('SBER', 'Сбербанк', 'Акции', 90),
];
const tickers = (rows: readonly AssetRow[]): string => rows.map(({ asset }) => asset.ticker).join(' ');

afterEach(() => i18n.set('ru'));

test.each([
  ['btc', 'BTC'],
  ['ETHER', 'USDT ETH'],
  ['сбер', 'SBER'],
  ['валютный', 'USDT'],
  ['альта', 'BTC ETH'],
  ['currency fund', 'USDT', 'en'],
  ['c альта', ''],
  ['', 'BTC USDT ETH SBER'],
])('searching the assets for «%s» finds %s', (query, found, lang = 'ru') => {
  i18n.set(lang);
  expect(tickers(searchAssetRows(ROWS, query))).toBe(found);
});

test.each([
  ['desc', 'Альта 90: BTC ETH, Акции 90: SBER, Валютный фонд 70: USDT'],
  ['asc', 'Валютный фонд 70: USDT, Альта 90: BTC ETH, Акции 90: SBER'],
])('categories are sorted by value (%s), and their assets keep their order', (dir, order) => {
  expect(
    groupAssetRowsByCategory(ROWS, dir)
      .map(({ cat, value: worth, rows }) => `${cat} ${worth}: ${tickers(rows)}`)
      .join(', '),
  ).toBe(order);
});

test('an asset that lies in several categories counts in each with the units there', () => {
  const bitcoin = { ...row('BTC', 'Bitcoin', 'Альта', 80), id: 'BTC', q: 4, gain: 20, dayAbs: null } as AssetRow;
  const rows = divideAssetRowsByCategory([bitcoin], {
    Альта: { a: {} },
    Запас: { a: { BTC: 3 } },
    Трейдинг: { a: { BTC: 1 } },
  });
  expect(groupAssetRowsByCategory(rows, 'desc')).toMatchObject([
    { cat: 'Запас', value: 60, rows: [{ q: 3, gain: 15, dayAbs: null }] },
    { cat: 'Трейдинг', value: 20, rows: [{ q: 1, gain: 5, dayAbs: null }] },
  ]);
});
