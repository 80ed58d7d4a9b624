// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { views } from '../../app/views';
import { cacheMarketDataset } from '../../market/datasets/dataset-cache';
import type { DayValue } from '../../market/datasets/types';
import { MarketPageSession } from './kit/page-session';
import './capitalisation';
import './fear-and-greed';

vi.mock('../../foundation/net', () => ({ net: { json: () => Promise.reject(new Error('no connection')) } }));

it.each([
  ['mk-fng', 'Минимум 50 · 10 дек', 'Максимум 90 · 20.12.2025'],
  ['mk-mcap', 'Максимум 90,0 млрд $ · 20.12.2025'],
] as const)('%s says in which year the history had its highest value', (id, ...expectedTexts) => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00') });
  vi.spyOn(MarketPageSession.prototype, 'getOrCreateChart').mockReturnValue({ set() {} } as never);
  const history: DayValue[] = [
    ['2025-12-20', 90],
    ['2026-12-10', 50],
  ];
  for (const dataset of ['fng', 'mcap'] as const) cacheMarketDataset(dataset, { at: Date.now(), data: { history } });
  const host = document.createElement('div');
  views[id]?.render(host);
  const text = host.querySelector('.mk-facts')?.textContent?.replaceAll('\u00a0', ' ');
  for (const expected of expectedTexts) expect(text).toContain(expected);
});
