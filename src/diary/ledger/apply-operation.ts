import {
  UNIT_EPSILON,
  getCategoryValue,
  createMoveIntoOrOutOfPortfolio,
  sumMovedUnits,
  applyMoveToLedgerState,
  changeUnits,
  MONEY_EPSILON,
  createMovesOutOfPortfolio,
  createMovesForUnitChange,
  getNetUnitChange,
  getUnitsInCategory,
  createMovesBetweenCategories,
} from './allocation';
import { createAmounts } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import { getSortKeyWithinDay } from '../document/moments';
import type { CategoryRoles } from '../document/category-roles';
import { getOperationPrice, chooseTradeCategory } from './operations';
import {
  toNonNegativeNumber,
  calculateTradeTotal,
  calculateTradeUnitsAfterFee,
  chooseUnitPriceInDollars,
} from './trade-totals';
import type {
  Amounts,
  LedgerEntry,
  LedgerState,
  HoldingMove,
  Operation,
  OperationMoves,
  OperationType,
} from '../types';

const toNumber = (value: unknown): number => Number(value) || 0;

/** An operation while it is being applied to a ledger state. Each move changes the state at once and is recorded. */
class OperationRun {
  readonly moves: HoldingMove[] = [];
  readonly index: DiaryIndex;
  readonly roles: CategoryRoles;
  readonly op: Operation;
  readonly state: LedgerState;
  readonly asset: string;
  readonly qty: number;
  readonly price: number;

  constructor(index: DiaryIndex, op: Operation, state: LedgerState) {
    this.index = index;
    this.roles = index.getRolesAt({ d: op.d, t: getSortKeyWithinDay(op) });
    this.op = op;
    this.state = state;
    this.asset = op.asset ?? '';
    this.qty = toNumber(op.qty);
    this.price = toNumber(op.price);
  }

  priceOf(id: string): number {
    return getOperationPrice(this.index, this.op, id);
  }

  resolvePrice(price: unknown, id: string): number {
    return chooseUnitPriceInDollars(price, this.index.isStable(id), () => this.priceOf(id));
  }

  calculateValue(units: Amounts | undefined): number {
    return units ? getCategoryValue({ a: units }, (id) => this.priceOf(id)) : 0;
  }

  getUnits(cat: string, id: string): number {
    return getUnitsInCategory(this.state.alloc, cat, id);
  }

  move(move: HoldingMove): void {
    if (!move.units || !move.id) return;
    applyMoveToLedgerState(this.state, move);
    this.moves.push(move);
  }

  /**
   * Adds units of the operation's asset to a category, or takes them out if `units` is negative. Without a category,
   * the asset's own is used. If the category has too few units, others provide the rest.
   */
  moveUnits(cat: string | undefined, units: number): void {
    const left = this.op.api === 'adjust' && !cat ? this.settleDebts(units) : units;
    for (const move of createMovesForUnitChange(this.roles, this.state.alloc, this.asset, left, cat)) this.move(move);
  }

  /**
   * Adds units that a linked account had received without a record, such as interest, first to the categories that owe
   * some, because the account could only sell what it had. Returns how many units are left.
   */
  private settleDebts(units: number): number {
    let left = units;
    for (const cat of Object.keys(this.state.alloc)) {
      const settled = Math.min(left, -this.getUnits(cat, this.asset));
      if (settled <= UNIT_EPSILON) continue;
      this.changeCategoryUnits(cat, this.asset, settled);
      left = changeUnits(left, -settled);
    }
    return left;
  }

  /** Moves units in or out of exactly this category, which may become negative. */
  changeCategoryUnits(cat: string, id: string, units: number): void {
    if (units) this.move(createMoveIntoOrOutOfPortfolio(cat, id, units));
  }

  chooseSellingCategory(): string {
    return this.op.cat || chooseTradeCategory(this.roles, this.state.alloc, this.asset, this.qty, true);
  }

