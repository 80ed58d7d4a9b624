/**
 * Creates a chart with 100 candles for tests of the drawing editor, without a page. Candle i is at x = 10 i − 5, and a
 * price v at y = 500 − v.
 */
import { vi } from 'vitest';
import { engine } from '../../../diary/engine';
import type { Settings } from '../../../diary/settings';
import { store } from '../../../foundation/store';
import { DAY } from '../../../foundation/time/durations';
import type { Candle, Chart, ChartLayout, Point } from '../../model/types';
import type { TimePricePoint } from '../geometry/coordinates';
import { DrawingEditor } from './drawing-editor';

export const KEY = 'aggregate:BTCUSDT';
export const START = Date.UTC(2024, 0, 1);

export function createPoint(day: number, price: number): TimePricePoint {
  return { t: START + day * DAY, v: price };
}

export function getScreenPoint(day: number, price: number): Point {
  return { x: 10 * day - 5, y: 500 - price };
}

export function createCandle(openTime: number): Candle {
  return { t: openTime, o: 240, h: 300, l: 200, c: 260 };
}

export function openTestDiary(): Settings {
  vi.spyOn(store, 'save').mockReturnValue();
  return engine.set(engine.newDb()).settings;
}

export function createTestEditor(key = KEY, tfMs = DAY): DrawingEditor {
  const candles = Array.from({ length: 100 }, (_, at) => createCandle(START + at * tfMs));
  const vp = { right: 100, bars: 100 };
  const layout: Partial<ChartLayout> = {
    padL: 0,
    padT: 0,
    plotW: 1000,
    plotH: 500,
    slot: 10,
    lo: 0,
    hi: 500,
    X: (index) => 1000 - (vp.right - index + 0.5) * 10,
    Y: (v) => 500 - v,
  };
  const ctx = { save() {}, restore() {}, measureText: (text: string) => ({ width: 6 * text.length }) };
  const chart = {
    type: 'candles',
    data: { tfMs },
    vp,
    layout,
    points: () => candles,
    draw() {},
    canvas: { getContext: () => ctx },
  };
  const host = { key, title: 'BTC', activate() {}, studyCount: () => 0, openStudies() {}, refreshStudies() {} };
  return new DrawingEditor(chart as unknown as Chart, host);
}
