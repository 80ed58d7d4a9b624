import {
  UNIT_EPSILON,
  catValue,
  createExternalMove,
  sumMovedUnits,
  applyMove,
  MONEY_EPSILON,
  createOutgoingMoves,
  createCategoryMoves,
  getUnitChange,
  getUnitsInCategory,
  createValueTransferMoves,
} from './allocation';
import { createAmounts } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import { getSortKeyWithinDay } from '../document/moments';
import type { CategoryRoles } from '../document/category-roles';
import { opPrice, tradeCat } from './operations';
import { toNonNegativeNumber, calculateTradeTotal, calculateTradeUnits, chooseUnitPrice } from './trade-totals';
import type {
  Amounts,
  LedgerEntry,
  LedgerState,
  HoldingMove,
  Operation,
  OperationMoves,
  OperationType,
} from '../types';

const number = (value: unknown): number => Number(value) || 0;

/** An operation while it is being applied to a ledger state. Each move changes the state at once and is recorded. */
class Work {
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
    this.qty = number(op.qty);
    this.price = number(op.price);
  }

  priceOf(id: string): number {
    return opPrice(this.index, this.op, id);
  }

  givenPrice(price: unknown, id: string): number {
    return chooseUnitPrice(price, this.index.isStable(id), () => this.priceOf(id));
  }

  worthOf(units: Amounts | undefined): number {
    return units ? catValue({ a: units }, (id) => this.priceOf(id)) : 0;
  }

  holds(cat: string, id: string): number {
    return getUnitsInCategory(this.state.alloc, cat, id);
  }

  move(move: HoldingMove): void {
    if (!move.units || !move.id) return;
    applyMove(this.state, move);
    this.moves.push(move);
  }

  /** Moves units in or out through a category. If the category has too few, others provide them. */
  through(cat: string | undefined, units: number): void {
    for (const move of createCategoryMoves(this.roles, this.state.alloc, this.asset, units, cat)) this.move(move);
  }

  /** Moves units in or out of exactly this category, which may become negative. */
  exactly(cat: string, id: string, units: number): void {
    if (units) this.move(createExternalMove(cat, id, units));
  }

  sellingCat(): string {
    return this.op.cat || tradeCat(this.roles, this.state.alloc, this.asset, this.qty, true);
  }

  /**
   * The cash fund pays dollars out of its stablecoins, USDT first, and owes the rest in USDT. It receives a negative
   * amount in USDT.
   */
  fundPays(dollars: number): void {
    const left = dollars > 0 ? this.fundGives(dollars, 'USDT') : dollars;
    if (Math.abs(left) > UNIT_EPSILON) this.exactly(this.roles.fund, 'USDT', -left);
  }

  /**
   * Takes dollars from the cash fund: first out of one asset, then out of its stablecoins except the one just bought.
   * Returns how many dollars are still missing.
   */
  private fundGives(dollars: number, first: string, bought: string | null = null): number {
    let left = this.fundGivesOne(dollars, first);
    if (left <= UNIT_EPSILON) return left;
    for (const id of Object.keys(this.state.alloc[this.roles.fund]?.a ?? {})) {
      if (id !== first && id !== bought && this.index.isStable(id)) left = this.fundGivesOne(left, id);
    }
    return left;
  }

  private fundGivesOne(dollars: number, id: string): number {
    const { fund } = this.roles;
    const held = this.holds(fund, id);
    if (dollars <= UNIT_EPSILON || held <= 0) return dollars;
    const price = this.unitPrice(id);
    const given = price > 0 ? Math.min(held, dollars / price) : 0;
    this.exactly(fund, id, -given);
    return dollars - given * price;
  }

  private unitPrice(id: string): number {
    return this.priceOf(id) || (this.index.isStable(id) ? 1 : 0);
  }

  /**
   * Pays for a purchase from its category, then from the cash fund; the category owes the rest. If the operation names
   * no category, the other categories pay as well, and the cash fund owes the rest.
   */
  payFrom(cat: string, id: string, units: number, named: boolean): void {
    const { fund } = this.roles;
    const own = Math.min(Math.max(0, this.holds(cat, id)), units);
    this.exactly(cat, id, -own);
    let left = units - own;
    // The cash fund's stablecoins may replace another stablecoin, but not a coin that some category still has.
    if (!named && !this.index.isStable(id)) left = this.takeAnywhere(cat, id, left);
    const price = left > UNIT_EPSILON && (cat !== fund || !named) ? this.unitPrice(id) : 0;
    if (price > 0) left = this.fundGives(left * price, id, cat === fund ? this.asset : null) / price;
    if (!named) left = this.takeAnywhere(cat, id, left);
    if (left > UNIT_EPSILON) this.exactly(named ? cat : fund, id, -left);
  }

  /** Takes units from any category. Returns how many units are still missing. */
  private takeAnywhere(first: string, id: string, units: number): number {
    if (units <= UNIT_EPSILON) return units;
    const moves = createOutgoingMoves(this.roles, this.state.alloc, id, units, first);
    for (const move of moves) this.move(move);
    return units - sumMovedUnits(moves);
  }

  /**
   * The units that pay for a trade or are received for it. Null if the money comes from outside the portfolio or goes
   * there.
   */
  paidUnits(dollars: number): number | null {
    const { fund, fundPrice } = this.op;
    if (!fund || fund === 'ext') return null;
    const price = this.givenPrice(fundPrice, fund);
    // Without a price the number of units is unknown, so the money counts as brought in or taken out.
    return price > 0 ? dollars / price : null;
  }
}

