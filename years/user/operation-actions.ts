/**
 * Types and functions for all actions that enter an operation. Each action returns the fields that the user types and,
 * separately, what really happened, for the reference ledger.
 */
import type { TypedFields } from '../device/operation-forms';
import type { LedgerEntry, ReferenceLedger, UnitsChange } from '../reference/reference-ledger';
import type { ReferenceMarket } from '../reference/reference-market';
import { isCurrency } from '../world/listed-assets';
import type { Action } from './actions';

export const MAIN_STABLECOIN = 'USDT';
/** The app counts USDC as a dollar, like USDT. FDUSD is an ordinary coin with its own price. */
export const OTHER_STABLECOINS = ['USDC', 'FDUSD'] as const;
export const isStablecoin = (asset: string): boolean =>
  asset === MAIN_STABLECOIN || asset === 'USDC' || asset === 'FDUSD';
export const isCountedAsDollar = (asset: string): boolean => asset === MAIN_STABLECOIN || asset === 'USDC';

export type { TypedFields };

export interface TypedEntry {
  typed: TypedFields & { type: NonNullable<TypedFields['type']> };
  true: Omit<LedgerEntry, 'day' | 'at'>;
  /**
   * Whether the user leaves the price to the form. The price that the form finds then also counts in the reference
   * ledger, if it is close to the right one.
   */
  isOpen?: boolean;
  /**
   * Whether the operation is entered with the form for new assets, because the diary may not have this currency yet.
   */
  isNew?: boolean;
}

/** The state in which an action takes place: the user's holdings, assets and categories, the market and the time. */
export interface ActionContext {
  truth: ReferenceLedger;
  /** The assets that this user trades. */
  assets: readonly string[];
  /** The coins among `assets`. */
  coins: readonly string[];
  /** The user's categories. A user without categories has one undefined entry. */
  cats: readonly (string | undefined)[];
  market: ReferenceMarket;
  now: number;
  day: string;
  /** Whether the app is online and gets correct current prices. */
  knows: boolean;
}

/**
 * Functions that create an operation, by the name of the action. A function returns null if the action is impossible at
 * the moment, for example because nothing is held.
 */
export type OperationActions = Readonly<Record<string, (act: Action, scene: ActionContext) => TypedEntry | null>>;

/** How long the user keeps a form open before saving it. The form finds its prices in this time. */
export const FORM_OPEN_MS = 8000;

export const roundToDigits = (value: number, count: number): number => Number(value.toPrecision(count));

export function pickByFraction<One>(all: readonly One[], fraction: number): One {
  return all[Math.floor(fraction * all.length) % all.length] as One;
}

/**
 * Picks a holding among the assets `from` and returns it with the units that can be removed on that day, or undefined
 * if there are none. `fraction`, from 0 to 1, decides which holding is picked.
 */
export function findHolding(
  { truth, day, cats }: ActionContext,
  from: readonly string[],
  fraction: number,
): UnitsChange | undefined {
  const all = cats.flatMap((cat) =>
    from.map((asset) => ({ asset, cat, units: truth.getRemovableUnits(asset, day, cat) })),
  );
  return pickByFraction(
    all.filter(({ units }) => units > 1e-6),
    fraction,
  );
}

/**
 * Returns the deposited or withdrawn units if the asset is a national currency, otherwise an empty object. A user who
 * displays this currency sees these units as they are, without conversion through the dollar.
 */
export function getOwnCurrencyFlow(asset: string, units: number): Pick<LedgerEntry, 'own'> {
  return isCurrency(asset) ? { own: { asset, units } } : {};
}

/**
 * Returns the inflow in dollars of deposited units, which is negative for withdrawn ones. `typed` is the price that the
 * user has typed. Without a price the units are returned as `unpriced`, except for stablecoins, which then count as a
 * dollar.
 */
export function getFlow(
  { asset, units }: UnitsChange,
  typed: number | null,
): Pick<LedgerEntry, 'money' | 'unpriced' | 'own'> {
  // USDT and USDC always count as a dollar, and FDUSD does so if no price was typed.
  const price = isCountedAsDollar(asset) ? 1 : (typed ?? (asset === 'FDUSD' ? 1 : null));
  if (price === null) return { money: 0, unpriced: { [asset]: units } };
  return { money: units * price, ...getOwnCurrencyFlow(asset, units) };
}

/** Returns the price that the user types, or null if the user leaves the field empty. */
export function getTypedPrice({ market, day }: ActionContext, asset: string, { priced }: Action): number | null {
  return priced && !isCountedAsDollar(asset) ? roundToDigits(market.getPrice(asset, day), 6) : null;
}

/**
 * Returns the entry adjusted to the price that the form has found. `factor` is this price divided by the expected one.
 * It multiplies what was paid or received for the asset `traded`, but not the units of `traded`.
 */
export function scaleToPrice<Told extends Pick<LedgerEntry, 'moves' | 'money'>>(
  entry: Told,
  traded: string,
  factor: number,
): Told {
  const moves = entry.moves.map((move) => (move.asset === traded ? move : { ...move, units: move.units * factor }));
  return { ...entry, moves, money: entry.money * factor };
}
