/**
 * Calculates a day's value, income and return in other currencies than the dollar, and determines the exchange rates of
 * each day.
 */
import { positiveOrNull, isFiniteNumber } from '../../foundation/type-guards';
import { createAmounts } from '../document/computed-diary';
import { isUsdUsdtOrUnspecified } from '../document/currencies';
import { calculateDayReturn } from '../ledger/day-return';
import { type FlowWithOperationRates, calculateInflowDifferenceAtOwnRates } from '../ledger/operation-rates';
import type { CurrencyDayResult, DayRecord, DayView } from '../types';

/** Returns units of a currency for one dollar now, or null when unknown. */
export type CurrentRateLookup = (currency: string) => number | null;

function divideOrNull(part?: number | null, whole?: number): number | null {
  return part && whole ? part / whole : null;
}

/** The exchange rates of a day. The views of closed days and of today also contain the portfolio's value. */
export type DayRates = Pick<DayView, 'fx' | 'btcPx' | 'fxs'> & Partial<Pick<DayView, 'usd' | 'rub' | 'btc' | 'live'>>;

/**
 * Returns how many units of a currency one dollar was worth on a day, or null if that is unknown. For the ruble and
 * bitcoin, this is the portfolio's value in that currency divided by its value in dollars. If one of these values is
 * missing, the day's stored rate is used. With `preferStatedRate`, the stored rate is used first. For other currencies,
 * this is the stored rate. Only if `dayRates` are those of today and lack the rate, `getCurrentRate` provides it.
 */
export function getDayExchangeRate(
  dayRates: DayRates | null,
  currency: string | null | undefined,
  preferStatedRate = false,
  getCurrentRate?: CurrentRateLookup,
): number | null {
  if (!dayRates) return null;
  if (isUsdUsdtOrUnspecified(currency) || !currency) return 1;
  if (currency === 'RUB' || currency === 'BTC') {
    const ruble = currency === 'RUB';
    const byTotals = divideOrNull(ruble ? dayRates.rub : dayRates.btc, dayRates.usd);
    const stated = ruble ? dayRates.fx || null : dayRates.btcPx ? 1 / dayRates.btcPx : null;
    return preferStatedRate ? (stated ?? byTotals) : (byTotals ?? stated);
  }
  return (
    positiveOrNull(dayRates.fxs?.[currency]) ?? (dayRates.live && getCurrentRate ? getCurrentRate(currency) : null)
  );
}

type Totals = Partial<Pick<DayRecord, 'rub' | 'btc' | 'fx' | 'btcPx'>>;

/** A value in rubles and in bitcoin: the day's own totals, or else the dollar value converted at the day's rates. */
export function getTotalInRublesAndBitcoin(usd: number, { rub, btc, fx, btcPx }: Totals): Pick<DayView, 'rub' | 'btc'> {
  return { rub: rub ?? (fx ? usd * fx : null), btc: btc ?? (btcPx ? usd / btcPx : null) };
}

/**
 * Converts a dollar amount to another currency at the exchange rate of a day. Returns null if the amount or the rate is
 * unknown. If `dayRates` are those of today and lack the rate, `getCurrentRate` provides it, except for the ruble and
 * bitcoin.
 */
export function convertDollarsAtDayRate(
  dayRates: DayRates,
  amount: number | null | undefined,
  currency: string | null | undefined,
  getCurrentRate?: CurrentRateLookup,
): number | null {
  if (amount == null) return null;
  const units = getDayExchangeRate(dayRates, currency, false, getCurrentRate);
  return units == null ? null : amount * units;
}

/**
 * Calculates `flowOwn` of a day's view: what must be added to the day's flow, by currency, after its conversion at the
 * day's rate. This is needed because some operations have exchange rates of their own. The view's exchange rates must
 * be set already.
 */
export function calculateInflowDifferencesByCurrency(
  view: DayView,
  flows: readonly FlowWithOperationRates[],
): Pick<DayView, 'flowOwn'> {
  if (flows.length === 0) return {};
  const flowOwn = createAmounts();
  for (const { rates } of flows)
    for (const currency in rates)
      flowOwn[currency] ??= calculateInflowDifferenceAtOwnRates(
        flows,
        currency,
        getDayExchangeRate(view, currency) ?? rates[currency] ?? 0,
      );
  return { flowOwn };
}

/**
 * The money brought in on the day of a view, less the money taken out, in a currency. Null if the exchange rate is
 * unknown.
 */
