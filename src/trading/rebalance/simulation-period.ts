/** The period of a simulation, which is limited to the time for which the server stores candles. */
import { addDays, getEndOfDay, getStartOfDay, getToday } from '../../foundation/time/days';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { EARLIEST_CANDLE_TIME } from '../../market/bars/timeframes';
import { REBALANCE_TIMEFRAMES } from './timeframes';
import type { RebalanceSettings } from './types';

type PeriodSettings = Pick<RebalanceSettings, 'tf' | 'from' | 'to'>;

export interface SimulationPeriod {
  from: number;
  to: number;
  /** Whether the period begins later than the user chose, because the server stores no older candles. */
  cut: boolean;
}

/**
 * Returns the period to simulate, in milliseconds since 1970. If no start is chosen, it begins 365 days before its end.
 * Any period begins later if the server stores no older candles.
 */
export function getSimulationPeriod(settings: PeriodSettings, now = Date.now()): SimulationPeriod {
  const { ms, keep } = REBALANCE_TIMEFRAMES[settings.tf];
  const to = settings.to ? Math.min(now, getEndOfDay(settings.to) - 1) : now;
  const requestedStart = Math.max(EARLIEST_CANDLE_TIME, settings.from ? getStartOfDay(settings.from) : to - 365 * DAY);
  const isShortened = keep > 0 && requestedStart < now - keep * DAY;
  const from = isShortened ? now - keep * DAY + MINUTE : requestedStart;
  return { from: from < to ? from : to - Math.max(50 * ms, DAY), to, cut: isShortened };
}

/**
 * The suggested simulation periods, each with its length in days and its name. They are grouped by the number of days
 * for which the server stores candles; 0 means that it stores all candles.
 */
const PRESETS_BY_STORED_DAYS = {
  7: [
    [1, '1 день'],
    [3, '3 дня'],
    [7, '7 дней'],
  ],
  400: [
    [7, '7 дней'],
    [30, '30 дней'],
    [90, '90 дней'],
    [365, '1 год'],
  ],
  0: [
    [90, '90 дней'],
    [365, '1 год'],
    [730, '2 года'],
    [1460, '4 года'],
  ],
} as const;

export function getPeriodPresets({ tf, from, to }: PeriodSettings): { days: number; label: string; on: boolean }[] {
  return PRESETS_BY_STORED_DAYS[REBALANCE_TIMEFRAMES[tf].keep].map(([days, label]) => ({
    days,
    label,
    on: !to && from === addDays(getToday(), -days),
  }));
}
