/** A scenario as plain data: when a simulated user opens the app, and what this user does there. */
import { SeededRandom } from '../life/seeded-random';
import { SHARES } from '../world/shares';
import { madeTroubles, type Trouble } from '../world/troubles';
import { type Act, madeAct, tidy, withMore } from './acts';
import { overMidnight, withDeadLines } from './awake';
import { OTHER_MONEY } from './deeds';
import { byNight, elsewhere, madeLooks, sharedOut, withAbsence, withOtherSources, ZONES } from './looks';
import type { Shown } from './portfolios';

const DAY = 86_400_000;

export interface Visit {
  at: number;
  seconds: number;
  acts: readonly Act[];
  /** Afterwards the app stays in memory, hidden. Otherwise its process ends. */
  sleeps: boolean;
  /** The portfolio that stays open after the visit. */
  leaves?: Shown;
  /** The user's time zone from this visit on. */
  zone?: string;
  /** The source of the ruble rate from this visit on. */
  roubles?: Life['roubles'];
  /**
   * The device of this visit, for a user with two. `both` also opens the other one, and `offline` leaves them without a
   * connection.
   */
  device: 0 | 1;
  both?: boolean;
  offline?: boolean;
  /** The server provides prices, but requests to the account fail. */
  alone?: boolean;
  /** Seconds from the start of the visit until there is a connection. */
  lineAfter?: number;
  /** The page stays open until after midnight. */
  stays?: boolean;
}

export interface Life {
  seed: number;
  zone: string;
  /** Two devices share one account. */
  devices: 1 | 2;
  /**
   * How two devices come to share the account: the second one is connected after the first visit, both are connected
   * before there are any operations, or each begins with its own diary.
   */
  meet: 'later' | 'bare' | 'strangers';
  /** The scenario begins with a diary in the format of an early version of the app. */
  old: boolean;
  /** The assets that this user trades. */
  assets: readonly string[];
  /** One of the portfolios follows an exchange account. */
  linked: boolean;
  /** The source of the ruble rate. A number is the user's own rate, which is the same on all days. */
  roubles: 'exchangers' | 'bank' | number;
  /** The names of the categories. Some users have none. */
  cats: readonly string[];
  visits: readonly Visit[];
  troubles: readonly Trouble[];
}

const COINS = ['BTC', 'ETH', 'SOL', 'TON'];
/** Assets that only few users hold. */
const RARE: ReadonlySet<string> = new Set(['GOLD', 'SILVER', 'PLN', 'AZN']);

/** The categories for coins, for shares, the cash fund, and one that the app doesn't know. */
const CATS = ['Монеты', 'Акции', 'Валютный фонд', 'Запас'];

function withPortfolios(random: SeededRandom, visits: readonly Visit[]): Visit[] {
  return visits.map((visit) => ({
    ...visit,
    acts: visit.acts.map((one) => (random.is(0.4) ? { ...one, into: 1 } : one)),
    leaves: random.of([0, 1, 'sum'] as const),
  }));
}

function madeVisits(random: SeededRandom, start: number, days: number): Visit[] {
  const travels = random.is(0.2);
  return madeLooks(random, start, days).map((at, place) => {
    const acts = Array.from({ length: random.is(0.4) ? random.whole(1, 3) : 0 }, () => madeAct(random));
    return {
      device: 0,
      at,
      seconds: random.whole(60, 180),
      acts: place === 0 ? [madeAct(random, 'bring'), ...acts] : acts,
      sleeps: random.is(0.4),
      ...(travels && random.is(0.1) && { zone: random.of(ZONES) }),
    };
  });
}

export function madeLife(seed: number, days: number): Life {
  const random = new SeededRandom(seed);
  const zone = random.is(0.6) ? 'Europe/Moscow' : random.of(ZONES);
  const start = Date.UTC(2025, 8, 1) + random.whole(0, 440) * DAY;
  const devices = random.is(0.5) ? 2 : 1;
  const meet = random.of(['later', 'later', 'bare', 'bare', 'strangers'] as const);
  const cats = random.is(0.5) ? CATS : [];
  const old = devices === 1 && cats.length > 0 && random.is(0.3);
  const several = random.is(0.5);
  const linked = several && random.is(0.4);
  const listed = Object.keys(SHARES).filter((id) => random.is(RARE.has(id) ? 0.2 : 0.5));

  let visits = madeVisits(random, start, days);
  if (devices === 2) visits = visits.map((visit) => ({ ...visit, ...sharedOut(random) }));
  if (several) visits = withPortfolios(random, visits);
  if (cats.length > 0) visits = tidy(random, visits);
  if (random.is(0.4)) visits = withMore(seed, 'stakes', visits);
  if (linked && devices === 2 && meet === 'strangers') visits = withMore(seed, 'secondPortfolio', visits);
  for (const kind of ['secondThoughts', 'regrets', 'savings', 'copies'] as const) visits = withMore(seed, kind, visits);
  // A user without categories gets only one other stablecoin, since with several the app may pay with any of them.
  visits = withMore(seed, 'otherMoney', visits, cats.length > 0 ? { money: random.of(OTHER_MONEY) } : {});
  if (cats.length > 0) visits = withMore(seed, 'newOrder', visits);
  if (linked) visits = withMore(seed, 'sortedCoins', visits);

  const scenario: Life = {
    seed,
    zone,
    devices,
    old,
    meet,
    assets: [...COINS, ...listed],
    linked,
    roubles: old || !random.is(0.25) ? 'exchangers' : random.of(['bank', 'bank', 'bank', 87.5] as const),
    cats,
    visits,
    troubles: madeTroubles(random, start, days),
  };
  return withDeadLines(overMidnight(withOtherSources(withAbsence(byNight(elsewhere(scenario))))));
}
