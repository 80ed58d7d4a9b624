// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { omitMemberData } from '../../diary/registry/combined-portfolio-file';
import { buildCombinedPortfolio } from '../../diary/combined/build-portfolio';
import type { Diary } from '../../diary/types';
import { SECOND } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { startTestApp } from '../test-app-fixture';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** Starts the app at noon, when yesterday is closed and no current price has been requested yet. */
async function noon() {
  const doc = createDiary({
    ops: ['BTC', 'AAPL'].map((asset) => createOperation('2024-03-04', 'deposit', { asset, qty: 1, price: 150 })),
    days: [createClosedDay('2024-03-05', { BTC: 50_000, AAPL: 190 })],
  });
  doc.assets.push(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  Object.assign(doc.settings, { fxMode: 'cbr', curList: ['USD'] });
  const started = await startTestApp(doc);
  started.app.refreshLive();
  return started;
}

it('today’s change is pending until everything held at midnight has a current price', async () => {
  const { app } = await noon();
  expect(app.catchingUp).toBe(true);
  const { tv } = await import('../../market/shares/tv');
  const late = await tv.quotes([]);
  vi.mocked(tv.quotes).mockImplementationOnce(async () => {
    await new Promise((done) => {
      setTimeout(done, 8 * SECOND);
    });
    return late;
  });
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(6 * SECOND);
  expect([app.prices['BTC']?.p, app.prices['AAPL']?.p, app.catchingUp]).toEqual([50_000, undefined, true]);
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect([app.prices['AAPL']?.p, app.catchingUp]).toEqual([200, false]);
});

it('today’s change is pending while the device is offline, and still is when the connection has just returned', async () => {
  const { app, market, QZ } = await noon();
  const { tv } = await import('../../market/shares/tv');
  const late = await tv.quotes([]);
  vi.mocked(tv.quotes).mockRejectedValue(new Error('no line'));
  market.isReachable = false;
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(9 * SECOND);
  expect(app.catchingUp).toBe(true);
  QZ.emit('server:conn', true);
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  expect(app.catchingUp).toBe(true);
  market.isReachable = true;
  vi.mocked(tv.quotes).mockResolvedValue(late);
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  expect([app.catchingUp, app.live?.pnl]).toEqual([false, expect.closeTo(10)]);
});

it('a share whose quote arrives late gets its midnight price at the same moment', async () => {
  const { app, engine } = await noon();
  Object.assign(engine.get() ?? {}, { days: [], live: { d: '2024-03-04', prices: { BTC: 50_000, AAPL: 150 } } });
  engine.rebuild();
  const { tv } = await import('../../market/shares/tv');
  const late = await tv.quotes([]);
  vi.mocked(tv.quotes)
    .mockRejectedValueOnce(new Error('no line'))
    .mockImplementation(() => sleep(300).then(() => late));
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(4 * SECOND);
  expect([engine.lastClosed()?.d, app.live?.a['AAPL']?.p]).toEqual(['2024-03-05', 150]);
  await vi.advanceTimersByTimeAsync(2 * SECOND);
  expect([app.live?.a['AAPL']?.p, app.live?.pnl]).toEqual([200, 0]);
});

it('today’s change is pending after the device slept, while all prices are old', async () => {
  const { app, market } = await noon();
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  expect(app.catchingUp).toBe(false);
  app.paused = true;
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  vi.setSystemTime(new Date('2024-03-06T19:00'));
  app.paused = false;
  market.prices['BTC'] = 51_000;
  const seen: unknown[] = [];
  const { QZ } = await import('../../foundation/qz');
  QZ.on('live', (live) => seen.push(app.catchingUp ? null : live?.pnl));
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(SECOND);
  expect([seen[0], new Set(seen)]).toEqual([null, new Set([null, 1010])]);
});

it.each([
  ['which says the same, takes no figure away', 200, false],
  ['which says another price, is waited for', 190, true],
])('a better closing price that can’t be stored yet, %s', async (_, known, waits) => {
  const { app, engine, QZ } = await noon();
  // Yesterday's record gets no closing price of the share, so the share is valued at its purchase price.
  Object.assign(engine.get() ?? {}, {
    ops: ['BTC', 'AAPL'].map((asset) => createOperation('2024-03-04', 'deposit', { asset, qty: 1, price: known })),
    days: [createClosedDay('2024-03-05', { BTC: 50_000 })],
  });
  engine.rebuild();
  const hasLooked = vi.fn<() => boolean>(() => false);
  QZ.cloud = { hasLooked } as unknown as NonNullable<typeof QZ.cloud>;
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect([app.live?.a['AAPL']?.p, app.catchingUp]).toEqual([200, waits]);
  hasLooked.mockReturnValue(true);
  await vi.advanceTimersByTimeAsync(40 * SECOND);
  expect([app.catchingUp, app.live?.pnl]).toEqual([false, 0]);
});

it('on a diary’s first day today’s change starts from midnight prices, and is pending until they arrive', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(new Date('2024-03-06T01:00'));
  const doc = createDiary({
    ops: [createOperation('2024-03-06', 'deposit', { asset: 'AAPL', qty: 1, price: 200 })],
    days: [],
  });
  doc.assets.push(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  const { app } = await startTestApp(doc);
  const { yahoo } = await import('../../market/shares/yahoo');
  const { tv } = await import('../../market/shares/tv');
  // The share opened at 150 and costs 200 now, an hour after midnight. Linear interpolation gives 190 for midnight, but
  // the candle that arrives later says 198.
  const quotes = await tv.quotes([]);
  vi.mocked(tv.quotes).mockImplementation(async () => {
    const quote = Object.assign({}, quotes['NASDAQ:AAPL'], { open: 150, ts: Date.now() });
    return { 'NASDAQ:AAPL': quote };
  });
  vi.mocked(yahoo.history).mockImplementation(async () => {
    await new Promise((done) => {
      setTimeout(done, 6 * SECOND);
    });
    return [[Date.parse('2024-03-05T18:15Z'), 198, 198, 198, 198, null]];
  });
  app.refreshLive();
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  expect(app.catchingUp).toBe(true);
  await vi.advanceTimersByTimeAsync(2 * SECOND);
  expect([app.catchingUp, app.live?.pnl]).toEqual([false, expect.closeTo(2)]);
});

it('today’s change is pending while a coin’s midnight price is unknown, and is shown once it arrives', async () => {
  const first = createDiary({
    ops: [createOperation('2024-03-06', 'deposit', { asset: 'BTC', qty: 1, price: 49_000 })],
    days: [],
  });
  const { app } = await startTestApp(first);
  const { ex } = await import('../../market/ex');
  const candles = vi.mocked(ex.klinesRange).getMockImplementation();
  vi.mocked(ex.klinesRange).mockRejectedValue(new Error('silent'));
  app.startLoop();
  await vi.advanceTimersByTimeAsync(50 * SECOND);
  expect([app.prices['BTC']?.ch24, app.catchingUp]).toEqual([null, true]);
  if (candles) vi.mocked(ex.klinesRange).mockImplementation(candles);
  await vi.advanceTimersByTimeAsync(2 * 60 * SECOND);
  expect([app.prices['BTC']?.ch24, app.catchingUp]).toEqual([expect.any(Number), false]);
});

it('today’s change is pending, not zero, while no held asset has a quote', async () => {
  const { app, market } = await startTestApp(
    createDiary({ ops: [createOperation('2024-03-06', 'deposit', { asset: 'BTC', qty: 1, price: 49_000 })], days: [] }),
  );
  market.isReachable = false;
  app.startLoop();
  await vi.advanceTimersByTimeAsync(50 * SECOND);
  expect([app.prices['BTC']?.p, app.catchingUp]).toEqual([undefined, true]);
});

it('today’s change doesn’t become pending again when missed days are closed one by one after the wait has ended', async () => {
  const { app, engine, market } = await noon();
  Object.assign(engine.get() ?? {}, { days: [createClosedDay('2024-03-03', { BTC: 50_000, AAPL: 190 })] });
  engine.rebuild();
  market.isReachable = false;
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(app.catchingUp).toBe(true);
  await vi.advanceTimersByTimeAsync(70 * SECOND);
  expect(app.catchingUp).toBe(false);
  engine.closeDay('2024-03-04', { BTC: 50_000, AAPL: 190 });
  app.refreshLive();
  expect(app.catchingUp).toBe(false);
});

it('income of missed weeks isn’t shown as today’s while their days are closed after the connection has returned', async () => {
  const doc = createDiary({
    ops: [createOperation('2024-02-19', 'deposit', { asset: 'BTC', qty: 1, price: 30_000 })],
    days: [createClosedDay('2024-02-20', { BTC: 30_000 })],
  });
  const { app, market } = await startTestApp(doc);
  market.isReachable = false;
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(16 * SECOND);
  expect([app.online, app.catchingUp]).toEqual([false, false]);
  market.isReachable = true;
  market.delay = 2 * SECOND;
  const told = new Set<number | null | undefined>();
  for (let look = 0; look < 100; look++) {
    await vi.advanceTimersByTimeAsync(SECOND / 5);
    if (app.online) told.add(app.catchingUp ? null : app.live?.pnl);
  }
  expect([...told]).toEqual([null, 0]);
});

const createPortfolio = (pfId: string, lastDay: string) =>
  createDiary({
    pfId,
    ops: [createOperation('2024-02-19', 'deposit', { asset: 'BTC', qty: 1, price: 30_000 })],
    days: [createClosedDay(lastDay, { BTC: 30_000 })],
  });

function open({ app, engine }: Awaited<ReturnType<typeof startTestApp>>, doc: Diary): void {
  engine.set(doc);
  app.forgetLive();
  void app.afterDataChange();
}

it('today’s change is pending again in a portfolio that was left before its past days were closed', async () => {
  const started = await startTestApp(createPortfolio('a', '2024-02-28'));
  const { app, market } = started;
  market.delay = 4 * SECOND;
  app.startLoop();
  await vi.advanceTimersByTimeAsync(2 * SECOND);
  open(started, createPortfolio('b', '2024-03-05'));
  await vi.advanceTimersByTimeAsync(70 * SECOND);
  expect(app.catchingUp).toBe(false);
  open(started, createPortfolio('a', '2024-02-28'));
  expect(app.catchingUp).toBe(true);
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  expect([app.catchingUp, app.live?.pnl]).toEqual([false, 0]);
});

it('today’s change isn’t pending again in a portfolio that was left after the wait for its past days had ended', async () => {
  const started = await startTestApp(createPortfolio('a', '2024-02-28'));
  const { app, ex } = started;
  vi.mocked(ex.klinesRange).mockRejectedValue(new Error('silent'));
  app.startLoop();
  await vi.advanceTimersByTimeAsync(70 * SECOND);
  open(started, createPortfolio('b', '2024-03-05'));
  open(started, createPortfolio('a', '2024-02-28'));
  expect(app.catchingUp).toBe(false);
});

it('today’s change doesn’t stay pending for a market that never responds', async () => {
  const { app, market } = await noon();
  market.isReachable = false;
  const { tv } = await import('../../market/shares/tv');
  vi.mocked(tv.quotes).mockImplementation(() => new Promise(() => {}));
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  expect(app.catchingUp).toBe(false);
});

const member = (asset: string, days: readonly number[], p: number) =>
  createDiary({
    ops: [createOperation('2024-03-02', 'deposit', { asset, qty: 1, price: p })],
    days: days.map((n) => createClosedDay(`2024-03-0${n}`, { [asset]: p })),
  });

it('a combined portfolio waits for the missing closing prices of a member’s assets, and stores them', async () => {
  const members = [member('BTC', [2, 3, 4, 5], 50_000), member('ETH', [2, 3], 9000)];
  const opened = (sum: Diary) => buildCombinedPortfolio(sum, (id) => structuredClone(members[Number(id)] ?? null));
  const sum = createDiary({ sum: { members: ['0', '1'], created: 0 } });
  sum.settings.pfKind = 'sum';
  const { app, engine, market } = await startTestApp(opened(sum));
  market.delay = 5 * SECOND;
  const told: (number | null)[] = [];
  void app.tick(true);
  for (let second = 0; second < 20; second++) {
    app.refreshLive();
    told.push(app.catchingUp ? null : (app.live?.pnl ?? null));
    await vi.advanceTimersByTimeAsync(SECOND);
  }
  expect([...new Set(told)]).toEqual([null, 0]);
  const again = opened(omitMemberData(engine.get() as Diary));
  expect(again.days.map(({ assets }) => assets?.['ETH']?.p)).toEqual([9000, 9000, 2000, 2000]);
});
