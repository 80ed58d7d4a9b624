// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { i18n } from '../../foundation/i18n';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { tv } from '../../market/shares/tv';
import type { TradingViewQuote } from '../../market/types';
import '../paper';
import { createFundedAccount, placeMarketOrder } from '../account/fixture';
import { openChart, mockMarket, advanceTime } from '../replay/fixture';
import { moveOrderToPrice, syncOrdersWithDrawnLines } from './bound-orders';
import { ChartTradingService } from './chart-trading-service';

afterEach(() => {
  i18n.set('ru');
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('after an hour without prices, orders are rejected until a new price arrives', async () => {
  const toasts = mockMarket();
  const widget = await openChart('1h');
  const tradingService = new ChartTradingService(widget, () => {});
  tradingService.account.fund(1000);
  await advanceTime(HOUR);
  tradingService.place({ side: 'buy' });
  expect([tradingService.account.d.fills, toasts]).toEqual([[], ['Нет текущей цены']]);
  app.quotes[tradingService.key] = { p: 90, ts: Date.now() };
  widget.live();
  tradingService.place({ side: 'buy' });
  expect(tradingService.account.d.fills).toMatchObject([{ side: 'buy', price: 90 }]);
  widget.destroy();
});

/** Buys a share whose market is closed, with the last price 100. */
function buyShare() {
  const account = createFundedAccount(1000);
  const key = 'tv:NASDAQ:AAPL';
  placeMarketOrder(account, 'buy', 1, 100, { key });
  const context = { account: () => account, key: () => key, title: () => key, price: () => 100, current: () => false };
  const widget = { tradeCtx: () => context, refreshLines() {}, opts: {} } as never;
  return { account, tradingService: new ChartTradingService(widget, () => {}) };
}

it('an order follows its line as soon as the connection is back, if the line was moved without one', async () => {
  mockMarket();
  const quotes = vi.spyOn(tv, 'quotes').mockResolvedValue({});
  const { account, tradingService } = buyShare();
  tradingService.bracket('sl', 90, 'line');
  const sync = (): void =>
    syncOrdersWithDrawnLines(tradingService, { find: () => ({ id: 'line', a: { t: 0, v: 95 } }) } as never);
  sync();
  await advanceTime(0);
  expect(account.openOrders()).toMatchObject([{ price: 90 }]);
  quotes.mockResolvedValue({ other: { p: 1 } as TradingViewQuote });
  await advanceTime(MINUTE);
  sync();
  await advanceTime(0);
  expect(account.openOrders()).toMatchObject([{ price: 95 }]);
});

it('while the market of a share is closed, a stop loss must be on the correct side of the last price', async () => {
  const toasts = mockMarket();
  vi.spyOn(tv, 'quotes').mockResolvedValue({ other: { p: 1 } as TradingViewQuote });
  const { account, tradingService } = buyShare();
  const stop = (): unknown => account.openOrders().map(({ price }) => price);
  tradingService.bracket('sl', 101);
  expect([stop(), toasts]).toEqual([[], ['Стоп-лосс должен быть по другую сторону цены']]);
  tradingService.bracket('sl', 90);
  const [order] = account.openOrders();
  for (const price of [102, 95]) {
    if (order) moveOrderToPrice(tradingService, undefined, order, price);
    await advanceTime(0);
  }
  expect([stop(), toasts.filter((text) => text.startsWith('Стоп-лосс должен'))]).toEqual([
    [95],
    [toasts[0], toasts[0]],
  ]);
});

it('the price field of the trading window keeps the exact price of a very cheap coin', async () => {
  mockMarket();
  const widget = await openChart('1h');
  const tradingService = new ChartTradingService(widget, () => {});
  for (const price of [0.000004497, 0.00001234, 1.5]) {
    tradingService.writeDraftField('price', price);
    expect(tradingService.parseDraftField('price')).toBe(price);
  }
  widget.destroy();
});

it('a typed price is discarded when the language changes, since its separator could mean thousands in the new one', async () => {
  mockMarket();
  const widget = await openChart('1h');
  const tradingService = new ChartTradingService(widget, () => {});
  tradingService.writeDraftField('tp', 1.234);
  i18n.set('de');
  expect([tradingService.parseDraftField('tp'), tradingService.state.tp]).toEqual([null, '']);
  widget.destroy();
});
