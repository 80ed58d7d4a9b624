import { UNIT_EPSILON, forEachUnitChange } from '../ledger/allocation';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { isReportedDay } from '../days/day-views';
import { getOrCompute } from '../document/get-or-compute';
import { type DraftOperation, simulateOperation } from '../ledger/ledger';
import { compareByTime, getSortKeyWithinDay } from '../document/moments';
import { isLossOperation, opPrice } from '../ledger/operations';
import { getEntryRates } from '../ledger/operation-rates';
import { toNonNegativeNumber, calculateTradeTotal } from '../ledger/trade-totals';
import { DiaryIndex } from '../document/diary-index';
import { countEntriesBefore } from '../document/search-by-day';
import { viewAt } from '../days/find-views';
import { getRatesOnDay } from '../rates/rates-on-day';
import { getRateOfDay } from '../rates/day-in-currency';
import type { Amounts, Day, Diary, LedgerEntry, EpochMilliseconds, Operation, OperationType } from '../types';
import { isoDate } from '../../foundation/time/days';

/** Fewer units than this are the rest of a division: nothing is held. */
const SOLD_OUT = 1e-10;

/** What the held units of an asset cost, by the average cost method. */
export interface AssetCostBasis {
  q: number;
  cost: number;
  /** The cost in each currency, at the rates of the purchase days. */
  cc: Amounts;
  /** Dollars of purchases on days without a rate: today, before it is closed. */
  pc: Amounts;
  /** Since when there is any. */
  since: Day | null;
  /** The user's own average price was applied. */
  own: boolean;
}

/** What a sale brought against the average cost before it. */
export interface TradeResult {
  avg: number | null;
  /** Units that left, a fee in units included. */
  qty: number;
  proceeds: number;
  cost: number | null;
  pnl: number | null;
  pct: number | null;
}

interface Costs {
  entries: Record<string, AssetCostBasis>;
  sales: Map<string, TradeResult>;
}

interface OwnPrice {
  id: string;
  avg: number;
  d: Day;
  t: EpochMilliseconds;
}

type UnitCost = (op: Operation, id: string, units: number, index: DiaryIndex) => number | null;

/** What a unit of an asset cost that an operation brought in; null: the price of its moment. */
const UNIT_COST: Record<OperationType, UnitCost | null> = {
  buy: (op, id, units) => (id === op.asset ? calculateTradeTotal(op) / units : null),
  sell: ({ fund, fundPrice }, id) => (id === fund && toNonNegativeNumber(fundPrice)) || null,
  transfer: (op, id, units, index) =>
    id === op.toAsset ? ((Number(op.qty) || 0) * opPrice(index, op, op.asset ?? '')) / units : null,
  income: ({ asset }, id) => (id === asset ? 0 : null),
  deposit: ({ asset, price, cost }, id) =>
    (id === asset && (toNonNegativeNumber(cost) || toNonNegativeNumber(price))) || null,
  adjust: ({ asFlow }) => (asFlow ? null : 0),
  valuation: ({ income }) => (income ? 0 : null),
  withdraw: null,
  realloc: null,
  loss: null,
  compose: null,
  note: null,
};

function ownPricesOf({ assets }: Diary): OwnPrice[] {
  return assets
    .flatMap(({ id, entry }) => (entry && entry.avg > 0 && entry.d ? [{ id, ...entry }] : []))
    .toSorted(compareByTime);
}

/** What a sale of so many units brought against their average price before it. */
export function calculateSaleResult(op: Operation, units: number, avg: number | null): TradeResult {
  const proceeds = calculateTradeTotal(op);
  const cost = avg === null ? null : avg * units;
  const pnl = cost === null ? null : proceeds - cost;
  return { avg, qty: units, proceeds, cost, pnl, pct: pnl !== null && cost ? pnl / cost : null };
}

/** What assets have cost after so many steps of the ledger, and how much was left and done by then. */
interface Mark {
  steps: number;
  entries: Costs['entries'];
  ownPrices: number;
  sales: number;
}

function copied(entries: Costs['entries']): Costs['entries'] {
  const copy = Object.create(null) as Costs['entries'];
  for (const [id, entry] of Object.entries(entries)) {
    copy[id] = { ...entry, cc: createAmounts(entry.cc), pc: createAmounts(entry.pc) };
  }
  return copy;
}

/** Mostly the last days change: so many steps before the end the costs are remembered. */
const MARKS = [2048, 1024, 256, 64, 16, 4] as const;

