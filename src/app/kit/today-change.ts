/** What today has earned: one answer for every place that tells it. */
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { AssetRow } from '../../diary/figures/asset-rows';
import { snapToZero } from '../../diary/ledger/allocation';
import type { LiveView } from '../../diary/types';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';

export interface TodayChange {
  /** Null until they are known. */
  income: number | null;
  ret: number | null;
}

const UNKNOWN: TodayChange = { income: null, ret: null };

/** Money that is held needs no quote. */
function needsQuote(id: string): boolean {
  const asset = engine.asset(id);
  return asset?.kind === 'market' && !getHeldFiatCode(asset);
}

/** All that a market prices stands at old prices. */
export function hasOnlyStalePrices(live: LiveView): boolean {
  const priced = Object.entries(live.a).filter(([id]) => needsQuote(id));
  return priced.length > 0 && priced.every(([, held]) => !held.live);
}

export function calculateTodayChange(live: LiveView, cur: string): TodayChange {
  const income = state.catchingUp ? null : engine.pnlIn(live, cur);
  // Counted at its last closes for want of a quote: nobody knows that it stood still.
  if (income === null || (!snapToZero(income) && hasOnlyStalePrices(live))) return UNKNOWN;
  return { income, ret: engine.retIn(live, cur) };
}

/** Whether a change stands under the total, and not "—". */
export const isTodayChangeKnown = (live: LiveView): boolean => calculateTodayChange(live, displayCur()).ret !== null;

const untold = (row: AssetRow): AssetRow => ({ ...row, dayPct: null, dayAbs: null, pricePct: null });

/** In dollars, for whoever plays or tells how the assets go today: nobody knows it of any before that of all. */
export function getAssetRowsOfToday(live: LiveView): AssetRow[] {
  const rows = engine.assetRows(live);
  return isTodayChangeKnown(live) ? rows : rows.map(untold);
}

/**
 * For lists and sheets, by default in the shown money. What an asset has earned since a close of days ago is no day's change; whoever
 * sorts by that finds the largest first until it is known.
 */
export function getDisplayedAssetRows(live: LiveView, cur: string | null = displayCur()): AssetRow[] {
  const rows = engine.assetRows(live, cur);
  return state.catchingUp ? rows.map(untold).toSorted((a, b) => b.v - a.v) : rows;
}