function buy(run: Work): number {
  const { op, roles, state } = run;
  const cat = op.cat || tradeCat(roles, state.alloc, run.asset, run.qty, false);
  run.through(cat, calculateTradeUnits(op));
  const cost = calculateTradeTotal(op);
  const paid = run.paidUnits(cost);
  if (paid === null) return cost;
  run.payFrom(op.payCat || cat, op.fund ?? '', paid, Boolean(op.cat || op.payCat));
  return 0;
}

function sell(run: Work): number {
  const { op } = run;
  const cat = run.sellingCat();
  run.through(cat, -calculateTradeUnits(op));
  const proceeds = calculateTradeTotal(op);
  const received = run.paidUnits(proceeds);
  if (received === null) return -proceeds;
  run.exactly(op.payCat || cat, op.fund ?? '', received);
  return 0;
}

function deposit(run: Work): number {
  if (!run.asset) return 0;
  run.through(run.op.cat, run.qty);
  return run.qty * run.givenPrice(run.price, run.asset);
}

function withdraw(run: Work): number {
  if (!run.asset) return 0;
  run.through(run.op.cat, -run.qty);
  return -run.qty * run.givenPrice(run.price, run.asset);
}

function transfer(run: Work): number {
  const { op, qty } = run;
  const cat = run.sellingCat();
  run.through(cat, -qty);
  const typed = op.toQty != null && String(op.toQty) !== '';
  // In the portfolio of a linked account each coin has a category of its own.
  run.exactly((op.api && op.toCat) || cat, op.toAsset ?? '', typed ? number(op.toQty) : qty);
  return 0;
}

function income(run: Work): number {
  run.through(run.op.cat, run.qty);
  return 0;
}

function loss(run: Work): number {
  run.through(run.sellingCat(), -run.qty);
  return 0;
}

/**
 * Multiplies the units of every category. Unlike a fixed quantity, this remains right when an older purchase is entered
 * later.
 */
function split(run: Work, times: number): number {
  const { asset, state } = run;
  for (const cat of Object.keys(state.alloc)) run.exactly(cat, asset, run.holds(cat, asset) * (times - 1));
  return 0;
}

function adjust(run: Work): number {
  const { op, asset, state } = run;
  if (!asset) return 0;
  if (toNonNegativeNumber(op.times)) return split(run, toNonNegativeNumber(op.times));
  const held = op.cat ? run.holds(op.cat, asset) : (state.q[asset] ?? 0);
  const difference = number(op.value) - held;
  run.through(op.cat, difference);
  return op.asFlow ? difference * (toNonNegativeNumber(op.price) || run.priceOf(asset)) : 0;
}

/**
 * Settles a change of a category's value, which is either its own result, money from outside, or paid by the cash fund.
 * Returns the money from outside.
 */
