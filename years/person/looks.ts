/** When a simulated user opens the app, in which time zone and on which device. */
import { SeededRandom } from '../life/seeded-random';
import type { Life, Visit } from './life';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Habits of opening the app. Each returns the number of days until the next visit, and its hour. */
const HABITS: Readonly<Record<string, (chance: SeededRandom, weekday: number) => [days: number, hour: number]>> = {
  mornings: (chance) => [1, chance.between(6, 10)],
  weekdays: (chance, weekday) => [weekday === 5 ? 3 : 1, chance.between(8, 19)],
  seldom: (chance) => [chance.whole(12, 30), chance.between(7, 23)],
  midnight: (chance) => [1, chance.between(-0.5, 0.5)],
  anytime: (chance) => [chance.whole(0, 4), chance.between(0, 24)],
};

/** The times of all visits within so many days. */
export function madeLooks(chance: SeededRandom, start: number, days: number): number[] {
  const looks: number[] = [];
  let habit = chance.of(Object.values(HABITS));
  for (let day = start; day < start + days * DAY;) {
    if (chance.is(0.05)) habit = chance.of(Object.values(HABITS));
    const [away, hour] = habit(chance, new Date(day).getUTCDay());
    day += away * DAY;
    looks.push(Math.round(Math.max(day + hour * HOUR, (looks.at(-1) ?? 0) + HOUR)));
  }
  return looks;
}

export function sharedOut(chance: SeededRandom): Pick<Visit, 'device' | 'both' | 'offline' | 'alone'> {
  const device = chance.is(0.5) ? 0 : 1;
  return chance.is(0.3) ? { device, both: true } : { device, offline: chance.is(0.2), alone: chance.is(0.4) };
}

export const ZONES = ['Europe/Moscow', 'Europe/London', 'America/New_York', 'Asia/Tbilisi', 'Asia/Vladivostok'];
/** Time zones with an offset of half or a quarter of an hour: there midnight lies within an hourly candle. */
const BETWEEN_HOURS = ['Asia/Kolkata', 'Asia/Kathmandu'];

/** In some scenarios the user lives in or travels to such a time zone. */
export function elsewhere(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.75);
  const there = chance.of(BETWEEN_HOURS);
  if (chance.is(0.04)) return { ...life, zone: there };
  if (!chance.is(0.1)) return life;
  const visits = life.visits.map((visit) => (visit.zone === 'Asia/Tbilisi' ? { ...visit, zone: there } : visit));
  return { ...life, visits };
}

/** Time zones where American shares are traded around midnight, with the hour in UTC at which the day ends. */
const NIGHTS: Readonly<Record<string, number>> = {
  'Asia/Almaty': 19,
  'Asia/Kolkata': 18.5,
  'Asia/Tokyo': 15,
  'Australia/Sydney': 13,
};

/** In some scenarios the user holds American shares and opens the app around midnight. */
export function byNight(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.79);
  const [zone, midnight] = chance.of(Object.entries(NIGHTS));
  if (!chance.is(0.15)) return life;
  let last = 0;
  const visits = life.visits.flatMap(({ zone: _, ...visit }) => {
    const hour = midnight + chance.of([-0.5, -0.5, 0.3, 4, 8, 11]);
    const at = Math.max(Math.floor(visit.at / DAY) * DAY + hour * HOUR, last + HOUR / 2);
    const again = hour < midnight ? [{ ...visit, at: at + 0.8 * HOUR, acts: [] }] : [];
    const looks = [{ ...visit, at, sleeps: true }, ...again];
    last = looks.at(-1)?.at ?? at;
    return looks;
  });
  return { ...life, zone, visits, assets: [...new Set([...life.assets, 'AAPL', 'NFLX'])] };
}

/** In some scenarios the user doesn't open the app for months. */
export function withAbsence(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.81);
  if (!chance.is(0.15)) return life;
  // OKX has the history of only 90 days, so a user with an exchange account returns earlier.
  const [since, away] = [chance.whole(1, life.visits.length), chance.whole(40, life.linked ? 80 : 200) * DAY];
  const visits = life.visits.map((visit, place) => (place < since ? visit : { ...visit, at: visit.at + away }));
  return { ...life, visits };
}

/** In some scenarios the user changes the source of the ruble rate. Only with a single device. */
export function withOtherSources(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.83);
  if (life.devices > 1 || !chance.is(0.25)) return life;
  const sources = ['exchangers', 'bank', 87.5] as const;
  const visits = life.visits.map((visit) => (chance.is(0.1) ? { ...visit, roubles: chance.of(sources) } : visit));
  return { ...life, visits };
}
