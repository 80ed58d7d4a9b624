/** When shares may be traded, as far as a clock tells it. No holidays are known here. */
import { HOUR, MINUTE } from '../../foundation/time/durations';

/** As TradingView names them. */
export const AMERICAN: ReadonlySet<string> = new Set(['NASDAQ', 'NYSE', 'AMEX', 'NYSEARCA', 'ARCA', 'BATS', 'CBOE']);
const OPENING = 9.5 * HOUR;
const CLOSING = 16 * HOUR;

const newYork = new Intl.DateTimeFormat('en-US', {
  timeZone: 'America/New_York',
  hour: 'numeric',
  minute: 'numeric',
  hourCycle: 'h23',
});

/** On weekends some markets do trade, but none for certain. */
export function mayBeOpen(ticker: string, now: number): boolean {
  if ([0, 6].includes(new Date(now).getUTCDay())) return false;
  if (!AMERICAN.has(ticker.split(':')[0] ?? '')) return true;
  const [hours = 0, minutes = 0] = newYork.format(now).split(':').map(Number);
  const time = hours * HOUR + minutes * MINUTE;
  return time >= OPENING && time < CLOSING;
}
