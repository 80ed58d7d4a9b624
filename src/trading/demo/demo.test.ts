import { afterEach, expect, test, vi } from 'vitest';
import { startTestApp } from '../../app/test-app-fixture';
import { createDiary } from '../../diary/fixture';
import { HOUR } from '../../foundation/time/durations';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { INSTRUMENT_KEY, placeMarketOrder } from '../account/fixture';

vi.mock('../../foundation/ui/toasts', () => ({ toast: vi.fn<() => void>(), showHintToast: vi.fn<() => void>() }));

vi.mock('../../foundation/ui/sheets/dialogs', () => ({ askToConfirm: vi.fn<() => Promise<boolean>>() }));

const OTHER = 'aggregate:ETHUSDT';

afterEach(() => vi.useRealTimers());

async function opened() {
  const { app, engine } = await startTestApp(createDiary());
  vi.useFakeTimers();
  const leads = vi.spyOn(await import('../../foundation/storage/leader-tab'), 'isLeaderTab');
  const { QZ } = await import('../../foundation/qz');
  const { paperModule } = await import('../paper');
  paperModule.demo().fund(1000);
  const quote = (p: number): void => {
    app.quotes[INSTRUMENT_KEY] = { p, ts: Date.now() };
    QZ.emit('quotes');
  };
  return { app, QZ, paper: paperModule, leads, quote, settings: engine.get()?.settings };
}

test('a price from before an order was placed or changed does not fill it', async () => {
  const { paper, quote } = await opened();
  const account = paper.demo();
  quote(50);
  vi.advanceTimersByTime(1000);
  account.setMargin(10);
  placeMarketOrder(account, 'buy', 1, 100, { sl: 95 });
  paper.check();
  expect(account.d.fills).toHaveLength(1);

  quote(97);
  vi.advanceTimersByTime(1000);
  account.bracket(INSTRUMENT_KEY, { sl: 98 }, 100);
  paper.check();
  expect(account.d.fills).toHaveLength(1);
  quote(97);
  expect(account.d.fills[0]).toMatchObject({ type: 'stop', price: 97 });
});

test('only the leader tab fills orders, also at a price that arrived before it became the leader', async () => {
  const { paper, quote, leads } = await opened();
  placeMarketOrder(paper.demo(), 'buy', 1, 100, { type: 'limit', price: 90 });
  leads.mockReturnValue(false);
  vi.advanceTimersByTime(1);
  quote(80);
  expect(paper.demo().d.fills).toEqual([]);
  leads.mockReturnValue(true);
  paper.check();
  expect(paper.demo().d.fills).toMatchObject([{ price: 80 }]);
});

test.each([true, false])('the user is notified of a fill only if the diary was saved: %s', async (written) => {
  const { paper, quote } = await opened();
  const { store } = await import('../../foundation/store');
  vi.spyOn(store, 'written').mockResolvedValue(written);
  vi.mocked(toast).mockClear();
  placeMarketOrder(paper.demo(), 'buy', 1, 100, { type: 'limit', price: 90 });
  quote(80);
  expect([paper.demo().d.fills.length, vi.mocked(toast).mock.calls]).toEqual([1, []]);
  await vi.advanceTimersByTimeAsync(0);
  expect(toast).toHaveBeenCalledTimes(written ? 1 : 0);
});

test('a cancelled order is saved at once, before another tab can fill it', async () => {
  const { paper } = await opened();
  const { store } = await import('../../foundation/store');
  const { order } = placeMarketOrder(paper.demo(), 'buy', 1, 100, { type: 'limit', price: 90 });
  const written = vi.spyOn(store, 'written').mockResolvedValue(true);
  paper.demo().cancel(order?.id ?? '');
  expect([paper.demo().openOrders(), written.mock.calls]).toEqual([[], [[]]]);
});

test('the user is notified when a pending order is cancelled for lack of funds', async () => {
  const { paper, quote } = await opened();
  vi.mocked(toast).mockClear();
  for (const type of ['limit', 'market'] as const) placeMarketOrder(paper.demo(), 'buy', 6, 100, { type, price: 90 });
  quote(90);
  await vi.advanceTimersByTimeAsync(0);
  expect(paper.demo().openOrders()).toEqual([]);
  expect(vi.mocked(toast).mock.lastCall?.slice(0, 2)).toEqual([
    expect.stringMatching(/^Купить лимит 6 .* · Недостаточно средств: нужно 540,54/),
    'err',
  ]);
});

test('the demo account is always that of the current diary, and its instruments are polled after their chart has closed', async () => {
  const { app, paper, settings } = await opened();
  const { startPollingMarket } = await import('../../app/quotes/watched-markets');
  Object.assign(settings ?? {}, { paper: { cash: '700', funded: true, pos: {}, orders: [] } });
  const closeChart = startPollingMarket(INSTRUMENT_KEY);
  for (const key of [INSTRUMENT_KEY, 'tv:NASDAQ:AAPL']) placeMarketOrder(paper.demo(), 'buy', 1, 100, { key });
  paper.watch();
  closeChart();
  expect(paper.demo().summary()).toMatchObject({ start: 700, used: 200 });
  expect({ ...app.watch }).toEqual({ [INSTRUMENT_KEY]: 'ex', 'NASDAQ:AAPL': 'tv' });
});

