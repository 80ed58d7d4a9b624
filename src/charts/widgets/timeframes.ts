/** Names and lengths of the timeframes and periods of charts. */
import { state } from '../../app/state';
import { i18n } from '../../foundation/i18n';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import type { ChartTimeframe } from '../../market/bars/timeframes';
import type { PortfolioTimeframe } from '../../market/portfolio/timeframes';
import { series } from '../../market/series';
import type { Timeframe } from '../../market/types';
import { getEndOfDay, getStartOfDay } from '../../foundation/time/days';

const YEAR = 365 * DAY;

/** The time range in milliseconds that is in view when a chart opens, by timeframe. */
export const VISIBLE_RANGES: Readonly<Record<ChartTimeframe, number>> = {
  '1s': 5 * MINUTE,
  '1m': 6 * HOUR,
  '5m': DAY,
  '15m': 3 * DAY,
  '30m': 5 * DAY,
  '1h': 10 * DAY,
  '4h': 45 * DAY,
  '1D': 182 * DAY,
  '1W': 3 * YEAR,
  M1: 8 * YEAR,
  Y1: 40 * YEAR,
};

/**
 * If a chart has received no live prices for this long, for example because the device slept or the page was hidden,
 * its last candle may lack its real high and low.
 */
export const MAX_PAUSE_OF_LIVE_PRICES = 5 * MINUTE;

/**
 * Not translated: the names of timeframes that the portfolio's chart doesn't have. All other languages use the English
 * ones.
 */
const TIMEFRAME_LABELS: Readonly<Record<Exclude<Timeframe, PortfolioTimeframe>, Record<'ru' | 'en' | 'zh', string>>> = {
  '1s': { ru: '1с', en: '1s', zh: '1秒' },
  '30m': { ru: '30м', en: '30m', zh: '30分' },
  '1W': { ru: '1Н', en: '1W', zh: '1周' },
  M1: { ru: '1М', en: '1M', zh: '1月' },
  M3: { ru: '3М', en: '3M', zh: '3月' },
  Y1: { ru: '1Г', en: '1Y', zh: '1年' },
  Y4: { ru: '4Г', en: '4Y', zh: '4年' },
};

/** Whether a value from the settings or from a caller is a key of the table. */
export function isKeyOf<Table extends object>(table: Table, code: unknown): code is keyof Table {
  return typeof code === 'string' && Object.hasOwn(table, code);
}

export function getChartTimeframeLabel(tf: Timeframe): string {
  return isKeyOf(TIMEFRAME_LABELS, tf) ? TIMEFRAME_LABELS[tf][i18n.base()] : series.tfLabel(tf);
}

/** The number of days in each period, and the timeframe in which a chart of this period opens. */
const PERIODS = {
  '1D': [1, '5m'],
  '1W': [7, '1h'],
  '1M': [30, '4h'],
  '3M': [91, '1D'],
  '6M': [182, '1D'],
  '1Y': [365, '1D'],
} as const;

export function getTimeframeForPeriod(period: string): PortfolioTimeframe {
  return isKeyOf(PERIODS, period) ? PERIODS[period][1] : '1D';
}

/**
 * Returns the start and the end of a period in milliseconds since 1970. Null means that the period has no start or no
 * end. "CUSTOM" stands for the dates in `custom`. Unknown codes mean all time.
 */
export function getPeriodBounds(
  range: string | null | undefined,
  custom = state.period,
): Record<'from' | 'to', number | null> {
  if (range !== 'CUSTOM')
    return { from: isKeyOf(PERIODS, range) ? Date.now() - PERIODS[range][0] * DAY : null, to: null };
  return { from: custom.from ? getStartOfDay(custom.from) : null, to: custom.to ? getEndOfDay(custom.to) : null };
}