  /**
   * Pays dollars from the cash fund's stablecoins, USDT first. What is missing becomes a debt in USDT. A negative
   * amount is added to the cash fund in USDT.
   */
  payFromFund(dollars: number): void {
    const left = dollars > 0 ? this.takeStablecoinsFromFund(dollars, 'USDT') : dollars;
    if (Math.abs(left) > UNIT_EPSILON) this.changeCategoryUnits(this.roles.fund, 'USDT', -left);
  }

  /**
   * Takes dollars from the cash fund: first in units of the asset `first`, then in the fund's other stablecoins. The
   * asset `bought` isn't used, because it was just bought with this money. Returns how many dollars are still missing.
   */
  private takeStablecoinsFromFund(dollars: number, first: string, bought: string | null = null): number {
    let left = this.takeAssetFromFund(dollars, first);
    if (left <= UNIT_EPSILON) return left;
    for (const id of Object.keys(this.state.alloc[this.roles.fund]?.a ?? {})) {
      if (id !== first && id !== bought && this.index.isStable(id)) left = this.takeAssetFromFund(left, id);
    }
    return left;
  }

  private takeAssetFromFund(dollars: number, id: string): number {
    const { fund } = this.roles;
    const held = this.getUnits(fund, id);
    if (dollars <= UNIT_EPSILON || held <= 0) return dollars;
    const price = this.getUnitPrice(id);
    const given = price > 0 ? Math.min(held, dollars / price) : 0;
    this.changeCategoryUnits(fund, id, -given);
    return changeUnits(dollars, -given * price);
  }

  private getUnitPrice(id: string): number {
    return this.priceOf(id) || (this.index.isStable(id) ? 1 : 0);
  }

  /**
   * Pays for a purchase from the category `cat`, then from the cash fund; `cat` owes the rest. If the operation names
   * no category (`named` is false), the other categories pay as well, and the cash fund owes the rest. The other
   * categories also pay for the purchases of a linked account, which had the money wherever the user has moved it in
   * the diary.
   */
  payForPurchase(cat: string, id: string, units: number, named: boolean): void {
    const { fund } = this.roles;
    const own = Math.min(Math.max(0, this.getUnits(cat, id)), units);
    this.changeCategoryUnits(cat, id, -own);
    let left = changeUnits(units, -own);
    // The cash fund's stablecoins may replace another stablecoin, but not a coin that some category still has.
    if (!named && !this.index.isStable(id)) left = this.takeFromAnyCategory(cat, id, left);
    const price = left > UNIT_EPSILON && (cat !== fund || !named) ? this.getUnitPrice(id) : 0;
    if (price > 0) left = this.takeStablecoinsFromFund(left * price, id, cat === fund ? this.asset : null) / price;
    if (!named || this.op.api) left = this.takeFromAnyCategory(cat, id, left);
    if (left > UNIT_EPSILON) this.changeCategoryUnits(named ? cat : fund, id, -left);
  }

  /** Takes units from the category `first`, then from the others. Returns how many units are still missing. */
  private takeFromAnyCategory(first: string, id: string, units: number): number {
    if (units <= UNIT_EPSILON) return units;
    const moves = createMovesOutOfPortfolio(this.roles, this.state.alloc, id, units, first);
    for (const move of moves) this.move(move);
    return changeUnits(units, -sumMovedUnits(moves));
  }

  /**
   * Converts a trade's total to units of the asset in which the trade is settled. Null if the money comes from outside
   * the portfolio or goes there, or if the asset's price is unknown.
   */
  calculatePaidUnits(dollars: number): number | null {
    const { fund, fundPrice } = this.op;
    if (!fund || fund === 'ext') return null;
    const price = this.resolvePrice(fundPrice, fund);
    // Without a price the number of units is unknown, so the money counts as brought in or taken out.
    return price > 0 ? dollars / price : null;
  }
}