/** Goes through the history once and keeps what every asset has cost so far. */
class CostWalk implements Costs {
  entries: Costs['entries'] = Object.create(null);
  sales = new Map<string, TradeResult>();
  private marks: Mark[] = [];
  /** Its own, which tells what these costs looked for. */
  private readonly index: DiaryIndex;
  private readonly allOwnPrices: string;
  private rates: { day: Day | null; list: [code: string, rate: number | null][] } = { day: null, list: [] };

  /** `ownPrices`: those whose moment hasn't come yet, the earliest first. */
  constructor(
    private readonly book: ComputedDiary,
    private ownPrices: OwnPrice[],
  ) {
    this.index = new DiaryIndex(book.doc, book.index);
    this.allOwnPrices = JSON.stringify(ownPrices);
  }

  private entry(id: string): AssetCostBasis {
    return (this.entries[id] ??= { q: 0, cost: 0, cc: createAmounts(), pc: createAmounts(), since: null, own: false });
  }

  /** Dollars spent on a day, in each currency at the operation's own rate, else at the day's. */
  private spend(entry: AssetCostBasis, dollars: number, day: Day, own?: Readonly<Amounts> | null): void {
    entry.cost += dollars;
    for (const [code, ofDay] of this.ratesOn(day)) {
      const rate = own?.[code] ?? ofDay;
      if (rate && rate > 0) entry.cc[code] = (entry.cc[code] ?? 0) + dollars * rate;
      else entry.pc[code] = (entry.pc[code] ?? 0) + dollars;
    }
  }

  /** Mostly asked for the same day again. */
  private ratesOn(day: Day): CostWalk['rates']['list'] {
    if (this.rates.day !== day) {
      const view = getRatesOnDay(this.book, day) ?? viewAt(this.book, day);
      this.rates = { day, list: this.book.currencyCodes.map((code) => [code, getRateOfDay(view, code, true)]) };
    }
    return this.rates.list;
  }

  private bringIn(id: string, units: number, price: number, day: Day, own?: Readonly<Amounts> | null): void {
    const entry = this.entry(id);
    const unitCost = this.index.isCash(id) ? 1 : Math.max(0, price || 0);
    this.spend(entry, units * unitCost, day, own);
    entry.q += units;
    entry.since ??= day;
  }

  /** Units leave with their share of the cost, or without it: then what stays carries the whole. */
  private takeOut(id: string, units: number, withCost: boolean): void {
    const entry = this.entry(id);
    if (withCost) {
      const stays = entry.q > UNIT_EPSILON ? Math.max(0, 1 - units / entry.q) : 0;
      entry.cost *= stays;
      for (const part of [entry.cc, entry.pc]) for (const code in part) part[code] = (part[code] ?? 0) * stays;
    }
    entry.q -= units;
    if (entry.q <= SOLD_OUT)
      Object.assign(entry, { q: 0, cost: 0, cc: createAmounts(), pc: createAmounts(), since: null });
  }

  /** Applies the own average prices that were set before a moment. */
  private applyOwnPrices(day: Day, t: EpochMilliseconds): void {
    for (
      let next = this.ownPrices[0];
      next && (next.d < day || (next.d === day && next.t <= t));
      next = this.ownPrices[0]
    ) {
      this.ownPrices.shift();
      const entry = this.entries[next.id];
      if (!entry || entry.q <= UNIT_EPSILON) continue;
      Object.assign(entry, { cost: 0, cc: createAmounts(), pc: createAmounts(), own: true });
      this.spend(entry, entry.q * next.avg, next.d);
      entry.since ??= next.d;
    }
  }

  /** Reports tell quantities only: more than in the one before was bought at the report's price. */
  private walkReports(): void {
    const { index } = this;
    const { doc } = this.book;
    let before: Record<string, { q?: number }> = {};
    for (const { d, src, assets } of doc.days) {
      if (!assets || !isReportedDay({ src }) || d > (doc.baseline?.d ?? '')) continue;
      this.applyOwnPrices(d, -Infinity);
      for (const id of new Set([...Object.keys(before), ...Object.keys(assets)])) {
        const change = (Number(assets[id]?.q) || 0) - (Number(before[id]?.q) || 0);
        if (change > 0) {
          const [price, money] = [Number(assets[id]?.p) || index.getDefaultPrice(id, d), index.money(id)];
          this.bringIn(id, change, price, d, money && price > 0 ? { [money]: 1 / price } : null);
        } else if (change < 0) this.takeOut(id, -change, true);
      }
      before = assets;
    }
  }

