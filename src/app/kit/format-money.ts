/** Money as every screen shows it: dollar amounts in the display currency, at the rates of their day. */
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { DayRates } from '../../diary/rates/day-in-currency';
import type { Asset, Day, DayView } from '../../diary/types';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import { curSym, formatMoney, formatUsd, curSmall } from '../../foundation/text/money';
import { dayNow } from '../../foundation/time/days';
import { priceDec } from '../../foundation/text/numbers';

/** Null when unknown. */
export type Amount = number | null | undefined;
/** The day that an amount belongs to; none means now. */
export type RatesOfDay = DayRates | null | undefined;
export type MoneyFormatOptions = NonNullable<Parameters<typeof formatMoney>[2]>;

/** Units of the currency for one dollar on that day; null or 0 when nobody knows. */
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

export function conv(usd: Amount, view?: RatesOfDay, cur: string = displayCur()): number | null {
  if (usd == null) return null;
  const units = unitsFor(cur, view);
  return units && units > 0 ? usd * units : null;
}

/** An amount that is in the currency already. Whole bitcoins need fewer decimals. */
export function formatMoneyIn(cur: string, amount: Amount, options: MoneyFormatOptions = {}): string {
  const short = cur === 'BTC' && Math.abs(amount ?? 0) >= 1;
  return formatMoney(amount, cur, short ? { dec: 4, ...options } : options);
}

export function money(
  usd: Amount,
  view?: RatesOfDay,
  cur: string = displayCur(),
  options: MoneyFormatOptions = {},
): string {
  return formatMoneyIn(cur, conv(usd, view, cur), options);
}

/** For plans and structures: whole units of a small currency, else two decimals; bitcoin keeps its own. */
export function formatRoundedMoney(usd: Amount, view?: RatesOfDay): string {
  const cur = displayCur();
  return money(usd, view, cur, cur === 'BTC' ? {} : { dec: curSmall(cur) ? 0 : 2 });
}

/** The day's own total: what it was worth then, not its dollars at some rate. */
export function totalIn(view: DayView | null | undefined, cur: string = displayCur()): number | null {
  if (!view) return null;
  if (cur === 'RUB') return view.rub;
  if (cur === 'BTC') return view.btc;
  return engine.inCur(view, view.usd, cur);
}

/** Of one unit, in that currency already. Ten digits fill a phone's line: a billion has no decimals. */
export function formatPriceIn(cur: string, own: number, short = false): string {
  const isWhole = Math.abs(own) >= (short ? 1000 : 1e9);
  return formatMoney(own, cur, { dec: isWhole ? 0 : priceDec(own) });
}

/** The price of one unit: in a country's money or in dollars, never in coins. One of 0 is not known yet. */
export function price(usd: Amount, view?: RatesOfDay, short = false): string {
  if (!usd || !Number.isFinite(usd)) return '—';
  const cur = displayCur();
  const own = engine.isFiat(cur) ? conv(usd, view, cur) : null;
  return own === null ? formatUsd(usd, short) : formatPriceIn(cur, own, short);
}

/** The rates of a day on which something was done. Null for today, whose rates are those of now. */
export function dayView(day: Day | null | undefined): DayRates | null {
  return day && day < dayNow() ? engine.ratesThen(day) : null;
}

/** The money that one counts in: a unit of it is a unit, and has no price that could move. */
export function isDisplayCurrency(asset: Asset | null | undefined): boolean {
  return getHeldFiatCode(asset) === displayCur();
}

export function sym(cur: string = displayCur()): string {
  return curSym(cur);
}

/** In whole cents, by which an amount is called a gain, a loss or nothing. */
export function toWholeCents(usd: Amount): number {
  return Math.round((usd ?? 0) * 100);
}
