import { positiveOrNull } from '../../foundation/type-guards';
import { createAmounts } from '../document/computed-diary';
import { isDollarCode } from '../document/currencies';
import { calculateDayReturn } from '../ledger/day-return';
import { type FlowWithOwnRates, calculateFxDifference } from '../ledger/operation-rates';
import type { CurrencyDayResult, DayRecord, DayView } from '../types';

/** Units of a currency for one dollar at this moment, null when unknown. */
export type CurrentRateLookup = (code: string) => number | null;

function ratio(part?: number | null, whole?: number): number | null {
  return part && whole ? part / whole : null;
}

/** The rates of a day, and what it was worth itself when it is a closed one or today. */
export type DayRates = Pick<DayView, 'fx' | 'btcPx' | 'fxs'> & Partial<Pick<DayView, 'usd' | 'rub' | 'btc' | 'live'>>;

/**
 * Units of a currency for one dollar on a view. The day's own totals come first, because a report's
 * may differ from the rate that it states; a cost takes the stated rate first.
 * Today's view asks `now` for a rate that it doesn't carry.
 */
export function getRateOfDay(
  view: DayRates | null,
  code: string | null | undefined,
  cost = false,
  now?: CurrentRateLookup,
): number | null {
  if (!view) return null;
  if (isDollarCode(code) || !code) return 1;
  if (code === 'RUB' || code === 'BTC') {
    const ruble = code === 'RUB';
    const byTotals = ratio(ruble ? view.rub : view.btc, view.usd);
    const stated = ruble ? view.fx || null : view.btcPx ? 1 / view.btcPx : null;
    return cost ? (stated ?? byTotals) : (byTotals ?? stated);
  }
  return positiveOrNull(view.fxs?.[code]) ?? (view.live && now ? now(code) : null);
}

type Totals = Partial<Pick<DayRecord, 'rub' | 'btc' | 'fx' | 'btcPx'>>;

/** What a day was worth in roubles and bitcoin: as it says itself, else by its rates. */
export function convertToRublesAndBitcoin(usd: number, { rub, btc, fx, btcPx }: Totals): Pick<DayView, 'rub' | 'btc'> {
  return { rub: rub ?? (fx ? usd * fx : null), btc: btc ?? (btcPx ? usd / btcPx : null) };
}

/** A dollar amount of a view in a currency. */
export function inCur(
  view: DayRates,
  amount: number | null | undefined,
  code: string | null | undefined,
  now?: CurrentRateLookup,
): number | null {
  if (amount == null) return null;
  const units = getRateOfDay(view, code, false, now);
  return units == null ? null : amount * units;
}

/** `flowOwn` of a view, whose rates are there already. */
export function calculateFlowFxDifferences(view: DayView, came: readonly FlowWithOwnRates[]): Pick<DayView, 'flowOwn'> {
  if (came.length === 0) return {};
  const flowOwn = createAmounts();
  for (const { rates } of came)
    for (const code in rates)
      flowOwn[code] ??= calculateFxDifference(came, code, getRateOfDay(view, code) ?? rates[code] ?? 0);
  return { flowOwn };
}

/** The money brought in, in a currency. */
export function getFlowInCurrency(view: DayView, code: string, now?: CurrentRateLookup): number | null {
  const flow = inCur(view, view.flow || 0, code, now);
  return flow === null ? null : flow + (view.flowOwn?.[code] ?? 0);
}

/** Figures in a currency begin at the first view that has its rate. */
export function skipDaysWithoutRate(views: readonly DayView[], code: string): readonly DayView[] {
  const first = views.findIndex((view) => getRateOfDay(view, code) !== null);
  return first < 0 ? [] : views.slice(first);
}

function valueIn(view: DayView, code: string): number | null {
  if (code === 'RUB') return view.rub;
  return code === 'BTC' ? view.btc : inCur(view, view.usd, code);
}

function known(value: number | null): value is number {
  return value != null && Number.isFinite(value);
}

/** So small a part of a worth is what sums of fractions leave, and no income. */
const CRUMB = 1e-12;

/** The value now against the value at the previous close, each at its own day's rate, less the money brought in. */
function curStep(view: DayView, prev: DayView | null, code: string): CurrencyDayResult {
  if (view.gap) return { pnl: 0, ret: 0 };
  const value = valueIn(view, code);
  const before = prev && valueIn(prev, code);
  const flow = getFlowInCurrency(view, code);
  if (!known(value) || !known(before) || !known(flow) || (before <= 0 && flow <= 0)) {
    return { pnl: inCur(view, view.pnl ?? 0, code), ret: view.ret || 0 };
  }
  const earned = value - before - flow;
  const pnl = Math.abs(earned) > CRUMB * (Math.abs(value) + Math.abs(before) + Math.abs(flow)) ? earned : 0;
  return { pnl, ret: calculateDayReturn(pnl, before, flow, inCur(view, view.passed, code)) };
}

/**
 * Fills `cur` of a view: the day's income and return in each of the currencies (`curCodes(doc.settings)`),
 * against the view before it. The view's `flow`, `pnl`, `ret` and rates are there already.
 */
export function curSteps(view: DayView, prev: DayView | null, codes: readonly string[]): void {
  view.cur = {};
  for (const code of codes) view.cur[code] = curStep(view, prev, code);
}

/** The view's income in the currency's units. */
export function pnlIn(view: DayView | null, code?: string | null, now?: CurrentRateLookup): number | null {
  if (!view) return null;
  if (!code || code === 'USD') return view.pnl;
  const own = view.cur?.[code]?.pnl ?? null;
  return known(own) ? own : inCur(view, view.pnl ?? 0, code, now);
}

export function retIn(view: DayView | null, code?: string | null): number | null {
  if (!view) return null;
  const own = code && code !== 'USD' ? (view.cur?.[code]?.ret ?? null) : null;
  return known(own) ? own : view.ret;
}

/**
 * Gives the days before a currency's first known rate that rate, after all views are made.
 * `now` tells the rate of the moment, for a currency that no day knows yet.
 */
export function backFill(views: readonly DayView[], codes: readonly string[], now: CurrentRateLookup): void {
  for (const code of codes) {
    if (code === 'RUB' || code === 'BTC') continue;
    const first = views.findIndex((view) => positiveOrNull(view.fxs?.[code]));
    const rate = first < 0 ? positiveOrNull(now(code)) : views[first]?.fxs?.[code];
    if (!rate) continue;
    for (const view of first < 0 ? views : views.slice(0, first)) {
      view.fxs = createAmounts({ ...view.fxs, [code]: rate });
      view.fxGuess = true;
      view.fxGuessed = [...(view.fxGuessed ?? []), code];
    }
  }
}
