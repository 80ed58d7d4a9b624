/** Daily closes of a currency at Yahoo Finance: the reserve of the banks, and the histories that they lack. */
import { DAY, SECOND } from '../../foundation/time/durations';
import { HOSTS } from '../../foundation/network/hosts';
import { valueAtPath } from '../../foundation/untrusted';
import { num, seconds } from '../exchanges/adapters/adapter';
import { tradingDays } from '../shares/trading-day';
import { noRate } from './bank-answer';
import type { RateDay } from './cbr';

const DAY_SECONDS = DAY / SECOND;

export function closesUrl(code: string, from: string, to: string): string {
  const start = Date.parse(from) / SECOND - DAY_SECONDS;
  const end = Date.parse(to) / SECOND + 2 * DAY_SECONDS - 1;
  return `https://${HOSTS.yahoo}/v8/finance/chart/${encodeURIComponent(`${code}=X`)}?period1=${start}&period2=${end}&interval=1d`;
}

/** A currency's trading day begins in London, so its noon names the date; the running day carries its last trade instead. */
export function readCloses(answer: unknown): RateDay[] {
  const result = valueAtPath(answer, 'chart', 'result', 0);
  const times = valueAtPath(result, 'timestamp');
  const lastTrade = seconds(valueAtPath(result, 'meta', 'regularMarketTime'));
  const dayOf = (t: number) =>
    new Date(t === lastTrade ? tradingDays(result)(t) : t + DAY / 2).toISOString().slice(0, 10);
  const closes = new Map<string, number>();
  for (const [i, time] of (Array.isArray(times) ? times : []).entries()) {
    const start = seconds(time);
    const close = num(valueAtPath(result, 'indicators', 'quote', 0, 'close', i));
    if (start !== null && close !== null && close > 0) closes.set(dayOf(start), close);
  }
  if (closes.size === 0) throw noRate();
  return [...closes].map(([d, v]) => ({ d, v })).toSorted((a, b) => a.d.localeCompare(b.d));
}
