/**
 * Two devices used the demo account before either heard of the other. Its cash, positions and orders are true only
 * together, so nothing is mixed: what happened on both since they agreed happens once more, each at its price and moment.
 */
import { deepCopy } from '../../foundation/helpers';
import { isRecord } from '../../foundation/type-guards';
import { fill, MAX_FILLS } from './fill';
import { getClosingSide, MAX_MOVES, applyDepositOrWithdrawal, openOrders, findOpenPosition } from './record';
import { repairPaperRecord } from './repair';
import { applyKnownSplits } from './splits';
import type { Fill, MoneyMove, Order, PaperRecord } from './types';

type Events = readonly { id: string; at: number }[];

const newestFirst = (a: { at: number }, b: { at: number }): number => b.at - a.at;
const orderIn = ({ orders }: PaperRecord, id: string): Order | undefined => orders.find((order) => order.id === id);

function isNew(events: Events = []): (event: { id: string }) => boolean {
  const known = new Set(events.map(({ id }) => id));
  return ({ id }) => !known.has(id);
}

/** Begun anew, it has another first deposit, and nothing from before has a place there. */
function isReset(before: PaperRecord, now: PaperRecord): boolean {
  return Boolean(before.funded) && (now.moves ?? []).filter(isNew(before.moves)).some(({ kind }) => kind === 'fund');
}

/** What a price alone had filled was dropped there, because a person had called it off. */
function isCleared(before: PaperRecord, now: PaperRecord): boolean {
  return now.fills.length < MAX_FILLS && before.fills.some(isNew(now.fills));
}

/** A closing order only closes. */
function hasWork(d: PaperRecord, { key, side, reduce, closing }: Order): boolean {
  const position = findOpenPosition(d, key);
  return !(reduce || closing) || (position !== null && side === getClosingSide(position));
}

class Joining {
  constructor(
    private readonly base: PaperRecord,
    /** Where it begins: what is in here happened already. */
    private readonly d: PaperRecord,
  ) {}

  /** A person has moved or called off an order that both knew, or closed its position. */
  private isTouched(now: PaperRecord, id: string): boolean {
    const [before, order] = [orderIn(this.base, id), orderIn(now, id)];
    if (!before || before.status !== 'open') return false;
    // Long finished, it is in the list no more.
    if (!order) return isNew(now.fills)(before);
    const isMoved = order.price !== before.price || (!order.reduce && order.qty !== before.qty);
    return isMoved || (order.status === 'cancelled' && !order.why);
  }

  /** Undefined where the price alone did what a person had made needless on the other device. */
  private orderOf(made: Fill, there: PaperRecord, elsewhere: PaperRecord): Order | undefined {
    const { id, key, title, side, type, qty, at, lev } = made;
    const stored = { key, title, side, type, qty, at, ...(lev && { lev }), ...orderIn(there, id), id };
    const known = orderIn(this.d, id);
    // Moved on both, it has been filled as one of them wished.
    const isNeedless = this.isTouched(elsewhere, id) && !this.isTouched(there, id);
    if (known && (known.status !== 'open' || isNeedless)) return undefined;
    const byHand = (other: Fill): boolean => other.key === key && other.type === 'market' && !other.liq;
    if (made.liq && elsewhere.fills.filter(isNew(this.base.fills)).some(byHand)) return undefined;
    // The closing orders that it brought come along by themselves.
    const order: Order = Object.assign(known ?? {}, stored, { status: 'open', tp: 0, sl: 0 } as const);
    if (!known) this.d.orders.push(order);
    return order;
  }

  private repeat(made: Fill, there: PaperRecord, elsewhere: PaperRecord): void {
    const { d } = this;
    if (!isNew(d.fills)(made)) return;
    const order = this.orderOf(made, there, elsewhere);
    if (!order) return;
    if (!hasWork(d, order)) return void (order.status = 'cancelled');
    const held = Math.abs(findOpenPosition(d, made.key)?.qty ?? 0);
    order.qty = order.reduce || order.closing ? Math.min(made.qty, held) : made.qty;
    const { fee } = d;
    d.fee = (100 * made.fee) / (made.qty * made.price);
    fill(d, order, made.price, made.at);
    if (fee === undefined) delete d.fee;
    else d.fee = fee;
  }

  private pay(move: MoneyMove): void {
    const { d } = this;
    // Both devices may have made the first deposit.
    if ((move.kind === 'fund' && d.funded) || !isNew(d.moves)(move)) return;
    const change = move.kind === 'out' ? -move.v : move.v;
    applyDepositOrWithdrawal(d, change);
    d.funded = true;
    d.moves = [move, ...(d.moves ?? [])];
  }

  /** What a person made of an order that stands, and the new ones that wait. */
  private follow(now: PaperRecord): void {
    const { base, d } = this;
    for (const here of openOrders(d))
      if (this.isTouched(now, here.id)) Object.assign(here, orderIn(now, here.id) ?? { status: 'cancelled' });
    // One that both knew and that isn't here any more was finished long ago, and so was one whose counterpart was filled.
    const isUnfilled = isNew(d.fills);
    const done = now.orders.filter((order) => !isUnfilled(order));
    const isOver = ({ id, oco }: Order): boolean => done.some((other) => other.id === id || (oco && other.oco === oco));
    for (const order of openOrders(now))
      if (!orderIn(d, order.id) && !orderIn(base, order.id) && !isOver(order) && hasWork(d, order))
        d.orders.push(deepCopy(order));
  }

  run(last: PaperRecord, other: PaperRecord): PaperRecord {
    const { base, d } = this;
    const happened = [[last, other] as const, [other, last] as const].flatMap(([there, elsewhere]) => [
      ...there.fills
        .toReversed()
        .filter(isNew(base.fills))
        .map((made) => ({ at: made.at, again: () => this.repeat(made, there, elsewhere) })),
      ...(there.moves ?? []).filter(isNew(base.moves)).map((move) => ({ at: move.at, again: () => this.pay(move) })),
    ]);
    for (const { again } of happened.toSorted((a, b) => a.at - b.at)) again();
    this.follow(other);
    this.follow(last);
    for (const key of ['fee', 'lev', 'mode'] as const) {
      const changed = last[key] === base[key] ? other : last;
      Object.assign(d, { [key]: changed[key] });
    }
    d.fills.sort(newestFirst);
    d.moves = d.moves?.toSorted(newestFirst).slice(0, MAX_MOVES) ?? [];
    // Later than either: each device is to see that the other was used.
    d.byHand = Math.max(last.byHand ?? 0, other.byHand ?? 0) + 1;
    return d;
  }
}

const ownCopy = (stored: unknown): PaperRecord => repairPaperRecord(isRecord(stored) ? deepCopy(stored) : null);

const hasFirstDeposit = ({ moves = [] }: PaperRecord): boolean => moves.some(({ kind }) => kind === 'fund');

/** Null where it can't be told what happened since: one was begun anew, or nobody knows what both held. */
export function mergePaperRecords(agreed: unknown, last: unknown, other: unknown): PaperRecord | null {
  const [base, one, two] = [ownCopy(agreed), ownCopy(last), ownCopy(other)];
  const isFollowed = (now: PaperRecord): boolean =>
    Boolean(now.funded) && !isReset(base, now) && (base.funded || hasFirstDeposit(now));
  if (!isRecord(agreed) || !isFollowed(one) || !isFollowed(two)) return null;
  applyKnownSplits([base, one, two]);
  const start = [one, two].find((now) => isCleared(base, now)) ?? base;
  return new Joining(base, deepCopy(start)).run(one, two);
}
