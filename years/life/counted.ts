/**
 * The figures that the app should show for a day, in dollars. Where the app may still lack a price or rate, its own
 * figure is used.
 */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { isMoney, quotedIn } from '../world/shares';
import type { UnknownFigures } from './unknown';

type Engine = NonNullable<Device['app']['QZ']['engine']>;
type DayView = ReturnType<Engine['views']>[number];
type Live = NonNullable<ReturnType<Engine['liveView']>>;
export type View = Pick<DayView, 'usd' | 'rub' | 'flow' | 'pnl' | 'fx' | 'fxs' | 'cats'> & {
  a?: DayView['a'] | Live['a'];
};
/** The record of a closed day in the diary. Today has none. */
export type Stored = NonNullable<ReturnType<Engine['get']>>['days'][number];

export interface Counted {
  day: string;
  units: TrueDay['units'];
  cats: TrueDay['cats'];
  prices: Readonly<Record<string, number>>;
  worth: number;
  /** The value at the right prices, also where the app may not know them yet. */
  trueWorth: number;
  money: number;
  roubles: number;
  /** Units per dollar of the other currencies that the diary uses. */
  others: Readonly<Record<string, number>>;
}

function worthOf(units: TrueDay['units'], prices: Counted['prices']): number {
  return Object.entries(units).reduce((sum, [asset, held]) => sum + held * (prices[asset] ?? 0), 0);
}

/**
 * The inflow of a day that the app hasn't closed. Units without a price count at the price that the app uses for now.
 */
export function moneyOf({ day, money, unpriced, prices }: TrueDay, told: Engine['worthOn']): number {
  const priceOf = (asset: string): number => told(asset, day) || prices[asset]?.[0] || 0;
  return money + worthOf(unpriced, Object.fromEntries(Object.keys(unpriced).map((asset) => [asset, priceOf(asset)])));
}

function nearest(prices: readonly number[], shownPrice: number): number {
  return prices.reduce((best, price) => (Math.abs(price - shownPrice) < Math.abs(best - shownPrice) ? price : best));
}

/**
 * Whether a day has a rate from the currency's own source. A rate from a substitute source is marked with half a day in
 * `fxAway`.
 */
function tellsRate(code: string, { fx, fxs, fxAway }: Stored): boolean {
  return code === 'USD' || (Boolean(code === 'RUB' ? fx : fxs?.[code]) && (fxAway?.[code] ?? 0) % 1 === 0);
}

function tellsPrice(asset: string, view: View, stored: Stored | undefined): boolean {
  if (!stored) return Boolean((view.a?.[asset] as { live?: boolean } | undefined)?.live);
  if (!tellsRate(quotedIn(asset), stored)) return false;
  if (isMoney(asset)) return true;
  return Boolean(stored.assets?.[asset]?.p) && !stored.awaits?.includes(asset);
}

/** A name for a day in the list of unknown figures. A running day and the same day once closed are separate entries. */
function moment(day: string, stored: Stored | undefined): string {
  return stored ? day : `${day} so far`;
}

/**
 * The rate that the app should have for a day. While the day has none of its own, the app may use that of another day.
 */
function rateOf(
  code: string,
  { day, rates }: TrueDay,
  view: View,
  stored: Stored | undefined,
  unknown: UnknownFigures,
): number {
  const told = view.fxs?.[code] ?? 0;
  const open = stored ? !tellsRate(code, stored) : !unknown.answered;
  if (open && unknown.mayBe(`${code} ${moment(day, stored)}`)) return told;
  return nearest(rates(code), told);
}

/** `currencies` are the other currencies that the diary uses. */
export function counted(
  day: TrueDay,
  view: View,
  stored: Stored | undefined,
  unknown: UnknownFigures,
  currencies: readonly string[],
  worthOn: Engine['worthOn'],
): Counted {
  const when = moment(day.day, stored);
  const prices: Record<string, number> = {};
  const truePrices: Record<string, number> = {};
  for (const [asset, all] of Object.entries(day.prices)) {
    // An asset that was withdrawn completely isn't in the day's list, but its inflow still needs a price.
    const told = view.a?.[asset]?.p ?? (day.unpriced[asset] ? worthOn(asset, day.day) : 0);
    const open = asset !== 'USDT' && (stored || unknown.answered ? !tellsPrice(asset, view, stored) : true);
    // The price of an asset that wasn't held on that day can't have been fetched on the next day: an operation may
    // be entered later.
    const isHeld = Boolean(day.units[asset] || day.unpriced[asset]);
    const isUntold = stored !== undefined && isHeld && unknown.isUntold(asset, day.day);
    truePrices[asset] = isUntold ? told : nearest(all, told);
    prices[asset] = isUntold || (open && unknown.mayBe(`${asset} ${when}`)) ? told : nearest(all, told);
  }
  const rate = view.fx ?? 0;
  const openRate = stored ? !tellsRate('RUB', stored) : !unknown.answered;
  return {
    ...day,
    prices,
    money: day.money + worthOf(day.unpriced, prices),
    worth: worthOf(day.units, prices),
    trueWorth: worthOf(day.units, truePrices),
    roubles: openRate && unknown.mayBe(`roubles ${when}`) ? rate : nearest(day.rates('RUB'), rate),
    others: Object.fromEntries(currencies.map((code) => [code, rateOf(code, day, view, stored, unknown)])),
  };
}
