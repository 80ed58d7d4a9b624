/** When and where somebody looks into the app, and on which device. */
import { SeededRandom } from '../life/seeded-random';
import type { Life, Visit } from './life';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The hours and the days on which somebody looks: each answers the days until the next look, and its hour. */
const HABITS: Readonly<Record<string, (chance: SeededRandom, weekday: number) => [days: number, hour: number]>> = {
  mornings: (chance) => [1, chance.between(6, 10)],
  weekdays: (chance, weekday) => [weekday === 5 ? 3 : 1, chance.between(8, 19)],
  seldom: (chance) => [chance.whole(12, 30), chance.between(7, 23)],
  midnight: (chance) => [1, chance.between(-0.5, 0.5)],
  anytime: (chance) => [chance.whole(0, 4), chance.between(0, 24)],
};

/** The moments of so many days. */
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
/** Midnight lies within an hour of the exchanges there. */
const BETWEEN_HOURS = ['Asia/Kolkata', 'Asia/Kathmandu'];

/** Somebody who lives where few do, or travels there instead of to Georgia. */
export function elsewhere(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.75);
  const there = chance.of(BETWEEN_HOURS);
  if (chance.is(0.04)) return { ...life, zone: there };
  if (!chance.is(0.1)) return life;
  const visits = life.visits.map((visit) => (visit.zone === 'Asia/Tbilisi' ? { ...visit, zone: there } : visit));
  return { ...life, visits };
}

/** East of Moscow New York trades at midnight, or after it: the hour of UTC at which a day ends there. */
const NIGHTS: Readonly<Record<string, number>> = {
  'Asia/Almaty': 19,
  'Asia/Kolkata': 18.5,
  'Asia/Tokyo': 15,
  'Australia/Sydney': 13,
};

/** Somebody with American shares who looks late in the evening, and after midnight or in the morning once more. */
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

/** Somebody who doesn't look for months, and goes on as if nothing had been. */
export function withAbsence(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.81);
  if (!chance.is(0.15)) return life;
  // An exchange's account tells of ninety days: whoever has one comes back in time.
  const [since, away] = [chance.whole(1, life.visits.length), chance.whole(40, life.linked ? 80 : 200) * DAY];
  const visits = life.visits.map((visit, place) => (place < since ? visit : { ...visit, at: visit.at + away }));
  return { ...life, visits };
}

/** Somebody alone who looks for another source of what a dollar costs, and may come back to the first one. */
export function withOtherSources(life: Life): Life {
  const chance = new SeededRandom(life.seed + 0.83);
  if (life.devices > 1 || !chance.is(0.25)) return life;
  const sources = ['exchangers', 'bank', 87.5] as const;
  const visits = life.visits.map((visit) => (chance.is(0.1) ? { ...visit, roubles: chance.of(sources) } : visit));
  return { ...life, visits };
}
