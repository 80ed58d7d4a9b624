import { beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { coin, diary, USDT } from '../../diary/fixture';
import { moveAssetAction, getOrderedActions } from './tile-order';

vi.mock('../../app/app', () => ({ app: { save: () => {} } }));

const BTC = coin('BTC');

beforeEach(() => void engine.set(diary()));

test('a tile takes the place of another for every coin, and stablecoins keep their order', () => {
  expect(moveAssetAction(BTC, 'income', 'sell')).toBe(true);
  expect(getOrderedActions(coin('ETH'))).toEqual({
    main: ['buy', 'income', 'sell'],
    extra: ['convert', 'deposit', 'withdraw', 'loss', 'adjust', 'stake'],
  });
  expect(getOrderedActions(USDT).main).toEqual(['buyWith', 'convert', 'deposit', 'withdraw']);
  moveAssetAction(BTC, 'buy', 'deposit');
  expect(getOrderedActions(BTC).main).toEqual(['income', 'sell', 'convert']);
  expect([moveAssetAction(BTC, 'move', 'buy'), moveAssetAction(BTC, 'buy', 'buy')]).toEqual([false, false]);
});

test.each<[stored: unknown, main: string[]]>([
  ['nonsense', ['buy', 'sell', 'convert']],
  [{ market: [7, 'gone', 'loss', 'loss'] }, ['loss', 'buy', 'sell']],
  [{ market: [...Array.from({ length: 30 }, String), 'loss'] }, ['buy', 'sell', 'convert']],
])('a damaged order loses no tile: %j', (stored, main) => {
  Object.assign(engine.get()?.settings ?? {}, { assetActOrder: stored });
  expect(getOrderedActions(BTC).main).toEqual(main);
  expect(getOrderedActions(BTC).extra).toHaveLength(6);
});