function settle(run: Work, cat: string, dollars: number, giver: 'income' | 'ext' | 'fund'): number {
  if (Math.abs(dollars) < MONEY_EPSILON || giver === 'income') return 0;
  if (giver === 'ext' || cat === run.roles.fund) return dollars;
  run.fundPays(dollars);
  return 0;
}

function valuation(run: Work): number {
  const { op, state } = run;
  if (!op.cat) return 0;
  const difference = number(op.value) - run.worthOf(state.alloc[op.cat]?.a);
  if (Math.abs(difference) < MONEY_EPSILON) return 0;
  run.exactly(op.cat, op.stable || 'USDT', difference / (toNonNegativeNumber(op.stablePrice) || 1));
  return settle(run, op.cat, difference, op.income ? 'income' : 'fund');
}

/** The units that the category is to hold. With `keepValue`, USDT makes up the difference in value. */
function composition(run: Work, old: Amounts): Amounts {
  const parts = createAmounts();
  for (const [id, units] of Object.entries(run.op.parts ?? {})) if (number(units)) parts[id] = number(units);
  const missing = run.op.keepValue ? run.worthOf(old) - run.worthOf(parts) : 0;
  if (Math.abs(missing) > MONEY_EPSILON) parts['USDT'] = (parts['USDT'] ?? 0) + missing;
  return parts;
}

function compose(run: Work): number {
  const { op, state } = run;
  if (!op.cat) return 0;
  const old = createAmounts(state.alloc[op.cat]?.a);
  const parts = composition(run, old);
  let added = 0;
  for (const id of new Set([...Object.keys(old), ...Object.keys(parts)])) {
    const change = (parts[id] ?? 0) - (old[id] ?? 0);
    if (Math.abs(change) < UNIT_EPSILON) continue;
    run.exactly(op.cat, id, change);
    added += change * run.priceOf(id);
  }
  return settle(run, op.cat, added, op.source ?? 'fund');
}

function realloc(run: Work): number {
  const { op, asset, index, state } = run;
  const { fromCat: from, toCat: to } = op;
  if (!from || !to || from === to) return 0;
  if (op.rest) {
    for (const [id, units] of Object.entries(state.alloc[from]?.a ?? {})) {
      run.move(units > 0 ? { id, units, from, to } : { id, units: -units, from: to, to: from });
    }
  } else if (asset) {
    const units = Math.max(0, Math.min(run.qty, run.holds(from, asset)));
    run.move({ id: asset, units, from, to });
  } else {
    for (const move of createValueTransferMoves(index, state.alloc, from, to, number(op.value), (id) =>
      run.priceOf(id),
    ))
      run.move(move);
  }
  return 0;
}

type Effect = (run: Work) => number;

/**
 * Each function changes the ledger state and returns the dollars that came from outside. An unknown operation type has
 * no effect.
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
 * The flow of an operation in a combined portfolio. If the operation has no price, it is valued at the combined
 * portfolio's own price, as the holdings are. The member may have another price or none.
 */
function flowInSum(index: DiaryIndex, op: Operation, { flow, moves }: OperationMoves): number {
  const { type, asset = '', price, asFlow } = op;
  const isCounted = type === 'deposit' || type === 'withdraw' || (type === 'adjust' && asFlow);
  if (!isCounted || toNonNegativeNumber(price) || index.isStable(asset)) return flow;
  return getUnitChange(moves, asset) * opPrice(index, op, asset) || flow;
}

/**
 * Applies an operation to a ledger state, which is changed. The resulting flow is the money brought in from outside, or
 * negative if money was taken out.
 */
export function applyOp(index: DiaryIndex, op: Operation, state: LedgerState): LedgerEntry {
  if (op.did) {
    for (const move of op.did.moves) applyMove(state, move);
    return { op, flow: flowInSum(index, op, op.did), moves: op.did.moves };
  }
  const run = new Work(index, op, state);
  const flow = EFFECTS.get(op.type)?.(run) || 0;
  // A copied array takes only the memory that it needs, and the ledger stores thousands of them.
  return { op, flow, moves: run.moves.slice() };
}
