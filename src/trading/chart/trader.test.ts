// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { HOUR } from '../../foundation/time/durations';
import '../paper';
import { openChart, openMarket, settle } from '../replay/fixture';
import { Trader } from './trader';

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('after an hour without prices nothing is bought until they come again', async () => {
  const toasts = openMarket();
  const widget = await openChart('1h');
  const trader = new Trader(widget, () => {});
  trader.account.fund(1000);
  await settle(HOUR);
  trader.place({ side: 'buy' });
  expect([trader.account.d.fills, toasts]).toEqual([[], ['Нет текущей цены']]);
  app.quotes[trader.key] = { p: 90, ts: Date.now() };
  widget.live();
  trader.place({ side: 'buy' });
  expect(trader.account.d.fills).toMatchObject([{ side: 'buy', price: 90 }]);
  widget.destroy();
});
