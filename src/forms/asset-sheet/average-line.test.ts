// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { ex } from '../../market/ex';
import { mountAssetBody } from './asset-body';
import { createAssetChart } from './asset-chart';

vi.mock('./asset-chart', () => ({
  createAssetChart: vi.fn<() => object>(() => ({ live() {}, destroy() {}, refreshLines: vi.fn<() => void>() })),
}));

it('changing the average price by hand moves its line in the chart of the same sheet', () => {
  vi.spyOn(ex, 'where').mockRejectedValue(new Error('silent'));
  vi.spyOn(app, 'afterDataChange').mockResolvedValue(true);
  engine.set(createDiary({ ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 100 })] }));
  app.live = engine.liveView({ BTC: { p: 200 } });
  const host = document.body.appendChild(document.createElement('div'));
  const body = mountAssetBody(host, 'BTC', null, { watch: false });
  host.querySelector<HTMLElement>('[data-entry]')?.click();
  const field = document.querySelector<HTMLInputElement>('.confirm-sheet input');
  if (!field) throw new Error('no field');
  field.value = '150';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  document.querySelector<HTMLElement>('.confirm-sheet .btn.primary')?.click();
  expect(engine.avgPrice('BTC')).toBe(150);
  expect(vi.mocked(createAssetChart).mock.results[0]?.value.refreshLines).toHaveBeenCalledTimes(1);
  body.destroy();
});