test('no order is filled at an old price after price updates have stopped', async () => {
  const { paper, quote } = await opened();
  const { TradingService } = await import('./trading-service');
  const context = { account: paper.demo, key: () => 'x:A', title: () => 'A', price: () => 100 };
  const tradingService = new TradingService({ ...context, current: () => false });
  quote(50);
  expect([
    tradingService.placeOrder({ side: 'buy', qty: 1 }).error,
    tradingService.getTradablePrice('x:A'),
    tradingService.getTradablePrice(INSTRUMENT_KEY),
  ]).toEqual(['Нет текущей цены', null, 50]);
  vi.advanceTimersByTime(HOUR);
  expect([
    new TradingService(context).placeOrder({ side: 'buy', qty: 1 }).ok,
    tradingService.getTradablePrice(INSTRUMENT_KEY),
  ]).toEqual([true, null]);
});

test('a liquidation in cross mode closes the positions of all instruments at once', async () => {
  const { app, paper, quote } = await opened();
  const account = paper.demo();
  account.setMargin(10, 'cross');
  for (const key of [OTHER, INSTRUMENT_KEY]) placeMarketOrder(account, 'buy', 40, 100, { key });
  vi.advanceTimersByTime(1000);
  app.quotes[OTHER] = { p: 95, ts: Date.now() };
  quote(100);
  expect(account.positions()).toHaveLength(2);
  paper.feed(INSTRUMENT_KEY, 60);
  expect([account.positions(), account.d.cash]).toEqual([[], 0]);
});

test('until the first price after the start of the app, a position is valued at its last known price', async () => {
  const { paper, quote } = await opened();
  const account = paper.demo();
  account.setMargin(10, 'cross');
  for (const key of [OTHER, INSTRUMENT_KEY]) placeMarketOrder(account, 'buy', 40, 100, { key });
  const { store } = await import('../../foundation/store');
  vi.mocked(store.loadAux).mockReturnValue({ [OTHER]: { p: 120, ts: Date.now() } });
  vi.advanceTimersByTime(1000);
  quote(70);
  expect(account.positions()).toHaveLength(2);
});

test("another instrument's price isn't written in the format of the chart", async () => {
  const { paper } = await opened();
  const { TradingService } = await import('./trading-service');
  const tradingService = new TradingService({
    account: paper.demo,
    key: () => 'tv:SBER',
    title: () => '',
    fmt: (p) => `${p.toFixed(2)} ₽`,
  });
  const texts = ['tv:SBER', 'tv:SAP', INSTRUMENT_KEY].map((key) =>
    tradingService.formatPriceOfInstrument(key, 0.00001234),
  );
  expect(texts).toEqual(['0.00 ₽', '0,00001234', '0,00001234\u00a0$']);
});

test('a new replay account starts with the settings of the last one', async () => {
  const { paper } = await opened();
  const { store } = await import('../../foundation/store');
  vi.mocked(store.saveAux).mockImplementation((_, kept) => Boolean(vi.mocked(store.loadAux).mockReturnValue(kept)));
  expect(paper.session().funded()).toBe(false);
  paper.session(5000).setMargin(10, 'cross');
  expect(paper.session().d).toMatchObject({ cash: 5000, lev: 10, mode: 'cross', moves: [{ kind: 'fund', v: 5000 }] });
  expect(paper.session(0).d).toMatchObject({ funded: false, lev: 10 });
  const account = paper.session(5000);
  account.d.cash += 1000;
  account.deposit(-1000);
  expect(paper.session().d).toMatchObject({ cash: 5000 });
});

const day = (n: number, hour = 0): number => Date.UTC(2026, 2, n, hour);

