/** A scenario as plain data: when a simulated user opens the app, and what this user does there. */
import { SeededRandom } from '../life/seeded-random';
import type { RubleRateSource } from '../reference/reference-market';
import { LISTED_ASSETS } from '../world/listed-assets';
import { createRandomFailures, type SourceFailure } from '../world/source-failures';
import { type Action, createRandomAction, addCategoryActions, addExtraActions } from './actions';
import { withVisitsOverMidnight, withLateConnections } from './unusual-visits';
import { OTHER_STABLECOINS } from './operation-actions';
import {
  withNightVisits,
  withRareTimeZone,
  createVisitTimes,
  pickVisitDevices,
  withLongAbsence,
  withRateSourceChanges,
  TIME_ZONES,
} from './visit-times';
import type { PortfolioKey } from './user-portfolios';

const DAY_MS = 86_400_000;

export interface Visit {
  at: number;
  seconds: number;
  acts: readonly Action[];
  /** Whether the app stays in memory, hidden, after the visit. Otherwise its process ends. */
  sleeps: boolean;
  /** The portfolio that stays open after the visit. */
  leaves?: PortfolioKey;
  /** The user's time zone from this visit on. */
  zone?: string;
  /** The source of the ruble rate from this visit on. */
  roubles?: RubleRateSource;
  /**
   * The device that the user opens, for a user with two. If `both` is set, the other device is opened as well. If
   * `offline` is set, the opened devices have no connection.
   */
  device: 0 | 1;
  both?: boolean;
  offline?: boolean;
  /** Whether requests to the account fail during the visit, while the server still provides prices. */
  alone?: boolean;
  /** Seconds from the start of the visit until there is a connection. */
  lineAfter?: number;
  /** Whether the app stays open until after midnight. */
  stays?: boolean;
}

export interface Scenario {
  seed: number;
  zone: string;
  /** The number of the user's devices. Two devices share one account. */
  devices: 1 | 2;
  /**
   * How two devices come to share the account. `later`: the second one is connected after the first visit. `bare`: both
   * are connected before there are any operations. `strangers`: each begins with its own diary.
   */
  meet: 'later' | 'bare' | 'strangers';
  /** Whether the scenario begins with a diary in the format of an early version of the app. */
  old: boolean;
  /** The assets that this user trades. */
  assets: readonly string[];
  /** Whether one of the portfolios gets its operations from an exchange account. */
  linked: boolean;
  /** The source of the ruble rate at the beginning. */
  roubles: RubleRateSource;
  /** The names of the categories. Some users have none. */
  cats: readonly string[];
  visits: readonly Visit[];
  troubles: readonly SourceFailure[];
}

const COINS = ['BTC', 'ETH', 'SOL', 'LINK'];
/** Assets that only few users hold. */
const RARELY_HELD: ReadonlySet<string> = new Set(['GOLD', 'SILVER', 'PLN', 'AZN']);

/**
 * The categories of a user who has some: the app's default ones for coins, shares and cash, and one that the user has
 * created.
 */
const CATEGORY_NAMES = ['Монеты', 'Акции', 'Валютный фонд', 'Запас'];

function withSeveralPortfolios(random: SeededRandom, visits: readonly Visit[]): Visit[] {
  return visits.map((visit) => ({
    ...visit,
    acts: visit.acts.map((one) => (random.is(0.4) ? { ...one, into: 1 } : one)),
    leaves: random.pick([0, 1, 'sum'] as const),
  }));
}

function createVisits(random: SeededRandom, start: number, days: number): Visit[] {
  const travels = random.is(0.2);
  return createVisitTimes(random, start, days).map((at, place) => {
    const acts = Array.from({ length: random.is(0.4) ? random.integer(1, 3) : 0 }, () => createRandomAction(random));
    return {
      device: 0,
      at,
      seconds: random.integer(60, 180),
      acts: place === 0 ? [createRandomAction(random, 'bring'), ...acts] : acts,
      sleeps: random.is(0.4),
      ...(travels && random.is(0.1) && { zone: random.pick(TIME_ZONES) }),
    };
  });
}

export function createScenario(seed: number, days: number): Scenario {
  const random = new SeededRandom(seed);
  const zone = random.is(0.6) ? 'Europe/Moscow' : random.pick(TIME_ZONES);
  const start = Date.UTC(2025, 8, 1) + random.integer(0, 440) * DAY_MS;
  const devices = random.is(0.5) ? 2 : 1;
  const meet = random.pick(['later', 'later', 'bare', 'bare', 'strangers'] as const);
  const cats = random.is(0.5) ? CATEGORY_NAMES : [];
  const old = devices === 1 && cats.length > 0 && random.is(0.3);
  const several = random.is(0.5);
  const linked = several && random.is(0.4);
  const listed = Object.keys(LISTED_ASSETS).filter((id) => random.is(RARELY_HELD.has(id) ? 0.2 : 0.5));

  let visits = createVisits(random, start, days);
  if (devices === 2) visits = visits.map((visit) => ({ ...visit, ...pickVisitDevices(random) }));
  if (several) visits = withSeveralPortfolios(random, visits);
  if (cats.length > 0) visits = addCategoryActions(random, visits);
  if (random.is(0.4)) visits = addExtraActions(seed, 'stakes', visits);
  if (linked && devices === 2 && meet === 'strangers') visits = addExtraActions(seed, 'secondPortfolio', visits);
  for (const kind of ['secondThoughts', 'regrets', 'savings', 'copies'] as const)
    visits = addExtraActions(seed, kind, visits);
  // Only a user with categories gets another stablecoin besides USDT. Without categories, the app may pay with any
  // stablecoin.
  visits = addExtraActions(
    seed,
    'otherMoney',
    visits,
    cats.length > 0 ? { money: random.pick(OTHER_STABLECOINS) } : {},
  );
  if (cats.length > 0) visits = addExtraActions(seed, 'newOrder', visits);
  if (linked) visits = addExtraActions(seed, 'sortedCoins', visits);

  const scenario: Scenario = {
    seed,
    zone,
    devices,
    old,
    meet,
    assets: [...COINS, ...listed],
    linked,
    roubles: old || !random.is(0.25) ? 'exchangers' : random.pick(['bank', 'bank', 'bank', 87.5] as const),
    cats,
    visits,
    troubles: createRandomFailures(random, start, days),
  };
  return withLateConnections(
    withVisitsOverMidnight(withRateSourceChanges(withLongAbsence(withNightVisits(withRareTimeZone(scenario))))),
  );
}
