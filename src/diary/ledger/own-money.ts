/**
 * Money that somebody holds is its number. An operation that moves it has a rate of its own: whoever counts in that money turns
 * all dollars of the operation back at that one, and not at its day's. So a unit is a unit, and a fee stays a fee.
 */
import { eachUnitChange, unitChange } from './allocation';
import type { DocIndex } from '../document/doc-index';
import { opPrice } from './operations';
import { positive } from './trade-money';
import type { LedgerEntry } from '../types';

/** Dollars for a unit in an operation that moved it, and put so many dollars into it. */
export function priceWithin(index: DocIndex, { op, moves }: LedgerEntry, id: string, dollars: number): number {
  // It changes several things at once, at prices that it keeps.
  if (op.type === 'compose') return opPrice(index, op, id);
  return (id === op.asset && positive(op.price)) || Math.abs(dollars / unitChange(moves, id));
}

export interface OwnFlow {
  /** The currency. */
  code: string;
  units: number;
  /** What they counted at that moment. */
  usd: number;
}

/** What an operation brought in or took out, in each money that it moved. */
export function ownFlows(index: DocIndex, entry: LedgerEntry): OwnFlow[] {
  const { flow, moves } = entry;
  const own: OwnFlow[] = [];
  if (!flow) return own;
  eachUnitChange(moves, (id) => {
    const code = index.money(id);
    if (code) own.push({ code, units: flow / priceWithin(index, entry, id, flow), usd: flow });
  });
  return own;
}
