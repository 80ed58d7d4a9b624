/**
 * The complete price lists of the exchanges. Each has thousands of pairs, so the lists are shared and cached for a
 * short time.
 */
import { isOlderThan } from '../../foundation/time/age';
import { aggregateSymbol, type ExchangeId, LIST } from './exchanges';
import type { ListedPair } from './adapters/adapter';
import { adapters } from './page-adapters';
import { guarded } from './blocked-exchanges';

export interface SnapshotRow {
  ex: ExchangeId;
  sym: string;
  canonical: string;
  p: number | null;
  open: number | null;
  at: number;
  /** Whether the exchange's time differs too much from the device's. Such prices aren't used. */
  stale: boolean;
}

export interface Snapshot {
  ex: ExchangeId;
  at: number;
  rows: SnapshotRow[];
  error: boolean;
}

export const SNAPSHOT_MAX_AGE_MS = 10_000;
const STALE_MS = 120_000;

const last = new Map<ExchangeId, Snapshot>();
const inFlight = new Map<ExchangeId, Promise<Snapshot>>();
type Listener = (exchange: ExchangeId, rows: readonly SnapshotRow[]) => void;
const listeners: Listener[] = [];

/** Calls the listener with each downloaded list. */
export function onSnapshot(listener: Listener): void {
  listeners.push(listener);
}

function rowOf(exchange: ExchangeId, { sym, p, open, at }: ListedPair, now: number): SnapshotRow[] {
  const canonical = aggregateSymbol(exchange, sym);
  if (!canonical) return [];
  const time = at && at > 0 ? at : now;
  const stale = Math.abs(time - now) >= STALE_MS;
  return [{ ex: exchange, sym, canonical, p: stale ? null : p, open: stale ? null : (open ?? null), at: time, stale }];
}

async function take(exchange: ExchangeId): Promise<Snapshot> {
  let snapshot: Snapshot;
  try {
    const pairs = await guarded(exchange, () => adapters[exchange].symbols());
    const at = Date.now();
    snapshot = { ex: exchange, at, rows: pairs.flatMap((pair) => rowOf(exchange, pair, at)), error: false };
  } catch {
    snapshot = { ex: exchange, at: Date.now(), rows: [], error: true };
  }
  last.set(exchange, snapshot);
  inFlight.delete(exchange);
  for (const listener of listeners) listener(exchange, snapshot.rows);
  return snapshot;
}

/**
 * Returns the price list of an exchange. Never fails: a failed request returns an empty list with `error`, which is
 * cached as long as a successful one.
 */
export function snapshot(exchange: ExchangeId, maxAgeMs = SNAPSHOT_MAX_AGE_MS): Promise<Snapshot> {
  const pending = inFlight.get(exchange);
  if (pending) return pending;
  const cached = last.get(exchange);
  if (cached && !isOlderThan(cached.at, maxAgeMs)) return Promise.resolve(cached);
  const fresh = take(exchange);
  inFlight.set(exchange, fresh);
  return fresh;
}

export function fetchSnapshots(maxAgeMs?: number): Promise<Snapshot[]> {
  return Promise.all(LIST.map(([ex]) => snapshot(ex, maxAgeMs)));
}
