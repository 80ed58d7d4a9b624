/**
 * Tests the simulated exchange accounts with the app's own code, which reads them and places orders through the
 * simulated key vault of the native host.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { DAY, HOUR } from '../../../src/foundation/time/durations';
import { fetchBinanceSnapshot } from '../../../src/linked/binance/snapshot';
import { createLinkedDiary } from '../../../src/linked/fixture';
import { applyAccountSnapshot } from '../../../src/linked/history/apply-snapshot';
import type { SignedFetch } from '../../../src/linked/connection/types';
import { fetchOkxSnapshot } from '../../../src/linked/okx/okx-snapshot';
import { parseTradeResponse } from '../../../src/linked/orders/trade-result';
import { createVault } from '../../../tests/fakes/host-vault';
import { listPairsOnExchange } from '../coins';
import { createSimulatedAccountApi } from '.';
import { SpotAccount } from './account';
import { createDemoKey, type DemoExchange, type KeyPermission } from './demo-keys';
import { okxPrivateApi } from './okx';

const NOW = Date.UTC(2026, 5, 10, 12);

function device(ex: DemoExchange, rights: KeyPermission = 'trade') {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  onTestFinished(() => void vi.useRealTimers());
  const host = createVault(new Map(), { ask: createSimulatedAccountApi(() => Date.now()), confirm: () => true }).later;
  const { id } = JSON.parse(host.vaultSave(ex, JSON.stringify(createDemoKey(ex, rights))).text ?? '');
  const ask: SignedFetch = async (request) => {
    const { status, text } = await host.vaultCall(id, JSON.stringify(request), 1000);
    return { status, json: JSON.parse(text ?? '') };
  };
  const doc = createLinkedDiary(ex);
  const btc = ex === 'okx' ? 'BTC-USDT' : 'BTCUSDT';
  return {
    allow: () => host.vaultTradeAllow(id, 1),
    /**
     * Places or cancels an order. Returns the order's number, or an error code if the exchange or the vault refused the
     * request.
     */
    async trade(request: object): Promise<string> {
      const wanted = JSON.stringify({ kind: 'order', inst: btc, side: 'buy', type: 'market', ...request });
      const { status, text } = await host.vaultTrade(id, wanted, 'en', 1000);
      try {
        return status < 0
          ? (text ?? '')
          : `№${(parseTradeResponse(ex, status, JSON.parse(text ?? '')) as { id: string }).id}`;
      } catch (error) {
        return (error as { code: string }).code;
      }
    },
    /**
     * Moves the clock forward by `after` milliseconds and updates the diary from the account. Returns the operations
     * that this has added to the diary.
     */
    async sync(after: number) {
      vi.setSystemTime(Date.now() + after);
      const at = Date.now();
      const deep = !doc.api.since;
      const had = new Set(doc.ops);
      const prices = new Map(listPairsOnExchange('binance').map((pair) => [pair.sym, pair.at(at)]));
      const read = await (ex === 'okx'
        ? fetchOkxSnapshot(ask, at, deep, doc.api)
        : fetchBinanceSnapshot({ signedFetch: ask, prices }, doc.api, at, deep));
      applyAccountSnapshot(doc, doc.api, read, () => undefined);
      read.commit?.(doc.api);
      doc.api.lastOk = at;
      return doc.ops.filter((op) => !had.has(op));
    },
  };
}

describe.each(['okx', 'binance'] as const)('%s', (ex) => {
  test('the events explain the balances: in the history, and as the clock goes on', async () => {
    const { sync } = device(ex);
    const history = await sync(0);
    expect(history.filter(({ api }) => api === 'trade').length).toBeGreaterThan(100);
    expect(new Set(history.map(({ api }) => api))).toEqual(new Set(['open', 'trade', 'move', 'fee']));
    const news = [...(await sync(DAY)), ...(await sync(20 * DAY))];
    // The account is read often, so that some transfers are still in transit.
    for (let reading = 0; reading < 100; reading++) news.push(...(await sync(7 * HOUR)));
    expect(news.length).toBeGreaterThan(40);
    expect(news.filter(({ api }) => api === 'adjust')).toEqual([]);
  });

  test('an order fills, waits for its price or is refused', async () => {
    const { sync, trade, allow } = device(ex);
    await sync(0);
    expect(await trade({ quote: '100' })).toBe('trade off');
    await allow();
    vi.setSystemTime(NOW + 1000);
    await trade({ quote: '100' });
    const far = await trade({ type: 'limit', qty: '0.01', px: '1000' });
    expect(await sync(1000)).toMatchObject([{ type: 'buy', asset: 'BTC', api: 'trade' }]);

    const cancel = { kind: 'cancel', orderId: far.slice(1) };
    const answers = [await trade(cancel), await trade(cancel), await trade({ side: 'sell', qty: '99' })];
    expect(answers).toEqual([far, ...(ex === 'okx' ? ['okx51400', 'okx51008'] : ['binance-2011', 'binance-2010'])]);
    expect([await trade({ quote: 100 }), await trade({ kind: 'withdraw' })]).toEqual(['bad number', 'not allowed']);

    const near = Math.floor((listPairsOnExchange(ex)[0]?.at(Date.now()) ?? 0) * 0.9999);
    await trade({ type: 'limit', qty: '0.00123', px: String(near) });
    expect(await sync(1)).toEqual([]);
    expect([...(await sync(5 * DAY)), ...(await sync(1000))]).toContainEqual(
      expect.objectContaining({ qty: 0.00123, price: near }),
    );
  });

  test('a key for reading can’t place orders', async () => {
    const { trade, allow } = device(ex, 'read');
    await allow();
    expect(await trade({ quote: '100' })).toBe(ex === 'okx' ? 'okx50120' : 'binance-2015');
  });
});

test('OKX’s rate limits allow the app to read many trades at once', async () => {
  const { sync, trade, allow } = device('okx');
  await sync(0);
  await allow();
  const count = 1500;
  for (let i = 0; i < count; i++) await trade({ side: i % 2 ? 'sell' : 'buy', qty: '0.001' });
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'performance'], now: NOW });
  // After three days, OKX no longer lists the trades among the recent ones, for which it allows more requests.
  const reading = sync(3 * DAY);
  await Promise.all([reading, vi.runAllTimersAsync()]);
  expect((await reading).filter(({ api }) => api === 'trade').length).toBeGreaterThanOrEqual(count);
});

test('OKX’s funding account has an entry for a deposit only once it is credited', () => {
  const account = new SpotAccount('okx');
  account.changeBalance({ kind: 'deposit', code: 'EUR', qty: 100, fee: 0, takes: HOUR }, NOW);
  const [inTransit, credited] = [NOW, NOW + HOUR].map((now) => {
    const call = 'GET /api/v5/asset/bills';
    return okxPrivateApi({ account, signer: 'read', call, params: new URLSearchParams(), now }).body.toString();
  });
  expect(inTransit).not.toContain('EUR');
  expect(credited).toContain('EUR');
});
