/** The actions of a simulated user, as plain data. */
import { SeededRandom } from '../life/seeded-random';
import type { OTHER_MONEY } from './deeds';
import type { Visit } from './life';
import type { Own } from './portfolios';

/** An operation may be entered for a day as long ago as this. */
export const LONGEST_BACK = 60;

export type Deed =
  | ('buy' | 'sell' | 'swap')
  | ('bring' | 'save' | 'pay' | 'payCoin' | 'take' | 'gift' | 'lose' | 'move' | 'count')
  | ('correct' | 'redate' | 'delete' | 'rename' | 'plan' | 'compose')
  | ('stake' | 'unstake')
  | ('fill' | 'giveUp' | 'restore' | 'sort');

/**
 * An action. `which`, `other` and `size` are numbers from 0 to 1 that choose among whatever exists at that moment, so
 * actions can be combined in any order.
 */
export interface Act {
  does: Deed;
  which: number;
  other: number;
  size: number;
  /** How many days ago the operation happened. */
  back: number;
  /** Whether the user types a price. Otherwise the app has to find it. */
  priced: boolean;
  /** The fee as a share of the traded value. */
  fee?: number;
  /** The stablecoin of this operation, USDT when missing. */
  money?: (typeof OTHER_MONEY)[number];
  /** Which of the two own portfolios the operation belongs to, the first when missing. */
  into?: Own;
}

/** The usual actions. One that is listed several times is more frequent. */
const DEEDS: readonly Deed[] = [
  ...(['bring', 'bring', 'buy', 'buy', 'buy', 'buy', 'sell', 'sell', 'take', 'gift', 'lose', 'swap', 'pay'] as const),
  ...(['correct', 'correct', 'delete'] as const),
];

export function madeAct(random: SeededRandom, does = random.of(DEEDS)): Act {
  return {
    does,
    which: random.next(),
    other: random.next(),
    size: random.next(),
    back: random.is(0.5) ? 0 : random.is(0.8) ? random.whole(1, 10) : random.whole(11, LONGEST_BACK),
    priced: random.is(0.6),
    ...(random.is(0.3) && { fee: random.of([0.0005, 0.002, 0.01]) }),
  };
}

/** An additional kind of actions that some visits get. */
interface More {
  often: number;
  deeds: readonly Deed[];
  in?: (visit: Visit, place: number) => boolean;
  with?: Partial<Act>;
}

const isLater = (_: Visit, place: number): boolean => place > 0;
/**
 * Visits without a connection to the account. An operation deleted there must stay deleted after the devices
 * synchronise.
 */
const isApart = ({ offline, alone }: Visit): boolean => Boolean(offline || alone);
/**
 * The first visits. Two diaries that began separately are a better test when each has several portfolios, one of them
 * from an exchange account.
 */
const isFirst = (_: Visit, place: number): boolean => place < 2;

const PAID = ['bring', 'buy', 'buy', 'sell', 'sell', 'swap', 'swap', 'take', 'payCoin', 'stake'] as const;

export const MORE = {
  stakes: { often: 0.15, deeds: ['stake', 'stake', 'unstake'] },
  secondThoughts: { often: 0.15, deeds: ['redate', 'compose'] },
  regrets: { often: 0.5, deeds: ['delete'], in: isApart },
  secondPortfolio: { often: 1, deeds: ['bring'], in: isFirst, with: { into: 1 } },
  /** Stablecoins other than USDT, and coins bought with a national currency. */
  otherMoney: { often: 0.15, deeds: PAID },
  /** Holdings of a national currency. */
  savings: { often: 0.08, deeds: ['save'] },
  /** Categories whose holdings are set anew, and deleted categories. */
  newOrder: { often: 0.1, deeds: ['fill', 'fill', 'giveUp'], in: isLater },
  /** A backup is restored, which affects every device. */
  copies: { often: 0.03, deeds: ['restore'], in: isLater },
  sortedCoins: { often: 0.06, deeds: ['sort'] },
} satisfies Record<string, More>;

/** Uses random numbers of its own, so that the rest of a scenario stays the same when such actions change. */
export function withMore(seed: number, kind: keyof typeof MORE, visits: readonly Visit[], own?: Partial<Act>): Visit[] {
  const { often, deeds, in: isIn = () => true, with: fixed }: More = MORE[kind];
  const random = new SeededRandom(seed + (1 + Object.keys(MORE).indexOf(kind)) / 64);
  return visits.map((visit, place) =>
    isIn(visit, place) && random.is(often)
      ? { ...visit, acts: [...visit.acts, { ...madeAct(random, random.of(deeds)), ...fixed, ...own }] }
      : visit,
  );
}

/**
 * Replaces some actions by ones for a user with categories: moving and counting holdings, renaming categories, target
 * shares.
 */
export function tidy(random: SeededRandom, visits: readonly Visit[]): Visit[] {
  const does = (one: Act): Act =>
    random.is(0.3) ? { ...one, does: random.of(['move', 'count', 'count', 'rename', 'plan']) } : one;
  return visits.map((visit, place) => ({ ...visit, acts: place > 0 ? visit.acts.map(does) : visit.acts }));
}
