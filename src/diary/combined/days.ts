/**
 * Creates the days of a combined portfolio from those of its members. Up to the latest baseline of any member, the
 * members' values are added up. For later closed days, the members' prices and exchange rates are merged.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import { createAmounts } from '../document/computed-diary';
import { isImportedDay, isImportedDayWithUnknownHoldings } from '../days/day-views';
import {
  hasFinalPrice,
  getKnownPrice,
  type AssetsByCurrencyLookup,
  toStoredPrice,
  withMoreReliablePricesAndRates,
} from '../days/merge-day-records';
import { DiaryIndex } from '../document/diary-index';
import { getNetInflowBetween, getHoldingsAtEndOfDay } from '../ledger/ledger';
import { HoldingsCursor } from '../ledger/holdings-cursor';
import { findLastIndexUpTo } from '../document/search-by-day';
import { renameAndSumAmounts } from './operations';
import type { MemberPortfolio, MappedMember, MemberNameMapping } from './members';
import { getTotalInRublesAndBitcoin } from '../rates/day-in-currency';
import type { Allocation, Baseline, StoredPrices, Day, DayRecord, DayView } from '../types';
import { sum } from '../../foundation/lists';

const RATE_FIELDS = ['fx', 'fxBuy', 'fxs', 'fxb', 'btcPx'] as const;

/** Returns the exchange rates and bitcoin's price. Each is taken from the first day view that has it. */
function pickFirstKnownRates(views: readonly DayView[]): Pick<DayRecord, (typeof RATE_FIELDS)[number]> {
  const known = RATE_FIELDS.map((key) => [key, views.find((view) => view[key] != null)?.[key]] as const);
  return Object.fromEntries(known.filter(([, value]) => value != null));
}

function findLastViewUpTo({ views }: MemberPortfolio, day: Day): DayView | null {
  return views[findLastIndexUpTo(views, day)] ?? null;
}

/**
 * Adds up the members' values on one day. If a member has no figures for this day, its latest earlier ones are used.
 */
function sumMembersOnDay(d: Day, members: readonly MappedMember[]): DayRecord {
  const memberViews = members.flatMap((member) => {
    const view = findLastViewUpTo(member, d);
    return view ? [{ view, names: member.names }] : [];
  });
  const own = memberViews.find(({ view }) => view.d === d);
  // Rates of the day itself take precedence over older ones.
  const upToOwn = own ? memberViews.slice(0, memberViews.indexOf(own)) : memberViews;
  const rates = pickFirstKnownRates((own ? [own, ...upToOwn] : upToOwn).map(({ view }) => view));

  const total = (valueOf: (view: DayView) => number | null): number | null => {
    const values = memberViews.map(({ view }) => valueOf(view) ?? NaN);
    return values.some(Number.isNaN) ? null : sum(values);
  };
  const usd = sum(memberViews, ({ view }) => view.usd);
  const cats = createAmounts();
  for (const { view, names } of memberViews) renameAndSumAmounts(view.cats ?? {}, names.cat, cats);
  return {
    d,
    src: 'excel',
    m: 1,
    ...rates,
    usd,
    ...getTotalInRublesAndBitcoin(usd, { ...rates, rub: total(({ rub }) => rub), btc: total(({ btc }) => btc) }),
    // A member's income since its previous view counts on the day of its next view.
    pnl: sum(memberViews, ({ view }) => (view.d === d ? (view.pnl ?? 0) : 0)),
    cats,
    ...(memberViews.every(({ view }) => view.a) && { assets: sumHoldings(memberViews) }),
  };
}

function sumHoldings(memberViews: readonly { view: DayView; names: MemberNameMapping }[]): StoredPrices {
  const held = Object.create(null) as Record<string, { q: number; p: number }>;
  for (const { view, names } of memberViews) {
    for (const [id, { q, p }] of Object.entries(view.a ?? {})) {
      const one = (held[names.asset(id)] ??= { q: 0, p });
      one.q += q;
    }
  }
  return held;
}

export function sumPortfolioValuesByDay(members: readonly MappedMember[], lastDay: Day): DayRecord[] {
  const dates = new Set(members.flatMap(({ views }) => views.map(({ d }) => d)).filter((d) => d <= lastDay));
  return [...dates].toSorted().map((d) => sumMembersOnDay(d, members));
}

/**
 * Returns the money brought into a member portfolio since its last day with figures, up to and including `day`, less
 * the money taken out. The combined portfolio's value on `day` uses the figures of that last day and doesn't include
 * this money, so the caller adds it to the flow of the combined baseline. If the member's own baseline is on `day`, its
 * flow is included.
 */
function sumFlowAfterLastView(member: MemberPortfolio, day: Day): number {
  const { baseline } = member.doc;
  return (
    getNetInflowBetween(member, findLastViewUpTo(member, day)?.d ?? null, day) +
    (baseline?.d === day ? baseline.flow : 0)
  );
}

