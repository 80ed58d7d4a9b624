/** Creates the rows of the asset tables, with the value, the gain and today's change of each asset, and sorts them. */
import { UNIT_EPSILON, MONEY_EPSILON, snapToZero } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { type AssetCostBasis, type DatedCost, getAveragePrice, getCostBasis } from './cost-basis';
import { hasDailyResultsInCurrency } from '../document/currencies';
import { MIN_SPLIT_RATIO } from '../document/share-splits';
import {
  type AssetDayCapital,
  createDollarsInvestedSinceCloseLookup,
  type DisplayCurrencyRates,
} from './asset-day-capital';
import { calculateDayReturn } from '../ledger/day-return';
import { getLastDayView } from '../days/find-views';
import { getDayExchangeRate } from '../rates/day-in-currency';
import type { Allocation, Asset, Day, LiveHolding, LiveView } from '../types';

/**
 * A row of the asset tables, with amounts in dollars. Gains and changes are calculated in the displayed currency and
 * then converted to dollars at today's exchange rate.
 */
export interface AssetRow {
  id: string;
  asset: Asset;
  /** The units held. */
  q: number;
  /** The price of one unit, in dollars. */
  p: number;
  /** The value of the held units, in dollars. */
  v: number;
  share: number;
  /**
   * The value at the last close, in dollars. If the last close isn't known, this is the value at midnight, or else the
   * current value. If another currency is displayed, this is the earlier value in that currency, converted to dollars
   * at today's exchange rate.
   */
  before: number;
  /**
   * What the asset has earned since the last close, as a fraction of the invested capital. If no day is closed yet, or
   * the holdings at the last close aren't known, this is the change since midnight. Null if the change isn't known.
   */
  dayPct: number | null;
  /**
   * What the asset has earned since the last close, in dollars. If no day is closed yet, or the holdings at the last
   * close aren't known, this is the change since midnight. Null if the change isn't known.
   */
  dayAbs: number | null;
  /**
   * The change of the price since the last close, as a fraction. If the last close isn't known, this is the change
   * since midnight. Null if the change isn't known.
   */
  pricePct: number | null;
  live: boolean;
  cat: string;
  /** What the held units cost, in dollars. Null if that isn't known. */
  cost: number | null;
  /** The unrealized gain: the value less the cost. Null if the cost isn't known. */
  gain: number | null;
  /** The unrealized gain as a fraction of the cost. Null if the cost is 0 or isn't known. */
  gainPct: number | null;
  /**
   * The average price of one held unit in the dollars that were paid, whatever the currency of `cost`. Null if the cost
   * is 0 or isn't known.
   */
  avg: number | null;
  /** The day since which the asset has been held without interruption. Null if that isn't known. */
  since: Day | null;
  /**
   * Whether an average price that the user set was ever applied to the held asset. This stays true if all units are
   * sold and the asset is bought again.
   */
  ownAvg: boolean;
}

const DOLLAR_RATES: DisplayCurrencyRates = { currency: null, now: 1, before: 1 };

/**
 * Returns how many units of the displayed currency one dollar cost at the last close, or null if that isn't known. If
 * no day is closed yet, returns the rate at midnight for bitcoin, and null for other currencies.
 */
function getPreviousRate(computed: ComputedDiary, view: LiveView, currency: string | null | undefined): number | null {
  const closed = getLastDayView(computed);
  if (closed) return closed.d < view.d ? getDayExchangeRate(closed, currency, true) : null;
  const { live, ch24 = null } = (currency === 'BTC' && computed.index.getBitcoinEntry(view.a)) || {};
  return live && view.btcPx && ch24 !== null && ch24 > -1 ? (1 + ch24) / view.btcPx : null;
}

function getDisplayCurrencyRates(
  computed: ComputedDiary,
  view: LiveView,
  currency: string | null | undefined,
): DisplayCurrencyRates {
  if (!hasDailyResultsInCurrency(computed.doc.settings, currency)) return DOLLAR_RATES;
  const now = getDayExchangeRate(view, currency, true);
  const before = getPreviousRate(computed, view, currency) ?? now;
  return now && before && now > 0 && before > 0 ? { currency, now: 1 / now, before: 1 / before } : DOLLAR_RATES;
}

type DayChange = Pick<AssetRow, 'before' | 'dayPct' | 'dayAbs' | 'pricePct'>;

