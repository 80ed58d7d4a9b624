/**
 * What all actions that enter operations share. Each such action gives the typed fields and, separately, what really
 * happened.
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
  /** The user leaves the price to the form, and whatever price the form finds was paid. */
  isOpen?: boolean;
  /** A currency that the diary doesn't have yet is entered with the form for new assets. */
  isNew?: boolean;
}

/** What an action can use at that moment. */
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
  /** Whether the app can fetch right prices now. */
  knows: boolean;
}

/** An action returns null when it is impossible at the moment, for example because nothing is held. */
export type OperationActions = Readonly<Record<string, (act: Action, scene: ActionContext) => TypedEntry | null>>;

/** How long a form stays open. */
export const FORM_OPEN_MS = 8000;

export const roundToDigits = (value: number, count: number): number => Number(value.toPrecision(count));

export function pickByFraction<One>(all: readonly One[], fraction: number): One {
  return all[Math.floor(fraction * all.length) % all.length] as One;
}

/** Picks a holding and returns how many of its units can be removed on that day. */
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
 * For a deposit or withdrawal of a national currency: its units, which count as they are for a user who has this
 * currency on display.
 */
export function getOwnCurrencyFlow(asset: string, units: number): Pick<LedgerEntry, 'own'> {
  return isCurrency(asset) ? { own: { asset, units } } : {};
}

/**
 * The inflow or outflow of units that are deposited or withdrawn. Without a typed price the units themselves are
 * returned.
 */
export function getFlow(
  { asset, units }: UnitsChange,
  typed: number | null,
): Pick<LedgerEntry, 'money' | 'unpriced' | 'own'> {
  // A stablecoin without a typed price counts as a dollar.
  const price = isCountedAsDollar(asset) ? 1 : (typed ?? (asset === 'FDUSD' ? 1 : null));
  if (price === null) return { money: 0, unpriced: { [asset]: units } };
  return { money: units * price, ...getOwnCurrencyFlow(asset, units) };
}

/** What the user types as the price; null leaves the field empty. */
export function getTypedPrice({ market, day }: ActionContext, asset: string, { priced }: Action): number | null {
  return priced && !isCountedAsDollar(asset) ? roundToDigits(market.getPrice(asset, day), 6) : null;
}

/** Adjusts an entry to the price that the form has found: what was paid for `traded` is multiplied by `factor`. */
export function scaleToPrice<Told extends Pick<LedgerEntry, 'moves' | 'money'>>(
  entry: Told,
  traded: string,
  factor: number,
): Told {
  const moves = entry.moves.map((move) => (move.asset === traded ? move : { ...move, units: move.units * factor }));
  return { ...entry, moves, money: entry.money * factor };
}
