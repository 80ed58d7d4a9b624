/**
 * A chart and a simulated market for tests. All timeframes are made from the same one-minute candles, so their prices
 * agree.
 */
import { vi } from 'vitest';
import { openTestDiary, createRandomCandles } from '../../charts/indicators/fixture';
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartOptions } from '../../charts/widgets/asset/types';
import { store } from '../../foundation/store';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { captureToasts } from '../../foundation/ui/toasts-fixture';
import { aggregateCandles, toCandleRow } from '../../market/bars/candle-rows';
import type { ChartTimeframe } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import { ticks } from '../../market/ticks';
import type { Candle } from '../../market/types';

export const MARKET_START = Date.UTC(2026, 2, 2);
export const NOW = MARKET_START + 10 * DAY;

/** Reduces price movements, so that prices stay realistic over ten days. */
const reduceMovement = (price: number): number => 100 * (price / 100) ** 0.1;
const MINUTE_CANDLES = createRandomCandles((NOW - MARKET_START) / MINUTE).map(({ o, h, l, c }, i) =>
  toCandleRow({
    t: MARKET_START + i * MINUTE,
    o: reduceMovement(o),
    h: reduceMovement(h),
    l: reduceMovement(l),
    c: reduceMovement(c),
    v: 1,
  }),
);

export function createCandles(tf: ChartTimeframe, from = 0, to?: number | null): Candle[] {
  return aggregateCandles(MINUTE_CANDLES, tf).filter(({ t }) => t >= from && t < (to ?? Infinity));
}

/**
 * Stops the clock and replaces the data sources. Returns the list to which the messages shown to the user are added.
 */
export function mockMarket(settings: Record<string, unknown> = {}): string[] {
  vi.useFakeTimers({ now: NOW });
  openTestDiary(settings);
  const toasts = captureToasts();
  vi.spyOn(store, 'loadAux').mockReturnValue(null);
  vi.spyOn(store, 'saveAux').mockReturnValue(true);
  vi.spyOn(ticks, 'open').mockReturnValue({ close() {}, exchange: () => 'okx' });
  vi.spyOn(candles, 'rangeCached').mockReturnValue([]);
  vi.spyOn(candles, 'range').mockImplementation(async (_, tf, from, to) => createCandles(tf, from, to));
  vi.spyOn(candles, 'direct').mockImplementation(async (_, tf, from, to) =>
    tf === '1s' ? [] : createCandles(tf, from, to),
  );
  return toasts;
}

export const advanceTime = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

export async function openChart(tf: ChartTimeframe, options: Partial<AssetChartOptions> = {}): Promise<AssetChart> {
  const host = document.body.appendChild(document.createElement('div'));
  const widget = new AssetChart(host, { sym: 'BTCUSDT', tf, ...options });
  await advanceTime();
  return widget;
}
