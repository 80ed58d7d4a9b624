/**
 * Computes the figures that the app should show for a day, in dollars. Where the app may still lack a price or an
 * exchange rate, the one that the app uses is accepted.
 */
import type { Device } from '../device/device';
import type { ReferenceDay } from '../reference/reference-ledger';
import { isCurrency, getQuoteCurrency } from '../world/listed-assets';
import type { UnknownFigures } from './unknown-figures';

type Engine = NonNullable<Device['app']['QZ']['engine']>;
type ClosedDayView = ReturnType<Engine['views']>[number];
type LiveView = NonNullable<ReturnType<Engine['liveView']>>;
export type ShownDay = Pick<ClosedDayView, 'usd' | 'rub' | 'flow' | 'pnl' | 'fx' | 'fxs' | 'cats'> & {
  a?: ClosedDayView['a'] | LiveView['a'];
};
/** The record of a closed day in the diary. Today has none. */
export type StoredDay = NonNullable<ReturnType<Engine['get']>>['days'][number];

export interface ExpectedDay {
  day: string;
  units: ReferenceDay['units'];
  cats: ReferenceDay['cats'];
  prices: Readonly<Record<string, number>>;
  worth: number;
  /**
   * The portfolio's value at the right prices. Only midnight prices of Moscow's shares that the app can't know are
   * taken from the app. In `worth`, all prices that the app may still lack are taken from the app.
   */
  trueWorth: number;
  money: number;
  roubles: number;
  /** The exchange rates of currencies other than the ruble, by currency code, as units per dollar. */
  others: Readonly<Record<string, number>>;
}

function calculateValue(units: ReferenceDay['units'], prices: ExpectedDay['prices']): number {
  return Object.entries(units).reduce((sum, [asset, held]) => sum + held * (prices[asset] ?? 0), 0);
}

/**
 * Returns the inflow of a day that the app hasn't closed yet, in dollars. Units that were transferred without a price
 * count at the price that the app uses for now.
 */
export function getInflow({ day, money, unpriced, prices }: ReferenceDay, told: Engine['worthOn']): number {
  const priceOf = (asset: string): number => told(asset, day) || prices[asset]?.[0] || 0;
  return (
    money + calculateValue(unpriced, Object.fromEntries(Object.keys(unpriced).map((asset) => [asset, priceOf(asset)])))
  );
}

function findNearest(prices: readonly number[], shownPrice: number): number {
  return prices.reduce((best, price) => (Math.abs(price - shownPrice) < Math.abs(best - shownPrice) ? price : best));
}

/**
 * Returns whether a day has a stored exchange rate that isn't provisional. A fraction in `fxAway`, such as 0.5, marks a
 * provisional rate, which the app requests again later. The dollar needs no rate.
 */
function hasOwnRate(code: string, { fx, fxs, fxAway }: StoredDay): boolean {
  return code === 'USD' || (Boolean(code === 'RUB' ? fx : fxs?.[code]) && (fxAway?.[code] ?? 0) % 1 === 0);
}

function hasOwnPrice(asset: string, view: ShownDay, stored: StoredDay | undefined): boolean {
  if (!stored) return Boolean((view.a?.[asset] as { live?: boolean } | undefined)?.live);
  if (!hasOwnRate(getQuoteCurrency(asset), stored)) return false;
  if (isCurrency(asset)) return true;
  return Boolean(stored.assets?.[asset]?.p) && !stored.awaits?.includes(asset);
}

/**
 * Returns the name of a day for `UnknownFigures`. A day has one name until it is closed and another one afterwards, so
 * a figure may be unknown for a while in each of the two states.
 */
function describeMoment(day: string, stored: StoredDay | undefined): string {
  return stored ? day : `${day} so far`;
}

/**
 * Returns the exchange rate that the app should use for a day, as units per dollar. While the app may still lack the
 * day's own rate, the rate that the app uses is accepted.
 */
function getExpectedRate(
  code: string,
  { day, rates }: ReferenceDay,
  view: ShownDay,
  stored: StoredDay | undefined,
  unknown: UnknownFigures,
): number {
  const told = view.fxs?.[code] ?? 0;
  const open = stored ? !hasOwnRate(code, stored) : !unknown.hasEverySourceAnswered;
  if (open && unknown.canBeUnknown(`${code} ${describeMoment(day, stored)}`)) return told;
  return findNearest(rates(code), told);
}

/**
 * Returns the figures that the app should show for a day. `view` has the figures that the app does show, and
 * `currencies` are those besides the dollar and the ruble for which the day needs exchange rates.
 */
export function createExpectedDay(
  day: ReferenceDay,
  view: ShownDay,
  stored: StoredDay | undefined,
  unknown: UnknownFigures,
  currencies: readonly string[],
  worthOn: Engine['worthOn'],
): ExpectedDay {
  const when = describeMoment(day.day, stored);
  const prices: Record<string, number> = {};
  const truePrices: Record<string, number> = {};
  for (const [asset, all] of Object.entries(day.prices)) {
    // An asset that was withdrawn completely isn't in the day's list, but its inflow still needs a price.
    const told = view.a?.[asset]?.p ?? (day.unpriced[asset] ? worthOn(asset, day.day) : 0);
    const open =
      asset !== 'USDT' && (stored || unknown.hasEverySourceAnswered ? !hasOwnPrice(asset, view, stored) : true);
    // `isMidnightPriceUnknown` may record that the app knows the price. For an asset that wasn't held on that day this
    // would be wrong: the app doesn't request its price, and an operation that needs the price may be entered later.
    const isHeld = Boolean(day.units[asset] || day.unpriced[asset]);
    const isUntold = stored !== undefined && isHeld && unknown.isMidnightPriceUnknown(asset, day.day);
    truePrices[asset] = isUntold ? told : findNearest(all, told);
    prices[asset] = isUntold || (open && unknown.canBeUnknown(`${asset} ${when}`)) ? told : findNearest(all, told);
  }
  const rate = view.fx ?? 0;
  const openRate = stored ? !hasOwnRate('RUB', stored) : !unknown.hasEverySourceAnswered;
  return {
    ...day,
    prices,
    money: day.money + calculateValue(day.unpriced, prices),
    worth: calculateValue(day.units, prices),
    trueWorth: calculateValue(day.units, truePrices),
    roubles: openRate && unknown.canBeUnknown(`roubles ${when}`) ? rate : findNearest(day.rates('RUB'), rate),
    others: Object.fromEntries(currencies.map((code) => [code, getExpectedRate(code, day, view, stored, unknown)])),
  };
}