/** Adds up what the members held on the day from which the ledger of the combined portfolio starts. */
export function sumStartingHoldingsOfPortfolios(members: readonly MappedMember[], day: Day): Baseline {
  const q = createAmounts();
  const alloc = Object.create(null) as Allocation;
  for (const {
    ledger,
    names: { asset, cat },
  } of members) {
    const state = getHoldingsAtEndOfDay(ledger, day);
    renameAndSumAmounts(state.q, asset, q);
    for (const [name, { a }] of Object.entries(state.alloc))
      renameAndSumAmounts(a, asset, (alloc[cat(name)] ??= { a: createAmounts() }).a);
  }
  const gap = members.some((member) => isImportedDayWithUnknownHoldings(member, findLastViewUpTo(member, day)));
  return { d: day, q, alloc, flow: sum(members, (member) => sumFlowAfterLastView(member, day)), ...(gap && { gap }) };
}

type DayPrices = Pick<DayRecord, 'assets' | 'awaits'>;

function mapPricesToCombinedIds(day: DayRecord, ids: readonly string[], nameOf: (id: string) => string): DayPrices {
  const assets = Object.create(null) as StoredPrices;
  const awaits: string[] = day.awaits?.includes(BITCOIN_PRICE_KEY) ? [BITCOIN_PRICE_KEY] : [];
  for (const id of ids) {
    const known = getKnownPrice(day, id);
    const name = nameOf(id);
    if (!known || assets[name]) continue;
    assets[name] = toStoredPrice(known);
    if (!known.final) awaits.push(name);
  }
  return { assets, ...(awaits.length > 0 && { awaits }) };
}

/**
 * Creates the combined portfolio's record of a day from a member's record. Takes over the prices and exchange rates,
 * but not the candle of the member's value.
 */
function createCombinedDayRecord(
  { d, src = 'close', fx, fxBuy, fxs, fxb, fxAway, btcPx, rules }: DayRecord,
  { assets, awaits }: DayPrices,
): DayRecord {
  const known = Object.entries({ assets, awaits, fx, fxBuy, fxs, fxb, fxAway, btcPx, rules }).filter(
    ([, value]) => value != null,
  );
  return { d, src, m: 1, ...Object.fromEntries(known) };
}

/**
 * Returns the closed days of a combined portfolio after `afterDay`, merged from the days of its members and its own
 * stored days. Each day gets the most reliable prices and rates. If prices are equally reliable, one from a member that
 * held the asset on that day is used, because other members may have stored an outdated price.
 */
export function mergeClosedDaysOfPortfolios(
  members: readonly MappedMember[],
  storedCombinedDays: readonly DayRecord[],
  afterDay: Day,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): DayRecord[] {
  const days = new Map<Day, DayRecord>();
  const addFigures = (day: DayRecord, ids: readonly string[], names: MemberNameMapping): void => {
    const knownDay = days.get(day.d);
    if (knownDay)
      days.set(day.d, withMoreReliablePricesAndRates(knownDay, day, listAssetIdsInCurrency, ids, names.asset));
  };
  const additionsForUnheldAssets: (() => void)[] = [];
  for (const { doc, ledger, names } of members) {
    const cursor = new HoldingsCursor(new DiaryIndex(doc), ledger.initialState, ledger.steps);
    for (const day of doc.days) {
      if (isImportedDay(day) || day.d <= afterDay) continue;
      const knownDay = days.get(day.d);
      const [held, others]: [string[], string[]] = [[], []];
      for (const id in day.assets) {
        if (knownDay && hasFinalPrice(knownDay, names.asset(id))) continue;
        cursor.moveTo(day.d);
        (cursor.holds(id) ? held : others).push(id);
      }
      // The member's price record is used without a copy when all its prices count and all asset ids stay the same.
      // This is safe because the members' documents were read for this merge alone.
      const isSame = !knownDay && others.length === 0 && held.every((id) => names.asset(id) === id);
      if (knownDay) addFigures(day, held, names);
      else days.set(day.d, createCombinedDayRecord(day, isSame ? day : mapPricesToCombinedIds(day, held, names.asset)));
      if (others.length > 0) additionsForUnheldAssets.push(() => addFigures(day, others, names));
    }
  }
  for (const addLater of additionsForUnheldAssets) addLater();
  for (const day of storedCombinedDays) {
    const knownDay = days.get(day.d);
    if (knownDay) {
      const better = withMoreReliablePricesAndRates(knownDay, day, listAssetIdsInCurrency);
      const { m: _, ...ownDay } = better;
      // A day to which the combined portfolio adds figures or its own candle loses the mark `m`, so that it is stored
      // in the combined portfolio's file. The candles of the members aren't used.
      days.set(day.d, better === knownDay && !day.ohlc ? knownDay : { ...ownDay, ...(day.ohlc && { ohlc: day.ohlc }) });
    } else if (day.d > afterDay) days.set(day.d, day);
  }
  return [...days.values()].toSorted((a, b) => (a.d < b.d ? -1 : 1));
}