  private unitCost(op: Operation, id: string, units: number): number {
    return UNIT_COST[op.type]?.(op, id, units, this.index) ?? opPrice(this.index, op, id);
  }

  private sell(op: Operation, units: number): void {
    const { q, cost } = this.entry(op.asset ?? '');
    // Of two with one id the later counts: then no earlier place tells any more what was known there.
    if (this.sales.has(op.id)) this.marks = [];
    this.sales.set(op.id, calculateSaleResult(op, units, q > UNIT_EPSILON ? cost / q : null));
  }

  follow(entry: LedgerEntry): void {
    const { op, moves } = entry;
    this.applyOwnPrices(op.d, getSortKeyWithinDay(op));
    forEachUnitChange(moves, (id, change) => {
      if (change > UNIT_EPSILON) {
        this.bringIn(id, change, this.unitCost(op, id, change), op.d, getEntryRates(this.index, entry));
      } else if (change < -UNIT_EPSILON) {
        if (op.type === 'sell' && id === op.asset) this.sell(op, -change);
        const lost = id === op.asset && (isLossOperation(op) || (op.type === 'adjust' && !op.asFlow));
        this.takeOut(id, -change, !lost);
      }
    });
  }

  /** Takes on what stays of the costs before the journal's last change; answers after how many steps it goes on. */
  private goOn(): number {
    const { previousFigures: former, doc, walk } = this.book;
    const earlier = former?.memo.get('costs');
    if (!former || !(earlier instanceof CostWalk) || earlier.allOwnPrices !== this.allOwnPrices) return 0;
    if (doc.assets.some(({ id }) => earlier.index.unknown.has(id))) return 0;
    const since = former.since < earlier.index.unpriced ? former.since : earlier.index.unpriced;
    const stay = countEntriesBefore(walk.steps, since);
    this.marks = earlier.marks.filter(({ steps }) => steps <= stay);
    const mark = this.marks.at(-1);
    if (!mark) return 0;
    this.entries = copied(mark.entries);
    this.ownPrices = this.ownPrices.slice(this.ownPrices.length - mark.ownPrices);
    this.sales = new Map([...earlier.sales].slice(0, mark.sales));
    for (const id of earlier.index.unknown) this.index.unknown.add(id);
    return mark.steps;
  }

  private remember(steps: number): void {
    const { entries, ownPrices, sales } = this;
    this.marks.push({ steps, entries: copied(entries), ownPrices: ownPrices.length, sales: sales.size });
  }

  run(): Costs {
    const { steps } = this.book.walk;
    let done = this.goOn();
    if (done === 0) this.walkReports();
    for (const { entries } of steps.slice(done)) {
      for (const entry of entries) this.follow(entry);
      done++;
      if (MARKS.some((before) => steps.length - done === before)) this.remember(done);
    }
    this.applyOwnPrices('~', 0);
    return this;
  }
}

function costs(book: ComputedDiary): Costs {
  return getOrCompute(book, 'costs', () => new CostWalk(book, ownPricesOf(book.doc)).run());
}

/** What every asset that ever had units has cost. */
export function costBasis(book: ComputedDiary): Record<string, AssetCostBasis> {
  return costs(book).entries;
}

/** The result of a sale; null for any other operation, and for those that a report has overtaken. */
export function tradeResult(book: ComputedDiary, opId: string): TradeResult | null {
  return costs(book).sales.get(opId) ?? null;
}

function average(entry: AssetCostBasis | undefined): number | null {
  return entry && entry.q > UNIT_EPSILON && entry.cost > 0 ? entry.cost / entry.q : null;
}

export function avgPrice(book: ComputedDiary, id: string): number | null {
  return average(costBasis(book)[id]);
}

/** The average price of an operation's asset once the operation has joined the history, as its latest. */
export function calculateAveragePriceAfter(book: ComputedDiary, op: DraftOperation): number | null {
  const id = op.asset ?? '';
  const walk = new CostWalk(book, []);
  const known = costBasis(book)[id];
  if (known) walk.entries[id] = { ...known, cc: createAmounts(known.cc), pc: createAmounts(known.pc) };
  walk.follow(simulateOperation(book, op));
  return average(walk.entries[id]);
}

/** The user's own average price holds from now on; none takes it back. */
export function setEntryPrice(
  book: ComputedDiary,
  id: string,
  avg: number | null | undefined,
  now: EpochMilliseconds,
): void {
  const asset = book.index.asset(id);
  if (!asset) return;
  if (avg && avg > 0) asset.entry = { avg, d: isoDate(new Date(now)), t: now };
  else delete asset.entry;
  book.memo.delete('costs');
}
