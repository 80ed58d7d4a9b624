/** What somebody does with money: each deed as it is typed into the app, and as it is. */
import type { Typed } from '../device/forms';
import type { Entry, Ledger, Move } from '../truth/ledger';
import type { Market } from '../truth/market';
import { isMoney } from '../world/shares';
import type { Act } from './acts';

export const MONEY = 'USDT';
/** The first one is a dollar to the app, as USDT is; the other one is a coin with a price of its own. */
export const OTHER_MONEY = ['USDC', 'FDUSD'] as const;
export const isStable = (asset: string): boolean => asset === MONEY || asset === 'USDC' || asset === 'FDUSD';
export const isDollar = (asset: string): boolean => asset === MONEY || asset === 'USDC';

export type { Typed };

export interface TypedEntry {
  typed: Typed & { type: NonNullable<Typed['type']> };
  true: Omit<Entry, 'day' | 'at'>;
  /** The price is left to the form: whatever it finds was paid. */
  isOpen?: boolean;
  /** Money that is new to the diary has a form of its own. */
  isNew?: boolean;
}

/** What there is at that moment. */
export interface Scene {
  truth: Ledger;
  /** What this person trades. */
  assets: readonly string[];
  /** Those of them that are coins. */
  coins: readonly string[];
  /** Its categories; one without a name of somebody who never says any. */
  cats: readonly (string | undefined)[];
  market: Market;
  now: number;
  day: string;
  /** The app can tell what everything costs now. */
  knows: boolean;
}

/** Null when there is nothing to do it with. */
export type Deeds = Readonly<Record<string, (act: Act, scene: Scene) => TypedEntry | null>>;

/** So long a form is open. */
export const TYPING_MS = 8000;

export const digits = (value: number, count: number): number => Number(value.toPrecision(count));

export function one<One>(all: readonly One[], pick: number): One {
  return all[Math.floor(pick * all.length) % all.length] as One;
}

/** Somewhere in the portfolio, what of it can go on that day. */
export function held({ truth, day, cats }: Scene, from: readonly string[], pick: number): Move | undefined {
  const all = cats.flatMap((cat) => from.map((asset) => ({ asset, cat, units: truth.leastSince(asset, day, cat) })));
  return one(
    all.filter(({ units }) => units > 1e-6),
    pick,
  );
}

/** Of money that comes from outside or leaves: whoever counts in it counts its units, whatever dollars were said of it. */
export function ownIn(asset: string, units: number): Pick<Entry, 'own'> {
  return isMoney(asset) ? { own: { asset, units } } : {};
}

/** What units are worth that come from outside or leave. */
export function worthOf({ asset, units }: Move, typed: number | null): Pick<Entry, 'money' | 'unpriced' | 'own'> {
  // Whoever says no price of a stablecoin means a dollar.
  const price = isDollar(asset) ? 1 : (typed ?? (asset === 'FDUSD' ? 1 : null));
  if (price === null) return { money: 0, unpriced: { [asset]: units } };
  return { money: units * price, ...ownIn(asset, units) };
}

/** What stands in the field of the price. */
export function typedPrice({ market, day }: Scene, asset: string, { priced }: Act): number | null {
  return priced && !isDollar(asset) ? digits(market.price(asset, day), 6) : null;
}

/** Whoever leaves a price to the form pays so many times as much as they thought. */
export function atPrice<Told extends Pick<Entry, 'moves' | 'money'>>(entry: Told, traded: string, times: number): Told {
  const moves = entry.moves.map((move) => (move.asset === traded ? move : { ...move, units: move.units * times }));
  return { ...entry, moves, money: entry.money * times };
}
