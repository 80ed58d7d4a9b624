// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { QZ } from '../../foundation/qz';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { getRealTimePriceFeed } from '../../market/ticks/real-time-price';
import { mountAssetBody } from './asset-body';

it('the asset sheet shows the price and change of the chart’s real-time feed, and the last quote when that feed stops', () => {
  vi.useFakeTimers({ now: Date.parse('2024-03-12T12:00Z') });
  vi.spyOn(ex, 'where').mockRejectedValue(new Error('silent'));
  const ops = [createOperation('2024-03-10', 'deposit', { asset: 'BTC', qty: 1, price: 150 })];
  engine.set(createDiary({ ops, days: [createClosedDay('2024-03-11', { BTC: 160 })] }));
  const asset = engine.asset('BTC');
  if (!asset) throw new Error('no coin');
  Object.assign(app.prices, { BTC: { p: 200, ts: Date.now() } });
  app.live = engine.liveView(app.prices);
  const host = document.body.appendChild(document.createElement('div'));
  const body = mountAssetBody(host, 'BTC', null, { chart: false, watch: false });
  const shown = () => ['.fig', '.pill'].map((part) => host.querySelector(`.asset-price ${part}`)?.textContent);
  expect(shown()).toEqual(['200,00\u00a0$', '+25,00%']);

  const market = ex.parse(engine.mk(asset) ?? '');
  getRealTimePriceFeed(candles.instrument(market.ex, market.sym)).updateFromQuote({ p: 205, ts: Date.now() });
  expect(shown()).toEqual(['205,00\u00a0$', '+28,13%']);
  vi.advanceTimersByTime(120_000);
  QZ.emit('live', app.live);
  expect(shown()).toEqual(['200,00\u00a0$', '+25,00%']);
  body.destroy();
  vi.useRealTimers();
});
