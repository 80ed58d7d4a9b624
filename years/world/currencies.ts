/** What a dollar really costs in the money of countries, and what the source that the app counts by can know of it. */
import { getLatestOfficialRate, getUnitsPerDollar } from '../../server/simulated/currencies';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Of banks that tell each day, or only today, and of none. */
export const MONEYS = ['EUR', 'GBP', 'KZT', 'PLN', 'RSD'] as const;
/** Whose past days their bank tells as well: the others count at the market's price. */
const BY_BANK: ReadonlySet<string> = new Set(['RUB', 'KZT', 'PLN']);

/** What the market pays at a moment. */
export function marketAt(code: string, moment: number): number {
  return getUnitsPerDollar(code, moment - 1000, moment)?.c ?? NaN;
}

/** By now every bank has set the rate of a day. */
const SET_BY = 20 * HOUR;

/** Every day's is asked for after each visit. */
const known = new Map<string, readonly number[]>();

/** The bank's word of that day, as far as it's known by `now`. */
export const setOn = (code: string, day: string, now = Infinity): number =>
  getLatestOfficialRate(code, Math.min(now, Date.parse(day) + SET_BY)).units;

/** Most banks tell one day at a time: of earlier days than these the app takes the market's price at first, or for good. */
const ASKED_BY_DAY = 31 * DAY;

/** `ends`: the midnights of the places in which somebody had that day. Of days long past only London's is known. */
export function unitsOn(code: string, day: string, ends: readonly number[], now: number): readonly number[] {
  const end = Date.parse(day) + DAY;
  const isOld = code !== 'RUB' && now - end > ASKED_BY_DAY;
  const name = [code, day, isOld, ...ends].join(' ');
  let units = known.get(name);
  units ??= BY_BANK.has(code)
    ? [setOn(code, day), ...(isOld ? [marketAt(code, end)] : [])]
    : [...ends, end].map((moment) => marketAt(code, moment));
  known.set(name, units);
  return units;
}

/** The app asks a bank every three hours, and the market every quarter of an hour. */
export function unitsNow(code: string, now: number): readonly number[] {
  if (BY_BANK.has(code)) return [0, 1, 2, 3].map((hours) => getLatestOfficialRate(code, now - hours * HOUR).units);
  return [0, 5, 10, 15, 20].map((minutes) => marketAt(code, now - minutes * MINUTE));
}
