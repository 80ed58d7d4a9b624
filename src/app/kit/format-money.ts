/**
 * Formats amounts for all screens: dollars are converted to the display currency at the exchange rates of their day.
 */
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { DayRates } from '../../diary/rates/day-in-currency';
import type { Asset, Day, DayView } from '../../diary/types';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';
import { getCurrencySign, formatMoney, formatUsd, isLowValueCurrency } from '../../foundation/text/money';
import { getToday } from '../../foundation/time/days';
import { getPriceDecimals } from '../../foundation/text/numbers';

/** A figure that is null or undefined while it is unknown. */
export type Amount = number | null | undefined;
/** The exchange rates of the day that an amount belongs to; without them the current rates are used. */
export type RatesOfDay = DayRates | null | undefined;
export type MoneyFormatOptions = NonNullable<Parameters<typeof formatMoney>[2]>;

/**
 * Units of the currency for one dollar, at the rate of the given day or else the current one; null or 0 when the rate
 * is unknown.
 */
function getUnitsPerDollar(currency: string, dayRates: RatesOfDay): number | null {
  switch (currency) {
    case 'USD':
    case 'USDT':
      return 1;
    case 'RUB':
      return dayRates?.fx || engine.fxNow();
    case 'BTC': {
      const price = dayRates?.btcPx || state.live?.btcPx;
      return price ? 1 / price : null;
    }
    default:
      return (dayRates && engine.unitsAt(dayRates, currency)) || engine.rate(currency);
  }
}

/**
 * Converts dollars to a currency, at the exchange rates of a day or the current ones. Null when the amount or the rate
 * is unknown.
 */
export function convertDollars(
  usd: Amount,
  dayRates?: RatesOfDay,
  currency: string = getDisplayCurrency(),
): number | null {
  if (usd == null) return null;
  const units = getUnitsPerDollar(currency, dayRates);
  return units && units > 0 ? usd * units : null;
}

/** Formats an amount that is already in `currency`. If that is bitcoin, amounts from 1 BTC get only four decimals. */
export function formatMoneyInCurrency(
  currency: string,
  amountInCurrency: Amount,
  options: MoneyFormatOptions = {},
): string {
  const hasFewerDecimals = currency === 'BTC' && Math.abs(amountInCurrency ?? 0) >= 1;
  return formatMoney(amountInCurrency, currency, hasFewerDecimals ? { dec: 4, ...options } : options);
}

/** Converts dollars to a currency and formats them. */
export function formatConvertedDollars(
  usd: Amount,
  dayRates?: RatesOfDay,
  currency: string = getDisplayCurrency(),
  options: MoneyFormatOptions = {},
): string {
  return formatMoneyInCurrency(currency, convertDollars(usd, dayRates, currency), options);
}

/**
 * Formats dollars in the display currency, rounded to two decimals. Currencies whose unit has a low value get none, and
 * bitcoin keeps its own decimals.
 */
export function formatMoneyToCents(usd: Amount, dayRates?: RatesOfDay): string {
  const currency = getDisplayCurrency();
  return formatConvertedDollars(
    usd,
    dayRates,
    currency,
    currency === 'BTC' ? {} : { dec: isLowValueCurrency(currency) ? 0 : 2 },
  );
}

/** The portfolio's total value on a day, converted to a currency at the exchange rates of that day. */
export function getPortfolioTotalInCurrency(
  view: DayView | null | undefined,
  currency: string = getDisplayCurrency(),
): number | null {
  if (!view) return null;
  if (currency === 'RUB') return view.rub;
  if (currency === 'BTC') return view.btc;
  return engine.inCur(view, view.usd, currency);
}

/**
 * Formats the price of one unit. The price must already be converted to `currency`. Prices from a billion have no
 * decimals, because only ten digits fit on a phone. With `isShort`, prices from 1000 have none either.
 */
export function formatPriceInCurrency(currency: string, priceInCurrency: number, isShort = false): string {
  const isWhole = Math.abs(priceInCurrency) >= (isShort ? 1000 : 1e9);
  return formatMoney(priceInCurrency, currency, { dec: isWhole ? 0 : getPriceDecimals(priceInCurrency) });
}

/**
 * Formats the price of one unit in the display currency. The price is shown in dollars if the display currency is a
 * coin or its exchange rate is unknown. The price 0 stands for an unknown price and is shown as "—".
 */
export function formatUnitPrice(usd: Amount, dayRates?: RatesOfDay, isShort = false): string {
  if (!usd || !Number.isFinite(usd)) return '—';
  const currency = getDisplayCurrency();
  const own = engine.isFiat(currency) ? convertDollars(usd, dayRates, currency) : null;
  return own === null ? formatUsd(usd, isShort) : formatPriceInCurrency(currency, own, isShort);
}

/**
 * Returns the exchange rates of a past day, or null if the diary hasn't stored them yet. Also returns null for today
 * and later days, which use the current rates. For a day before the first one with stored rates, returns the rates of
 * that first day until the day's own rates are known.
 */
export function getRatesOfPastDay(day: Day | null | undefined): DayRates | null {
  return day && day < getToday() ? engine.ratesThen(day) : null;
}

/**
 * Whether the asset is money in the display currency, for example euros while amounts are shown in euros. The price of
 * such an asset is always 1. The result is always false for dollars.
 */
export function isFiatAssetInDisplayCurrency(asset: Asset | null | undefined): boolean {
  return getNonDollarFiatCurrency(asset) === getDisplayCurrency();
}

/** The symbol of a currency, by default of the display currency. */
export function getDisplayCurrencySign(currency: string = getDisplayCurrency()): string {
  return getCurrencySign(currency);
}

/** An amount in cents, rounded. Its sign decides whether the amount is shown as a gain, a loss or neither. */
export function toWholeCents(usd: Amount): number {
  return Math.round((usd ?? 0) * 100);
}