function buy(run: OperationRun): number {
  const { op, roles, state } = run;
  const cat = op.cat || chooseTradeCategory(roles, state.alloc, run.asset, run.qty, false);
  run.moveUnits(cat, calculateTradeUnitsAfterFee(op));
  const cost = calculateTradeTotal(op);
  const paid = run.calculatePaidUnits(cost);
  if (paid === null) return cost;
  run.payForPurchase(op.payCat || cat, op.fund ?? '', paid, Boolean(op.cat || op.payCat));
  return 0;
}

function sell(run: OperationRun): number {
  const { op } = run;
  const cat = run.chooseSellingCategory();
  run.moveUnits(cat, -calculateTradeUnitsAfterFee(op));
  const proceeds = calculateTradeTotal(op);
  const received = run.calculatePaidUnits(proceeds);
  if (received === null) return -proceeds;
  run.changeCategoryUnits(op.payCat || cat, op.fund ?? '', received);
  return 0;
}

function deposit(run: OperationRun): number {
  if (!run.asset) return 0;
  run.moveUnits(run.op.cat, run.qty);
  return run.qty * run.resolvePrice(run.price, run.asset);
}

function withdraw(run: OperationRun): number {
  if (!run.asset) return 0;
  run.moveUnits(run.op.cat, -run.qty);
  return -run.qty * run.resolvePrice(run.price, run.asset);
}

function transfer(run: OperationRun): number {
  const { op, qty } = run;
  const cat = run.chooseSellingCategory();
  run.moveUnits(cat, -qty);
  const typed = op.toQty != null && String(op.toQty) !== '';
  // In the portfolio of a linked account each coin has a category of its own, so the received units go to `toCat`.
  run.changeCategoryUnits((op.api && op.toCat) || cat, op.toAsset ?? '', typed ? toNumber(op.toQty) : qty);
  return 0;
}

function income(run: OperationRun): number {
  run.moveUnits(run.op.cat, run.qty);
  return 0;
}

function loss(run: OperationRun): number {
  run.moveUnits(run.chooseSellingCategory(), -run.qty);
  return 0;
}

/**
 * Applies a share split: multiplies the asset's units in every category. Unlike a fixed quantity, a factor remains
 * right when an older purchase is entered later.
 */
function split(run: OperationRun, times: number): number {
  const { asset, state } = run;
  for (const cat of Object.keys(state.alloc))
    run.changeCategoryUnits(cat, asset, run.getUnits(cat, asset) * (times - 1));
  return 0;
}

function adjust(run: OperationRun): number {
  const { op, asset, state } = run;
  if (!asset) return 0;
  if (toNonNegativeNumber(op.times)) return split(run, toNonNegativeNumber(op.times));
  const held = op.cat ? run.getUnits(op.cat, asset) : (state.q[asset] ?? 0);
  const difference = toNumber(op.value) - held;
  run.moveUnits(op.cat, difference);
  return op.asFlow ? difference * (toNonNegativeNumber(op.price) || run.priceOf(asset)) : 0;
}

/**
 * Returns how much of a change of a category's value is money from outside the portfolio. `giver` tells where the
 * change comes from: the category's own result ("income"), outside ("ext"), or the cash fund ("fund"), which then pays
 * for it. The cash fund can't pay for its own change, so that money counts as coming from outside.
 */
function settleValueChange(run: OperationRun, cat: string, dollars: number, giver: 'income' | 'ext' | 'fund'): number {
  if (Math.abs(dollars) < MONEY_EPSILON || giver === 'income') return 0;
  if (giver === 'ext' || cat === run.roles.fund) return dollars;
  run.payFromFund(dollars);
  return 0;
}

function valuation(run: OperationRun): number {
  const { op, state } = run;
  if (!op.cat) return 0;
  const difference = toNumber(op.value) - run.calculateValue(state.alloc[op.cat]?.a);
  if (Math.abs(difference) < MONEY_EPSILON) return 0;
  run.changeCategoryUnits(op.cat, op.stable || 'USDT', difference / (toNonNegativeNumber(op.stablePrice) || 1));
  return settleValueChange(run, op.cat, difference, op.income ? 'income' : 'fund');
}

/**
 * The units that a category must hold after its composition was set. If the operation has `keepValue`, USDT is added or
 * taken away so that the category's value stays the same.
 */
