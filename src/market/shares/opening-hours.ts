/** When shares may be traded, as far as a clock tells it. No holidays are known here. */
import type { Day } from '../../diary/types';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';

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

function hoursOf(ticker: string): Hours | undefined {
  const exchange = ticker.split(':')[0] ?? '';
  return HOURS.find(({ exchanges }) => exchanges.includes(exchange));
}

export interface Session {
  /** By the exchange's own calendar. */
  date: Day;
  start: number;
  end: number;
}

/** By zone and hour: each midnight of a long history is asked about, for every share. */
const offsets = new Map<string, number>();

/** How far the clocks there are ahead of UTC. They change with an hour. */
function ahead(zone: string, moment: number): number {
  const hour = Math.floor(moment / HOUR) * HOUR;
  const name = `${zone} ${hour}`;
  const known = offsets.get(name);
  if (known !== undefined) return known;
  const apart = timeIn(zone, hour) - (hour % DAY);
  const offset = ((apart + 1.5 * DAY) % DAY) - DAY / 2;
  offsets.set(name, offset);
  return offset;
}

/** The last session that had begun by a moment; on a holiday there was none. Null where the hours of an exchange aren't known. */
export function sessionBefore(ticker: string, moment: number): Session | null {
  const hours = hoursOf(ticker);
  if (!hours) return null;
  const offset = ahead(hours.zone, moment);
  let day = Math.floor((moment + offset) / DAY) * DAY;
  const start = (): number => day + hours.opening * HOUR - offset;
  while (start() >= moment || [0, 6].includes(new Date(day).getUTCDay())) day -= DAY;
  return { date: new Date(day).toISOString().slice(0, 10), start: start(), end: day + hours.closing * HOUR - offset };
}

/** On weekends some markets do trade, but none for certain. */
export function mayBeOpen(ticker: string, now: number): boolean {
  if ([0, 6].includes(new Date(now).getUTCDay())) return false;
  const hours = hoursOf(ticker);
  if (!hours) return true;
  const time = timeIn(hours.zone, now);
  return time >= hours.opening * HOUR && time < hours.closing * HOUR;
}
