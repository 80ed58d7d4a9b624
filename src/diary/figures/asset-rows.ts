import { UNIT_EPSILON, MONEY_EPSILON, snapToZero } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { costBasis, type AssetCostBasis } from './cost-basis';
import { ownCur } from '../document/currencies';
import { type AssetDayCapital, createDayCapitalLookup, type DisplayCurrencyRates } from './asset-day-capital';
import { calculateDayReturn } from '../ledger/day-return';
import { lastClosed } from '../days/find-views';
import { getRateOfDay } from '../rates/day-in-currency';
import type { Asset, Day, LiveHolding, LiveView } from '../types';

/** A row of the asset tables. Sums are dollars at today's rate, fractions those of the chosen currency. */
export interface AssetRow {
  id: string;
  asset: Asset;
  q: number;
  p: number;
  v: number;
  share: number;
  /** Its worth at the last close, at today's rate. */
  before: number;
  /** What the asset earned since then. */
  dayPct: number | null;
  dayAbs: number | null;
  /** How its price moved meanwhile: what was bought or sold on the way has no part in that. */
  pricePct: number | null;
  live: boolean;
  cat: string;
  cost: number | null;
  gain: number | null;
  gainPct: number | null;
  avg: number | null;
  since: Day | null;
  ownAvg: boolean;
}

const DOLLARS: DisplayCurrencyRates = { code: null, now: 1, before: 1 };

/** Units for a dollar at the last close. Without one bitcoin counts from a day ago, as all that is held then does. */
function unitsBefore(book: ComputedDiary, view: LiveView, cur: string | null | undefined): number | null {
  const closed = lastClosed(book);
  if (closed) return closed.d < view.d ? getRateOfDay(closed, cur, true) : null;
  const { live, ch24 = null } = (cur === 'BTC' && book.index.getBitcoinEntry(view.a)) || {};
  return live && view.btcPx && ch24 !== null && ch24 > -1 ? (1 + ch24) / view.btcPx : null;
}

function moneyOf(book: ComputedDiary, view: LiveView, cur: string | null | undefined): DisplayCurrencyRates {
  if (!ownCur(book.doc.settings, cur)) return DOLLARS;
  const now = getRateOfDay(view, cur, true);
  const before = unitsBefore(book, view, cur) ?? now;
  return now && before && now > 0 && before > 0 ? { code: cur, now: 1 / now, before: 1 / before } : DOLLARS;
}

type DayChange = Pick<AssetRow, 'before' | 'dayPct' | 'dayAbs' | 'pricePct'>;

const UNKNOWN = { dayPct: null, dayAbs: null, pricePct: null };

/** Without a close to count from: what the last 24 hours made of today's worth. */
function lastDay({ kind }: Asset, { p, v, live, ch24 }: LiveHolding, money: DisplayCurrencyRates): DayChange {
  const isQuoted = kind === 'market';
  const change = isQuoted ? ch24 : 0;
  if ((isQuoted && (!live || !p)) || change == null || change <= -1) return { before: v, ...UNKNOWN };
  const own = (1 + change) * (money.before / money.now) - 1;
  const before = v / (1 + own);
  return { before, dayPct: own, dayAbs: v - before, pricePct: own };
}

/** What the asset earned since the last close, and how much that is of what was at work in it. */
function sinceClose(
  { p, v, prevP, ch24, live }: LiveHolding,
  base: AssetDayCapital,
  money: DisplayCurrencyRates,
): DayChange {
  // The worth of then counts at the rate of then.
  const rise = money.now / money.before;
  const before = base.before * rise;
  const earned = snapToZero(v - before - base.money);
  // Counted at its last close for want of a quote: nobody knows that it stood still.
  if (!live && !earned) return { before, ...UNKNOWN };
  if (!base.money && !base.joined) {
    // Also after a split, when the price alone would tell of a loss.
    const dayPct = before ? earned / before : null;
    return { before, dayPct, dayAbs: earned, pricePct: dayPct };
  }
  return {
    before,
    dayPct: calculateDayReturn(earned, before, base.joined),
    dayAbs: earned,
    pricePct: prevP ? p / (prevP * rise) - 1 : (ch24 ?? null),
  };
}

/** The cost of the units held, in dollars; in another currency what was paid in it, at today's rate. */
function costOf(entry: AssetCostBasis | undefined, q: number, money: DisplayCurrencyRates): number | null {
  if (!entry || entry.q <= UNIT_EPSILON) return null;
  const cost = money.code ? (entry.cc[money.code] ?? 0) * money.now + (entry.pc[money.code] ?? 0) : entry.cost;
  return (cost * q) / entry.q;
}

export function assetRows(book: ComputedDiary, view: LiveView, cur?: string | null): AssetRow[] {
  const money = moneyOf(book, view, cur);
  const basis = costBasis(book);
  const baseOf = createDayCapitalLookup(book, view, money);
  return Object.entries(view.a).flatMap(([id, held]) => {
    const asset = book.index.asset(id);
    const { q, p, v, live } = held;
    if (!asset || !q) return [];
    const cost = costOf(basis[id], q, money);
    const gain = cost === null ? null : v - cost;
    return [
      {
        id,
        asset,
        q,
        p,
        v,
        share: view.assetSum ? v / view.assetSum : 0,
        ...(baseOf ? sinceClose(held, baseOf(id), money) : lastDay(asset, held, money)),
        live,
        cat: asset.cat,
        cost,
        gain,
        gainPct: gain !== null && cost && cost > MONEY_EPSILON ? gain / cost : null,
        avg: cost === null ? null : cost / q,
        since: basis[id]?.since ?? null,
        ownAvg: basis[id]?.own ?? false,
      },
    ];
  });
}

const NOTHING_LEFT = {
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

/** What was sold out since the last close: nothing is left of it, and it is still part of the day. */
export function createSoldAssetRows(book: ComputedDiary, view: LiveView, cur?: string | null): AssetRow[] {
  const money = moneyOf(book, view, cur);
  const baseOf = createDayCapitalLookup(book, view, money);
  if (!baseOf) return [];
  return book.doc.assets.flatMap((asset) => {
    if (view.a[asset.id]) return [];
    const base = baseOf(asset.id);
    const before = (base.before * money.now) / money.before;
    const dayAbs = snapToZero(-before - base.money);
    if (!dayAbs) return [];
    const dayPct = calculateDayReturn(dayAbs, before, base.joined);
    return [{ ...NOTHING_LEFT, id: asset.id, asset, cat: asset.cat, before, dayAbs, dayPct }];
  });
}

const KEYS = new Map<string, (row: AssetRow) => number | null>([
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

/** A sorted copy; rows without the figure stand lowest. */
export function sortRows(rows: readonly AssetRow[], key: string, dir: string): AssetRow[] {
  const sign = dir === 'asc' ? 1 : -1;
  const name = ({ asset, id }: AssetRow): string => (asset.ticker || id).toLowerCase();
  if (key === 'name') return rows.toSorted((a, b) => sign * compare(name(a), name(b)));
  const figure = KEYS.get(key) ?? ((row) => row.v);
  return rows.toSorted((a, b) => sign * compare(figure(a) ?? -Infinity, figure(b) ?? -Infinity));
}
