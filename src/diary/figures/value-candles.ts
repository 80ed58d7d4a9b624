import type { ComputedDiary } from '../document/computed-diary';
import { listDayViewsInRange } from '../days/find-views';
import { convertDollarsAtDayRate, getDayExchangeRate } from '../rates/day-in-currency';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day, DayView, LiveView, EpochMilliseconds, Ohlc } from '../types';
import { addDays, getStartOfDay } from '../../foundation/time/days';

/**
 * A daily candle of the portfolio's value. Open, high, low and close are in the requested currency, income and flow in
 * dollars.
 */
export interface ValueCandle extends Ohlc {
  d: Day;
  t: EpochMilliseconds;
  pnl: number | null;
  ret: number;
  flow: number;
  live: boolean;
  src: string;
}

/**
 * Creates the candle of a day, normally from the stored open, high and low. If money was brought in or taken out since
 * the previous day, these values aren't used, because they may be from before the payment. The candle then opens at the
 * previous close plus the money brought in, so that its body shows only the income. Without a stored open, the candle
 * also opens at this value, or at its own close if there is no previous day.
 */
function createCandle(view: DayView, prev: DayView | undefined, currency: string | null | undefined): ValueCandle {
  const value = (usd: number): number => convertDollarsAtDayRate(view, usd, currency) ?? 0;
  const ohlc = prev && view.flow ? null : view.ohlc;
  const c = value(view.usd);
  const o = ohlc?.o ? value(ohlc.o) : prev ? value(prev.usd + view.flow) : c;
  const high = ohlc ? [value(ohlc.h)] : [];
  const low = ohlc ? [value(ohlc.l)] : [];
  return {
    d: view.d,
    t: getStartOfDay(view.d),
    o,
    h: Math.max(o, c, ...high),
    l: Math.min(o, c, ...low),
    c,
    pnl: view.pnl,
    ret: view.ret,
    flow: view.flow,
    live: Boolean(view.live),
    src: view.src,
  };
}

/** Daily candles of the portfolio's value. Days without the currency's exchange rate are left out. */
export function createValueCandles(
  computed: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  currency?: string | null,
  live?: LiveView | null,
): ValueCandle[] {
  const shown = listDayViewsInRange(computed, from, to, live);
  const before = from ? computed.views[findLastIndexUpTo(computed.views, addDays(from, -1))] : undefined;
  return shown.flatMap((view, i) =>
    getDayExchangeRate(view, currency) === null ? [] : createCandle(view, shown[i - 1] ?? before, currency),
  );
}
