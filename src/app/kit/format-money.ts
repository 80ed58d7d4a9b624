/**
 * Formats amounts for all screens: dollars are converted to the display currency at the exchange rates of their day.
 */
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { DayRates } from '../../diary/rates/day-in-currency';
import type { Asset, Day, DayView } from '../../diary/types';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import { curSym, formatMoney, formatUsd, curSmall } from '../../foundation/text/money';
import { dayNow } from '../../foundation/time/days';
import { priceDec } from '../../foundation/text/numbers';

/** A figure that is null or undefined while it is unknown. */
export type Amount = number | null | undefined;
/** The exchange rates of the day that an amount belongs to; without them the current rates are used. */
export type RatesOfDay = DayRates | null | undefined;
export type MoneyFormatOptions = NonNullable<Parameters<typeof formatMoney>[2]>;

/** Units of the currency for one dollar on that day; null or 0 when the rate is unknown. */
function unitsFor(cur: string, view: RatesOfDay): number | null {
  switch (cur) {
    case 'USD':
    case 'USDT':
      return 1;
    case 'RUB':
      return view?.fx || engine.fxNow();
    case 'BTC': {
      const price = view?.btcPx || state.live?.btcPx;
      return price ? 1 / price : null;
    }
    default:
      return (view && engine.unitsAt(view, cur)) || engine.rate(cur);
  }
}

/**
 * Converts dollars to a currency, at the exchange rates of a day or the current ones. Null when the amount or the rate
 * is unknown.
 */
export function conv(usd: Amount, view?: RatesOfDay, cur: string = displayCur()): number | null {
  if (usd == null) return null;
  const units = unitsFor(cur, view);
  return units && units > 0 ? usd * units : null;
}

/** Formats an amount that is already in the currency. From one bitcoin on, fewer decimals are shown. */
export function formatMoneyIn(cur: string, amount: Amount, options: MoneyFormatOptions = {}): string {
  const short = cur === 'BTC' && Math.abs(amount ?? 0) >= 1;
  return formatMoney(amount, cur, short ? { dec: 4, ...options } : options);
}

/** Converts dollars to a currency and formats them. */
export function money(
  usd: Amount,
  view?: RatesOfDay,
  cur: string = displayCur(),
  options: MoneyFormatOptions = {},
): string {
  return formatMoneyIn(cur, conv(usd, view, cur), options);
}

/** Rounds to whole units in currencies with small units, else to two decimals. Bitcoin keeps its own decimals. */
export function formatRoundedMoney(usd: Amount, view?: RatesOfDay): string {
  const cur = displayCur();
  return money(usd, view, cur, cur === 'BTC' ? {} : { dec: curSmall(cur) ? 0 : 2 });
}

/** The portfolio's total on a day in a currency, at the exchange rates of that day. */
export function totalIn(view: DayView | null | undefined, cur: string = displayCur()): number | null {
  if (!view) return null;
  if (cur === 'RUB') return view.rub;
  if (cur === 'BTC') return view.btc;
  return engine.inCur(view, view.usd, cur);
}

/**
 * Formats the price of one unit that is already in the currency. Large prices have no decimals, because only ten digits
 * fit on a phone.
 */
export function formatPriceIn(cur: string, own: number, short = false): string {
  const isWhole = Math.abs(own) >= (short ? 1000 : 1e9);
  return formatMoney(own, cur, { dec: isWhole ? 0 : priceDec(own) });
}

/**
 * Formats the price of one unit, in a fiat currency or in dollars, never in a coin. A price of 0 means that it isn't
 * known yet.
 */
export function price(usd: Amount, view?: RatesOfDay, short = false): string {
  if (!usd || !Number.isFinite(usd)) return '—';
  const cur = displayCur();
  const own = engine.isFiat(cur) ? conv(usd, view, cur) : null;
  return own === null ? formatUsd(usd, short) : formatPriceIn(cur, own, short);
}

/** The exchange rates of an operation's day; null for today, which uses the current rates. */
export function dayView(day: Day | null | undefined): DayRates | null {
  return day && day < dayNow() ? engine.ratesThen(day) : null;
}

/** Whether the asset is money in the display currency. Its price is always 1. */
export function isDisplayCurrency(asset: Asset | null | undefined): boolean {
  return getHeldFiatCode(asset) === displayCur();
}

/** The symbol of a currency, by default of the display currency. */
export function sym(cur: string = displayCur()): string {
  return curSym(cur);
}

/** An amount in cents, rounded. Its sign decides whether the amount is shown as a gain, a loss or neither. */
export function toWholeCents(usd: Amount): number {
  return Math.round((usd ?? 0) * 100);
}
