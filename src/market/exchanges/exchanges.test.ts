import { expect, it } from 'vitest';
import { createEmptyDiary } from '../../diary/document/document';
import { migrateDrawingsToAverageCharts } from './migrate-drawings';
import {
  getCommonPairSymbol,
  getCoinOfPair,
  buildMarketKey,
  getPricingMarketKey,
  parseMarketKey,
  getExchangePairSymbol,
} from './exchanges';

it('market keys are parsed and created', () => {
  expect(
    ['BTCUSDT', 'mexc:BTCUSDT', 'okx:BTC-USDT', 'aggregate:ETHUSDT', 'tv:BINANCE:BTCUSDT', ':X', 'constructor:X'].map(
      (text) => Object.values(parseMarketKey(text)),
    ),
  ).toEqual([
    ['mexc', 'BTCUSDT'],
    ['mexc', 'BTCUSDT'],
    ['okx', 'BTC-USDT'],
    ['aggregate', 'ETHUSDT'],
    ['mexc', 'tv:BINANCE:BTCUSDT'],
    ['mexc', ':X'],
    ['mexc', 'constructor:X'],
  ]);
  expect([
    buildMarketKey('mexc', 'BTCUSDT'),
    buildMarketKey(null, 'BTCUSDT'),
    buildMarketKey('aggregate', 'BTCUSDT'),
  ]).toEqual(['BTCUSDT', 'BTCUSDT', 'aggregate:BTCUSDT']);
});

it.each([
  ['okx', 'btc-usdt', 'BTCUSDT'],
  ['gate', 'BTC_USDT', 'BTCUSDT'],
  ['htx', 'btcusdt', 'BTCUSDT'],
  [null, 'GOLD(XAUT)USDT', 'GOLD(XAUT)USDT'],
  ['binance', 'BTCUSDC', null],
  ['binance', 'BTC/USDT', null],
  ['okx', 'BTC--USDT', null],
  ['mexc', 'USDT', null],
  ['tv', 'BTCUSDT', null],
])('the pair %s:%s has the average of %s', (source, symbol, pair) => {
  expect(getCommonPairSymbol(source, symbol)).toBe(pair);
});

it('a pair with an average is quoted by it, any other by its own exchange', () => {
  expect([getPricingMarketKey('mexc', 'BTCUSDT'), getPricingMarketKey('okx', 'BTC-USDT')]).toEqual([
    'aggregate:BTCUSDT',
    'aggregate:BTCUSDT',
  ]);
  expect([getPricingMarketKey('binance', 'ETHBTC'), getPricingMarketKey(null, 'SOLUSDC')]).toEqual([
    'binance:ETHBTC',
    'SOLUSDC',
  ]);
});

it('a pair’s symbol is written as its exchange does, and the coin is found in it', () => {
  expect([
    getExchangePairSymbol('htx', 'BTC'),
    getExchangePairSymbol('gate', 'BTC', 'USDC'),
    getExchangePairSymbol('okx', 'BTC'),
    getExchangePairSymbol('bybit', 'BTC'),
  ]).toEqual(['btcusdt', 'BTC_USDC', 'BTC-USDT', 'BTCUSDT']);
  expect([getCoinOfPair('okx', 'BTC-USDT'), getCoinOfPair('htx', 'btcusdt'), getCoinOfPair('', 'ETHUSDC')]).toEqual([
    'BTC',
    'BTC',
    'ETH',
  ]);
});

it('drawings on the charts of single exchanges are copied once to the chart of the average', () => {
  const many = Array.from({ length: 160 }, (_, id) => ({ id: `n${id}` }));
  const settings = {
    ...createEmptyDiary().settings,
    chartDraw: {
      'binance:BTCUSDT': [{ id: 'a' }, { id: 'b' }, { id: 'b' }],
      'mexc:BTCUSDT': [{ id: 'b' }, { id: 'c' }],
      'okx:ETH-USDT': many,
      'tv:NASDAQ:AAPL': [{ id: 'x' }],
      'binance:ETHBTC': [{ id: 'y' }],
    } as Record<string, { id: string }[]>,
  };
  expect(migrateDrawingsToAverageCharts(settings)).toBe(3);
  expect(settings.chartDraw['aggregate:BTCUSDT']?.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  expect(settings.chartDraw['aggregate:ETHUSDT']?.map(({ id }) => id)).toEqual(many.slice(10).map(({ id }) => id));
  expect(settings.chartDraw['binance:BTCUSDT']).toHaveLength(3);
  expect(migrateDrawingsToAverageCharts(settings)).toBe(0);
});
