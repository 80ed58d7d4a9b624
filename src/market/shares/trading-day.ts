/**
 * Finds the trading day of Yahoo Finance's daily candles. The candle of a finished day has the time of the opening, and
 * the candle of the current day has the time of the last trade. So only the date can be used.
 */
import { getValueAtPath } from '../../foundation/type-guards';
import { parseText } from '../exchanges/adapters/adapter';

/**
 * Returns a function that converts a time to the date in the exchange's time zone. The date is returned as its midnight
 * in UTC.
 */
export function createExchangeLocalDateConverter(yahooChart: unknown): (t: number) => number {
  const timeZone = parseText(getValueAtPath(yahooChart, 'meta', 'exchangeTimezoneName')) || 'UTC';
  const calendar = new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: 'numeric', day: 'numeric' });
  return (t) => {
    const [month = 1, day, year = 1970] = calendar.format(t).split('/').map(Number);
    return Date.UTC(year, month - 1, day);
  };
}
