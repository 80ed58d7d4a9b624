import { DUST, catValue, entering, moveUnits, NO_MONEY, throughCategory, unitsIn, valueMoves } from './allocation';
import { amounts } from './book';
import type { DocIndex } from './doc-index';
import type { Allocation, Amounts, LedgerState, Move, Op, OpType } from './types';

export const OP_TYPES: Record<OpType, string> = {
  buy: 'Покупка',
  sell: 'Продажа',
  deposit: 'Пополнение',
  withdraw: 'Вывод',
  transfer: 'Конвертация',
  realloc: 'Перераспределение',
  income: 'Доход',
  loss: 'Убыток',
  valuation: 'Оценка',
  compose: 'Состав',
  adjust: 'Корректировка',
  note: 'Заметка',
};

const number = (value: unknown): number => Number(value) || 0;
const positive = (value: unknown): number => Math.max(0, number(value));

/** The fee in units of the asset and in dollars. */
export function feeSplit(op: Op): { a: number; q: number } {
  const fee = number(op.fee);
  return op.feeIn === 'asset' ? { a: fee, q: 0 } : { a: 0, q: fee };
}

export function feeUsd(op: Op): number {
  const fee = feeSplit(op);
  return fee.q + fee.a * number(op.price);
}

/** The dollar price that an operation uses for an asset; 0 when nobody knows one. */
export function opPrice(index: DocIndex, op: Op, id: string): number {
  const fixed = positive(op.prices?.[id]);
  if (fixed) return fixed;
  if (index.isCash(id)) return 1;
  return (id === op.asset && positive(op.price)) || index.priceFor(id, op.d);
}

/** A price that was left out is a dollar only for what is worth one. */
function priceOr(given: unknown, index: DocIndex, op: Op, id: string): number {
  return positive(given) || (index.isStable(id) ? 1 : opPrice(index, op, id));
}

/** The category in which a trade happens that names none. */
export function tradeCat(index: DocIndex, alloc: Allocation, id: string, units: number, sell: boolean): string {
  const home = index.home(id);
  let most = unitsIn(alloc, home, id);
  if (!sell || (most > DUST && most >= units - 1e-9)) return home;
  let best = home;
  for (const cat in alloc) {
    const held = unitsIn(alloc, cat, id);
    if (held <= most + DUST) continue;
    best = cat;
    most = held;
  }
  return best;
}

/** An operation at work on a state: what it moves is done at once and kept. */
class Work {
  readonly moves: Move[] = [];
  readonly asset: string;
  readonly qty: number;
  readonly price: number;

  constructor(readonly index: DocIndex, readonly op: Op, readonly state: LedgerState) {
    this.asset = op.asset ?? '';
    this.qty = number(op.qty);
    this.price = number(op.price);
  }

  readonly priceOf = (id: string): number => opPrice(this.index, this.op, id);

  holds(cat: string, id: string): number {
    return unitsIn(this.state.alloc, cat, id);
  }

  move(...moves: Move[]): void {
    for (const move of moves) {
      if (!move.units || !move.id) continue;
      moveUnits(this.state, move);
      this.moves.push(move);
    }
  }

  /** Units in or out through a category: what it lacks comes from others. */
  through(cat: string | undefined, units: number): void {
    this.move(...throughCategory(this.index, this.state.alloc, this.asset, units, cat));
  }

  /** Units in or out of exactly this category, which may go below zero. */
  exactly(cat: string, id: string, units: number): void {
    this.move(entering(cat, id, units));
  }

  sellingCat(): string {
    return this.op.cat || tradeCat(this.index, this.state.alloc, this.asset, this.qty, true);
  }

  /** The fund gives dollars in its stablecoins, USDT first and last; it receives them in USDT. */
  fundPays(dollars: number): void {
    const { fund } = this.index;
    if (dollars < 0) return this.exactly(fund, 'USDT', -dollars);
    const left = this.fundGives(dollars, ['USDT', ...this.stablesOfFund()]);
    if (left > DUST) this.exactly(fund, 'USDT', -left);
  }

  /** The fund gives as much of these assets as it takes and holds; the answer is what is still missing, in dollars. */
  private fundGives(dollars: number, ids: string[]): number {
    const { fund } = this.index;
    let left = dollars;
    for (const id of new Set(ids)) {
      if (left <= DUST) break;
      const price = priceOr(this.priceOf(id), this.index, this.op, id);
      const given = price > 0 ? Math.min(Math.max(0, this.holds(fund, id)), left / price) : 0;
      this.exactly(fund, id, -given);
      left -= given * price;
    }
    return left;
  }

  private stablesOfFund(): string[] {
    return Object.keys(this.state.alloc[this.index.fund]?.a ?? {}).filter(id => this.index.isStable(id));
  }

  /** A purchase is paid from a category, then from the fund; what both lack is owed by `debtor`. */
  payFrom(cat: string, id: string, units: number, debtor: string): void {
    const own = Math.min(Math.max(0, this.holds(cat, id)), units);
    this.exactly(cat, id, -own);
    let left = units - own;
    const price = priceOr(this.priceOf(id), this.index, this.op, id);
    if (left > DUST && cat !== this.index.fund && price > 0) {
      left = this.fundGives(left * price, [id, ...this.stablesOfFund()]) / price;
    }
    if (left > DUST) this.exactly(debtor, id, -left);
  }