const UNKNOWN_CHANGE = { dayPct: null, dayAbs: null, pricePct: null };

/**
 * The change of a holding since midnight. Used if no day is closed yet, or if the holdings at the last close
 * aren't known.
 */
function calculateChangeSinceMidnight(
  { kind }: Asset,
  { p, v, live, ch24 }: LiveHolding,
  displayRates: DisplayCurrencyRates,
): DayChange {
  const isQuoted = kind === 'market';
  const change = isQuoted ? ch24 : 0;
  if ((isQuoted && (!live || !p)) || change == null || change <= -1) return { before: v, ...UNKNOWN_CHANGE };
  const own = (1 + change) * (displayRates.before / displayRates.now) - 1;
  const before = v / (1 + own);
  return { before, dayPct: own, dayAbs: v - before, pricePct: own };
}

/** What a holding has earned since the last close, and its return on the capital invested in it. */
function calculateChangeSinceClose(
  { p, v, prevP, ch24, live }: LiveHolding,
  capital: AssetDayCapital,
  displayRates: DisplayCurrencyRates,
): DayChange {
  // The value at the last close is converted at the exchange rate of that time.
  const rateChange = displayRates.now / displayRates.before;
  const before = capital.before * rateChange;
  const earned = snapToZero(v - before - capital.netInvested);
  // Without a live price the holding is valued at its last close. A change of zero then means that the change is
  // unknown.
  if (!live && !earned) return { before, ...UNKNOWN_CHANGE };
  const priceRatio = prevP ? p / (prevP * rateChange) : null;
  if (!capital.netInvested && !capital.peakInvested) {
    const dayPct = before ? earned / before : null;
    // The user may have entered a split as a correction of the quantity. The price alone would then show a loss.
    const isPossibleSplit = !priceRatio || Math.max(priceRatio, 1 / priceRatio) >= MIN_SPLIT_RATIO;
    return { before, dayPct, dayAbs: earned, pricePct: isPossibleSplit ? dayPct : priceRatio - 1 };
  }
  return {
    before,
    dayPct: calculateDayReturn(earned, before, capital.peakInvested),
    dayAbs: earned,
    pricePct: priceRatio ? priceRatio - 1 : (ch24 ?? null),
  };
}

/**
 * A sum in dollars. If another currency is displayed, this is what was paid or received in that currency, converted to
 * dollars at today's exchange rate.
 */
function convertToDollarsOfToday({ cost, cc, pc }: DatedCost, { currency, now }: DisplayCurrencyRates): number {
  return currency ? (cc[currency] ?? 0) * now + (pc[currency] ?? 0) : cost;
}

/** The cost of the held units as `convertToDollarsOfToday` returns it, or null if it isn't known. */
function calculateCost(
  entry: AssetCostBasis | undefined,
  q: number,
  displayRates: DisplayCurrencyRates,
): number | null {
  return entry && entry.q > UNIT_EPSILON ? (convertToDollarsOfToday(entry, displayRates) * q) / entry.q : null;
}

/**
 * What an asset has gained or lost with the units that were sold, converted or lost, and what they had cost. Both are
 * calculated in the given currency and then converted to dollars at today's exchange rate. Null if there were none.
 */
export function calculateRealizedGain(
  computed: ComputedDiary,
  assetId: string,
  view: LiveView | null,
  currency?: string | null,
): { gain: number; cost: number } | null {
  const { sold } = getCostBasis(computed)[assetId] ?? {};
  if (!sold) return null;
  const displayRates = view ? getDisplayCurrencyRates(computed, view, currency) : DOLLAR_RATES;
  const cost = convertToDollarsOfToday(sold.cost, displayRates);
  return { gain: convertToDollarsOfToday(sold.proceeds, displayRates) - cost, cost };
}

/**
 * Returns a row for each held asset. Changes, costs and gains are calculated in the given currency and then converted
 * to dollars at today's exchange rate.
 */
