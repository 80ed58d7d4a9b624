import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { native } from '../../foundation/native';
import { MINUTE } from '../../foundation/time/durations';
import { getNoonOfDay, createLinkedDiary, type LinkedDiary, createSnapshot, createFullSnapshot } from '../fixture';
import { ExchangeAccountError } from '../connection/errors';
import type { SignedFetch } from '../connection/types';
import { executeTradeRequest } from '../orders/trade';
import { runAutoSync, startAutoSync, stopAutoSync } from './auto-sync';
import { fetchAccountSnapshot } from './fetch-snapshot';
import {
  isSyncRunning,
  stopSyncOfClosedPortfolio,
  stopSyncAtUserRequest,
  syncLinkedPortfolio,
  syncLinkedAccountAfterRunningSync,
} from './sync';

vi.mock('../../app/app', () => ({
  app: { prices: {}, save() {}, afterDataChange: async () => true, background: () => false },
}));
vi.mock('./fetch-snapshot', () => ({ fetchAccountSnapshot: vi.fn<() => unknown>() }));

let doc: LinkedDiary;

beforeEach(() => {
  vi.useFakeTimers({ now: getNoonOfDay(1) });
  engine.set(createLinkedDiary('okx'));
  doc = engine.get() as LinkedDiary;
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'sync').mockReturnValue(JSON.stringify([{ id: 'k', ex: 'okx', hint: doc.api.hint, trade: true }]));
  vi.mocked(fetchAccountSnapshot)
    .mockReset()
    .mockImplementation(async (_link, _key, at, deep) => (deep ? createFullSnapshot : createSnapshot)(at, { BTC: 1 }));
});

afterEach(() => {
  stopAutoSync();
  vi.useRealTimers();
});

test('simultaneous calls share one sync, and a request for the whole history waits for it and reads again', async () => {
  await syncLinkedPortfolio();
  const results = await Promise.all([
    syncLinkedPortfolio(),
    syncLinkedPortfolio({ history: true }),
    syncLinkedAccountAfterRunningSync({ history: true }),
  ]);
  expect(results.map(({ history }) => history)).toEqual([false, false, true]);
  expect(doc.api.n).toBe(3);
});

test('the position for the next reading is stored only after the trades of this one are in the diary', async () => {
  const inDiary: number[] = [];
  vi.mocked(fetchAccountSnapshot).mockImplementationOnce(async (_link, _key, at) =>
    Object.assign(createFullSnapshot(at, { BTC: 1 }), { commit: () => void inDiary.push(doc.ops.length) }),
  );
  await syncLinkedPortfolio();
  expect(inDiary).toEqual([1]);
});

test.each([
  [80, false],
  [100, true],
])('after %d days without a reading, the whole history is read: %s', async (days, history) => {
  await syncLinkedPortfolio();
  vi.setSystemTime(getNoonOfDay(1 + days));
  expect((await syncLinkedPortfolio()).history).toBe(history);
});

test.each([
  ['another portfolio was opened', () => engine.set({ ...createLinkedDiary('okx'), pfId: 'another' })],
  ['the portfolio was disconnected', () => delete doc.settings.pfKind],
])('a sync writes nothing if %s meanwhile', async (_, change) => {
  const syncing = syncLinkedPortfolio();
  change();
  expect(await syncing).toMatchObject({ skipped: true });
  expect([doc.ops, engine.get()?.ops, doc.api.lastOk]).toEqual([[], [], undefined]);
});

test('if a copy from another device replaces the diary during a sync, the operations are added to that copy', async () => {
  const syncing = syncLinkedPortfolio();
  engine.set(structuredClone(doc));
  expect(await syncing).toMatchObject({ added: 1 });
  expect([doc.ops.length, engine.get()?.ops.length]).toEqual([0, 1]);
});

