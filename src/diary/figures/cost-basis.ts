import { UNIT_EPSILON, changeUnits, forEachNetUnitChange } from '../ledger/allocation';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { isImportedDay } from '../days/day-views';
import { getOrCompute } from '../document/get-or-compute';
import { type DraftOperation, simulateOperation } from '../ledger/ledger';
import { compareByTime, getSortKeyWithinDay } from '../document/moments';
import { isLossOperation } from '../ledger/operations';
import {
  getCountableCurrency,
  getExchangeRatesOfCost,
  getImpliedExchangeRates,
  getPriceInOperation,
} from '../ledger/operation-rates';
import { calculateTradeTotal } from '../ledger/trade-totals';
import { DiaryIndex } from '../document/diary-index';
import { countEntriesBefore } from '../document/search-by-day';
import { findViewCoveringDay } from '../days/find-views';
import { getExchangeRatesOnDay } from '../rates/rates-on-day';
import { getDayExchangeRate } from '../rates/day-in-currency';
import type {
  Amounts,
  AveragePrice,
  Day,
  Diary,
  LedgerEntry,
  EpochMilliseconds,
  Operation,
  OperationType,
} from '../types';
import { formatIsoDay } from '../../foundation/time/days';

/** An asset of which fewer units than this remain counts as sold, because they are only a rounding remainder. */
const SOLD_OUT_UNITS = 1e-10;

/** A sum of dollars from different days, and its value in the other currencies at the exchange rates of these days. */
export interface DatedCost {
  cost: number;
  /**
   * The value in each currency other than the dollar. Each payment is converted at its own exchange rate, or else at
   * the rate of its day.
   */
  cc: Amounts;
  /**
   * The part that couldn't be converted and is therefore missing in `cc`, in dollars, by currency. It was paid on days
   * without a known exchange rate, such as today until the day is closed.
   */
  pc: Amounts;
}

/** What the held units of an asset cost, by the average cost method. */
export interface AssetCostBasis extends DatedCost {
  /** The units held. */
  q: number;
  /** The day since which the asset has been held without interruption. Null if no units are held. */
  since: Day | null;
  /**
   * Whether an average price that the user set was ever applied to the asset. This stays true after all units were
   * sold.
   */
  own: boolean;
  /**
   * What all units that were sold, converted or lost so far had cost, and what they brought. Units that were never
   * bought are left out. Missing if there are none.
   */
  sold?: { cost: DatedCost; proceeds: DatedCost };
}

/** The result of a sale, compared with the average cost before it. */
export interface AssetSaleResult {
  avg: number | null;
  /** The units sold, including a fee paid in units. */
  qty: number;
  proceeds: number;
  cost: number | null;
  pnl: number | null;
  pct: number | null;
}

interface Costs {
  entries: Record<string, AssetCostBasis>;
  sales: Map<string, AssetSaleResult>;
}

type ManualPrice = AveragePrice & { id: string };

type UnitCostRule = (op: Operation, id: string, units: number) => number | null;

/** What one incoming unit cost, by operation type. Null means the asset's price in the operation. */
const UNIT_COST_RULES: Record<OperationType, UnitCostRule | null> = {
  buy: (op, id, units) => (id === op.asset ? calculateTradeTotal(op) / units : null),
  sell: null,
  transfer: null,
  income: ({ asset }, id) => (id === asset ? 0 : null),
  deposit: null,
  adjust: ({ asFlow }) => (asFlow ? null : 0),
  valuation: ({ income }) => (income ? 0 : null),
  withdraw: null,
  realloc: null,
  loss: null,
  compose: null,
  note: null,
};

/** The average prices that the user set, the earliest first. `member` is the member of a combined portfolio. */
function listManualPrices({ assets }: Diary, member: string | undefined): ManualPrice[] {
  return assets
    .flatMap(({ id, entry, entries = [] }) => {
      const price = entry ?? entries.find(({ pf }) => pf === member);
      return price && price.avg > 0 && price.d ? [{ id, ...price }] : [];
    })
    .toSorted(compareByTime);
}

