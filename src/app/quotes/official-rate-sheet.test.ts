// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { cbr } from '../../market/rates/cbr';
import { state } from '../state';
import { openOfficialDollarRateHistory } from './official-rate-sheet';

it('the chart of the official rate is loaded again when the bank has set the next day’s rate', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00') });
  const plotted: unknown[] = [];
  const chart = {
    set: ({ series: [line] }: { series: unknown[] }) => line && plotted.push(line),
    setLoading() {},
    destroy() {},
  };
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  QZ.charts = { create: () => chart } as never;
  const request = vi.spyOn(cbr, 'dynamic');
  for (const date of ['2026-12-10', '2026-12-10', '2026-12-11']) {
    request.mockResolvedValue([{ d: date, v: 72 }]);
    state.cbrq = { v: 72, date, prev: null, prevDate: null, hist: null, ts: Date.now() };
    openOfficialDollarRateHistory();
    await vi.advanceTimersByTimeAsync(10);
  }
  expect([plotted.length, request.mock.calls.length]).toEqual([3, 2]);
});
