/** What somebody does in a visit, as plain data. */
import { SeededRandom } from '../life/seeded-random';
import type { OTHER_MONEY } from './deeds';
import type { Visit } from './life';
import type { Own } from './portfolios';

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

/** The usual ones. */
const DEEDS: readonly Deed[] = [
  ...(['bring', 'bring', 'buy', 'buy', 'buy', 'buy', 'sell', 'sell', 'take', 'gift', 'lose', 'swap', 'pay'] as const),
  ...(['correct', 'correct', 'delete'] as const),
];

export function madeAct(chance: SeededRandom, does = chance.of(DEEDS)): Act {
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

/** One more act, in some of the visits. */
interface More {
  often: number;
  deeds: readonly Deed[];
  in?: (visit: Visit, place: number) => boolean;
  with?: Partial<Act>;
}

const isLater = (_: Visit, place: number): boolean => place > 0;
/** What is deleted where the account doesn't hear of it has to stay so, also when the other device goes on meanwhile. */
const isApart = ({ offline, alone }: Visit): boolean => Boolean(offline || alone);
/** Two diaries that began apart are worth their meeting once each has several portfolios: that of an exchange is one of them. */
const isFirst = (_: Visit, place: number): boolean => place < 2;

const PAID = ['bring', 'buy', 'buy', 'sell', 'sell', 'swap', 'swap', 'take', 'payCoin', 'stake'] as const;

export const MORE = {
  stakes: { often: 0.15, deeds: ['stake', 'stake', 'unstake'] },
  secondThoughts: { often: 0.15, deeds: ['redate', 'compose'] },
  regrets: { often: 0.5, deeds: ['delete'], in: isApart },
  secondPortfolio: { often: 1, deeds: ['bring'], in: isFirst, with: { into: 1 } },
  /** Other dollars than USDT, and coins that were paid for in a country's money. */
  otherMoney: { often: 0.15, deeds: PAID },
  /** Roubles or tenge, beside the coins. */
  savings: { often: 0.08, deeds: ['save'] },
  /** A category is there for something else, or isn't there any more. */
  newOrder: { often: 0.1, deeds: ['fill', 'fill', 'giveUp'], in: isLater },
  /** A copy in a file brings back what was there, on every device. */
  copies: { often: 0.03, deeds: ['restore'], in: isLater },
  sortedCoins: { often: 0.06, deeds: ['sort'] },
} satisfies Record<string, More>;

/** By a chance of its own, so that all else of a life stays as it was. */
export function withMore(seed: number, kind: keyof typeof MORE, visits: readonly Visit[], own?: Partial<Act>): Visit[] {
  const { often, deeds, in: isIn = () => true, with: fixed }: More = MORE[kind];
  const chance = new SeededRandom(seed + (1 + Object.keys(MORE).indexOf(kind)) / 64);
  return visits.map((visit, place) =>
    isIn(visit, place) && chance.is(often)
      ? { ...visit, acts: [...visit.acts, { ...madeAct(chance, chance.of(deeds)), ...fixed, ...own }] }
      : visit,
  );
}

/** Somebody who knows where everything lies, and counts it. */
export function tidy(chance: SeededRandom, visits: readonly Visit[]): Visit[] {
  const does = (one: Act): Act =>
    chance.is(0.3) ? { ...one, does: chance.of(['move', 'count', 'count', 'rename', 'plan']) } : one;
  return visits.map((visit, place) => ({ ...visit, acts: place > 0 ? visit.acts.map(does) : visit.acts }));
}