/** The result of selling the given units, which had the given average price before the sale. */
export function calculateSaleResult(op: Operation, soldUnits: number, averagePrice: number | null): AssetSaleResult {
  const proceeds = calculateTradeTotal(op);
  const cost = averagePrice === null ? null : averagePrice * soldUnits;
  const pnl = cost === null ? null : proceeds - cost;
  return { avg: averagePrice, qty: soldUnits, proceeds, cost, pnl, pct: pnl !== null && cost ? pnl / cost : null };
}

/**
 * A saved state of the cost calculation after a number of ledger steps, from which a later calculation can continue.
 */
interface CostCheckpoint {
  steps: number;
  entries: Costs['entries'];
  ownPrices: number;
  sales: number;
}

const createNoCost = (): DatedCost => ({ cost: 0, cc: createAmounts(), pc: createAmounts() });
const createNoSales = (): NonNullable<AssetCostBasis['sold']> => ({ cost: createNoCost(), proceeds: createNoCost() });

const copyCost = ({ cost, cc, pc }: DatedCost): DatedCost => ({
  cost,
  cc: createAmounts(cc),
  pc: createAmounts(pc),
});

const copyEntry = ({ sold, ...entry }: AssetCostBasis): AssetCostBasis => ({
  ...entry,
  ...copyCost(entry),
  ...(sold && { sold: { cost: copyCost(sold.cost), proceeds: copyCost(sold.proceeds) } }),
});

function copyCosts(entries: Costs['entries']): Costs['entries'] {
  const copy = Object.create(null) as Costs['entries'];
  for (const [id, entry] of Object.entries(entries)) copy[id] = copyEntry(entry);
  return copy;
}

/** Adds a share of another sum to `sum`. A negative share is subtracted. */
function addShare(sum: DatedCost, added: DatedCost, share: number): void {
  sum.cost += added.cost * share;
  for (const key of ['cc', 'pc'] as const)
    for (const currency in added[key])
      sum[key][currency] = (sum[key][currency] ?? 0) + (added[key][currency] ?? 0) * share;
}

/**
 * The cost calculation saves its state at these distances from the end of the ledger, in ledger steps. After a change
 * of operations, it can continue from a saved state instead of starting again. The distances are shorter near the end,
 * because mostly recent days change.
 */
const CHECKPOINT_DISTANCES = [2048, 1024, 256, 64, 16, 4] as const;

/**
 * Goes through the history and tracks the cost of every asset. After a change of operations it continues from a saved
 * checkpoint if possible. With `member`, only the operations of this member of a combined portfolio count.
 */
class CostReplay implements Costs {
  entries: Costs['entries'] = Object.create(null);
  sales = new Map<string, AssetSaleResult>();
  private checkpoints: CostCheckpoint[] = [];
  /**
   * The diary index that only this calculation uses. It records lookups of assets and prices that found nothing. If
   * such an asset or price is added later, saved intermediate results may no longer be valid.
   */
  private readonly index: DiaryIndex;
  private readonly manualPricesKey: string;
  private rates: { day: Day | null; list: [code: string, rate: number | null][] } = { day: null, list: [] };

  /** `pendingManualPrices`: average prices that the user set and that haven't been applied yet, the earliest first. */
  constructor(
    private readonly computed: ComputedDiary,
    private pendingManualPrices: ManualPrice[],
    private readonly member?: string,
  ) {
    this.index = new DiaryIndex(computed.doc, computed.index);
    this.manualPricesKey = JSON.stringify(pendingManualPrices);
  }

  private getEntry(id: string): AssetCostBasis {
    return (this.entries[id] ??= { ...createNoCost(), q: 0, since: null, own: false });
  }

  /**
   * Adds dollars that were paid or received on a day to a sum, in dollars and in the other currencies. The amount is
   * converted at the operation's own exchange rate, or at the day's rate if the operation has none. If neither rate is
   * known, the dollars are added to `pc`, the part that isn't converted.
   */
  private addCost(sum: DatedCost, dollars: number, day: Day, operationRates?: Readonly<Amounts> | null): void {
    sum.cost += dollars;
    for (const [currency, ofDay] of this.getRatesOn(day)) {
      const rate = operationRates?.[currency] ?? ofDay;
      if (rate && rate > 0) sum.cc[currency] = (sum.cc[currency] ?? 0) + dollars * rate;
      else sum.pc[currency] = (sum.pc[currency] ?? 0) + dollars;
    }
  }

