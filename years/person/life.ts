/** A made-up life as plain data: when somebody looks into the app, and what they do there. */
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
  /** The app stays in memory, hidden; else its process ends. */
  sleeps: boolean;
  /** Of two portfolios and their sum, the one that stays open. */
  leaves?: Shown;
  /** Where the person is from now on. */
  zone?: string;
  /** Who says from now on what a dollar costs in roubles. */
  roubles?: Life['roubles'];
  /** Of a person with two devices: which one, whether the other one is taken up as well, and what this one reaches. */
  device: 0 | 1;
  both?: boolean;
  offline?: boolean;
  /** The server's market answers, and its accounts don't. */
  alone?: boolean;
  /** Seconds for which the line is still dead when somebody looks. */
  lineAfter?: number;
  /** The page stays open until after midnight. */
  stays?: boolean;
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

const COINS = ['BTC', 'ETH', 'SOL', 'TON'];
/** What few people hold. */
const RARE: ReadonlySet<string> = new Set(['GOLD', 'SILVER', 'PLN', 'AZN']);

/** Of coins, of shares, the one that pays for purchases, and one of their own. */
const CATS = ['Монеты', 'Акции', 'Валютный фонд', 'Запас'];

function withPortfolios(chance: SeededRandom, visits: readonly Visit[]): Visit[] {
  return visits.map((visit) => ({
    ...visit,
    acts: visit.acts.map((one) => (chance.is(0.4) ? { ...one, into: 1 } : one)),
    leaves: chance.of([0, 1, 'sum'] as const),
  }));
}

function madeVisits(chance: SeededRandom, start: number, days: number): Visit[] {
  const travels = chance.is(0.2);
  return madeLooks(chance, start, days).map((at, place) => {
    const acts = Array.from({ length: chance.is(0.4) ? chance.whole(1, 3) : 0 }, () => madeAct(chance));
    return {
      device: 0,
      at,
      seconds: chance.whole(60, 180),
      acts: place === 0 ? [madeAct(chance, 'bring'), ...acts] : acts,
      sleeps: chance.is(0.4),
      ...(travels && chance.is(0.1) && { zone: chance.of(ZONES) }),
    };
  });
}

export function madeLife(seed: number, days: number): Life {
  const chance = new SeededRandom(seed);
  const zone = chance.is(0.6) ? 'Europe/Moscow' : chance.of(ZONES);
  const start = Date.UTC(2025, 8, 1) + chance.whole(0, 440) * DAY;
  const devices = chance.is(0.5) ? 2 : 1;
  const meet = chance.of(['later', 'later', 'bare', 'bare', 'strangers'] as const);
  const cats = chance.is(0.5) ? CATS : [];
  const old = devices === 1 && cats.length > 0 && chance.is(0.3);
  const several = chance.is(0.5);
  const linked = several && chance.is(0.4);
  const listed = Object.keys(SHARES).filter((id) => chance.is(RARE.has(id) ? 0.2 : 0.5));

  let visits = madeVisits(chance, start, days);
  if (devices === 2) visits = visits.map((visit) => ({ ...visit, ...sharedOut(chance) }));
  if (several) visits = withPortfolios(chance, visits);
  if (cats.length > 0) visits = tidy(chance, visits);
  if (chance.is(0.4)) visits = withMore(seed, 'stakes', visits);
  if (linked && devices === 2 && meet === 'strangers') visits = withMore(seed, 'secondPortfolio', visits);
  for (const kind of ['secondThoughts', 'regrets', 'savings', 'copies'] as const) visits = withMore(seed, kind, visits);
  // Of dollars in several categories the app takes the nearest, whichever they are: who names no category has but one kind.
  visits = withMore(seed, 'otherMoney', visits, cats.length > 0 ? { money: chance.of(OTHER_MONEY) } : {});
  if (cats.length > 0) visits = withMore(seed, 'newOrder', visits);
  if (linked) visits = withMore(seed, 'sortedCoins', visits);

  const life: Life = {
    seed,
    zone,
    devices,
    old,
    meet,
    assets: [...COINS, ...listed],
    linked,
    roubles: old || !chance.is(0.25) ? 'exchangers' : chance.of(['bank', 'bank', 'bank', 87.5] as const),
    cats,
    visits,
    troubles: madeTroubles(chance, start, days),
  };
  return withDeadLines(overMidnight(withOtherSources(withAbsence(byNight(elsewhere(life))))));
}
