// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { candles } from '../../../market/candles';
import { ChartExchangeSelection } from './chart-price-source';
import { openExchangeMenu } from './exchange-menu';

test('without a connection the menu of exchanges doesn’t claim that no other exchange lists the pair', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no line')));
  const source = new ChartExchangeSelection(candles.instrument('mexc', 'BTCUSDT'), () => {});
  const menu = openExchangeMenu({ source, setVenue() {} }, document.body.appendChild(document.createElement('button')));
  await expect.poll(() => menu?.textContent, { timeout: 15_000 }).toContain('Не удалось проверить список бирж');
});
