/**
 * Merges the demo account of two devices that both traded before they synchronised. Cash, positions and orders depend
 * on each other, so they can't be merged field by field. Instead, everything that happened on both devices since their
 * last common state, the merge base, is repeated in order of time, each trade at its original price.
 */
import { deepCopy } from '../../foundation/helpers';
import { isRecord } from '../../foundation/type-guards';
import { executeOrder, MAX_FILLS } from './fill';
import { getClosingSide, MAX_MONEY_MOVES, applyDepositOrWithdrawal, getOpenOrders, findOpenPosition } from './record';
import { repairPaperRecord } from './repair';
import { applySplitsAcrossRecords } from './splits';
import type { Fill, MoneyMove, Order, PaperRecord } from './types';

type RecordedEvents = readonly { id: string; at: number }[];

const newestFirst = (a: { at: number }, b: { at: number }): number => b.at - a.at;
const findOrder = ({ orders }: PaperRecord, id: string): Order | undefined => orders.find((order) => order.id === id);

function createNewEventFilter(events: RecordedEvents = []): (event: { id: string }) => boolean {
  const known = new Set(events.map(({ id }) => id));
  return ({ id }) => !known.has(id);
}

/** Whether the account was reset since the merge base. A reset records a new first deposit. */
function isReset(before: PaperRecord, current: PaperRecord): boolean {
  return (
    Boolean(before.funded) &&
    (current.moves ?? []).filter(createNewEventFilter(before.moves)).some(({ kind }) => kind === 'fund')
  );
}

/**
 * Whether an earlier merge has removed fills from `current` that the merge base (`before`) still contains. A merge
 * removes a fill, for example, if the user had moved or cancelled its order on the other device. Returns false if the
 * list of fills is full, because a full list loses its oldest fills anyway.
 */
function hasRemovedFills(before: PaperRecord, current: PaperRecord): boolean {
  return current.fills.length < MAX_FILLS && before.fills.some(createNewEventFilter(current.fills));
}

/** Whether an order can still be executed. An order that only closes a position needs an opposite position. */
function canExecute(record: PaperRecord, { key, side, reduce, closing }: Order): boolean {
  const position = findOpenPosition(record, key);
  return !(reduce || closing) || (position !== null && side === getClosingSide(position));
}

class PaperRecordMerge {
  constructor(
    private readonly base: PaperRecord,
    /**
     * The record of the merged account. The trades, deposits and withdrawals of both devices are added to it, except
     * those that it already contains.
     */
    private readonly merged: PaperRecord,
  ) {}

  /**
   * Whether the user has changed or cancelled an open order on one device since the merge base. `current` is that
   * device's record. An order that was cancelled because its position was closed also counts.
   */
  private isChangedByUser(current: PaperRecord, id: string): boolean {
    const [before, order] = [findOrder(this.base, id), findOrder(current, id)];
    if (!before || before.status !== 'open') return false;
    // The list of orders only keeps recent ones. If a missing order has no fill either, it counts as cancelled by the
    // user.
    if (!order) return createNewEventFilter(current.fills)(before);
    const isMoved = order.price !== before.price || (!order.reduce && order.qty !== before.qty);
    return isMoved || (order.status === 'cancelled' && !order.why);
  }

  /**
   * Returns the order of a past fill, so that the fill can be repeated in the merged account. If the merged account
   * doesn't contain the order, it is added. Returns undefined if the fill must be skipped, for example because the
   * order is already finished in the merged account, or because the user moved or cancelled it on the other device.
   */
  private prepareOrder(pastFill: Fill, ownRecord: PaperRecord, otherRecord: PaperRecord): Order | undefined {
    const { id, key, title, side, type, qty, at, lev } = pastFill;
    const stored = { key, title, side, type, qty, at, ...(lev && { lev }), ...findOrder(ownRecord, id), id };
    const known = findOrder(this.merged, id);
    // If the user moved the order on both devices, the fill counts, because it matches one of the two prices.
    const isNeedless = this.isChangedByUser(otherRecord, id) && !this.isChangedByUser(ownRecord, id);
    if (known && (known.status !== 'open' || isNeedless)) return undefined;
    const byHand = (other: Fill): boolean => other.key === key && other.type === 'market' && !other.liq;
    if (pastFill.liq && otherRecord.fills.filter(createNewEventFilter(this.base.fills)).some(byHand)) return undefined;
    // The take profit and stop loss aren't attached again, because their orders are merged separately.
    const order: Order = Object.assign(known ?? {}, stored, { status: 'open', tp: 0, sl: 0 } as const);
    if (!known) this.merged.orders.push(order);
    return order;
  }

