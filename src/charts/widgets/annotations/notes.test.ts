// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { createCoin, createDiary, createOperation, USDT } from '../../../diary/fixture';
import { QZ } from '../../../foundation/qz';
import { MINUTE } from '../../../foundation/time/durations';
import type { Instrument } from '../../../market/types';
import type { TradeMark } from '../../model/types';
import { findAssetOfInstrument, findAssetsOfInstrument } from './find-assets';
import {
  createAlertLines,
  createLiquidationLines,
  highlightAlertPrice,
  highlightLiquidationPrice,
} from './reference-lines';
import { createPortfolioMarks, createTradeMarks } from './trade-marks';

const of = (src: string, sym: string): Instrument => ({ src, sym, key: `${src}:${sym}` });
const BTC = of('aggregate', 'BTCUSDT');
const read = (marks: TradeMark[]) =>
  marks.map(({ side, price, text }) => [side, price ?? null, text?.replace(/\s/g, ' ')]);
const lines = (inst: Instrument) => [...createAlertLines(inst), ...createLiquidationLines(inst)];

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 10) });
  const twins = [createCoin('old', { sym: 'BTCUSDT', archived: true }), createCoin('sold', { sym: 'BTCUSDT' })];
  const ops = [
    createOperation('2026-03-03', 'transfer', {
      asset: 'ETH',
      qty: 1,
      toAsset: 'BTC',
      toQty: 0.04,
      prices: { ETH: 20, BTC: 500 },
    }),
    createOperation('2026-03-01', 'deposit', { asset: 'USDT', qty: 900 }),
    createOperation('2026-03-02', 'buy', { asset: 'ETH', qty: 2, price: 19 }),
  ];
  engine.set(createDiary({ assets: [USDT, ...twins, createCoin('BTC', { source: 'bybit' }), createCoin('ETH')], ops }));
});

afterEach(() => void vi.useRealTimers());

it('of several assets with the same coin, the chart uses the held one and shows the trades of all', () => {
  expect(findAssetOfInstrument(BTC)?.id).toBe('BTC');
  expect(findAssetsOfInstrument(BTC).map(({ id }) => id)).toEqual(['old', 'sold', 'BTC']);
});

it('a conversion is shown as a sale on one chart and as a purchase on the other', () => {
  expect(read(createTradeMarks(['ETH'], true))).toEqual([
    ['buy', 19, 'Покупка 2 ETH · 19,00 $'],
    ['sell', 20, 'Конвертация 1 ETH → BTC'],
  ]);
  expect(read(createTradeMarks(['BTC'], false))).toEqual([['buy', null, 'Конвертация ETH → 0,04 BTC']]);
});

it('after a share split, an earlier purchase is marked at the price of one new share', () => {
  const share = createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', sym: null });
  const buy = createOperation('2026-03-01', 'buy', { asset: 'AAPL', qty: 2, price: 1200 });
  const split = createOperation('2026-03-05', 'adjust', { asset: 'AAPL', value: 20, times: 10 });
  engine.set(createDiary({ assets: [share], ops: [buy, split] }));
  expect(read(createTradeMarks(['AAPL'], true))).toEqual([['buy', 120, 'Покупка 2 AAPL · 1 200,00 $']]);
});

it('the trade marks of the portfolio show the value of each operation', () => {
  expect(read(createPortfolioMarks())).toEqual([
    ['in', null, 'Пополнение 900 USDT · 900,00 $'],
    ['buy', null, 'Покупка 2 ETH · 38,00 $'],
  ]);
});

it('the alert or liquidation for which a chart was opened has a line for half an hour, only on charts of its coin', () => {
  Object.assign(QZ, { alerts: { list: () => [] } });
  highlightAlertPrice({ a: 'BTC', level: { v: 600, cond: 'above', fired: true } });
  highlightLiquidationPrice({ sym: 'BTC', price: 480, side: 'long', usd: 900, ex: 'okx', at: 0 });
  expect(lines(BTC)).toMatchObject([
    { v: 600, focus: true, label: '🔔 Сработало ≥ 600,00' },
    { v: 480, focus: true },
  ]);
  expect(lines(of('okx', 'BTC-USDT'))).toMatchObject([{ v: 480 }]);
  expect([lines(of('aggregate', 'ETHUSDT')), lines(of('tv', 'BTCUSDT'))]).toEqual([[], []]);
  vi.advanceTimersByTime(31 * MINUTE);
  expect(lines(BTC)).toEqual([]);
  highlightLiquidationPrice({ sym: 'POL', price: 1, side: 'long', usd: 900, ex: 'okx', at: 0 });
  expect(lines(of('aggregate', 'MATICUSDT')), 'the coin under its old ticker').toHaveLength(1);
});
