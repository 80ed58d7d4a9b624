/** A made-up life as plain data: when somebody looks into the app, and what they do there. */
import { Chance } from '../life/chance';
import { SHARES } from '../world/shares';
import { madeLoneliness, madeTrouble, type Trouble } from '../world/troubles';
import { OTHER_MONEY } from './deeds';
import type { Own, Shown } from './portfolios';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The days of the longest memory. */
export const LONGEST_BACK = 60;

export type Deed =
  | ('buy' | 'sell' | 'swap')
  | ('bring' | 'save' | 'pay' | 'payCoin' | 'take' | 'gift' | 'lose' | 'move' | 'count')
  | ('correct' | 'redate' | 'delete' | 'rename' | 'plan' | 'compose')
  | ('stake' | 'unstake')
  | ('fill' | 'giveUp' | 'restore' | 'sort');

/** Numbers from 0 to 1 choose among what there is at that moment, so any act can follow any other. */
export interface Act {
  does: Deed;
  which: number;
  other: number;
  size: number;
  /** How many days ago it happened. */
  back: number;
  /** Without one the app has to find it. */
  priced: boolean;
  /** A share of what is traded. */
  fee?: number;
  /** The stablecoin that it is about, or that pays for it: USDT when missing. */
  money?: (typeof OTHER_MONEY)[number];
  /** Into which of two portfolios: the first when missing. */
  into?: Own;
}

export interface Visit {
  at: number;
  seconds: number;
  acts: readonly Act[];
  /** The app stays in memory, hidden; else its process ends. */
  sleeps: boolean;
  /** Of two portfolios and their sum, the one that stays open. */
  leaves?: Shown;
  /** Where the person is from now on. */
  zone?: string;
  /** Of a person with two devices: which one, whether the other one is taken up as well, and what this one reaches. */
  device: 0 | 1;
  both?: boolean;
  offline?: boolean;
  /** The server's market answers, and its accounts don't. */
  alone?: boolean;
}

export interface Life {
  seed: number;
  zone: string;
  /** With one account, where there are two. */
  devices: 1 | 2;
  /**
   * How they came to it: the second one after the first visit, both before there was anything, or each with entries of
   * its own, made in a visit to each.
   */
  meet: 'later' | 'bare' | 'strangers';
  /** There is a diary already, which an early version of the app wrote. */
  old: boolean;
  /** What this person trades. */
  assets: readonly string[];
  /** An exchange fills one of the portfolios. */
  linked: boolean;
  /** Who says what a dollar costs in roubles: with a rate of their own it's the same on all days. */
  roubles: 'exchangers' | 'bank' | number;
  /** The categories that this person names; some never do. */
  cats: readonly string[];
  visits: readonly Visit[];
  troubles: readonly Trouble[];
}

/** The hours and the days on which somebody looks: each answers the days until the next look, and its hour. */
const HABITS: Readonly<Record<string, (chance: Chance, weekday: number) => [days: number, hour: number]>> = {
  mornings: (chance) => [1, chance.between(6, 10)],
  weekdays: (chance, weekday) => [weekday === 5 ? 3 : 1, chance.between(8, 19)],
  seldom: (chance) => [chance.whole(12, 30), chance.between(7, 23)],
  midnight: (chance) => [1, chance.between(-0.5, 0.5)],
  anytime: (chance) => [chance.whole(0, 4), chance.between(0, 24)],
};

const ZONES = ['Europe/Moscow', 'Europe/London', 'America/New_York', 'Asia/Tbilisi', 'Asia/Vladivostok'];
/** Midnight lies within an hour of the exchanges there. */
const BETWEEN_HOURS = ['Asia/Kolkata', 'Asia/Kathmandu'];
const COINS = ['BTC', 'ETH', 'SOL', 'TON'];

/** Of coins, of shares, the one that pays for purchases, and one of their own. */
const CATS = ['Монеты', 'Акции', 'Валютный фонд', 'Запас'];

const DEEDS: readonly Deed[] = [
  ...(['bring', 'bring', 'buy', 'buy', 'buy', 'buy', 'sell', 'sell', 'take', 'gift', 'lose', 'swap', 'pay'] as const),
  ...(['correct', 'correct', 'delete'] as const),
];

