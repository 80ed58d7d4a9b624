import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { fiatCfg, getLatestRate } from '../document/currencies';
import type { Amounts, DayRecord, DayView, Diary, ValuedHolding } from '../types';
import { sum } from '../../foundation/lists';
import { dayEndMs, dayStartMs, diffDays } from '../../foundation/time/days';

/** A report so long after the one before it continues the history: what changed meanwhile is nobody's income. */
const GAP_DAYS = 45;

export function isReportedDay(day: { src?: string }): boolean {
  return !day.src || day.src === 'excel';
}

/**
 * Own operations that follow a report history without quantities start anew: the ledger knows nothing
 * of what the reports held, so the step between them is neither income nor money brought in.
 */
export function isHistoryRestart({ doc }: Pick<ComputedDiary, 'doc'>, prev: DayView | null): boolean {
  return (!doc.baseline || doc.baseline.gap === true) && prev?.src === 'excel';
}

/** The day's own rates over those of the view before it. */
function ratesOf(day: DayRecord, prev: DayView | null): Amounts | null {
  return day.fxs ? createAmounts({ ...prev?.fxs, ...day.fxs }) : (prev?.fxs ?? null);
}

/** What a dollar cost when that was told last, if that was on this day: nearer to its end than the rate of the day before. */
function toldOn({ settings }: Diary, code: string, { d }: DayRecord): number | null {
  const { rate, at } = getLatestRate(settings, code);
  return rate && at >= dayStartMs(d) && at < dayEndMs(d) ? rate : null;
}

/** Of a day that closed without a line its rates come later. */
export function resolveDayRates(doc: Diary, day: DayRecord, prev: DayView | null): Pick<DayView, 'fx' | 'fxs'> {
  const fx = day.fx || toldOn(doc, 'RUB', day) || prev?.fx || fiatCfg(doc.settings, 'RUB').manual || null;
  let fxs = ratesOf(day, prev);
  for (const code in prev?.fxs) {
    const told = day.fxs?.[code] ? null : toldOn(doc, code, day);
    if (told) fxs = createAmounts({ ...fxs, [code]: told });
  }
  return { fx, fxs };
}

function reportedAssets(assets: NonNullable<DayRecord['assets']>): Record<string, ValuedHolding> {
  const held = Object.create(null) as Record<string, ValuedHolding>;
  for (const [id, asset] of Object.entries(assets)) {
    const q = Number(asset.q) || 0;
    const p = id === 'USDT' ? 1 : Number(asset.p) || 0;
    held[id] = { q, p, v: q * p };
  }
  return held;
}

/** A day of an imported report: its own totals hold, the money flow is what its income leaves of the change. */
export function createImportedDayView(day: DayRecord, prev: DayView | null): DayView {
  const usd = Number(day.usd) || 0;
  const change = prev ? usd - prev.usd : 0;
  const away = prev ? diffDays(prev.d, day.d) : 0;
  const pnl = day.pnl ?? (prev ? change : null);
  const a = day.assets && reportedAssets(day.assets);
  return {
    d: day.d,
    src: 'excel',
    fx: day.fx ?? null,
    fxBuy: day.fxBuy ?? null,
    btcPx: day.btcPx ?? null,
    fxs: ratesOf(day, prev),
    ohlc: day.ohlc ?? null,
    usd,
    rub: day.rub ?? null,
    btc: day.btc ?? null,
    cats: day.cats ?? null,
    ...(day.fxb && { fxb: day.fxb }),
    ...(a && { a, assetSum: sum(Object.values(a), ({ v }) => v) }),
    ...(away > GAP_DAYS ? { gap: away, pnl: 0, flow: 0 } : { pnl, flow: prev ? change - (pnl ?? 0) : 0 }),
    prevUsd: prev?.usd ?? null,
    ret: 0,
    cur: {},
  };
}
