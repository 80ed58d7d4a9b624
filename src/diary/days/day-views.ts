import { amounts, type Book } from '../document/book';
import type { Amounts, DayRecord, DayView, ViewAsset } from '../types';
import { sum } from '../../foundation/lists';
import { diffDays } from '../../foundation/time/days';

/** A report so long after the one before it continues the history: what changed meanwhile is nobody's income. */
const GAP_DAYS = 45;

export function isReport(day: { src?: string }): boolean {
  return !day.src || day.src === 'excel';
}

/**
 * Own operations that follow a report history without quantities start anew: the ledger knows nothing
 * of what the reports held, so the step between them is neither income nor money brought in.
 */
export function startsAnew({ doc }: Pick<Book, 'doc'>, prev: DayView | null): boolean {
  return (!doc.baseline || doc.baseline.gap === true) && prev?.src === 'excel';
}

/** The day's own rates over those of the view before it. */
export function ratesOf(day: DayRecord, prev: DayView | null): Amounts | null {
  return day.fxs ? amounts({ ...prev?.fxs, ...day.fxs }) : (prev?.fxs ?? null);
}

function reportedAssets(assets: NonNullable<DayRecord['assets']>): Record<string, ViewAsset> {
  const held = Object.create(null) as Record<string, ViewAsset>;
  for (const [id, asset] of Object.entries(assets)) {
    const q = Number(asset.q) || 0;
    const p = id === 'USDT' ? 1 : Number(asset.p) || 0;
    held[id] = { q, p, v: q * p };
  }
  return held;
}

/** A day of an imported report: its own totals hold, the money flow is what its income leaves of the change. */
export function reportView(day: DayRecord, prev: DayView | null): DayView {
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
