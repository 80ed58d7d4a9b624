/**
 * Recognises days from imported reports and calculates their figures. Also determines the exchange rates of days that
 * the app closed.
 */
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { getExchangeRateSettings, getLatestExchangeRate } from '../document/currencies';
import type { Amounts, DayRecord, DayView, Diary, ValuedHolding } from '../types';
import { sum } from '../../foundation/lists';
import { getEndOfDay, getStartOfDay, countDaysBetween } from '../../foundation/time/days';

/**
 * If an imported report is more than this many days later than the previous one, the change in value between them
 * counts neither as income nor as money brought in.
 */
const MAX_DAYS_BETWEEN_REPORTS = 45;

/** Whether a day comes from an imported report and wasn't closed by the app. */
export function isImportedDay(day: { src?: string }): boolean {
  return !day.src || day.src === 'excel';
}

/**
 * Whether a view comes from an imported report whose holdings the ledger doesn't know. The change in value from such a
 * report to the next day that the app closed counts neither as income nor as money brought in.
 */
export function isImportedDayWithUnknownHoldings(
  { doc }: Pick<ComputedDiary, 'doc'>,
  previousView: DayView | null,
): boolean {
  return (!doc.baseline || doc.baseline.gap === true) && previousView?.src === 'excel';
}

/** The day's own exchange rates, completed by those of the previous view. */
function mergeWithPreviousRates(day: DayRecord, previousView: DayView | null): Amounts | null {
  return day.fxs ? createAmounts({ ...previousView?.fxs, ...day.fxs }) : (previousView?.fxs ?? null);
}

/**
 * The latest exchange rate, if it was received on this day. It is nearer to the day's end than the rate of the previous
 * day.
 */
function getLatestRateOfDay({ settings }: Diary, currency: string, { d }: DayRecord): number | null {
  const { rate, at } = getLatestExchangeRate(settings, currency);
  return rate && at >= getStartOfDay(d) && at < getEndOfDay(d) ? rate : null;
}

/**
 * The exchange rates of a day. A rate that wasn't stored when the day was closed is replaced by the latest known rate
 * if that was received on the same day, or else by the previous day's rate. For the ruble, the user's manual rate is
 * the last resort.
 */
export function resolveDayExchangeRates(
  doc: Diary,
  day: DayRecord,
  previousView: DayView | null,
): Pick<DayView, 'fx' | 'fxs'> {
  const fx =
    day.fx ||
    getLatestRateOfDay(doc, 'RUB', day) ||
    previousView?.fx ||
    getExchangeRateSettings(doc.settings, 'RUB').manual ||
    null;
  let fxs = mergeWithPreviousRates(day, previousView);
  for (const currency in previousView?.fxs) {
    const latestRate = day.fxs?.[currency] ? null : getLatestRateOfDay(doc, currency, day);
    if (latestRate) fxs = createAmounts({ ...fxs, [currency]: latestRate });
  }
  return { fx, fxs };
}

function valueReportedAssets(assets: NonNullable<DayRecord['assets']>): Record<string, ValuedHolding> {
  const held = Object.create(null) as Record<string, ValuedHolding>;
  for (const [id, asset] of Object.entries(assets)) {
    const q = Number(asset.q) || 0;
    const p = id === 'USDT' ? 1 : Number(asset.p) || 0;
    held[id] = { q, p, v: q * p };
  }
  return held;
}

/**
 * Creates the view of a day from an imported report. The report's income is used, and the rest of the change in value
 * since the previous view counts as flow. If the report states no income, the whole change is income. If the previous
 * view is more than `MAX_DAYS_BETWEEN_REPORTS` days older, income and flow are 0.
 */
export function createViewOfImportedDay(day: DayRecord, previousView: DayView | null): DayView {
  const usd = Number(day.usd) || 0;
  const change = previousView ? usd - previousView.usd : 0;
  const daysSinceReport = previousView ? countDaysBetween(previousView.d, day.d) : 0;
  const pnl = day.pnl ?? (previousView ? change : null);
  const a = day.assets && valueReportedAssets(day.assets);
  return {
    d: day.d,
    src: 'excel',
    fx: day.fx ?? null,
    fxBuy: day.fxBuy ?? null,
    btcPx: day.btcPx ?? null,
    fxs: mergeWithPreviousRates(day, previousView),
    ohlc: day.ohlc ?? null,
    usd,
    rub: day.rub ?? null,
    btc: day.btc ?? null,
    cats: day.cats ?? null,
    ...(day.fxb && { fxb: day.fxb }),
    ...(a && { a, assetSum: sum(Object.values(a), ({ v }) => v) }),
    ...(daysSinceReport > MAX_DAYS_BETWEEN_REPORTS
      ? { gap: daysSinceReport, pnl: 0, flow: 0 }
      : { pnl, flow: previousView ? change - (pnl ?? 0) : 0 }),
    prevUsd: previousView?.usd ?? null,
    ret: 0,
    cur: {},
  };
}
