/** Builds the portfolio's daily candles from its hourly ones and from the diary's closed days. */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { HOUR } from '../../foundation/time/durations';
import { getEndOfDay, formatIsoDay } from '../../foundation/time/days';
import { getPortfolioCandleStart, type PortfolioTimeframe } from './timeframes';
import type { PortfolioCandle } from './valuation';

export function groupPortfolioCandles(candles: readonly PortfolioCandle[], tf: PortfolioTimeframe): PortfolioCandle[] {
  const groups: PortfolioCandle[] = [];
  let group: PortfolioCandle | undefined;
  for (const candle of candles) {
    // Comparing the days is much faster than calling `getPortfolioCandleStart` for each hour.
    if (group && ((tf === '1D' && group.d === candle.d) || group.t === getPortfolioCandleStart(candle.t, tf))) {
      const { flow = 0 } = candle;
      // The open includes the deposited money, as if it had been there from the start. Otherwise the deposit would look
      // like a gain.
      group.o += flow;
      group.h = Math.max(group.h + flow, candle.h);
      group.l = Math.min(group.l + flow, candle.l);
      group.c = candle.c;
      if (flow) group.flow = (group.flow ?? 0) + flow;
      if (candle.own || candle.late)
        group.late = [...(group.late ?? []), ...(candle.own ?? []), ...(candle.late ?? [])];
    } else {
      const t = getPortfolioCandleStart(candle.t, tf);
      groups.push((group = { ...candle, t, ...(candle.t > t && { from: candle.t }) }));
    }
  }
  return groups;
}

export function markLiveCandle(candles: PortfolioCandle[], tf: PortfolioTimeframe, now: number): PortfolioCandle[] {
  const last = candles.at(-1);
  return last?.t === getPortfolioCandleStart(now, tf) ? [...candles.slice(0, -1), { ...last, live: true }] : candles;
}

/**
 * Moves the candle's open so that its rise or fall equals the day's income. Hourly prices alone would leave out the
 * income of assets that have no hourly prices. If the income is zero or unknown, the open stays.
 */
export function alignCandleChangeToPnl<Candle extends PortfolioCandle>(dayCandle: Candle, pnl: number | null): Candle {
  const o = pnl ? dayCandle.c - pnl : dayCandle.o;
  return { ...dayCandle, o, h: Math.max(dayCandle.h, o), l: Math.min(dayCandle.l, o), b: pnl };
}

/** Builds daily candles in dollars from the closing values of the diary's days, without hourly prices. */
export function buildCandlesFromClosedDays(firstDay: Day | null, lastDay: Day): PortfolioCandle[] {
  return engine
    .candles(firstDay, lastDay, 'USD', null)
    .map(({ t, o, h, l, c, d, pnl, flow }) => ({ t, o, h, l, c, d, b: pnl, ...(flow && { flow }) }));
}

/**
 * Returns the daily candles in `days`, completed with the diary's closing values. These values are used for days whose
 * hourly candles are missing or end too early.
 */
function addClosedDays(
  days: PortfolioCandle[],
  hourCandles: PortfolioCandle[],
  from: number,
  to: number,
): PortfolioCandle[] {
  const lastHours = hourCandles.filter(({ d }, i) => hourCandles[i + 1]?.d !== d);
  const whole = new Set(lastHours.filter(({ t, d }) => t + HOUR >= Math.min(to, getEndOfDay(d))).map(({ d }) => d));
  const byDay = new Map(days.map((candle) => [candle.d, candle]));
  for (const candle of buildCandlesFromClosedDays(formatIsoDay(new Date(from)), formatIsoDay(new Date(to - 1))))
    if (candle.c > 0 && !whole.has(candle.d)) byDay.set(candle.d, candle);
  return [...byDay.values()].toSorted((a, b) => a.t - b.t);
}

/**
 * Combines hourly candles of the portfolio into daily ones. If the diary has calculated the day's income and it isn't
 * zero, the daily candle rises or falls by exactly this amount. Days without complete hourly candles use the diary's
 * closing values.
 */
export function buildDailyCandles(
  hourCandles: PortfolioCandle[],
  from: number,
  to: number,
  now: number,
): PortfolioCandle[] {
  const days = markLiveCandle(groupPortfolioCandles(hourCandles, '1D'), '1D', now).map((candle) => {
    const view = engine.view(candle.d);
    return view ? alignCandleChangeToPnl(candle, view.pnl) : candle;
  });
  return addClosedDays(days, hourCandles, from, to);
}
