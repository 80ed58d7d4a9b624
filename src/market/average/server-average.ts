/** The averages that the app's own server makes: one request answers the pairs of a whole tick. */
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { withJitter } from '../../foundation/time/waiting';
import { net } from '../../foundation/net';
import type { ErrorCode } from '../../foundation/network/error-codes';
import { QZ } from '../../foundation/qz';
import { isValidPrice, type PricedAverage } from './average';
import { AVERAGE_EXCHANGE, isExchangeId, parse } from '../exchanges/exchanges';
import { storeAverage } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import type { MarketKey } from '../types';

type Server = NonNullable<typeof QZ.server>;
type Answer = NonNullable<Awaited<ReturnType<Server['avgQuotes']>>[string]>;

const KEEP_MS = 4000;
const UNKNOWN_MS = 60_000;
const REST_MS = 60_000;
const ABSENT_REST_MS = HOUR;
const BACK_MS = 5000;
const PAIRS_A_REQUEST = 100;

/** `quote` null: the server has no price for the pair. */
const answers = new Map<string, { at: number; quote: PricedAverage | null }>();
let restsUntil = 0;

// The device was offline: that was no fault of the server's.
QZ.on('net:online', () => {
  restsUntil = 0;
});
// It is back from a restart, and would else have to ask every exchange for each page until the rest is over.
QZ.on('server:conn', (answers) => {
  if (answers) restsUntil = Math.min(restsUntil, Date.now() + withJitter(BACK_MS));
});

/** Whether the server's average may be asked now. */
export function srvOn(): boolean {
  const server = QZ.server;
  return (
    !!server?.enabled() &&
    !isCoolingDown(restsUntil, ABSENT_REST_MS) &&
    net.route.mode() !== 'direct' &&
    server.hasAvg()
  );
}

function field(error: unknown, name: 'code' | 'status'): unknown {
  return typeof error === 'object' && error !== null && name in error
    ? (error as Record<string, unknown>)[name]
    : undefined;
}

export function getServerErrorCode(error: unknown): ErrorCode | undefined {
  return field(error, 'code') as ErrorCode | undefined;
}

/** An overloaded server is there: that is no failure of its average. */
export function isServerBusy(error: unknown): boolean {
  return getServerErrorCode(error) === 'busy' || field(error, 'status') === 429;
}

export function pauseServerAverage(error: unknown): void {
  // A sign-in or a sign-out dropped the answer: the server is not at fault.
  if (getServerErrorCode(error) === 'cancelled') return;
  const status = field(error, 'status');
  const restMs = isServerBusy(error) ? BACK_MS : REST_MS;
  restsUntil = Date.now() + (status === 404 || status === 405 ? ABSENT_REST_MS : restMs);
}

function read(pair: string, { p, open, ch24, v, f }: Answer): PricedAverage | null {
  const price = Number(p);
  if (!isValidPrice(price)) return null;
  const at = Date.now();
  const venues = (v ?? []).filter(([ex]) => isExchangeId(ex));
  const named = (wanted: boolean) => venues.flatMap(([ex, , , included]) => (included === wanted ? [ex] : []));
  const included = named(true);
  // A server that has started during an outage may know less than this device.
  if (included.length > 0 && !outlierExchanges.acceptAverage(pair, included, named(false))) return null;
  const mean = {
    p: price,
    open: open == null ? null : Number(open),
    ch24: ch24 == null ? null : Number(ch24),
    venues: included,
    excluded: named(false),
    count: included.length,
  };
  return storeAverage(
    pair,
    mean,
    f ?? [],
    venues.map(([ex, sym, one]) => ({ ex, sym, p: Number(one), at })),
  );
}

async function ask(server: Server, pairs: string[]): Promise<number> {
  try {
    const quotes = await server.avgQuotes(pairs);
    let priced = 0;
    for (const pair of pairs) {
      const answer = Object.hasOwn(quotes, pair) ? quotes[pair] : undefined;
      const quote = answer ? read(pair, answer) : null;
      answers.set(pair, { at: Date.now(), quote });
      if (quote) priced += 1;
    }
    return priced;
  } catch (error) {
    pauseServerAverage(error);
    return 0;
  }
}

/** Tells how many averages came. Never fails: what doesn't come is made on the device. */
export async function prefetch(keys: readonly MarketKey[]): Promise<number> {
  const pairs = [...new Set(keys.map(parse).flatMap(({ ex, sym }) => (ex === AVERAGE_EXCHANGE ? [sym] : [])))];
  const server = QZ.server;
  if (pairs.length === 0 || !server || !srvOn()) return 0;
  const groups: Promise<number>[] = [];
  for (let i = 0; i < pairs.length; i += PAIRS_A_REQUEST) groups.push(ask(server, pairs.slice(i, i + PAIRS_A_REQUEST)));
  return (await Promise.all(groups)).reduce((sum, count) => sum + count, 0);
}

export function getServerAverage(pair: string): PricedAverage | null {
  const answer = answers.get(pair);
  return answer?.quote && !isOlderThan(answer.at, KEEP_MS) ? answer.quote : null;
}

export function isMissingOnServer(pair: string): boolean {
  const answer = answers.get(pair);
  return answer?.quote === null && !isOlderThan(answer.at, UNKNOWN_MS);
}