export function getNetInflowInCurrency(view: DayView, currency: string): number | null {
  const flow = convertDollarsAtDayRate(view, view.flow || 0, currency);
  return flow === null ? null : flow + (view.flowOwn?.[currency] ?? 0);
}

/** Returns an empty list if no day has the currency's exchange rate. */
export function skipDaysBeforeFirstRate(views: readonly DayView[], currency: string): readonly DayView[] {
  const first = views.findIndex((view) => getDayExchangeRate(view, currency) !== null);
  return first < 0 ? [] : views.slice(first);
}

function getValueInCurrency(view: DayView, currency: string): number | null {
  if (currency === 'RUB') return view.rub;
  return currency === 'BTC' ? view.btc : convertDollarsAtDayRate(view, view.usd, currency);
}

/** An income below this fraction of the day's values counts as a rounding error. */
const ROUNDING_SHARE = 1e-12;

/**
 * Calculates a day's income and return in a currency. The income is the day's value less the previous day's value, each
 * at the rate of its own day, and less the money brought in. If one of these figures is unknown, or no capital was
 * invested, the income in dollars is converted at the day's rate, and the return is the one in dollars. For a day that
 * can't be compared with the previous one (`gap`), both results are 0.
 */
function calculateDayInCurrency(view: DayView, previousView: DayView | null, currency: string): CurrencyDayResult {
  if (view.gap) return { pnl: 0, ret: 0 };
  const value = getValueInCurrency(view, currency);
  const before = previousView && getValueInCurrency(previousView, currency);
  const flow = getNetInflowInCurrency(view, currency);
  if (!isFiniteNumber(value) || !isFiniteNumber(before) || !isFiniteNumber(flow) || (before <= 0 && flow <= 0)) {
    return { pnl: convertDollarsAtDayRate(view, view.pnl ?? 0, currency), ret: view.ret || 0 };
  }
  const earned = value - before - flow;
  const pnl = Math.abs(earned) > ROUNDING_SHARE * (Math.abs(value) + Math.abs(before) + Math.abs(flow)) ? earned : 0;
  return { pnl, ret: calculateDayReturn(pnl, before, flow, convertDollarsAtDayRate(view, view.passed, currency)) };
}

/**
 * Calculates a day's income and return in each currency, compared with the day before, and stores them in `view.cur`.
 * The view's exchange rates, `flow`, `pnl` and `ret` must be set already.
 */
export function setDayResultsByCurrency(
  view: DayView,
  previousView: DayView | null,
  currencies: readonly string[],
): void {
  view.cur = {};
  for (const currency of currencies) view.cur[currency] = calculateDayInCurrency(view, previousView, currency);
}

/** The income of a view's day, in units of a currency. */
export function getPnlInCurrency(
  view: DayView | null,
  currency?: string | null,
  getCurrentRate?: CurrentRateLookup,
): number | null {
  if (!view) return null;
  if (!currency || currency === 'USD') return view.pnl;
  const own = view.cur?.[currency]?.pnl ?? null;
  return isFiniteNumber(own) ? own : convertDollarsAtDayRate(view, view.pnl ?? 0, currency, getCurrentRate);
}

/**
 * The return of a view's day in a currency, as a fraction. If it is unknown in this currency, the return in dollars.
 */
export function getDayReturnInCurrency(view: DayView | null, currency?: string | null): number | null {
  if (!view) return null;
  const own = currency && currency !== 'USD' ? (view.cur?.[currency]?.ret ?? null) : null;
  return isFiniteNumber(own) ? own : view.ret;
}

/**
 * Copies a currency's first known exchange rate to all days before it. If no day has a rate, all days get the current
 * one. The ruble and bitcoin are left out. Must be called after all views have been created.
 */
export function fillExchangeRatesBeforeFirstKnown(
  views: readonly DayView[],
  currencies: readonly string[],
  getCurrentRate: CurrentRateLookup,
): void {
  for (const currency of currencies) {
    if (currency === 'RUB' || currency === 'BTC') continue;
    const first = views.findIndex((view) => positiveOrNull(view.fxs?.[currency]));
    const rate = first < 0 ? positiveOrNull(getCurrentRate(currency)) : views[first]?.fxs?.[currency];
    if (!rate) continue;
    for (const view of first < 0 ? views : views.slice(0, first)) {
      view.fxs = createAmounts({ ...view.fxs, [currency]: rate });
      view.fxGuess = true;
      view.fxGuessed = [...(view.fxGuessed ?? []), currency];
    }
  }
}
