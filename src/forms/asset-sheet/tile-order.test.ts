import { beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createCoin, createDiary, USDT } from '../../diary/fixture';
import { moveAssetAction, getOrderedAssetActions } from './tile-order';

vi.mock('../../app/app', () => ({ app: { save: () => {} } }));

const BTC = createCoin('BTC');

beforeEach(() => void engine.set(createDiary()));

test('moving an action’s tile changes the order for all coins, and stablecoins keep their own order', () => {
  expect(moveAssetAction(BTC, 'income', 'sell')).toBe(true);
  expect(getOrderedAssetActions(createCoin('ETH'))).toEqual({
    main: ['buy', 'income', 'sell'],
    extra: ['convert', 'deposit', 'withdraw', 'loss', 'adjust', 'stake'],
  });
  expect(getOrderedAssetActions(USDT).main).toEqual(['buyWith', 'convert', 'deposit', 'withdraw']);
  moveAssetAction(BTC, 'buy', 'deposit');
  expect(getOrderedAssetActions(BTC).main).toEqual(['income', 'sell', 'convert']);
  expect([moveAssetAction(BTC, 'move', 'buy'), moveAssetAction(BTC, 'buy', 'buy')]).toEqual([false, false]);
});

test.each<[stored: unknown, main: string[]]>([
  ['nonsense', ['buy', 'sell', 'convert']],
  [{ market: [7, 'gone', 'loss', 'loss'] }, ['loss', 'buy', 'sell']],
  [{ market: [...Array.from({ length: 30 }, String), 'loss'] }, ['buy', 'sell', 'convert']],
])('a damaged stored order loses no tile: %j', (stored, main) => {
  Object.assign(engine.get()?.settings ?? {}, { assetActOrder: stored });
  expect(getOrderedAssetActions(BTC).main).toEqual(main);
  expect(getOrderedAssetActions(BTC).extra).toHaveLength(6);
});
