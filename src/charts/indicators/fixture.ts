/** Creates random candles, a new diary and a chart without a canvas for tests of indicators. */
import { vi } from 'vitest';
import { engine } from '../../diary/engine';
import { store } from '../../foundation/store';
import { HOUR } from '../../foundation/time/durations';
import type { SettingsRecord } from '../model/chart-settings';
import type { Candle, Chart } from '../model/types';
import type { ChartStudyState } from './types';

/** Creates hourly candles with random prices, the same at every call. */
export function createRandomCandles(count: number): Candle[] {
  let seed = 7;
  const chance = (): number => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
  let c = 100;
  return Array.from({ length: count }, (_, index) => {
    const o = c;
    c = o * (1 + (chance() - 0.5) * 0.04);
    const [h, l] = [Math.max(o, c) * (1 + chance() / 100), Math.min(o, c) * (1 - chance() / 100)];
    return { t: Date.UTC(2026, 0, 1) + index * HOUR, o, h, l, c, v: 10 + chance() * 1000 };
  });
}

/** Opens a new diary with these settings; `saves` is the spy that counts its saves. */
export function openTestDiary(settingsToAdd: SettingsRecord = {}) {
  const diary = engine.newDb();
  Object.assign(diary.settings, settingsToAdd);
  const { settings } = engine.set(diary);
  return { settings, saves: vi.spyOn(store, 'save').mockReturnValue().mockClear() };
}

export function createStudyHost(chart: Partial<Chart> = {}): ChartStudyState {
  return {
    chart: { data: { tfMs: HOUR }, draw() {}, render() {}, ...chart } as Chart,
    key: 'aggregate:BTCUSDT',
    cache: null,
    eventData: {},
    eventVersion: 0,
    eventRequest: null,
    paneScales: new Map(),
  };
}
