/** Computes the sun's position and the local time in Petersburg, wherever the device is. */
import { clamp } from '../../foundation/helpers';
import { DAYTIME_OPTIONS } from '../sky/daytime';

export const PETERSBURG_TIMES = [...DAYTIME_OPTIONS, ['white', 'Белая ночь']] as const;

export interface CityTime {
  /** The sun's altitude in degrees. */
  alt: number;
  white: boolean;
  /** The solar time in hours: 12 when the sun is highest. */
  solar: number;
  /** The date and time in Petersburg. January is month 1. */
  month: number;
  day: number;
  h: number;
  m: number;
}

const LAT = 59.94;
const LON = 30.31;
const HOUR_MS = 3_600_000;
const AHEAD_OF_UTC_MS = 3 * HOUR_MS;
/**
 * The altitude in degrees above which the sun stays all night in a white night. This is so from late May to the middle
 * of July.
 */
const DEEPEST = -9;

const NOON_2000 = Date.UTC(2000, 0, 1, 12);

const DEGREE = Math.PI / 180;
const sin = (degrees: number): number => Math.sin(degrees * DEGREE);
const cos = (degrees: number): number => Math.cos(degrees * DEGREE);
const asin = (sine: number): number => Math.asin(sine) / DEGREE;

const FIXED = new Map([
  ['day', { alt: 28, white: false, solar: 13 }],
  ['evening', { alt: 1.5, white: false, solar: 19.5 }],
  ['night', { alt: -20, white: false, solar: 1 }],
  ['white', { alt: -6.5, white: true, solar: 0.5 }],
]);

/**
 * Returns the sun's position and the local time in Petersburg at the moment `ms`. The position is computed with the
 * short approximate formulas of astronomical almanacs.
 */
export function getPetersburgSun(ms: number): CityTime {
  const days = (ms - NOON_2000) / (24 * HOUR_MS);
  const [mean, anomaly] = [280.459 + 0.985_647_36 * days, 357.529 + 0.985_600_28 * days];
  const offCircle = 1.915 * sin(anomaly) + 0.02 * sin(2 * anomaly);
  const longitude = mean + offCircle;
  const declination = asin(sin(23.44) * sin(longitude));
  const lead = 2.466 * sin(2 * longitude) - 0.053 * sin(4 * longitude) - offCircle;
  const solar = (ms / HOUR_MS + (LON + lead) / 15) % 24;
  const alt = asin(sin(LAT) * sin(declination) + cos(LAT) * cos(declination) * cos(15 * (solar - 12)));
  const atMidnight = LAT + declination - 90;
  const clock = new Date(ms + AHEAD_OF_UTC_MS);
  return {
    alt,
    white: alt < 0 && atMidnight > DEEPEST,
    solar,
    month: clock.getUTCMonth() + 1,
    day: clock.getUTCDate(),
    h: clock.getUTCHours(),
    m: clock.getUTCMinutes(),
  };
}

/**
 * Returns the time and the sun's position in Petersburg. A time of day that the user has fixed (`setting`) replaces
 * only the sun's position. The date and the hour stay real, so the bridge is still raised at its usual times.
 */
export const getCityTime = (ms: number, setting: string): CityTime => ({
  ...getPetersburgSun(ms),
  ...FIXED.get(setting),
});

/** Returns how strongly windows and lamps are lit, from 0 to 1. In a white night they are weaker. */
export function getEveningLight({ alt, white }: Pick<CityTime, 'alt' | 'white'>): number {
  return clamp((2 - alt) / 8, 0, 1) * (white ? 0.55 : 1);
}

/** Returns the month and the day as one number: 527 is 27 May. */
export const getDateNumber = ({ month, day }: CityTime): number => month * 100 + day;

/**
 * Returns 1 if the Palace Bridge is raised, otherwise 0. From 15 April to 30 November it is raised every night from
 * 01:10 to 02:50 and from 03:10 to 04:55.
 */
export function isBridgeRaised(time: CityTime): 0 | 1 {
  const date = getDateNumber(time);
  const minute = time.h * 60 + time.m;
  if (date < 415 || date > 1130) return 0;
  return (minute >= 70 && minute < 170) || (minute >= 190 && minute < 295) ? 1 : 0;
}