function resolveComposition(run: OperationRun, old: Amounts): Amounts {
  const { changed, parts: entered = {}, keepValue } = run.op;
  const parts = createAmounts();
  for (const [id, units] of Object.entries(changed ? { ...old, ...changed } : entered))
    if (toNumber(units)) parts[id] = toNumber(units);
  const missing = keepValue ? run.calculateValue(old) - run.calculateValue(parts) : 0;
  if (Math.abs(missing) > MONEY_EPSILON) parts['USDT'] = (parts['USDT'] ?? 0) + missing;
  return parts;
}

function compose(run: OperationRun): number {
  const { op, state } = run;
  if (!op.cat) return 0;
  const old = createAmounts(state.alloc[op.cat]?.a);
  const parts = resolveComposition(run, old);
  let added = 0;
  for (const id of new Set([...Object.keys(old), ...Object.keys(parts)])) {
    const change = (parts[id] ?? 0) - (old[id] ?? 0);
    if (Math.abs(change) < UNIT_EPSILON) continue;
    run.changeCategoryUnits(op.cat, id, change);
    added += change * run.priceOf(id);
  }
  return settleValueChange(run, op.cat, added, op.source ?? 'fund');
}

function realloc(run: OperationRun): number {
  const { op, asset, index, state } = run;
  const { fromCat: from, toCat: to } = op;
  if (!from || !to || from === to) return 0;
  if (op.rest) {
    for (const [id, units] of Object.entries(state.alloc[from]?.a ?? {})) {
      run.move(units > 0 ? { id, units, from, to } : { id, units: -units, from: to, to: from });
    }
  } else if (asset) {
    const units = Math.max(0, Math.min(run.qty, run.getUnits(from, asset)));
    run.move({ id: asset, units, from, to });
  } else {
    for (const move of createMovesBetweenCategories(index, state.alloc, from, to, toNumber(op.value), (id) =>
      run.priceOf(id),
    ))
      run.move(move);
  }
  return 0;
}

type Effect = (run: OperationRun) => number;

/**
 * The effect of each operation type. The functions change the ledger state and return the dollars that came from
 * outside, or a negative amount if money was taken out. An unknown operation type has no effect.
 */
const EFFECTS = new Map<string, Effect>(
  Object.entries({
    buy,
    sell,
    deposit,
    withdraw,
    transfer,
    realloc,
    income,
    loss,
    valuation,
    compose,
    adjust,
    note: () => 0,
  } satisfies Record<OperationType, Effect>),
);

/**
 * Returns how much money, in dollars, a member portfolio's operation brings into a combined portfolio. The result is
 * negative if money is taken out. A deposit, withdrawal or correction without a price is valued at the combined
 * portfolio's price, because the member may have another price or none.
 */
function calculateCombinedFlow(index: DiaryIndex, op: Operation, { flow, moves }: OperationMoves): number {
  const { type, asset = '', price, asFlow } = op;
  const isCounted = type === 'deposit' || type === 'withdraw' || (type === 'adjust' && asFlow);
  if (!isCounted || toNonNegativeNumber(price) || index.isStable(asset)) return flow;
  return getNetUnitChange(moves, asset) * getOperationPrice(index, op, asset) || flow;
}

/**
 * Applies an operation to `state`, which is changed in place, and returns the ledger entry. The entry's `flow` is the
 * money brought in from outside, or negative if money was taken out.
 */
export function applyOperation(index: DiaryIndex, op: Operation, state: LedgerState): LedgerEntry {
  if (op.did) {
    for (const move of op.did.moves) applyMoveToLedgerState(state, move);
    return { op, flow: calculateCombinedFlow(index, op, op.did), moves: op.did.moves };
  }
  const run = new OperationRun(index, op, state);
  const flow = EFFECTS.get(op.type)?.(run) || 0;
  // A copied array takes only the memory that it needs, and the ledger stores thousands of them.
  return { op, flow, moves: run.moves.slice() };
}