export function listAssetRows(computed: ComputedDiary, view: LiveView, currency?: string | null): AssetRow[] {
  const displayRates = getDisplayCurrencyRates(computed, view, currency);
  const basis = getCostBasis(computed);
  const getDayCapital = createDollarsInvestedSinceCloseLookup(computed, view, displayRates);
  return Object.entries(view.a).flatMap(([id, held]) => {
    const asset = computed.index.findAsset(id);
    const { q, p, v, live } = held;
    if (!asset || !q) return [];
    const cost = calculateCost(basis[id], q, displayRates);
    const gain = cost === null ? null : v - cost;
    return [
      {
        id,
        asset,
        q,
        p,
        v,
        share: view.assetSum ? v / view.assetSum : 0,
        ...(getDayCapital
          ? calculateChangeSinceClose(held, getDayCapital(id), displayRates)
          : calculateChangeSinceMidnight(asset, held, displayRates)),
        live,
        cat: asset.cat,
        cost,
        gain,
        gainPct: gain !== null && cost && cost > MONEY_EPSILON ? gain / cost : null,
        avg: getAveragePrice(basis[id]),
        since: basis[id]?.since ?? null,
        ownAvg: basis[id]?.own ?? false,
      },
    ];
  });
}

const SOLD_HOLDING = {
  q: 0,
  p: 0,
  v: 0,
  share: 0,
  pricePct: null,
  live: false,
  cost: null,
  gain: null,
  gainPct: null,
  avg: null,
  since: null,
  ownAvg: false,
};

/**
 * Returns rows for assets that are no longer held, but have earned or lost something since the last close. These
 * amounts are part of the day's result.
 */
export function listAssetsFullySoldSinceClose(
  computed: ComputedDiary,
  view: LiveView,
  currency?: string | null,
): AssetRow[] {
  const displayRates = getDisplayCurrencyRates(computed, view, currency);
  const getDayCapital = createDollarsInvestedSinceCloseLookup(computed, view, displayRates);
  if (!getDayCapital) return [];
  return computed.doc.assets.flatMap((asset) => {
    if (view.a[asset.id]) return [];
    const base = getDayCapital(asset.id);
    const before = (base.before * displayRates.now) / displayRates.before;
    const dayAbs = snapToZero(-before - base.netInvested);
    if (!dayAbs) return [];
    const dayPct = calculateDayReturn(dayAbs, before, base.peakInvested);
    return [{ ...SOLD_HOLDING, id: asset.id, asset, cat: asset.cat, before, dayAbs, dayPct }];
  });
}

/**
 * Divides the row of an asset that lies in several categories into one row for each of them, in proportion to the units
 * there. An asset that is no longer held stays in its own category.
 */
export function divideAssetRowsByCategory(rows: readonly AssetRow[], allocation: Allocation): AssetRow[] {
  const holdings = Object.entries(allocation);
  return rows.flatMap((row) => {
    const parts = holdings.filter(([, { a }]) => Math.abs(a[row.id] ?? 0) > UNIT_EPSILON);
    if (!row.q || parts.length === 0) return row;
    return parts.map(([cat, { a }]): AssetRow => {
      const part = (a[row.id] ?? 0) / row.q;
      const take = (amount: number | null): number | null => amount && amount * part;
      return {
        ...row,
        cat,
        q: row.q * part,
        v: row.v * part,
        share: row.share * part,
        before: row.before * part,
        dayAbs: take(row.dayAbs),
        cost: take(row.cost),
        gain: take(row.gain),
      };
    });
  });
}

const SORT_FIGURES = new Map<string, (row: AssetRow) => number | null>([
  ['dayPct', (row) => row.dayPct],
  ['dayAbs', (row) => row.dayAbs],
  ['gain', (row) => row.gain],
  ['gainPct', (row) => row.gainPct],
  ['share', (row) => row.share],
  ['price', (row) => row.p],
]);

function compare<Value extends number | string>(a: Value, b: Value): number {
  return a === b ? 0 : a < b ? -1 : 1;
}

/** Returns the rows sorted by a column of the asset table. Rows without a figure in this column count as the lowest. */
export function sortAssetRows(rows: readonly AssetRow[], column: string, direction: string): AssetRow[] {
  const sign = direction === 'asc' ? 1 : -1;
  const name = ({ asset, id }: AssetRow): string => (asset.ticker || id).toLowerCase();
  if (column === 'name') return rows.toSorted((a, b) => sign * compare(name(a), name(b)));
  const figure = SORT_FIGURES.get(column) ?? ((row) => row.v);
  return rows.toSorted((a, b) => sign * compare(figure(a) ?? -Infinity, figure(b) ?? -Infinity));
}