  /**
   * The exchange rates of a day, by currency. They are cached, because consecutive calls are mostly for the same day.
   */
  private getRatesOn(day: Day): CostReplay['rates']['list'] {
    if (this.rates.day !== day) {
      const view = getExchangeRatesOnDay(this.computed, day) ?? findViewCoveringDay(this.computed, day);
      this.rates = {
        day,
        list: this.computed.currencyCodes.map((currency) => [currency, getDayExchangeRate(view, currency, true)]),
      };
    }
    return this.rates.list;
  }

  private addUnits(
    id: string,
    units: number,
    price: number,
    day: Day,
    operationRates?: Readonly<Amounts> | null,
  ): void {
    const entry = this.getEntry(id);
    const unitCost = this.index.isCash(id) ? 1 : Math.max(0, price || 0);
    this.addCost(entry, units * unitCost, day, operationRates);
    entry.q += units;
    entry.since ??= day;
  }

  /**
   * Removes units together with their part of the cost. If `withCost` is false, as for lost units, the remaining units
   * keep the whole cost. If none remain, the cost is lost, too.
   */
  private removeUnits(id: string, units: number, withCost: boolean): void {
    const entry = this.getEntry(id);
    if (withCost) addShare(entry, entry, entry.q > UNIT_EPSILON ? -Math.min(1, units / entry.q) : -1);
    entry.q = changeUnits(entry.q, -units);
    if (entry.q > SOLD_OUT_UNITS) return;
    if (!withCost) addShare((entry.sold ??= createNoSales()).cost, entry, 1);
    Object.assign(entry, createNoCost(), { q: 0, since: null });
  }

  /**
   * Applies the average prices that the user set before the given moment. A price has no effect if the asset wasn't
   * held at that time.
   */
  private applyManualPrices(day: Day, t: EpochMilliseconds): void {
    for (
      let next = this.pendingManualPrices[0];
      next && (next.d < day || (next.d === day && next.t <= t));
      next = this.pendingManualPrices[0]
    ) {
      this.pendingManualPrices.shift();
      const entry = this.entries[next.id];
      if (!entry || entry.q <= UNIT_EPSILON) continue;
      const currency = getCountableCurrency(this.index, next.id) ?? '';
      const costInItself = entry.cc[currency];
      const paid = entry.q * next.avg;
      // The price tells how many dollars were paid, and not when. So the purchases keep the exchange rates of their
      // days. But who enters another price for a share that is quoted in rubles has paid rubles, and has converted them
      // into dollars at the rate of the day on which the price was entered.
      const isConverted =
        this.index.getForeignQuoteCurrency(next.id) !== null && Math.abs(paid - entry.cost) > entry.cost * 1e-4;
      if (entry.cost > 0 && !isConverted) addShare(entry, entry, paid / entry.cost - 1);
      else this.addCost(Object.assign(entry, createNoCost()), paid, next.d);
      // One bitcoin has cost one bitcoin, however many dollars that was.
      if (costInItself) entry.cc[currency] = costInItself;
      entry.own = true;
      entry.since ??= next.d;
    }
  }

  /**
   * Adds the costs from imported reports, which contain holdings and prices but no operations. An increase since the
   * previous report counts as a purchase at the report's price.
   */
  private replayReports(): void {
    const { index } = this;
    const { doc } = this.computed;
    let before: Record<string, { q?: number }> = {};
    for (const { d, src, assets } of doc.days) {
      if (!assets || !isImportedDay({ src }) || d > (doc.baseline?.d ?? '')) continue;
      this.applyManualPrices(d, -Infinity);
      for (const id of new Set([...Object.keys(before), ...Object.keys(assets)])) {
        const change = (Number(assets[id]?.q) || 0) - (Number(before[id]?.q) || 0);
        if (change > 0) {
          const [price, money] = [
            Number(assets[id]?.p) || index.getDefaultPrice(id, d),
            index.getNonDollarFiatCurrency(id),
          ];
          this.addUnits(id, change, price, d, money && price > 0 ? { [money]: 1 / price } : null);
        } else if (change < 0) this.removeUnits(id, -change, true);
      }
      before = assets;
    }
  }

