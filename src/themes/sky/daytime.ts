/**
 * The time of day that a theme shows: computed from the sun's altitude at the device's local time, or fixed by the
 * user.
 */
import { clamp } from '../../foundation/helpers';

export const DAYTIME_OPTIONS = [
  ['auto', 'По часам'],
  ['day', 'День'],
  ['evening', 'Вечер'],
  ['night', 'Ночь'],
] as const;

export interface Daytime {
  /** The sun's altitude in degrees. */
  alt: number;
  /** How dark the sky is (`night`) and how strong the twilight is (`dusk`), each from 0 to 1. */
  night: number;
  dusk: number;
  name: 'day' | 'evening' | 'night';
}

const DAY_MS = 86_400_000;
const DEGREE = Math.PI / 180;

/**
 * Returns the sun's altitude in degrees. The default latitude is Moscow's; the default longitude is estimated from the
 * device's time zone, where four minutes of difference from UTC are one degree.
 */
export function getSunAltitude(ms = Date.now(), lat = 55.75, lon = -new Date(ms).getTimezoneOffset() / 4): number {
  const moment = new Date(ms);
  const day = Math.floor((ms - Date.UTC(moment.getUTCFullYear(), 0, 1)) / DAY_MS) + 1;
  const declination = 23.44 * DEGREE * Math.sin((2 * Math.PI * (284 + day)) / 365);
  const year = (2 * Math.PI * (day - 81)) / 364;
  const sundialAhead = 9.87 * Math.sin(2 * year) - 7.53 * Math.cos(year) - 1.5 * Math.sin(year);
  const solarHour = moment.getUTCHours() + (moment.getUTCMinutes() + sundialAhead) / 60 + lon / 15;
  const hourAngle = (solarHour - 12) * 15 * DEGREE;
  const north = lat * DEGREE;
  const height =
    Math.sin(north) * Math.sin(declination) + Math.cos(north) * Math.cos(declination) * Math.cos(hourAngle);
  return Math.asin(height) / DEGREE;
}

export function getDaytime(alt: number): Daytime {
  const night = clamp((2 - alt) / 10, 0, 1);
  const dusk = clamp(1 - Math.abs(alt - 1) / 7, 0, 1);
  return { alt, night, dusk, name: night > 0.6 ? 'night' : dusk > 0.35 ? 'evening' : 'day' };
}

/**
 * Creates the clock that decides which time of day a theme shows. `setting` returns the user's choice; `noon` is the
 * sun's altitude in degrees for the choice "day".
 */
export function createThemeClock(noon: number, setting: () => string) {
  const fixed = new Map([
    ['day', noon],
    ['evening', 0.5],
    ['night', -18],
  ]);
  const hours = {
    /** The time of day that the sky shows. */
    day: getDaytime(noon),
    /** A moment that replaces the current time, in tests. */
    clock: undefined as number | undefined,
    at: (ms?: number): Daytime => getDaytime(fixed.get(setting()) ?? getSunAltitude(ms ?? hours.clock)),
  };
  return hours;
}

export type ThemeClock = ReturnType<typeof createThemeClock>;

const A_NEW_MOON = Date.UTC(2000, 0, 6, 18, 14);
const LUNAR_MONTH_DAYS = 29.53;

/** Returns the moon's phase: 0 is the new moon, 0.5 the full moon, and just below 1 the end of the cycle. */
export function getMoonPhase(ms: number): number {
  const months = (ms - A_NEW_MOON) / DAY_MS / LUNAR_MONTH_DAYS;
  return months - Math.floor(months);
}