  /** Units of the asset that a trade is paid with, for a sum in dollars; null when the money comes from outside. */
  paidUnits(dollars: number): number | null {
    const { fund, fundPrice } = this.op;
    if (!fund || fund === 'ext') return null;
    const price = priceOr(fundPrice, this.index, this.op, fund);
    // Nobody can tell how much of a worthless asset paid: the money counts as brought in.
    return price > 0 ? dollars / price : null;
  }
}

function buy(work: Work): number {
  const { op, index, state } = work;
  const fee = feeSplit(op);
  const cat = op.cat || tradeCat(index, state.alloc, work.asset, work.qty, false);
  work.through(cat, work.qty - fee.a);
  const cost = work.qty * work.price + fee.q;
  const paid = work.paidUnits(cost);
  if (paid === null) return cost;
  const payer = op.payCat || cat;
  work.payFrom(payer, op.fund ?? '', paid, op.cat || op.payCat ? payer : index.fund);
  return 0;
}

function sell(work: Work): number {
  const { op } = work;
  const fee = feeSplit(op);
  const cat = work.sellingCat();
  work.through(cat, -(work.qty + fee.a));
  const proceeds = work.qty * work.price - fee.q;
  const received = work.paidUnits(proceeds);
  if (received === null) return -proceeds;
  work.exactly(op.payCat || cat, op.fund ?? '', received);
  return 0;
}

/** Money brought in, or taken out when `sign` is −1. */
function bring(work: Work, sign: 1 | -1): number {
  if (!work.asset) return 0;
  work.through(work.op.cat, sign * work.qty);
  return sign * work.qty * priceOr(work.price, work.index, work.op, work.asset);
}

function transfer(work: Work): number {
  const { op, qty } = work;
  const cat = work.sellingCat();
  work.through(cat, -qty);
  const blank = op.toQty == null || String(op.toQty) === '';
  work.exactly(cat, op.toAsset ?? '', blank ? qty : number(op.toQty));
  return 0;
}

function adjust(work: Work): number {
  const { op, asset, state } = work;
  if (!asset) return 0;
  const held = op.cat ? work.holds(op.cat, asset) : state.q[asset] ?? 0;
  const difference = number(op.value) - held;
  work.through(op.cat, difference);
  return op.asFlow ? difference * (positive(op.price) || work.priceOf(asset)) : 0;
}

/** A category is worth more or less than its units tell. Who bears it: the category itself, the outside, or the fund. */
function settle(work: Work, cat: string, dollars: number, bearer: 'income' | 'ext' | 'fund'): number {
  if (Math.abs(dollars) < NO_MONEY || bearer === 'income') return 0;
  if (bearer === 'ext' || cat === work.index.fund) return dollars;
  work.fundPays(dollars);
  return 0;
}

function valuation(work: Work): number {
  const { op, state } = work;
  if (!op.cat) return 0;
  const difference = number(op.value) - catValue(state.alloc[op.cat], work.priceOf);
  if (Math.abs(difference) < NO_MONEY) return 0;
  work.exactly(op.cat, op.stable || 'USDT', difference / (positive(op.stablePrice) || 1));
  return settle(work, op.cat, difference, op.income ? 'income' : 'fund');
}

/** The units of a composition, with what keeps the category's worth in USDT. */
function composed(work: Work, old: Amounts): Amounts {
  const parts = amounts();
  for (const [id, units] of Object.entries(work.op.parts ?? {})) if (number(units)) parts[id] = number(units);
  const missing = catValue({ a: old }, work.priceOf) - catValue({ a: parts }, work.priceOf);
  if (work.op.keepValue && Math.abs(missing) > NO_MONEY) parts['USDT'] = (parts['USDT'] ?? 0) + missing;
  return parts;
}

function compose(work: Work): number {
  const { op, state } = work;
  if (!op.cat) return 0;
  const old = amounts(state.alloc[op.cat]?.a);
  const parts = composed(work, old);
  let added = 0;
  for (const id of new Set([...Object.keys(old), ...Object.keys(parts)])) {
    const change = (parts[id] ?? 0) - (old[id] ?? 0);
    if (Math.abs(change) < DUST) continue;
    work.exactly(op.cat, id, change);
    added += change * work.priceOf(id);
  }
  return settle(work, op.cat, added, op.source ?? 'fund');
}

function realloc(work: Work): number {
  const { op, asset, index, state } = work;
  const { fromCat: from, toCat: to } = op;
  if (!from || !to || from === to) return 0;
  if (asset) {
    const units = Math.max(0, Math.min(work.qty, work.holds(from, asset)));
    work.move({ id: asset, units, from, to });
  } else {
    work.move(...valueMoves(index, state.alloc, from, to, number(op.value), work.priceOf));
  }
  return 0;
}

/** Each type: changes the state, answers the dollars that came from outside. */
const EFFECTS = new Map<string, (work: Work) => number>([
  ['buy', buy],
  ['sell', sell],
  ['deposit', work => bring(work, 1)],
  ['withdraw', work => bring(work, -1)],
  ['transfer', transfer],
  ['realloc', realloc],
  ['income', work => { work.through(work.op.cat, work.qty); return 0; }],
  ['loss', work => { work.through(work.sellingCat(), -work.qty); return 0; }],
  ['valuation', valuation],
  ['compose', compose],
  ['adjust', adjust],
]);

/**
 * Applies an operation to a state, which it changes. The flow is the money brought in from outside, or taken out
 * when it is below zero; notes and unknown types do nothing.
 */
export function applyOp(index: DocIndex, op: Op, state: LedgerState): { flow: number; moves: Move[] } {
  const work = new Work(index, op, state);
  const flow = EFFECTS.get(op.type)?.(work) || 0;
  return { flow, moves: work.moves };
}