  private getUnitCost(entry: LedgerEntry, id: string, units: number): number {
    const { op } = entry;
    return UNIT_COST_RULES[op.type]?.(op, id, units) ?? getPriceInOperation(this.index, entry, id);
  }

  private recordSale(op: Operation, units: number): void {
    const { q, cost } = this.getEntry(op.asset ?? '');
    // If two operations have the same id, the later one counts. Earlier checkpoints are useless then, because they
    // identify the sales by their number.
    if (this.sales.has(op.id)) this.checkpoints = [];
    this.sales.set(op.id, calculateSaleResult(op, units, q > UNIT_EPSILON ? cost / q : null));
  }

  /** Adds a sale or conversion to the result of the asset's position. */
  private addToResult(entry: LedgerEntry, units: number): void {
    const { op } = entry;
    const held = this.getEntry(op.asset ?? '');
    if (held.q <= UNIT_EPSILON) return;
    const sold = (held.sold ??= createNoSales());
    const proceeds =
      op.type === 'sell' ? calculateTradeTotal(op) : units * getPriceInOperation(this.index, entry, op.asset ?? '');
    addShare(sold.cost, held, units / held.q);
    this.addCost(sold.proceeds, proceeds, op.d, getImpliedExchangeRates(this.index, entry));
  }

  applyEntry(entry: LedgerEntry): void {
    const { op, moves } = entry;
    this.applyManualPrices(op.d, getSortKeyWithinDay(op));
    forEachNetUnitChange(moves, (id, change) => {
      if (change > UNIT_EPSILON) {
        // The exchange rates belong to the cost, too: one deposited bitcoin has cost one bitcoin.
        const paid = op.type === 'deposit' && op.cost ? { ...entry, op: { ...op, price: op.cost } } : entry;
        const unitCost = this.getUnitCost(paid, id, change);
        const rates = getExchangeRatesOfCost(this.index, paid, change * unitCost);
        this.addUnits(id, change, unitCost, op.d, rates);
      } else if (change < -UNIT_EPSILON) {
        if (op.type === 'sell' && id === op.asset) this.recordSale(op, -change);
        if ((op.type === 'sell' || op.type === 'transfer') && id === op.asset) this.addToResult(entry, -change);
        const lost = id === op.asset && (isLossOperation(op) || (op.type === 'adjust' && !op.asFlow));
        this.removeUnits(id, -change, !lost);
      }
    });
  }

  /**
   * Continues from the latest checkpoint that is still valid after the last change of the operations. Returns how many
   * steps are done already.
   */
  private resumeFromCheckpoint(): number {
    const { previousFigures: previous, doc, ledger } = this.computed;
    const earlier = previous?.memo.get(getMemoKey(this.member));
    if (!previous || !(earlier instanceof CostReplay) || earlier.manualPricesKey !== this.manualPricesKey) return 0;
    if (doc.assets.some(({ id }) => earlier.index.missingAssetIds.has(id))) return 0;
    const since = previous.since < earlier.index.firstUnpricedDay ? previous.since : earlier.index.firstUnpricedDay;
    const stay = countEntriesBefore(ledger.steps, since);
    this.checkpoints = earlier.checkpoints.filter(({ steps }) => steps <= stay);
    const checkpoint = this.checkpoints.at(-1);
    if (!checkpoint) return 0;
    this.entries = copyCosts(checkpoint.entries);
    this.pendingManualPrices = this.pendingManualPrices.slice(this.pendingManualPrices.length - checkpoint.ownPrices);
    this.sales = new Map([...earlier.sales].slice(0, checkpoint.sales));
    for (const id of earlier.index.missingAssetIds) this.index.missingAssetIds.add(id);
    return checkpoint.steps;
  }

  private saveCheckpoint(steps: number): void {
    const { entries, pendingManualPrices: ownPrices, sales } = this;
    this.checkpoints.push({ steps, entries: copyCosts(entries), ownPrices: ownPrices.length, sales: sales.size });
  }

