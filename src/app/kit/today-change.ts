/** Today's change of the portfolio, which all screens read from here. */
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { AssetRow } from '../../diary/figures/asset-rows';
import { snapToZero } from '../../diary/ledger/allocation';
import type { LiveView } from '../../diary/types';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';

export interface TodayChange {
  /** Today's change as an amount in the requested currency; null until it is known. */
  income: number | null;
  /** Today's change as a fraction; null until it is known. */
  ret: number | null;
}

const UNKNOWN: TodayChange = { income: null, ret: null };

/** Whether the asset's value depends on a market quote. Currencies need none. */
function needsQuote(id: string): boolean {
  const asset = engine.asset(id);
  return asset?.kind === 'market' && !getNonDollarFiatCurrency(asset);
}

export function hasOnlyStalePrices(live: LiveView): boolean {
  const priced = Object.entries(live.a).filter(([id]) => needsQuote(id));
  return priced.length > 0 && priced.every(([, held]) => !held.live);
}

export function calculateTodayChange(live: LiveView, currency: string): TodayChange {
  const income = state.catchingUp ? null : engine.pnlIn(live, currency);
  // Without any current quote, the last closing prices are used and the change is zero. This doesn't mean that prices
  // haven't changed, so the change counts as unknown.
  if (income === null || (!snapToZero(income) && hasOnlyStalePrices(live))) return UNKNOWN;
  return { income, ret: engine.retIn(live, currency) };
}

/** Whether today's change of the portfolio is shown as a number. Until it is known, "—" is shown instead. */
export const isTodayChangeKnown = (live: LiveView): boolean =>
  calculateTodayChange(live, getDisplayCurrency()).ret !== null;

const withoutChanges = (row: AssetRow): AssetRow => ({ ...row, dayPct: null, dayAbs: null, pricePct: null });

/**
 * The held assets for the newspaper theme's ticker, with changes calculated in dollars, because the ticker shows dollar
 * prices. The changes are null until the change of the whole portfolio is known.
 */
export function getAssetRowsInDollars(live: LiveView): AssetRow[] {
  const rows = engine.assetRows(live);
  return isTodayChangeKnown(live) ? rows : rows.map(withoutChanges);
}

/**
 * The held assets for lists and sheets. All amounts are in dollars, but changes and gains are calculated in `currency`
 * first, so they include changes of this currency's exchange rate. While today's change isn't known yet, the assets'
 * changes today are null, and the rows are sorted by value.
 */
export function getHeldAssetRows(live: LiveView, currency: string | null = getDisplayCurrency()): AssetRow[] {
  const rows = engine.assetRows(live, currency);
  return state.catchingUp ? rows.map(withoutChanges).toSorted((a, b) => b.v - a.v) : rows;
}
