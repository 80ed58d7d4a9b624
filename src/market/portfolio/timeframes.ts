/**
 * The timeframes of the portfolio's chart. Its daily candles begin at midnight in the device's time zone, while those
 * of crypto exchanges begin at midnight in UTC.
 */
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { i18n } from '../../foundation/i18n';
import { formatIsoDay, getStartOfDay } from '../../foundation/time/days';

export type PortfolioTimeframe = '1m' | '5m' | '15m' | '1h' | '4h' | '1D';

export interface PortfolioTimeframeSpec {
  ms: number;
  /**
   * The minute candles from which the timeframe is built. Missing for timeframes that are built from the stored hourly
   * prices.
   */
  fine?: '1m' | '5m' | '15m';
  /**
   * The number of candles that a chart loads at a time. Missing for timeframes whose whole history is loaded at once.
   */
  piece?: number;
}

export const PORTFOLIO_TIMEFRAMES: Readonly<Record<PortfolioTimeframe, PortfolioTimeframeSpec>> = {
  '1m': { ms: MINUTE, fine: '1m', piece: 720 },
  '5m': { ms: 5 * MINUTE, fine: '5m', piece: 576 },
  '15m': { ms: 15 * MINUTE, fine: '15m', piece: 480 },
  '1h': { ms: HOUR },
  '4h': { ms: 4 * HOUR },
  '1D': { ms: DAY },
};

export const PORTFOLIO_TIMEFRAME_LIST: readonly PortfolioTimeframe[] = ['1m', '5m', '15m', '1h', '4h', '1D'];

/** Not translated: short units that follow a number, as in "15m". */
const UNITS = {
  en: { m: 'm', h: 'h', D: 'D' },
  ru: { m: 'м', h: 'ч', D: 'Д' },
  zh: { m: '分', h: '时', D: '日' },
} as const;

/** Returns the short name of a timeframe, such as "15m". It is translated into Russian and Chinese only. */
export function getPortfolioTimeframeLabel(tf: PortfolioTimeframe): string {
  const units = UNITS[i18n.base()];
  return tf.replace(/[mhD]/, (unit) => units[unit as keyof typeof units]);
}

/** Returns the start of the candle that contains a moment. */
export function getPortfolioCandleStart(t: number, tf: PortfolioTimeframe): number {
  const { ms } = PORTFOLIO_TIMEFRAMES[tf];
  if (ms <= HOUR) return Math.floor(t / ms) * ms;
  const midnight = getStartOfDay(formatIsoDay(new Date(t)));
  return tf === '1D' ? midnight : midnight + Math.floor((t - midnight) / ms) * ms;
}
