// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createDiary } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { SECOND } from '../../foundation/time/durations';
import { updateLiquidationFilterWithoutSaving } from '../../market/liquidations/filter';
import { MarketPageSession } from '../markets/kit/page-session';
import { LiquidationChart } from './liquidation-chart';

/** Answers with the requested period and width of the columns, and without any liquidations. */
async function answer(_: string, path: string): Promise<object> {
  return Object.fromEntries([...new URLSearchParams(path.split('?')[1])].map(([key, value]) => [key, Number(value)]));
}

it('columns that couldn’t be loaded after zooming out are requested again until they arrive', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00') });
  const request = vi.fn<typeof answer>(answer);
  Object.assign(QZ, { server: { request } });
  engine.set(createDiary());
  updateLiquidationFilterWithoutSaving({ chart: '8760' });
  const chart = { set() {}, render() {}, setLoading() {}, vp: null };
  vi.spyOn(MarketPageSession.prototype, 'getOrCreateChart').mockReturnValue(chart as never);
  const card = document.createElement('section');
  const liquidations = new LiquidationChart(new MarketPageSession(card), card);
  liquidations.showRange();
  await vi.advanceTimersByTimeAsync(SECOND);
  const zoom = async (name: string): Promise<void> => {
    for (let i = 0; i < 5; i++) card.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click();
    await vi.advanceTimersByTimeAsync(SECOND);
  };
  await zoom('Увеличить');
  request.mockClear();
  request.mockRejectedValue(new Error('no connection'));
  await zoom('Уменьшить');
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  request.mockImplementation(answer);
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  expect(request).toHaveBeenCalledTimes(3);
});
