/**
 * What all actions that enter operations share. Each such action gives the typed fields and, separately, what really
 * happened.
 */
import type { Typed } from '../device/forms';
import type { Entry, Ledger, Move } from '../truth/ledger';
import type { Market } from '../truth/market';
import { isMoney } from '../world/shares';
import type { Act } from './acts';

export const MONEY = 'USDT';
/** The app counts USDC as a dollar, like USDT. FDUSD is an ordinary coin with its own price. */
export const OTHER_MONEY = ['USDC', 'FDUSD'] as const;
export const isStable = (asset: string): boolean => asset === MONEY || asset === 'USDC' || asset === 'FDUSD';
export const isDollar = (asset: string): boolean => asset === MONEY || asset === 'USDC';

export type { Typed };

export interface TypedEntry {
  typed: Typed & { type: NonNullable<Typed['type']> };
  true: Omit<Entry, 'day' | 'at'>;
  /** The user leaves the price to the form, and whatever price the form finds was paid. */
  isOpen?: boolean;
  /** A currency that the diary doesn't have yet is entered with the form for new assets. */
  isNew?: boolean;
}

/** What an action can use at that moment. */
export interface Scene {
  truth: Ledger;
  /** The assets that this user trades. */
  assets: readonly string[];
  /** The coins among `assets`. */
  coins: readonly string[];
  /** The user's categories. A user without categories has one undefined entry. */
  cats: readonly (string | undefined)[];
  market: Market;
  now: number;
  day: string;
  /** Whether the app can fetch right prices now. */
  knows: boolean;
}

/** An action returns null when it is impossible at the moment, for example because nothing is held. */
export type Deeds = Readonly<Record<string, (act: Act, scene: Scene) => TypedEntry | null>>;

/** How long a form stays open. */
export const TYPING_MS = 8000;

export const digits = (value: number, count: number): number => Number(value.toPrecision(count));

export function one<One>(all: readonly One[], fraction: number): One {
  return all[Math.floor(fraction * all.length) % all.length] as One;
}

/** Picks a holding and returns how many of its units can be removed on that day. */
export function held({ truth, day, cats }: Scene, from: readonly string[], fraction: number): Move | undefined {
  const all = cats.flatMap((cat) => from.map((asset) => ({ asset, cat, units: truth.leastSince(asset, day, cat) })));
  return one(
    all.filter(({ units }) => units > 1e-6),
    fraction,
  );
}

/**
 * For a deposit or withdrawal of a national currency: its units, which count as they are for a user who has this
 * currency on display.
 */
export function ownIn(asset: string, units: number): Pick<Entry, 'own'> {
  return isMoney(asset) ? { own: { asset, units } } : {};
}

/**
 * The inflow or outflow of units that are deposited or withdrawn. Without a typed price the units themselves are
 * returned.
 */
export function worthOf({ asset, units }: Move, typed: number | null): Pick<Entry, 'money' | 'unpriced' | 'own'> {
  // A stablecoin without a typed price counts as a dollar.
  const price = isDollar(asset) ? 1 : (typed ?? (asset === 'FDUSD' ? 1 : null));
  if (price === null) return { money: 0, unpriced: { [asset]: units } };
  return { money: units * price, ...ownIn(asset, units) };
}

/** What the user types as the price; null leaves the field empty. */
export function typedPrice({ market, day }: Scene, asset: string, { priced }: Act): number | null {
  return priced && !isDollar(asset) ? digits(market.price(asset, day), 6) : null;
}

/** Adjusts an entry to the price that the form has found: what was paid for `traded` is multiplied by `factor`. */
export function atPrice<Told extends Pick<Entry, 'moves' | 'money'>>(
  entry: Told,
  traded: string,
  factor: number,
): Told {
  const moves = entry.moves.map((move) => (move.asset === traded ? move : { ...move, units: move.units * factor }));
  return { ...entry, moves, money: entry.money * factor };
}
