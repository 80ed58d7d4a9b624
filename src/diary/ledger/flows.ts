/**
 * Lists the money that was brought into the portfolio or taken out of it, with the user's corrections of these amounts.
 */
import { MONEY_EPSILON } from './allocation';
import { getImpliedExchangeRates } from './operation-rates';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import type { Amounts, Day, Diary, InflowEdits, LedgerEntry, EpochMilliseconds, Operation } from '../types';
import { addDays } from '../../foundation/time/days';
import { isRecord } from '../../foundation/type-guards';

/** An entry of the money flow: an operation, the baseline, an imported report, or an amount that the user added. */
export interface FlowItem {
  key: string;
  d: Day;
  t: EpochMilliseconds;
  /** The money brought in, in dollars, after any correction by the user. Negative if money was taken out. */
  flow: number;
  /** The money brought in, in dollars, before any correction by the user. 0 for an amount that the user added. */
  orig: number;
  edited?: true;
  /** The operation's own exchange rates, if it moved bitcoin or a national currency held as an asset. */
  rates?: Readonly<Amounts> | null;
  kind: 'op' | 'baseline' | 'excel' | 'manual';
  op?: Operation;
  id?: string;
  note?: string;
}

/**
 * Returns the corrections that the user has made to the money brought into the portfolio. If the diary has no record of
 * corrections yet, an empty one is added to it.
 */
export function getInflowCorrections(doc: Diary): InflowEdits {
  const edits = isRecord(doc.inflowEdits) ? doc.inflowEdits : (doc.inflowEdits = { items: {}, extra: [] });
  if (!isRecord(edits.items)) edits.items = {};
  if (!Array.isArray(edits.extra)) edits.extra = [];
  return edits;
}

/**
 * Whether an operation's flow (money brought into the portfolio or taken out) is listed and can be corrected by the
 * user. False only for a correction of units without `asFlow`, because such a correction brings in no money.
 */
function isMoneyFlow({ op }: LedgerEntry): boolean {
  return op.type !== 'adjust' || op.asFlow === true;
}

/** The entries that make up the money flow of a period, newest first. Null means no limit. */
export function listInflowsAndOutflows(computed: ComputedDiary, fromDay: Day | null, toDay: Day | null): FlowItem[] {
  const { items, extra } = getInflowCorrections(computed.doc);
  const { baseline } = computed.doc;
  const within = (day: Day): boolean => (!fromDay || day >= fromDay) && (!toDay || day <= toDay);
  const found: FlowItem[] = [];
  const add = (item: Omit<FlowItem, 'orig'>): void => {
    if (!within(item.d)) return;
    const edited = Object.hasOwn(items, item.key);
    if (!edited && Math.abs(item.flow) <= MONEY_EPSILON) return;
    found.push({ ...item, orig: item.flow, ...(edited && { flow: Number(items[item.key]) || 0, edited }) });
  };

  for (const { d, entries } of computed.ledger.steps) {
    for (const entry of within(d) ? entries.filter(isMoneyFlow) : []) {
      const { op, flow } = entry;
      add({
        kind: 'op',
        key: `op:${op.id}`,
        d,
        t: op.t || 0,
        flow,
        rates: getImpliedExchangeRates(computed.index, entry),
        op,
      });
    }
  }
  if (baseline && Math.abs(baseline.flow) > MONEY_EPSILON) {
    add({ kind: 'baseline', key: 'baseline', d: addDays(baseline.d, 1), t: 0, flow: baseline.flow });
  }
  for (const { d, src, flow } of computed.views) {
    if (src === 'excel') add({ kind: 'excel', key: `excel:${d}`, d, t: 0, flow });
  }
  for (const { id, d, t, v, note } of extra) {
    if (within(d)) {
      found.push({
        kind: 'manual',
        key: `manual:${id}`,
        d,
        t: t || 0,
        flow: Number(v) || 0,
        orig: 0,
        id,
        note: note || '',
      });
    }
  }
  return found.toSorted((a, b) => (a.d === b.d ? b.t - a.t : a.d < b.d ? 1 : -1));
}

/** By how many dollars the user's corrections change the inflow of each day. */
export function getInflowCorrectionsByDay(computed: ComputedDiary): Amounts {
  const { items, extra } = getInflowCorrections(computed.doc);
  const { baseline } = computed.doc;
  const changes = createAmounts();
  const change = (day: Day, dollars: number): void => {
    if (day && dollars) changes[day] = (changes[day] ?? 0) + dollars;
  };
  const corrected = (key: string, flow: number): number =>
    Object.hasOwn(items, key) ? (Number(items[key]) || 0) - flow : 0;

  // Most diaries have no corrections, and creating the keys for ten years of operations takes long.
  if (Object.keys(items).length > 0) {
    for (const { d, entries } of computed.ledger.steps) {
      for (const entry of entries) if (isMoneyFlow(entry)) change(d, corrected(`op:${entry.op.id}`, entry.flow));
    }
    for (const { d, src, flow } of computed.views) change(d, corrected(`excel:${d}`, src === 'excel' ? flow : 0));
  }
  if (baseline) change(addDays(baseline.d, 1), corrected('baseline', baseline.flow));
  for (const { d, v } of extra) change(d, Number(v) || 0);
  return changes;
}
