// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { i18n } from '../../foundation/i18n';
import { HOUR } from '../../foundation/time/durations';
import '../paper';
import { openChart, openMarket, settle } from '../replay/fixture';
import { Trader } from './trader';

afterEach(() => {
  i18n.set('ru');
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

it('a price that was typed in one language is no price in another, where the text may be a thousand times more', async () => {
  openMarket();
  const widget = await openChart('1h');
  const trader = new Trader(widget, () => {});
  trader.write('tp', 1.234);
  i18n.set('de');
  expect([trader.typed('tp'), trader.state.tp]).toEqual([null, '']);
  widget.destroy();
});
