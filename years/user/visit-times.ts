/** When a simulated user opens the app, in which time zone and on which device. */
import { SeededRandom } from '../life/seeded-random';
import type { Scenario, Visit } from './scenario';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/**
 * How often and at what time users open the app. Each habit returns the number of days until the next visit, and the
 * visit's hour in UTC.
 */
const HABITS: Readonly<Record<string, (random: SeededRandom, weekday: number) => [days: number, hour: number]>> = {
  mornings: (random) => [1, random.between(6, 10)],
  weekdays: (random, weekday) => [weekday === 5 ? 3 : 1, random.between(8, 19)],
  seldom: (random) => [random.integer(12, 30), random.between(7, 23)],
  midnight: (random) => [1, random.between(-0.5, 0.5)],
  anytime: (random) => [random.integer(0, 4), random.between(0, 24)],
};

/** Returns the times of a user's visits during `days` days from `start` on. The user's habit may change in between. */
export function createVisitTimes(random: SeededRandom, start: number, days: number): number[] {
  const looks: number[] = [];
  let habit = random.pick(Object.values(HABITS));
  for (let day = start; day < start + days * DAY_MS;) {
    if (random.is(0.05)) habit = random.pick(Object.values(HABITS));
    const [away, hour] = habit(random, new Date(day).getUTCDay());
    day += away * DAY_MS;
    looks.push(Math.round(Math.max(day + hour * HOUR_MS, (looks.at(-1) ?? 0) + HOUR_MS)));
  }
  return looks;
}

export function pickVisitDevices(random: SeededRandom): Pick<Visit, 'device' | 'both' | 'offline' | 'alone'> {
  const device = random.is(0.5) ? 0 : 1;
  return random.is(0.3) ? { device, both: true } : { device, offline: random.is(0.2), alone: random.is(0.4) };
}

export const TIME_ZONES = ['Europe/Moscow', 'Europe/London', 'America/New_York', 'Asia/Tbilisi', 'Asia/Vladivostok'];
/** Time zones whose offset from UTC isn't a whole number of hours, so that midnight lies within an hourly candle. */
const ZONES_WITH_PARTIAL_HOURS = ['Asia/Kolkata', 'Asia/Kathmandu'];

/**
 * In some scenarios, lets the user live in or travel to a time zone whose offset from UTC isn't a whole number of
 * hours.
 */
export function withRareTimeZone(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.75);
  const there = random.pick(ZONES_WITH_PARTIAL_HOURS);
  if (random.is(0.04)) return { ...scenario, zone: there };
  if (!random.is(0.1)) return scenario;
  const visits = scenario.visits.map((visit) => (visit.zone === 'Asia/Tbilisi' ? { ...visit, zone: there } : visit));
  return { ...scenario, visits };
}

/** Time zones where American shares are traded around midnight, with the hour in UTC at which the day ends. */
const MIDNIGHT_UTC_HOURS: Readonly<Record<string, number>> = {
  'Asia/Almaty': 19,
  'Asia/Kolkata': 18.5,
  'Asia/Tokyo': 15,
  'Australia/Sydney': 13,
};

/**
 * In some scenarios, gives the user American shares and a time zone where they are traded around midnight, and moves
 * many visits to that time.
 */
export function withNightVisits(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.79);
  const [zone, midnight] = random.pick(Object.entries(MIDNIGHT_UTC_HOURS));
  if (!random.is(0.15)) return scenario;
  let last = 0;
  const visits = scenario.visits.flatMap(({ zone: _, ...visit }) => {
    const hour = midnight + random.pick([-0.5, -0.5, 0.3, 4, 8, 11]);
    const at = Math.max(Math.floor(visit.at / DAY_MS) * DAY_MS + hour * HOUR_MS, last + HOUR_MS / 2);
    const again = hour < midnight ? [{ ...visit, at: at + 0.8 * HOUR_MS, acts: [] }] : [];
    const looks = [{ ...visit, at, sleeps: true }, ...again];
    last = looks.at(-1)?.at ?? at;
    return looks;
  });
  return { ...scenario, zone, visits, assets: [...new Set([...scenario.assets, 'AAPL', 'NFLX'])] };
}

/** In some scenarios, adds a break of 40 to 200 days in which the user doesn't open the app. */
export function withLongAbsence(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.81);
  if (!random.is(0.15)) return scenario;
  // OKX keeps the history of only the last 90 days, so a user with an exchange account returns earlier.
  const [since, away] = [
    random.integer(1, scenario.visits.length),
    random.integer(40, scenario.linked ? 80 : 200) * DAY_MS,
  ];
  const visits = scenario.visits.map((visit, place) => (place < since ? visit : { ...visit, at: visit.at + away }));
  return { ...scenario, visits };
}

/** In some scenarios with a single device, lets the user change the source of the ruble rate. */
export function withRateSourceChanges(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.83);
  if (scenario.devices > 1 || !random.is(0.25)) return scenario;
  const sources = ['exchangers', 'bank', 87.5] as const;
  const visits = scenario.visits.map((visit) => (random.is(0.1) ? { ...visit, roubles: random.pick(sources) } : visit));
  return { ...scenario, visits };
}
