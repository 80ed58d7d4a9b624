// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { cbr } from '../../market/rates/cbr';
import { state } from '../state';
import { openOfficialDollarRateHistory } from './official-rate-sheet';

/** Returns the text of a part of the sheet that was opened last. */
const readPart = (part: string) => [...document.querySelectorAll(part)].at(-1)?.textContent;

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

it('the sheet says that the bank doesn’t respond, and loads the chart once there is a connection again', async () => {
  state.cbrq = null;
  vi.setSystemTime(new Date('2026-12-12T12:00'));
  vi.spyOn(cbr, 'quote').mockRejectedValue(new Error('no connection'));
  vi.spyOn(cbr, 'dynamic').mockRejectedValueOnce(new Error('no connection')).mockResolvedValue([]);
  openOfficialDollarRateHistory();
  await vi.advanceTimersByTimeAsync(10);
  emit('live', null);
  expect(readPart('.quote-head')).toContain('ЦБ РФ недоступен');
  emit('server:conn', true);
  await vi.advanceTimersByTimeAsync(10);
  expect(readPart('.chart-note')).toContain('Официальные курсы');
});
