/**
 * Daily closing rates of a currency from Yahoo Finance, which the app uses as market rates. They also replace official
 * rates that a central bank doesn't provide.
 */
import { DAY, SECOND } from '../../foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseNumber, parseSecondsAsMs } from '../exchanges/adapters/adapter';
import { createExchangeLocalDateConverter } from '../shares/trading-day';
import { createMissingRateError } from './parse-bank-answer';
import type { DailyRate } from './cbr';

const DAY_SECONDS = DAY / SECOND;

export function buildYahooExchangeRatesUrl(currency: string, from: string, to: string): string {
  const start = Date.parse(from) / SECOND - DAY_SECONDS;
  const end = Date.parse(to) / SECOND + 2 * DAY_SECONDS - 1;
  return `https://${DATA_SOURCE_HOSTS.yahoo}/v8/finance/chart/${encodeURIComponent(`${currency}=X`)}?period1=${start}&period2=${end}&interval=1d`;
}

/**
 * Reads the closing rates by day. A day's time is its midnight in London, which in summer is still the previous day in
 * UTC, so half a day is added to get the right date. The current day has the time of its last trade instead.
 */
export function parseYahooExchangeRates(answer: unknown): DailyRate[] {
  const result = getValueAtPath(answer, 'chart', 'result', 0);
  const times = getValueAtPath(result, 'timestamp');
  const lastTrade = parseSecondsAsMs(getValueAtPath(result, 'meta', 'regularMarketTime'));
  const dayOf = (t: number) =>
    new Date(t === lastTrade ? createExchangeLocalDateConverter(result)(t) : t + DAY / 2).toISOString().slice(0, 10);
  const closes = new Map<string, number>();
  for (const [i, time] of (Array.isArray(times) ? times : []).entries()) {
    const start = parseSecondsAsMs(time);
    const close = parseNumber(getValueAtPath(result, 'indicators', 'quote', 0, 'close', i));
    if (start !== null && close !== null && close > 0) closes.set(dayOf(start), close);
  }
  if (closes.size === 0) throw createMissingRateError();
  return [...closes].map(([d, v]) => ({ d, v })).toSorted((a, b) => a.d.localeCompare(b.d));
}
