/** Where positions open and close. No money is counted here, so one answer serves every size of position. */
import type { Candle } from '../../../market/types';
import { MMR } from '../../account/margin';
import { signal } from './signal';
import type { Terms } from './terms';
import type { Liquidated, Reason, SignalRule } from './types';

/** +1 is a long, −1 a short. */
type Direction = 1 | -1;

/** A signal, by the candle at whose open it is acted on. */
export interface Entry {
  i0: number;
  d: Direction;
}

export interface Trip extends Entry {
  entry: number;
  i1: number;
  exit: number;
  why: Reason;
  /** A candle opened beyond the stop. */
  gapped: boolean;
}

export function liquidationPrice(entry: number, d: Direction, leverage: number): number {
  return entry * (1 - d / leverage + d * MMR);
}

/** Then the leverage has no say in which candle a position ends. The stop wins a tie. */
export function stopsFirst({ stop, leverage }: Terms): boolean {
  return stop > 0 && stop <= 1 / leverage - MMR + 1e-12;
}

export function entriesOf(count: number, liq: readonly Liquidated[], rule: Partial<SignalRule>): Entry[] {
  const entries: Entry[] = [];
  for (let i0 = 1; i0 < count; i0++) {
    const side = signal(liq[i0 - 1], rule);
    if (side) entries.push({ i0, d: side === 'buy' ? 1 : -1 });
  }
  return entries;
}

/** A candle's open comes first; of what it reaches later, the loss counts before the gain. */
function follow(pts: readonly Candle[], { i0, d }: Entry, terms: Terms, stopped: boolean): Trip {
  const first = pts[i0] as Candle;
  const entry = first.o > 0 ? first.o : first.c;
  const guard = stopped ? entry * (1 - d * terms.stop) : liquidationPrice(entry, d, terms.leverage);
  const target = terms.take > 0 ? entry * (1 + d * terms.take) : d * Infinity;
  const [floor, ceiling] = d > 0 ? [guard, target] : [target, guard];
  const due = i0 + terms.bars - 1;
  const last = Math.min(due, pts.length - 1);

  let i1 = i0;
  let bar = first;
  while (i1 < last && bar.l > floor && bar.h < ceiling) bar = pts[++i1] as Candle;

  const open = i1 > i0 && bar.o > 0 ? bar.o : entry;
  const trip: Trip = { i0, d, entry, i1, exit: bar.c, why: i1 === due ? 'time' : 'end', gapped: false };
  const guarded = d > 0 ? bar.l <= guard : bar.h >= guard;
  if (d * open > d * target) {
    trip.exit = open;
    trip.why = 'tp';
  } else if (guarded) {
    trip.gapped = stopped && d * open < d * guard;
    trip.exit = trip.gapped ? open : guard;
    trip.why = stopped ? 'sl' : 'liq';
  } else if (d > 0 ? bar.h >= target : bar.l <= target) {
    trip.exit = target;
    trip.why = 'tp';
  }
  return trip;
}

/** One position at a time: the signals that come while it is open are passed over. */
export function tripsOf(pts: readonly Candle[], entries: readonly Entry[], terms: Terms): Trip[] {
  const stopped = stopsFirst(terms);
  const trips: Trip[] = [];
  let heldThrough = -1;
  for (const entry of entries) {
    if (entry.i0 <= heldThrough) continue;
    const trip = follow(pts, entry, terms, stopped);
    trips.push(trip);
    heldThrough = trip.i1;
  }
  return trips;
}
