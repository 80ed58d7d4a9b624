/**
 * Two devices used the demo account before either heard of the other. Its cash, positions and orders are true only
 * together, so nothing is mixed: what happened on the one happens once more on the other's, at its own price and moment.
 */
import { deepCopy } from '../../foundation/helpers';
import { isRecord } from '../../foundation/untrusted';
import { fill } from './fill';
import { closingSide, MAX_MOVES, positionOf, round8 } from './record';
import { repaired } from './repair';
import type { Fill, MoneyMove, Order, PaperRecord } from './types';

type Events = readonly { id: string; at: number }[];

const newestFirst = (a: { at: number }, b: { at: number }): number => b.at - a.at;

function isNew(events: Events = []): (event: { id: string }) => boolean {
  const known = new Set(events.map(({ id }) => id));
  return ({ id }) => !known.has(id);
}

const lacksLast = (before: Events = [], now: Events = []): boolean => before.slice(0, 1).some(isNew(now));

/** It was begun anew: nothing from before has a place there. */
function isReset(before: PaperRecord, now: PaperRecord): boolean {
  return lacksLast(before.moves, now.moves) || lacksLast(before.fills, now.fills);
}

/** A closing order only closes. */
function hasWork(d: PaperRecord, { key, side, reduce, closing }: Order): boolean {
  const position = positionOf(d, key);
  return !(reduce || closing) || (position !== null && side === closingSide(position));
}

class Joining {
  constructor(
    private readonly base: PaperRecord,
    /** The account that goes on: it is changed. */
    private readonly d: PaperRecord,
    private readonly other: PaperRecord,
  ) {}

  /** The order as both knew it, when it still stands here as it was. */
  private untouched(id: string | undefined): Order | undefined {
    const [before, here] = [this.base, this.d].map(({ orders }) => orders.find((order) => order.id === id));
    return here?.status === 'open' && here.price === before?.price && here.qty === before?.qty ? here : undefined;
  }

  private orderOf({ id, order = id, key, title, side, type, qty, at }: Fill): Order | undefined {
    if (this.base.orders.some((known) => known.id === order)) return this.untouched(order);
    const there = this.other.orders.find((one) => one.id === order);
    const again: Order = { key, title, side, type, qty, at, ...there, id: order, status: 'open' };
    this.d.orders.push(again);
    return again;
  }

  private repeat(made: Fill): void {
    // A position that both knew is liquidated by the price alone, also here.
    const order = made.liq && positionOf(this.base, made.key) ? undefined : this.orderOf(made);
    if (!order) return;
    if (!hasWork(this.d, order)) return void (order.status = 'cancelled');
    const held = Math.abs(positionOf(this.d, made.key)?.qty ?? 0);
    // The closing orders that it brought come along by themselves.
    Object.assign(order, { qty: order.reduce || order.closing ? Math.min(made.qty, held) : made.qty, tp: 0, sl: 0 });
    fill(this.d, order, made.price, made.at).id = made.id;
  }

  private move({ kind, v }: MoneyMove): void {
    if (kind === 'fund') return;
    const change = kind === 'in' ? v : -v;
    this.d.cash = round8(this.d.cash + change);
    this.d.start = round8(this.d.start + change);
  }

  /** What the person made of an order, or a new one that waits. Closing orders go with their position. */
  private follow(order: Order): void {
    if (order.status === 'filled' || order.why || !hasWork(this.other, order) || !hasWork(this.d, order)) return;
    const here = this.untouched(order.id);
    if (here) Object.assign(here, order);
    else if (order.status === 'open' && isNew(this.base.orders)(order) && isNew(this.d.orders)(order))
      this.d.orders.push(deepCopy(order));
  }

  run(): PaperRecord {
    const { base, d, other } = this;
    const fills = other.fills.filter(isNew(base.fills)).filter(isNew(d.fills));
    const moves = (other.moves ?? []).filter(isNew(base.moves)).filter(isNew(d.moves));
    for (const event of [...fills, ...moves].toSorted(newestFirst).toReversed()) {
      if ('kind' in event) this.move(event);
      else this.repeat(event);
    }
    for (const order of other.orders) this.follow(order);
    for (const key of ['fee', 'lev', 'mode'] as const)
      if (d[key] === base[key]) Object.assign(d, { [key]: other[key] });
    d.fills.sort(newestFirst);
    d.moves = [...(d.moves ?? []), ...moves.filter(({ kind }) => kind !== 'fund')]
      .toSorted(newestFirst)
      .slice(0, MAX_MOVES);
    return d;
  }
}

const ownCopy = (stored: unknown): PaperRecord => repaired(isRecord(stored) ? deepCopy(stored) : null);

/** Null when one of them was begun anew, or never had a deposit. */
export function joined(agreed: unknown, onto: unknown, other: unknown): PaperRecord | null {
  const [base, d, more] = [ownCopy(agreed), ownCopy(onto), ownCopy(other)];
  if (!d.funded || !more.funded || isReset(base, d) || isReset(base, more)) return null;
  return new Joining(base, d, more).run();
}