function act(chance: Chance, does = chance.of(DEEDS)): Act {
  return {
    does,
    which: chance.next(),
    other: chance.next(),
    size: chance.next(),
    back: chance.is(0.5) ? 0 : chance.is(0.8) ? chance.whole(1, 10) : chance.whole(11, LONGEST_BACK),
    priced: chance.is(0.6),
    ...(chance.is(0.3) && { fee: chance.of([0.0005, 0.002, 0.01]) }),
  };
}

function sharedOut(chance: Chance): Pick<Visit, 'device' | 'both' | 'offline' | 'alone'> {
  const device = chance.is(0.5) ? 0 : 1;
  return chance.is(0.3) ? { device, both: true } : { device, offline: chance.is(0.2), alone: chance.is(0.4) };
}

function withPortfolios(chance: Chance, visits: readonly Visit[]): Visit[] {
  return visits.map((visit) => ({
    ...visit,
    acts: visit.acts.map((one) => (chance.is(0.4) ? { ...one, into: 1 } : one)),
    leaves: chance.of([0, 1, 'sum'] as const),
  }));
}

function withStakes(chance: Chance): (visit: Visit) => Visit {
  return (visit) =>
    chance.is(0.15) ? { ...visit, acts: [...visit.acts, act(chance, chance.is(0.7) ? 'stake' : 'unstake')] } : visit;
}

/** By a chance of its own, so that all else stays as it was. */
function withSecondThoughts(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.63);
  return visits.map((visit) =>
    chance.is(0.15) ? { ...visit, acts: [...visit.acts, act(chance, chance.of(['redate', 'compose']))] } : visit,
  );
}

/** What is deleted where the account doesn't hear of it has to stay so, also when the other device goes on meanwhile. */
function withRegrets(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.66);
  return visits.map((visit) =>
    (visit.offline || visit.alone) && chance.is(0.5)
      ? { ...visit, acts: [...visit.acts, act(chance, 'delete')] }
      : visit,
  );
}

/**
 * Other dollars than USDT, and coins that were paid for in a country's money. Of dollars in several categories the app takes
 * the nearest, whichever they are: who names no category has but one kind.
 */
function withOtherMoney(seed: number, visits: readonly Visit[], namesCats: boolean): Visit[] {
  const chance = new Chance(seed + 0.67);
  const money = chance.of(OTHER_MONEY);
  const deeds = ['bring', 'buy', 'buy', 'sell', 'sell', 'swap', 'swap', 'take', 'payCoin', 'stake'] as const;
  return visits.map((visit) =>
    chance.is(0.15)
      ? { ...visit, acts: [...visit.acts, { ...act(chance, chance.of(deeds)), ...(namesCats && { money }) }] }
      : visit,
  );
}

/** Somebody who changes what a category is there for, or whether it is there at all. */
function withNewOrder(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.68);
  return visits.map((visit, place) =>
    place > 0 && chance.is(0.1)
      ? { ...visit, acts: [...visit.acts, act(chance, chance.of(['fill', 'fill', 'giveUp']))] }
      : visit,
  );
}

/** Somebody who keeps roubles or tenge as well as coins. */
function withSavings(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.77);
  return visits.map((visit) => (chance.is(0.08) ? { ...visit, acts: [...visit.acts, act(chance, 'save')] } : visit));
}

function withSortedCoins(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.74);
  return visits.map((visit) => (chance.is(0.06) ? { ...visit, acts: [...visit.acts, act(chance, 'sort')] } : visit));
}

