// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { diary } from '../../diary/fixture';
import { QZ } from '../../foundation/qz';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { runningPrice } from '../../market/ticks/running-price';
import { assetBody } from './body';

it('the price beside a chart is the one that the chart shows, and the last quote once that stands still', () => {
  vi.useFakeTimers();
  vi.spyOn(ex, 'where').mockRejectedValue(new Error('silent'));
  engine.set(diary());
  const asset = engine.asset('BTC');
  if (!asset) throw new Error('no coin');
  Object.assign(app.prices, { BTC: { p: 200, ts: Date.now() } });
  app.live = engine.liveView(app.prices);
  const host = document.body.appendChild(document.createElement('div'));
  const body = assetBody(host, 'BTC', null, { chart: false, watch: false });
  const shown = () => host.querySelector('.asset-price .fig')?.textContent;
  expect(shown()).toBe('200,00\u00a0$');

  const market = ex.parse(engine.mk(asset) ?? '');
  runningPrice(candles.instrument(market.ex, market.sym)).quoted({ p: 205, ts: Date.now() });
  expect(shown()).toBe('205,00\u00a0$');
  vi.advanceTimersByTime(120_000);
  QZ.emit('live', app.live);
  expect(shown()).toBe('200,00\u00a0$');
  body.destroy();
  vi.useRealTimers();
});