test('a stopped sync writes nothing, sends no more requests and starts again only when the user wants it', async () => {
  const asked: unknown[] = [];
  let signedFetch: SignedFetch | undefined;
  vi.mocked(fetchAccountSnapshot).mockImplementationOnce((_link, _key, _at, _whole, watch) => {
    signedFetch = watch.wrapFetch(async (request) => ({ status: asked.push(request), json: null }));
    return new Promise(() => {});
  });
  const ended = syncLinkedPortfolio().catch((error: unknown) => error);
  await signedFetch?.({ path: 'first' });
  stopSyncAtUserRequest();
  expect(await ended).toMatchObject({ code: 'stopped' });
  await expect(signedFetch?.({ path: 'second' })).rejects.toMatchObject({ code: 'stopped' });
  engine.set({ ...createLinkedDiary('wallet'), pfId: 'another' });
  engine.set(structuredClone(doc));
  doc = engine.get() as LinkedDiary;
  runAutoSync();
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect([isSyncRunning(), asked.length, doc.ops, vi.mocked(fetchAccountSnapshot).mock.calls.length]).toEqual([
    false,
    1,
    [],
    1,
  ]);
  expect(doc.api.err).toBe('stopped');
  const again = syncLinkedPortfolio();
  expect(doc.api).toMatchObject({ err: '', errAt: 0 });
  expect((await again).history).toBe(true);

  vi.mocked(fetchAccountSnapshot).mockReturnValueOnce(new Promise(() => {}));
  const anew = syncLinkedPortfolio({ history: true }).catch(() => {});
  stopSyncAtUserRequest();
  await anew;
  await vi.advanceTimersByTimeAsync(6 * MINUTE);
  expect(doc.api).toMatchObject({ err: '', n: 2 });
});

test('a long sync of a closed portfolio doesn’t delay the sync of the next one', async () => {
  vi.mocked(fetchAccountSnapshot).mockReturnValueOnce(new Promise(() => {}));
  const left = syncLinkedPortfolio();
  engine.set({ ...createLinkedDiary('okx', { hint: doc.api.hint }), pfId: 'another' });
  stopSyncOfClosedPortfolio();
  expect(await left).toMatchObject({ skipped: true });
  expect((await syncLinkedPortfolio()).history).toBe(true);
});

test('a failed sync changes no operation, stores its error and is repeated after five minutes', async () => {
  vi.mocked(fetchAccountSnapshot).mockRejectedValueOnce(new ExchangeAccountError('too slow', 'timeout'));
  runAutoSync();
  await vi.advanceTimersByTimeAsync(4 * MINUTE);
  expect([doc.ops, doc.api.err]).toEqual([[], 'too slow']);
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect([doc.ops.length, doc.api.err, doc.api.n]).toEqual([1, '', 1]);
});

const back = (): void => emit('net:online');
/**
 * Triggers an event, if one is given, and waits 20 seconds. Returns how often the account has been read since the test
 * began.
 */
async function readings(news?: () => void): Promise<number> {
  news?.();
  await vi.advanceTimersByTimeAsync(20_000);
  return vi.mocked(fetchAccountSnapshot).mock.calls.length;
}

test('after a failure, a restored connection starts a new sync unless the exchange’s rate limit was exceeded', async () => {
  startAutoSync();
  vi.mocked(fetchAccountSnapshot)
    .mockRejectedValueOnce(new ExchangeAccountError('too often', 'okx50011'))
    .mockRejectedValueOnce(new ExchangeAccountError('no line', 'net'));
  expect([await readings(runAutoSync), await readings(back)]).toEqual([1, 1]);
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect([await readings(), doc.api.err]).toEqual([2, 'no line']);
  expect([await readings(back), doc.api.err]).toEqual([3, '']);
  // A restored connection starts no sync if the last one succeeded.
  expect(await readings(() => emit('server:conn', true))).toBe(3);
  // A restored connection starts a sync after a failure even if the last successful one was recent.
  vi.mocked(fetchAccountSnapshot).mockRejectedValueOnce(new ExchangeAccountError('no line', 'net'));
  await syncLinkedPortfolio().catch(() => {});
  expect([await readings(back), doc.api.err]).toEqual([5, '']);
});

test.each([
  [{ status: 200, text: '{"code":"0","data":[{"ordId":"1"}]}' }, { ok: true }, 1],
  [{ status: -1, text: 'declined' }, { declined: true }, 0],
  [{ status: -1, text: 'bad number' }, { code: 'denied' }, 0],
  [{ status: -1, text: 'connection reset' }, { code: 'unknown' }, 1],
])(
  'an order that ends with %j is sent once, and the account is read again if it may have changed',
  async (answer, outcome, readings) => {
    const sent = vi.spyOn(native, 'call').mockClear().mockResolvedValue(answer);
    const ended = executeTradeRequest({ kind: 'order', inst: 'BTC-USDT', side: 'buy', type: 'market', quote: '10' });
    expect(await ended.catch((error: unknown) => error)).toMatchObject(outcome);
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect([sent.mock.calls.length, vi.mocked(fetchAccountSnapshot).mock.calls.length]).toEqual([1, readings]);
  },
);
