// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { QZ } from '../../foundation/qz';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { getRealTimePriceFeed } from '../../market/ticks/real-time-price';
import { mountAssetBody } from './asset-body';
import { createPriceRenderer, findHeldAssetRow, getLatestDollarPrice } from './asset-price';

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

it('a share quoted in rubles has the change of its ruble price if amounts are shown in rubles', () => {
  vi.useFakeTimers({ now: Date.parse('2024-03-12T12:00Z') });
  const share = createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', logo: 'sber' });
  const ops = [createOperation('2024-03-10', 'deposit', { asset: 'SBER', qty: 1, price: 3.75 })];
  const doc = createDiary({ assets: [share], ops, days: [createClosedDay('2024-03-11', { SBER: 3.75 }, { fx: 80 })] });
  Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 79, ts: Date.now() }, curList: ['RUB', 'USD'] });
  engine.set(doc);
  const show = (price: number, displayCur = 'RUB') => {
    doc.settings.displayCur = displayCur;
    app.live = engine.liveView({ SBER: { p: price } });
    return createPriceRenderer(share, findHeldAssetRow(share));
  };
  const change = (render: ReturnType<typeof show>, price: number) => /[+−][\d,]+%/.exec(String(render(price)))?.[0];
  expect([change(show(297 / 79, 'USD'), 297 / 79), change(show(297 / 79), 297 / 79)]).toEqual(['+0,25%', '−1,00%']);
  // A new exchange rate changes the dollar price in an open sheet, but not the ruble price.
  const opened = show(297 / 79);
  Object.assign(doc.settings, { fxCbr: { value: 75, ts: Date.now() } });
  show(297 / 75);
  expect(change(opened, 297 / 75)).toBe('−1,00%');
  Object.assign(doc.settings, { fxCbr: { value: 79, ts: Date.now() } });
  // Without a quote, the price is the one that the portfolio's value contains: still 300 rubles.
  app.live = engine.liveView({});
  expect(getLatestDollarPrice(share, null)).toBeCloseTo(300 / 79);
  vi.useRealTimers();
});

it('the exchanges that list an asset are shown once there is a connection again', async () => {
  const listings = [{ ex: 'okx', included: true }];
  vi.spyOn(ex, 'where')
    .mockRejectedValueOnce(new Error('no connection'))
    .mockResolvedValue({ listings } as never);
  engine.set(createDiary());
  const host = document.body.appendChild(document.createElement('div'));
  const body = mountAssetBody(host, 'BTC', null, { chart: false, watch: false });
  await vi.waitFor(() => expect(host.textContent).toContain('Проверяем биржи…'));
  QZ.emit('server:conn', true);
  await vi.waitFor(() => expect(host.textContent).toContain('OKX'));
  body.destroy();
});