  private repeatFill(pastFill: Fill, ownRecord: PaperRecord, otherRecord: PaperRecord): void {
    const { merged: record } = this;
    if (!createNewEventFilter(record.fills)(pastFill)) return;
    const order = this.prepareOrder(pastFill, ownRecord, otherRecord);
    if (!order) return;
    if (!canExecute(record, order)) return void (order.status = 'cancelled');
    const held = Math.abs(findOpenPosition(record, pastFill.key)?.qty ?? 0);
    order.qty = order.reduce || order.closing ? Math.min(pastFill.qty, held) : pastFill.qty;
    const { fee } = record;
    record.fee = (100 * pastFill.fee) / (pastFill.qty * pastFill.price);
    executeOrder(record, order, pastFill.price, pastFill.at);
    if (fee === undefined) delete record.fee;
    else record.fee = fee;
  }

  private applyMoneyMove(moneyMove: MoneyMove): void {
    const { merged: record } = this;
    // Both devices may have recorded the first deposit.
    if ((moneyMove.kind === 'fund' && record.funded) || !createNewEventFilter(record.moves)(moneyMove)) return;
    const change = moneyMove.kind === 'out' ? -moneyMove.v : moneyMove.v;
    applyDepositOrWithdrawal(record, change);
    record.funded = true;
    record.moves = [moneyMove, ...(record.moves ?? [])];
  }

  /**
   * Merges the open orders of one device's account (`current`) into the merged account: applies the user's changes of
   * existing orders, and adds new orders.
   */
  private mergeOpenOrders(current: PaperRecord): void {
    const { base, merged: record } = this;
    for (const openOrder of getOpenOrders(record))
      if (this.isChangedByUser(current, openOrder.id))
        Object.assign(openOrder, findOrder(current, openOrder.id) ?? { status: 'cancelled' });
    // Finished orders are recognised by their fills, because the list of orders only keeps recent ones. An order is
    // also finished if the other device has filled the opposite order of its pair (`oco`).
    const isUnfilled = createNewEventFilter(record.fills);
    const finishedOrders = current.orders.filter((order) => !isUnfilled(order));
    const isFinished = ({ id, oco }: Order): boolean =>
      finishedOrders.some((other) => other.id === id || (oco && other.oco === oco && other.status === 'open'));
    for (const order of getOpenOrders(current))
      if (!findOrder(record, order.id) && !findOrder(base, order.id) && !isFinished(order) && canExecute(record, order))
        record.orders.push(deepCopy(order));
  }

  merge(lastUsed: PaperRecord, other: PaperRecord): PaperRecord {
    const { base, merged: record } = this;
    const events = [[lastUsed, other] as const, [other, lastUsed] as const].flatMap(([ownRecord, otherRecord]) => [
      ...ownRecord.fills
        .toReversed()
        .filter(createNewEventFilter(base.fills))
        .map((pastFill) => ({ at: pastFill.at, again: () => this.repeatFill(pastFill, ownRecord, otherRecord) })),
      ...(ownRecord.moves ?? [])
        .filter(createNewEventFilter(base.moves))
        .map((moneyMove) => ({ at: moneyMove.at, again: () => this.applyMoneyMove(moneyMove) })),
    ]);
    for (const { again: repeat } of events.toSorted((a, b) => a.at - b.at)) repeat();
    this.mergeOpenOrders(other);
    this.mergeOpenOrders(lastUsed);
    for (const key of ['fee', 'lev', 'mode'] as const) {
      const changed = lastUsed[key] === base[key] ? other : lastUsed;
      Object.assign(record, { [key]: changed[key] });
    }
    record.fills.sort(newestFirst);
    record.moves = record.moves?.toSorted(newestFirst).slice(0, MAX_MONEY_MOVES) ?? [];
    // The new time is later than that of both records, so that each device notices the other one's changes.
    record.byHand = Math.max(lastUsed.byHand ?? 0, other.byHand ?? 0) + 1;
    return record;
  }
}

const copyAndRepair = (stored: unknown): PaperRecord => repairPaperRecord(isRecord(stored) ? deepCopy(stored) : null);

const hasFirstDepositMove = ({ moves = [] }: PaperRecord): boolean => moves.some(({ kind }) => kind === 'fund');

/**
 * Merges two records by their merge base. Returns null if that isn't possible, for example because the account was
 * reset or the merge base is unknown.
 */
export function mergePaperRecords(mergeBase: unknown, lastUsed: unknown, other: unknown): PaperRecord | null {
  const [base, lastUsedCopy, otherCopy] = [copyAndRepair(mergeBase), copyAndRepair(lastUsed), copyAndRepair(other)];
  const canMerge = (current: PaperRecord): boolean =>
    Boolean(current.funded) && !isReset(base, current) && (base.funded || hasFirstDepositMove(current));
  if (!isRecord(mergeBase) || !canMerge(lastUsedCopy) || !canMerge(otherCopy)) return null;
  applySplitsAcrossRecords([base, lastUsedCopy, otherCopy]);
  const start = [lastUsedCopy, otherCopy].find((current) => hasRemovedFills(base, current)) ?? base;
  return new PaperRecordMerge(base, deepCopy(start)).merge(lastUsedCopy, otherCopy);
}
