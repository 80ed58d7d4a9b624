/**
 * Merges the demo account of two devices that both traded before they synchronised. Cash, positions and orders depend
 * on each other, so they can't be merged field by field. Instead, everything that happened on both devices since the
 * merge base is repeated in order of time, each trade at its original price.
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

/** Whether the account was reset since the merge base. A reset records a new first deposit. */
function isReset(before: PaperRecord, now: PaperRecord): boolean {
  return Boolean(before.funded) && (now.moves ?? []).filter(isNew(before.moves)).some(({ kind }) => kind === 'fund');
}

/**
 * Whether fills of the merge base are missing in `current`. An earlier merge removed them, because the user had
 * cancelled their orders on the other device.
 */
function isCleared(before: PaperRecord, now: PaperRecord): boolean {
  return now.fills.length < MAX_FILLS && before.fills.some(isNew(now.fills));
}

/** Whether an order can still be executed. An order that only closes a position needs an opposite position. */
function hasWork(d: PaperRecord, { key, side, reduce, closing }: Order): boolean {
  const position = findOpenPosition(d, key);
  return !(reduce || closing) || (position !== null && side === getClosingSide(position));
}

class Joining {
  constructor(
    private readonly base: PaperRecord,
    /** The record to which the events are applied. Events that it already contains are skipped. */
    private readonly d: PaperRecord,
  ) {}

  /** Whether the user changed or cancelled an order of the merge base, or closed its position. */
  private isTouched(now: PaperRecord, id: string): boolean {
    const [before, order] = [orderIn(this.base, id), orderIn(now, id)];
    if (!before || before.status !== 'open') return false;
    // The order was finished so long ago that the list no longer contains it.
    if (!order) return isNew(now.fills)(before);
    const isMoved = order.price !== before.price || (!order.reduce && order.qty !== before.qty);
    return isMoved || (order.status === 'cancelled' && !order.why);
  }

  /**
   * Returns the order to execute again, or undefined if the price filled it on one device while the user had made it
   * unnecessary on the other.
   */
  private orderOf(made: Fill, there: PaperRecord, elsewhere: PaperRecord): Order | undefined {
    const { id, key, title, side, type, qty, at, lev } = made;
    const stored = { key, title, side, type, qty, at, ...(lev && { lev }), ...orderIn(there, id), id };
    const known = orderIn(this.d, id);
    // If the user moved the order on both devices, the fill counts, because it matches one of the two prices.
    const isNeedless = this.isTouched(elsewhere, id) && !this.isTouched(there, id);
    if (known && (known.status !== 'open' || isNeedless)) return undefined;
    const byHand = (other: Fill): boolean => other.key === key && other.type === 'market' && !other.liq;
    if (made.liq && elsewhere.fills.filter(isNew(this.base.fills)).some(byHand)) return undefined;
    // The take profit and stop loss aren't attached again, because their orders are merged separately.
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
    // Both devices may have recorded the first deposit.
    if ((move.kind === 'fund' && d.funded) || !isNew(d.moves)(move)) return;
    const change = move.kind === 'out' ? -move.v : move.v;
    applyDepositOrWithdrawal(d, change);
    d.funded = true;
    d.moves = [move, ...(d.moves ?? [])];
  }

  /** Applies the user's changes of open orders, and adds the new open orders of one device. */
  private follow(now: PaperRecord): void {
    const { base, d } = this;
    for (const here of openOrders(d))
      if (this.isTouched(now, here.id)) Object.assign(here, orderIn(now, here.id) ?? { status: 'cancelled' });
    // An order that is missing here was finished long ago. An order is also finished if the opposite order of its pair
    // (`oco`) was filled.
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
    // The new time is later than that of both records, so that each device notices the other one's changes.
    d.byHand = Math.max(last.byHand ?? 0, other.byHand ?? 0) + 1;
    return d;
  }
}

const ownCopy = (stored: unknown): PaperRecord => repairPaperRecord(isRecord(stored) ? deepCopy(stored) : null);

const hasFirstDeposit = ({ moves = [] }: PaperRecord): boolean => moves.some(({ kind }) => kind === 'fund');

/**
 * Merges two records by their merge base. Returns null if that isn't possible, because the account was reset or the
 * merge base is unknown.
 */
export function mergePaperRecords(agreed: unknown, last: unknown, other: unknown): PaperRecord | null {
  const [base, one, two] = [ownCopy(agreed), ownCopy(last), ownCopy(other)];
  const isFollowed = (now: PaperRecord): boolean =>
    Boolean(now.funded) && !isReset(base, now) && (base.funded || hasFirstDeposit(now));
  if (!isRecord(agreed) || !isFollowed(one) || !isFollowed(two)) return null;
  applyKnownSplits([base, one, two]);
  const start = [one, two].find((now) => isCleared(base, now)) ?? base;
  return new Joining(base, deepCopy(start)).run(one, two);
}
