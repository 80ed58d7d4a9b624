/** The members' days, added up. */
import { amounts } from '../document/book';
import { isReport, startsAnew } from '../days/day-views';
import { flowsSince, stateAt } from '../ledger/ledger';
import { lastUpTo } from '../document/last-up-to';
import { addedUp } from './journal';
import type { Member, NamedMember, Names } from './member';
import type { Allocation, Baseline, Day, DayRecord, DayView } from '../types';
import { sum } from '../../foundation/lists';

const RATES = ['fx', 'fxBuy', 'fxs', 'fxb', 'btcPx'] as const;

/** Gives a day the rates that it lacks. */
function addRates(day: DayRecord, from: DayRecord | DayView): void {
  for (const key of RATES) if (from[key] != null) day[key] ??= from[key] as never;
}

function lastView({ views }: Member, day: Day): DayView | null {
  return views[lastUpTo(views, day)] ?? null;
}

/** What the members had on one day; who has no view of it counts as on the last day before. */
function summedDay(d: Day, members: readonly NamedMember[]): DayRecord {
  const seen = members.flatMap((member) => {
    const view = lastView(member, d);
    return view ? [{ view, names: member.names }] : [];
  });
  const day: DayRecord = { d, src: 'excel', m: 1 };
  const own = seen.find(({ view }) => view.d === d);
  // Rates of the day itself come before older ones.
  const upToOwn = own ? seen.slice(0, seen.indexOf(own)) : seen;
  for (const { view } of own ? [own, ...upToOwn] : upToOwn) addRates(day, view);

  const total = (valueOf: (view: DayView) => number | null): number | null => {
    const values = seen.map(({ view }) => valueOf(view) ?? NaN);
    return values.some(Number.isNaN) ? null : sum(values);
  };
  day.usd = sum(seen, ({ view }) => view.usd);
  day.rub = total(({ rub }) => rub) ?? (day.fx ? day.usd * day.fx : null);
  day.btc = total(({ btc }) => btc) ?? (day.btcPx ? day.usd / day.btcPx : null);
  // Between two views of a member its change belongs to the later one.
  day.pnl = sum(seen, ({ view }) => (view.d === d ? (view.pnl ?? 0) : 0));
  day.cats = amounts();
  for (const { view, names } of seen) addedUp(view.cats ?? {}, names.cat, day.cats);
  if (seen.every(({ view }) => view.a)) day.assets = heldOn(seen);
  return day;
}

function heldOn(seen: readonly { view: DayView; names: Names }[]): NonNullable<DayRecord['assets']> {
  const held = Object.create(null) as Record<string, { q: number; p: number }>;
  for (const { view, names } of seen) {
    for (const [id, { q, p }] of Object.entries(view.a ?? {})) {
      const one = (held[names.asset(id)] ??= { q: 0, p });
      one.q += q;
    }
  }
  return held;
}

export function summedDays(members: readonly NamedMember[], upTo: Day): DayRecord[] {
  const dates = new Set(members.flatMap(({ views }) => views.map(({ d }) => d)).filter((d) => d <= upTo));
  return [...dates].toSorted().map((d) => summedDay(d, members));
}

/** What came in after a member's last view is in none of the summed days: it counts with the first day after them. */
function flowLeft(member: Member, day: Day): number {
  const { baseline } = member.doc;
  return flowsSince(member, lastView(member, day)?.d ?? null, day) + (baseline?.d === day ? baseline.flow : 0);
}

/** The holdings of all members on the day from which the sum's ledger starts. */
export function joinBaselines(members: readonly NamedMember[], d: Day): Baseline {
  const q = amounts();
  const alloc = Object.create(null) as Allocation;
  for (const {
    walk,
    names: { asset, cat },
  } of members) {
    const state = stateAt(walk, d);
    addedUp(state.q, asset, q);
    for (const [name, { a }] of Object.entries(state.alloc))
      addedUp(a, asset, (alloc[cat(name)] ??= { a: amounts() }).a);
  }
  const gap = members.some((member) => startsAnew(member, lastView(member, d)));
  return { d, q, alloc, flow: sum(members, (member) => flowLeft(member, d)), ...(gap && { gap }) };
}

type Prices = NonNullable<DayRecord['assets']>;

function addPrices(day: DayRecord, from: DayRecord, nameOf: (id: string) => string): void {
  const prices: Prices = (day.assets ??= Object.create(null) as Prices);
  for (const id in from.assets) {
    const p = from.assets[id]?.p;
    if (p) prices[nameOf(id)] ??= { p };
  }
}

/**
 * The days that a member or the sum itself closed after the baseline. A price or rate that several know
 * is the first member's; the sum's own days only add what the members lack.
 */
export function closedDays(members: readonly NamedMember[], own: readonly DayRecord[], after: Day): DayRecord[] {
  const days = new Map<Day, DayRecord>();
  for (const {
    doc,
    names: { asset },
  } of members) {
    for (const closed of doc.days) {
      if (isReport(closed) || closed.d <= after) continue;
      const day: DayRecord = days.get(closed.d) ?? { d: closed.d, src: closed.src ?? 'close', m: 1 };
      days.set(closed.d, day);
      addPrices(day, closed, asset);
      addRates(day, closed);
    }
  }
  for (const closed of own) {
    if (closed.d <= after) continue;
    const day = days.get(closed.d);
    if (!day) {
      days.set(closed.d, closed);
      continue;
    }
    addPrices(day, closed, (id) => id);
    addRates(day, closed);
    if (closed.ohlc) day.ohlc = closed.ohlc;
  }
  return [...days.values()].toSorted((a, b) => (a.d < b.d ? -1 : 1));
}
