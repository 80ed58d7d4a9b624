// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { views } from '../../app/views';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { MINUTE } from '../../foundation/time/durations';
import { cacheMarketDataset } from '../../market/datasets/dataset-cache';
import { MarketPageSession } from './kit/page-session';
import './capitalisation';
import './markets';

const COINS = Array.from({ length: 10 }, (_, i) => ({ symbol: `c${i}`, current_price: 1, market_cap: 100 - i }));
const LIQUIDATIONS = { usd: 2e6, long: 1e6, short: 1e6 };

it.each([
  ['mk-mcap', 'Список монет сейчас недоступен', 'C9'],
  ['markets', 'Ликвидации', 'За сутки 2,00 млн $'],
] as const)('%s shows all its data soon after the connection is back', async (id, before, after) => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00') });
  vi.spyOn(MarketPageSession.prototype, 'getOrCreateChart').mockReturnValue({ set() {} } as never);
  const json = vi.spyOn(net, 'json').mockRejectedValue(new Error('no connection'));
  const request = vi.fn<() => Promise<unknown>>().mockRejectedValue(new Error('no connection'));
  Object.assign(QZ, { server: { enabled: () => true, request } });
  cacheMarketDataset('mcap', { at: Date.now(), data: {} });
  const host = document.createElement('div');
  const text = (): string => host.textContent.replaceAll('\u00a0', ' ');
  views[id]?.render(host);
  await vi.advanceTimersByTimeAsync(1000);
  expect(text()).toContain(before);
  expect(text()).not.toContain(after);
  json.mockResolvedValue(COINS);
  request.mockResolvedValue(LIQUIDATIONS);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(text()).toContain(after);
});

it('a list of coins from an earlier day says of which day it is', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00') });
  vi.spyOn(MarketPageSession.prototype, 'getOrCreateChart').mockReturnValue({ set() {} } as never);
  vi.spyOn(net, 'json').mockRejectedValue(new Error('no connection'));
  cacheMarketDataset('mcap', { at: Date.now(), data: {} });
  cacheMarketDataset('top100', { at: Date.parse('2026-12-07T19:03'), src: 'CoinGecko', rows: [] });
  const host = document.createElement('div');
  views['mk-mcap']?.render(host);
  expect(host.querySelector('#mk-top')?.textContent).toContain('обновлено 7 дек 19:03:00');
});