  run(): Costs {
    const { steps } = this.computed.ledger;
    let done = this.resumeFromCheckpoint();
    if (done === 0) this.replayReports();
    for (const { entries } of steps.slice(done)) {
      for (const entry of entries) if (!this.member || entry.op.pf === this.member) this.applyEntry(entry);
      done++;
      if (CHECKPOINT_DISTANCES.some((before) => steps.length - done === before)) this.saveCheckpoint(done);
    }
    this.applyManualPrices('~', 0);
    return this;
  }
}

const getMemoKey = (member = ''): string => `costs${member}`;

function replayCosts(computed: ComputedDiary, member?: string): Costs {
  return getOrCompute(computed, getMemoKey(member), () =>
    new CostReplay(computed, listManualPrices(computed.doc, member), member).run(),
  );
}

function sumCosts(costsOfMembers: readonly Costs[]): Costs {
  const entries = Object.create(null) as Costs['entries'];
  for (const [id, { q, since, own, sold, ...cost }] of costsOfMembers.flatMap((one) => Object.entries(one.entries))) {
    const sum = (entries[id] ??= { ...createNoCost(), q: 0, since, own: false });
    addShare(sum, cost, 1);
    sum.q += q;
    sum.own ||= own;
    if (since && !(sum.since && sum.since < since)) sum.since = since;
    if (!sold) continue;
    sum.sold ??= createNoSales();
    addShare(sum.sold.cost, sold.cost, 1);
    addShare(sum.sold.proceeds, sold.proceeds, 1);
  }
  return { entries, sales: new Map(costsOfMembers.flatMap(({ sales }) => [...sales])) };
}

/**
 * The costs of a combined portfolio are those of its members, so that a gain or loss is the same in both. The members'
 * costs can't be told apart if the holdings come from imported reports.
 */
function getCosts(computed: ComputedDiary): Costs {
  const { sum, baseline } = computed.doc;
  if (!sum || baseline) return replayCosts(computed);
  return getOrCompute(computed, 'costs of all members', () =>
    sumCosts(sum.members.map((member) => replayCosts(computed, member))),
  );
}

/** The cost basis of every asset that ever had units, by asset id. */
export function getCostBasis(computed: ComputedDiary): Record<string, AssetCostBasis> {
  return getCosts(computed).entries;
}

/**
 * Returns the result of a sale, or null if the operation isn't a sale. Also returns null for sales up to the day of the
 * baseline (the stored holdings from which the ledger starts), because the ledger contains only later operations.
 */
export function findSaleResult(computed: ComputedDiary, operationId: string): AssetSaleResult | null {
  return getCosts(computed).sales.get(operationId) ?? null;
}

/** The average cost of one held unit in dollars. Null if no units are held or if they cost nothing. */
export function getAveragePrice(entry: AssetCostBasis | undefined): number | null {
  return entry && entry.q > UNIT_EPSILON && entry.cost > 0 ? entry.cost / entry.q : null;
}

/** The average cost of one held unit of an asset, see `getAveragePrice`. */
export function getAverageUnitCost(computed: ComputedDiary, assetId: string): number | null {
  return getAveragePrice(getCostBasis(computed)[assetId]);
}

/**
 * The average price that an operation's asset would have after the operation, if the operation were the latest one.
 * Null if no units would be held or if they cost nothing.
 */
export function calculateAveragePriceAfterOperation(computed: ComputedDiary, op: DraftOperation): number | null {
  const assetId = op.asset ?? '';
  const ledger = new CostReplay(computed, []);
  const known = getCostBasis(computed)[assetId];
  if (known) ledger.entries[assetId] = copyEntry(known);
  ledger.applyEntry(simulateOperation(computed, op));
  return getAveragePrice(ledger.entries[assetId]);
}

/** Stores an average price that the user set. It applies from now on. Without a price, the stored one is deleted. */
export function setManualAveragePrice(
  computed: ComputedDiary,
  assetId: string,
  averagePriceInDollars: number | null | undefined,
  now: EpochMilliseconds,
): void {
  const asset = computed.index.findAsset(assetId);
  if (!asset) return;
  if (averagePriceInDollars && averagePriceInDollars > 0)
    asset.entry = { avg: averagePriceInDollars, d: formatIsoDay(new Date(now)), t: now };
  else delete asset.entry;
  computed.memo.delete(getMemoKey());
}