/** Somebody who lives where few do, or travels there instead of to Georgia. */
function elsewhere(seed: number, life: Life): Life {
  const chance = new Chance(seed + 0.75);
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
function byNight(seed: number, life: Life): Life {
  const chance = new Chance(seed + 0.79);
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

/** A copy in a file brings back what was there, on every device. */
function withCopies(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.73);
  return visits.map((visit, place) =>
    place > 0 && chance.is(0.03) ? { ...visit, acts: [...visit.acts, act(chance, 'restore')] } : visit,
  );
}

/** Two diaries that began apart are worth their meeting once each has several portfolios: that of an exchange is one of them. */
function withMore(seed: number, visits: readonly Visit[]): Visit[] {
  const chance = new Chance(seed + 0.72);
  return visits.map((visit, place) =>
    place < 2 ? { ...visit, acts: [...visit.acts, { ...act(chance, 'bring'), into: 1 }] } : visit,
  );
}

/** Somebody who knows where everything lies, and counts it. */
function tidy(chance: Chance, visits: readonly Visit[]): Visit[] {
  const does = (one: Act): Act =>
    chance.is(0.3) ? { ...one, does: chance.of(['move', 'count', 'count', 'rename', 'plan']) } : one;
  return visits.map((visit, place) => ({ ...visit, acts: place > 0 ? visit.acts.map(does) : visit.acts }));
}

export function madeLife(seed: number, days: number): Life {
  const chance = new Chance(seed);
  const zone = chance.is(0.6) ? 'Europe/Moscow' : chance.of(ZONES);
  const travels = chance.is(0.2);
  const start = Date.UTC(2025, 8, 1) + chance.whole(0, 440) * DAY;
  const visits: Visit[] = [];
  let habit = chance.of(Object.values(HABITS));
  for (let day = start; day < start + days * DAY;) {
    if (chance.is(0.05)) habit = chance.of(Object.values(HABITS));
    const [away, hour] = habit(chance, new Date(day).getUTCDay());
    day += away * DAY;
    const at = Math.round(Math.max(day + hour * HOUR, (visits.at(-1)?.at ?? 0) + HOUR));
    const acts = Array.from({ length: chance.is(0.4) ? chance.whole(1, 3) : 0 }, () => act(chance));
    if (visits.length === 0) acts.unshift(act(chance, 'bring'));
    visits.push({
      device: 0,
      at,
      seconds: chance.whole(60, 180),
      acts,
      sleeps: chance.is(0.4),
      ...(travels && chance.is(0.1) && { zone: chance.of(ZONES) }),
    });
  }
  const shares = Object.keys(SHARES).filter((id) => id !== 'GOLD' && chance.is(0.5));
  if (new Chance(seed + 0.78).is(0.25)) shares.push('GOLD');
  const times = chance.is(0.5) ? chance.whole(1, 5) : 0;
  const troubles = Array.from({ length: times }, () => madeTrouble(chance, start + chance.next() * days * DAY));
  const lonely = new Chance(seed + 0.62);
  if (lonely.is(0.2)) troubles.push(madeLoneliness(lonely, start + lonely.next() * days * DAY));
  const devices = chance.is(0.5) ? 2 : 1;
  const used = devices === 1 ? visits : visits.map((visit) => ({ ...visit, ...sharedOut(chance) }));
  const several = chance.is(0.5) ? withPortfolios(chance, used) : used;
  const meet = new Chance(seed + 0.61).of(['later', 'later', 'bare', 'bare', 'strangers'] as const);
  const linked =
    several !== used &&
    (devices === 1 ? chance.is(0.4) : new Chance(seed + (meet === 'strangers' ? 0.71 : 0.65)).is(0.4));
  const earning = chance.is(0.4) ? several.map(withStakes(chance)) : several;
  const cats = chance.is(0.5) ? CATS : [];
  const assets = [...COINS, ...shares];
  const common = withRegrets(seed, withSecondThoughts(seed, cats.length > 0 ? tidy(chance, earning) : earning));
  const moneyed = withOtherMoney(
    seed,
    linked && devices === 2 && meet === 'strangers' ? withMore(seed, common) : common,
    cats.length > 0,
  );
  const old = devices === 1 && cats.length > 0 && new Chance(seed + 0.64).is(0.3);
  const roubles = new Chance(seed + 0.76);
  const saving = withSavings(seed, moneyed);
  const restored = withCopies(seed, cats.length > 0 ? withNewOrder(seed, saving) : saving);
  const life = elsewhere(seed, {
    seed,
    zone,
    devices,
    old,
    meet,
    assets,
    linked,
    roubles: old || !roubles.is(0.25) ? 'exchangers' : roubles.of(['bank', 'bank', 'bank', 87.5] as const),
    cats,
    visits: linked ? withSortedCoins(seed, restored) : restored,
    troubles,
  });
  return byNight(seed, life);
}
