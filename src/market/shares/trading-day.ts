/** Yahoo stamps a finished day with its opening and the running one with its last trade: only the date is certain. */
import { valueAtPath } from '../../foundation/type-guards';
import { text } from '../exchanges/adapters/adapter';

/** The day of a moment by the calendar of the exchange that an answer is about, as that date's midnight in UTC. */
export function createTradingDayLookup(result: unknown): (t: number) => number {
  const timeZone = text(valueAtPath(result, 'meta', 'exchangeTimezoneName')) || 'UTC';
  const calendar = new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: 'numeric', day: 'numeric' });
  return (t) => {
    const [month = 1, day, year = 1970] = calendar.format(t).split('/').map(Number);
    return Date.UTC(year, month - 1, day);
  };
}
