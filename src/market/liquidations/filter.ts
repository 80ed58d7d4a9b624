/** The user's filter for liquidations, and its parameters for the server. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { getStartOfZonedDay } from '../../foundation/time/clock';
import { isCalendarDay, addDays } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { recordOrEmpty } from '../../foundation/type-guards';
import { LIQUIDATION_EXCHANGES } from '../events/recorded-events';
import { getTickerAt } from '../exchanges/renamed-coins';
import { getLiquidationExchangeName, normalizeCoinInput, formatLiquidationAmount } from './texts';
import type { LiquidationSummary, PositionSide } from './types';
import { formatDate } from '../../foundation/time/date-text';

export const SUMMARY_PERIODS: readonly (readonly [hours: string, label: string])[] = [
  ['1', '1 час'],
  ['4', '4 часа'],
  ['24', '24 часа'],
  ['168', '7 дней'],
  ['720', '30 дней'],
  ['2160', '90 дней'],
  ['all', 'Всё время'],
];
export const CHART_RANGES: readonly (readonly [hours: string, label: string])[] = [
  ['24', '24 ч'],
  ['168', '7 дн'],
  ['720', '30 дн'],
  ['2160', '90 дн'],
  ['8760', '1 год'],
  ['all', 'Всё время'],
];
export const PAGE_SIZES: readonly number[] = [25, 50, 100, 200];
/**
 * Stored filters with exactly these exchanges come from a time when the app knew no others. They therefore mean all
 * exchanges.
 */
const FIRST_EXCHANGES = 'binance,bybit,okx';

export interface LiquidationPageFilter {
  ex: string[];
  side: PositionSide | 'all';
  /** The period of the summary in hours, or "all". */
  h: string;
  size: number;
  /** The coin; an empty text for all coins. */
  sym: string;
  /** The smallest liquidation in dollars; 0 for all. */
  min: number;
  /** The first day of the shown liquidations; an empty text for no limit. */
  from: string;
  /** The last day of the shown liquidations; an empty text for no limit. */
  to: string;
  chart: string;
}

function chooseCode(choices: typeof SUMMARY_PERIODS, value: unknown, otherwise: string): string {
  return choices.find(([code]) => code === String(value))?.[0] ?? otherwise;
}

function sanitizeFilter({
  ex,
  side,
  h,
  size,
  sym,
  min,
  from,
  to,
  chart,
}: Record<string, unknown>): LiquidationPageFilter {
  const chosen = LIQUIDATION_EXCHANGES.filter((id) => Array.isArray(ex) && ex.includes(id));
  return {
    ex: chosen.length === 0 || chosen.join() === FIRST_EXCHANGES ? [...LIQUIDATION_EXCHANGES] : chosen,
    side: side === 'long' || side === 'short' ? side : 'all',
    h: chooseCode(SUMMARY_PERIODS, h, '24'),
    size: PAGE_SIZES.includes(Number(size)) ? Number(size) : 50,
    sym: typeof sym === 'string' ? normalizeCoinInput(sym) : '',
    min: Number.isFinite(Number(min)) ? Math.max(0, Number(min)) : 0,
    from: isCalendarDay(from) ? from : '',
    to: isCalendarDay(to) ? to : '',
    chart: chooseCode(CHART_RANGES, chart, '720'),
  };
}

/** Returns the filter in the diary's settings, after replacing invalid values in it. */
export function getLiquidationFilter(): LiquidationPageFilter {
  const settings = engine.get()?.settings;
  const stored = settings?.liqF;
  const record = recordOrEmpty(stored);
  if (settings) settings.liqF = record;
  delete record['pmin'];
  delete record['pmax'];
  return Object.assign(record, sanitizeFilter(record));
}

/** Changes the filter. Invalid values are replaced by the default. */
export function updateLiquidationFilterWithoutSaving(
  change: Partial<Record<keyof LiquidationPageFilter, unknown>>,
): void {
  const filter = getLiquidationFilter();
  Object.assign(filter, sanitizeFilter({ ...filter, ...change }));
}

export function resetLiquidationFilterKeepingSummaryPeriod(): void {
  const { h, size } = getLiquidationFilter();
  updateLiquidationFilterWithoutSaving(sanitizeFilter({ h, size }));
}

const hasSomeExchanges = ({ ex }: LiquidationPageFilter): boolean =>
  ex.length > 0 && ex.length < LIQUIDATION_EXCHANGES.length;

/** Returns a text for each active filter. The list is empty when no filter is active. */
export function describeActiveFilters(filter: LiquidationPageFilter): string[] {
  const { sym, ex, side, min, from, to } = filter;
  return [
    sym,
    hasSomeExchanges(filter) && ex.map(getLiquidationExchangeName).join(', '),
    side !== 'all' && (side === 'long' ? T('Лонги') : T('Шорты')),
    min > 0 && T('от {v}', { v: formatLiquidationAmount(min) }),
    (from || to) && `${formatDate(from, 'short') || '…'} – ${formatDate(to, 'short') || T('сегодня')}`,
  ].filter((text): text is string => Boolean(text));
}

// The filter's days are those of the chosen time zone, in which the list shows the liquidations.
const getDayEnd = (day: string): number => getStartOfZonedDay(addDays(day, 1)) - 1;

/**
 * Returns the filter of the liquidation page as query parameters for the server. Set `forFeed` for the list of
 * individual liquidations, which also needs the filter's dates. For the summary, `buildSummaryPeriodQuery` returns the
 * dates.
 */
export function buildLiquidationQuery(filter: LiquidationPageFilter, forFeed = false): string[] {
  const { sym, ex, side, min, from, to } = filter;
  const values = {
    sym: getTickerAt(sym),
    ex: hasSomeExchanges(filter) && ex.join(),
    side: side !== 'all' && side,
    min,
    from: forFeed && from && Math.max(1, getStartOfZonedDay(from)),
    to: forFeed && to && getDayEnd(to),
  };
  return Object.entries(values).flatMap(([key, value]) => (value ? [`${key}=${encodeURIComponent(value)}`] : []));
}

/**
 * Returns the time from which the server has the liquidations that match the filter; null if this is unknown. The
 * server deletes single liquidations after some time. Their totals stay, but can't be filtered by size.
 */
export function getFilteredLiquidationsStart(
  { min }: LiquidationPageFilter,
  { since = null, keepDays = 365 }: Pick<LiquidationSummary, 'since' | 'keepDays'>,
): number | null {
  return since && min > 0 ? Math.max(since, Date.now() - keepDays * DAY) : since;
}

/** Returns the period of the summary as parameters for the server. */
export function buildSummaryPeriodQuery({ from, to, h }: LiquidationPageFilter): string[] {
  if (!from && !to) return [h === 'all' ? 'from=1' : `h=${h}`];
  return [`from=${from ? Math.max(1, getStartOfZonedDay(from)) : 1}`, `to=${to ? getDayEnd(to) : Date.now()}`];
}
