/** When shares may be traded, as far as a clock tells it. No holidays are known here. */
import { HOUR, MINUTE } from '../../foundation/time/durations';

/** As TradingView names them. */
export const AMERICAN: ReadonlySet<string> = new Set(['NASDAQ', 'NYSE', 'AMEX', 'NYSEARCA', 'ARCA', 'BATS', 'CBOE']);

interface Hours {
  exchanges: readonly string[];
  zone: string;
  opening: number;
  closing: number;
}

const HOURS: readonly Hours[] = [
  { exchanges: [...AMERICAN, 'TSX', 'TSXV', 'NEO'], zone: 'America/New_York', opening: 9.5, closing: 16 },
  // With the evening's trade.
  { exchanges: ['MOEX'], zone: 'Europe/Moscow', opening: 10, closing: 24 },
  { exchanges: ['LSE', 'AQUIS'], zone: 'Europe/London', opening: 8, closing: 16.75 },
  { exchanges: ['XETR', 'EURONEXT', 'MIL', 'BME', 'VIE'], zone: 'Europe/Paris', opening: 9, closing: 17.75 },
  { exchanges: ['HKEX', 'SSE', 'SZSE'], zone: 'Asia/Hong_Kong', opening: 9.25, closing: 16.25 },
  { exchanges: ['TSE'], zone: 'Asia/Tokyo', opening: 9, closing: 15.5 },
];

const clocks = new Map<string, Intl.DateTimeFormat>();

/** Since midnight there. Clocks take long to make. */
function timeIn(zone: string, now: number): number {
  let clock = clocks.get(zone);
  if (!clock) {
    clock = new Intl.DateTimeFormat('en-US', { timeZone: zone, hour: 'numeric', minute: 'numeric', hourCycle: 'h23' });
    clocks.set(zone, clock);
  }
  const [hours = 0, minutes = 0] = clock.format(now).split(':').map(Number);
  return hours * HOUR + minutes * MINUTE;
}

/** On weekends some markets do trade, but none for certain. */
export function mayBeOpen(ticker: string, now: number): boolean {
  if ([0, 6].includes(new Date(now).getUTCDay())) return false;
  const exchange = ticker.split(':')[0] ?? '';
  const hours = HOURS.find(({ exchanges }) => exchanges.includes(exchange));
  if (!hours) return true;
  const time = timeIn(hours.zone, now);
  return time >= hours.opening * HOUR && time < hours.closing * HOUR;
}