test.each([
  ['it was split', 'nothing happens', 100, [[day(4), 10] as const], { qty: 5, avg: 100 }, [0, 100]],
  ['it has fallen', 'the stop loss fills', 130, [], { qty: 0 }, [1, 130]],
  ['nobody has told its split yet', 'it waits', 98, [], { qty: 0.5, avg: 1000 }, [0, null]],
])('when a share costs far less in the morning since %s, %s', async (_, __, price, splits, position, after) => {
  const { app, QZ, paper } = await opened();
  const { candleArchive } = await import('../../market/archive/device-archive');
  const { candles } = await import('../../market/candles');
  const key = 'tv:NASDAQ:AAPL';
  const quote = (p: number): void => {
    Object.assign(app.tvq, { 'NASDAQ:AAPL': { p, ts: Date.now(), tradedAt: Date.now(), cur: 'USD' } });
    QZ.emit('quotes');
  };
  const store = (n: number, p: number): void => {
    candleArchive.mergeRows(key, '1D', [[day(n), p, p, p, p, 1]]);
    Object.assign(candleArchive.getSeries(key, '1D'), { sync: Date.now(), splits: n > 3 ? splits : [] });
  };
  const sync = vi.spyOn(candles, 'sync').mockResolvedValue(0);
  vi.setSystemTime(day(3, 20));
  quote(1000);
  placeMarketOrder(paper.demo(), 'buy', 0.5, 1000, { key, sl: 900 });
  quote(1001);
  expect([paper.shares(), paper.livePrice(key)]).toEqual([['NASDAQ:AAPL'], 1001]);
  store(3, 1000);

  vi.setSystemTime(day(4, 4));
  quote(price);
  expect([paper.demo().d.fills.length, paper.livePrice(key)]).toEqual([1, null]);
  expect(sync).toHaveBeenCalledWith({ only: key, force: true });
  store(4, price);
  QZ.emit('candles');
  expect(paper.demo().d.pos[key]).toMatchObject(position);
  expect([paper.demo().d.fills.length - 1, paper.livePrice(key)]).toEqual(after);
});

test.each([
  ['no exchange trades it any more', [null], ['okx'], [97]],
  ['one still quotes it', [null, 3], [], []],
  ['most exchanges are silent', [], ['binance', 'okx', 'bybit', 'gate', 'htx'], []],
])('closing a position whose prices have stopped, where %s', async (_, prices, failures, closedAt) => {
  const { app, paper, quote } = await opened();
  const { store } = await import('../../foundation/store');
  const { ex } = await import('../../market/ex');
  const { TradingService } = await import('./trading-service');
  const kept = new Map<string, unknown>();
  vi.mocked(store.saveAux).mockImplementation((name, value) => Boolean(kept.set(name, value)));
  vi.mocked(store.loadAux).mockImplementation((name) => (kept.get(name) ?? null) as never);
  vi.spyOn(ex, 'listings').mockResolvedValue({ listings: prices.map((p) => ({ p })), failures } as never);
  vi.mocked(askToConfirm).mockReset().mockResolvedValue(true);
  placeMarketOrder(paper.demo(), 'buy', 1, 100, { title: 'XEM' });
  quote(97);
  vi.advanceTimersByTime(3 * HOUR);
  delete app.quotes[INSTRUMENT_KEY];
  const tradingService = new TradingService({
    account: paper.demo,
    key: () => 'aggregate:ETHUSDT',
    title: () => 'ETH',
  });
  await tradingService.close(INSTRUMENT_KEY, () => {});
  await vi.advanceTimersByTimeAsync(0);
  expect(paper.demo().d.fills.flatMap(({ side, price }) => (side === 'sell' ? [price] : []))).toEqual(closedAt);
  const asked = expect.stringMatching(/^XEM: цены.* больше нет.* 97,00\s\$, /);
  expect(vi.mocked(askToConfirm).mock.calls.map(([, text]) => text)).toEqual(closedAt.map(() => asked));
});

const told = (p: number) => ({ 'CME:BTC1!': { p, ts: Date.now(), tradedAt: Date.now(), cur: 'USD' } }) as never;

test('an instrument that is polled rarely is traded at a price requested after the click, and not at all without a response', async () => {
  const { app, paper } = await opened();
  const { TradingService } = await import('./trading-service');
  const { getTradablePrice } = await import('./prices');
  const { tv } = await import('../../market/shares/tv');
  const key = 'tv:CME:BTC1!';
  Object.assign(app.tvq, told(100));
  const quotes = vi.spyOn(tv, 'quotes').mockResolvedValueOnce(told(110)).mockResolvedValue({});
  const tradingService = new TradingService({
    account: paper.demo,
    key: () => key,
    title: () => 'Bitcoin',
    price: () => getTradablePrice(key),
  });
  const buy = (): Promise<void> =>
    tradingService.trade(key, () => void tradingService.placeOrder({ side: 'buy', type: 'market', qty: 1 }));
  await Promise.all([buy(), buy()]);
  await buy();
  expect(quotes).toHaveBeenCalledTimes(2);
  expect(paper.demo().d.fills).toMatchObject([{ price: 110 }]);

  // A new price is also requested when a pending order is dragged. At the old price of 110 this order would be filled
  // at once; at the new price of 120 it stays open.
  const { moveOrderToPrice } = await import('../chart/bound-orders');
  const { order } = tradingService.placeOrder({ side: 'buy', type: 'limit', qty: 1, price: 90 });
  if (!order) throw new Error('no order');
  quotes.mockResolvedValueOnce(told(120));
  moveOrderToPrice(tradingService, undefined, order, 115);
  await vi.advanceTimersByTimeAsync(0);
  expect([order.price, order.status]).toEqual([115, 'open']);
});
