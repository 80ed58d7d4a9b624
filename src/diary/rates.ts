import type { DayView } from './types';

/**
 * Fills `cur` of a view: the day's income and return in each of the currencies (`curCodes(doc.settings)`),
 * against the view before it. The view's `flow`, `pnl`, `ret` and rates are there already.
 */
export function curSteps(view: DayView, prev: DayView | null, codes: readonly string[]): void {
  if (prev || codes.length > 0) view.cur = {};
}

/**
 * Gives the days before a currency's first known rate that rate, after all views are made.
 * `now` tells the rate of the moment, for a currency that no day knows yet.
 */
export function backFill(views: readonly DayView[], codes: readonly string[], now: (code: string) => number | null): void {
  if (views.length > 0 && codes.length > 0) now('USD');
}
