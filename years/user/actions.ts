/** The actions of a simulated user, as plain data. */
import { SeededRandom } from '../life/seeded-random';
import type { OTHER_STABLECOINS } from './operation-actions';
import type { Visit } from './scenario';
import type { OwnPortfolioIndex } from './user-portfolios';

/** The greatest number of days between an operation and the day on which the user enters it. */
export const MAX_DAYS_BACK = 60;

export type ActionType =
  | ('buy' | 'sell' | 'swap')
  | ('bring' | 'save' | 'pay' | 'payCoin' | 'take' | 'gift' | 'lose' | 'move' | 'count')
  | ('correct' | 'redate' | 'delete' | 'rename' | 'plan' | 'compose')
  | ('stake' | 'unstake')
  | ('fill' | 'giveUp' | 'restore' | 'sort');

/**
 * An action of a simulated user. `which`, `other` and `size` are numbers from 0 to 1. They pick assets, operations and
 * amounts from those that are possible when the action is performed, so actions can be combined in any order.
 */
export interface Action {
  does: ActionType;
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
  money?: (typeof OTHER_STABLECOINS)[number];
  /** Which of the two own portfolios the operation belongs to, the first when missing. */
  into?: OwnPortfolioIndex;
}

/** The actions from which a random one is picked. An action that is listed several times is picked more often. */
const USUAL_ACTIONS: readonly ActionType[] = [
  ...(['bring', 'bring', 'buy', 'buy', 'buy', 'buy', 'sell', 'sell', 'take', 'gift', 'lose', 'swap', 'pay'] as const),
  ...(['correct', 'correct', 'delete'] as const),
];

export function createRandomAction(random: SeededRandom, does = random.pick(USUAL_ACTIONS)): Action {
  return {
    does,
    which: random.next(),
    other: random.next(),
    size: random.next(),
    back: random.is(0.5) ? 0 : random.is(0.8) ? random.integer(1, 10) : random.integer(11, MAX_DAYS_BACK),
    priced: random.is(0.6),
    ...(random.is(0.3) && { fee: random.pick([0.0005, 0.002, 0.01]) }),
  };
}

/**
 * Actions that are added to some visits. `often` is the probability that a visit gets one, which is picked from
 * `deeds`. `in` limits the visits that can get one, and `with` sets fields of the action.
 */
interface ExtraActions {
  often: number;
  deeds: readonly ActionType[];
  in?: (visit: Visit, place: number) => boolean;
  with?: Partial<Action>;
}

const isLater = (_: Visit, place: number): boolean => place > 0;
/**
 * Returns whether a visit has no connection to the account. An operation deleted in such a visit must stay deleted
 * after the devices synchronise.
 */
const isApart = ({ offline, alone }: Visit): boolean => Boolean(offline || alone);
/**
 * Returns whether this is one of the first two visits. If two devices begin with separate diaries, each diary should
 * get operations in several portfolios before the devices are connected.
 */
const isFirst = (_: Visit, place: number): boolean => place < 2;

const STABLECOIN_ACTIONS = ['bring', 'buy', 'buy', 'sell', 'sell', 'swap', 'swap', 'take', 'payCoin', 'stake'] as const;

export const EXTRA_ACTIONS = {
  stakes: { often: 0.15, deeds: ['stake', 'stake', 'unstake'] },
  secondThoughts: { often: 0.15, deeds: ['redate', 'compose'] },
  regrets: { often: 0.5, deeds: ['delete'], in: isApart },
  secondPortfolio: { often: 1, deeds: ['bring'], in: isFirst, with: { into: 1 } },
  /**
   * Operations with stablecoins, and coins bought with a national currency. Users with categories also use another
   * stablecoin than USDT.
   */
  otherMoney: { often: 0.15, deeds: STABLECOIN_ACTIONS },
  /** Purchases of a national currency, which the user then holds. */
  savings: { often: 0.08, deeds: ['save'] },
  /** Sets the holdings of a category, or deletes a category. */
  newOrder: { often: 0.1, deeds: ['fill', 'fill', 'giveUp'], in: isLater },
  /** Restores a backup, which affects every device. */
  copies: { often: 0.03, deeds: ['restore'], in: isLater },
  sortedCoins: { often: 0.06, deeds: ['sort'] },
} satisfies Record<string, ExtraActions>;

/**
 * Returns the visits, some of them with an extra action of this kind, in which `own` sets some fields. These actions
 * have random numbers of their own, so that the rest of a scenario stays the same when they change.
 */
export function addExtraActions(
  seed: number,
  kind: keyof typeof EXTRA_ACTIONS,
  visits: readonly Visit[],
  own?: Partial<Action>,
): Visit[] {
  const { often, deeds, in: isIn = () => true, with: fixed }: ExtraActions = EXTRA_ACTIONS[kind];
  const random = new SeededRandom(seed + (1 + Object.keys(EXTRA_ACTIONS).indexOf(kind)) / 64);
  return visits.map((visit, place) =>
    isIn(visit, place) && random.is(often)
      ? { ...visit, acts: [...visit.acts, { ...createRandomAction(random, random.pick(deeds)), ...fixed, ...own }] }
      : visit,
  );
}

/**
 * Replaces some actions by ones for a user with categories: moving holdings, correcting quantities, renaming categories
 * and setting target shares.
 */
export function addCategoryActions(random: SeededRandom, visits: readonly Visit[]): Visit[] {
  const does = (one: Action): Action =>
    random.is(0.3) ? { ...one, does: random.pick(['move', 'count', 'count', 'rename', 'plan']) } : one;
  return visits.map((visit, place) => ({ ...visit, acts: place > 0 ? visit.acts.map(does) : visit.acts }));
}
