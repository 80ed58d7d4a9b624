import { beforeEach, expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { createCoin, createDiary } from '../../diary/fixture';
import type { QuoteItem } from '../../market/types';
import { findAddableInstrument } from './addable-instrument';
import { createPendingAsset } from './pending-asset';

beforeEach(() => {
  const doc = createDiary();
  doc.assets = [
    createCoin('BTC', { source: 'aggregate' }),
    createCoin('EUR', { source: 'tv', tv: 'FX_IDC:EURUSD', sym: null }),
  ];
  engine.set(doc);
});

const quote = (src: string, sym: string, type = ''): QuoteItem => ({ src, sym, name: 'Its name', type });

test.each([
  [quote('mexc', 'SOLUSDT'), { ticker: 'SOL', source: 'aggregate', sym: 'SOLUSDT' }],
  [quote('okx', 'TON-USDT'), { ticker: 'TON', source: 'aggregate', sym: 'TONUSDT' }],
  [quote('mexc', 'NVDAONUSDT'), { ticker: 'NVDAon', sym: 'NVDAONUSDT' }],
  [quote('tv', 'BINANCE:SOLUSDT', 'spot'), { ticker: 'SOL', source: 'aggregate', sym: 'SOLUSDT' }],
  [quote('tv', 'NASDAQ:AAPL', 'stock'), { ticker: 'AAPL', source: 'tv', tv: 'NASDAQ:AAPL', name: 'Its name' }],
  [quote('tv', 'OANDA:XAUUSD', 'cfd'), { ticker: 'XAUUSD', tv: 'OANDA:XAUUSD' }],
  [quote('tv', 'FX:GBPUSD', 'currency'), { ticker: 'GBP', tv: 'FX_IDC:GBPUSD' }],
  [quote('tv', 'FX_IDC:USDRUB', 'currency'), { ticker: 'USD', builtin: 'USD' }],
  [quote('tv', 'KRAKEN:USDTUSD', 'currency'), { ticker: 'USDT', builtin: 'USDT' }],
  // The portfolio has these assets already, though from another market.
  [quote('okx', 'BTC-USDT'), null],
  [quote('tv', 'FX:EURUSD', 'currency'), null],
  // A crypto pair that isn't traded against USDT can't provide the price of an asset.
  [quote('okx', 'ETH-BTC'), null],
])('finds which asset can be added for the instrument $sym, if any', (item, asset) => {
  const found = findAddableInstrument(item);
  expect([found && createPendingAsset(found)]).toMatchObject([asset]);
});
