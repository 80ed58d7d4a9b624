/** The average prices that the app's server calculates. One request returns them for up to a hundred pairs. */
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { getRandomDelay } from '../../foundation/time/waiting';
import { net } from '../../foundation/net';
import type { ErrorCode } from '../../foundation/network/error-codes';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { isValidPrice, type PricedAverage } from './average';
import { AVERAGE_EXCHANGE, isExchangeId, parseMarketKey } from '../exchanges/exchanges';
import { createAndStoreAverageQuote } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import type { MarketKey } from '../types';

type Server = NonNullable<typeof QZ.server>;
type Answer = NonNullable<Awaited<ReturnType<Server['avgQuotes']>>[string]>;

const QUOTE_MAX_AGE_MS = 4000;
const MISSING_PAIR_MAX_AGE_MS = 60_000;
const COOLDOWN_MS = 60_000;
const UNSUPPORTED_COOLDOWN_MS = HOUR;
const SHORT_COOLDOWN_MS = 5000;
const PAIRS_A_REQUEST = 100;

/** The server's latest average prices by pair. `quote` is null when the server has no usable price for the pair. */
const answers = new Map<string, { at: number; quote: PricedAverage | null }>();
let cooldownUntil = 0;

// The device was offline, so the failed requests say nothing about the server.
on('net:online', () => {
  cooldownUntil = 0;
});
// When the server responds again, for example after a restart, the pause is shortened. Otherwise each page would go on
// sending requests to every exchange.
on('server:conn', (answers) => {
  if (answers) cooldownUntil = Math.min(cooldownUntil, Date.now() + getRandomDelay(SHORT_COOLDOWN_MS));
});

/**
 * Whether the server's average prices can be requested now. False without a server that offers them, during the pause
 * after a failure, and if the user has chosen to connect directly to the exchanges.
 */
export function canRequestServerAverages(): boolean {
  const server = QZ.server;
  return (
    !!server?.enabled() &&
    !isCoolingDown(cooldownUntil, UNSUPPORTED_COOLDOWN_MS) &&
    net.route.mode() !== 'direct' &&
    server.hasAvg()
  );
}

function readErrorField(error: unknown, name: 'code' | 'status'): unknown {
  return typeof error === 'object' && error !== null && name in error
    ? (error as Record<string, unknown>)[name]
    : undefined;
}

export function getServerErrorCode(error: unknown): ErrorCode | undefined {
  return readErrorField(error, 'code') as ErrorCode | undefined;
}

/**
 * Whether the server refused a request only for the moment, because it is overloaded or because a rate limit was
 * reached. The server's average prices can soon be requested again.
 */
export function isServerBusyError(error: unknown): boolean {
  return getServerErrorCode(error) === 'busy' || readErrorField(error, 'status') === 429;
}

export function pauseServerAverage(cause: unknown): void {
  // A sign-in or a sign-out cancelled the request, so the server isn't at fault.
  if (getServerErrorCode(cause) === 'cancelled') return;
  const status = readErrorField(cause, 'status');
  const restMs = isServerBusyError(cause) ? SHORT_COOLDOWN_MS : COOLDOWN_MS;
  cooldownUntil = Date.now() + (status === 404 || status === 405 ? UNSUPPORTED_COOLDOWN_MS : restMs);
}

function readServerAverage(pair: string, { p, open, ch24, v, f }: Answer): PricedAverage | null {
  const price = Number(p);
  if (!isValidPrice(price)) return null;
  const at = Date.now();
  const venues = (v ?? []).filter(([ex]) => isExchangeId(ex));
  const listExchanges = (wanted: boolean) => venues.flatMap(([ex, , , included]) => (included === wanted ? [ex] : []));
  const included = listExchanges(true);
  // The server's average is checked too, because a server that started during an outage may not know an outlier that
  // this device knows.
  if (included.length > 0 && !outlierExchanges.acceptAverage(pair, included, listExchanges(false))) return null;
  const mean = {
    p: price,
    open: open == null ? null : Number(open),
    ch24: ch24 == null ? null : Number(ch24),
    venues: included,
    excluded: listExchanges(false),
    count: included.length,
  };
  return createAndStoreAverageQuote(
    pair,
    mean,
    f ?? [],
    venues.map(([ex, sym, one]) => ({ ex, sym, p: Number(one), at })),
  );
}

async function requestAverages(server: Server, pairs: string[]): Promise<number> {
  try {
    const quotes = await server.avgQuotes(pairs);
    let priced = 0;
    for (const pair of pairs) {
      const answer = Object.hasOwn(quotes, pair) ? quotes[pair] : undefined;
      const quote = answer ? readServerAverage(pair, answer) : null;
      answers.set(pair, { at: Date.now(), quote });
      if (quote) priced += 1;
    }
    return priced;
  } catch (error) {
    pauseServerAverage(error);
    return 0;
  }
}

/**
 * Requests the server's average prices in advance, and returns how many of them it delivered. Market keys of single
 * exchanges are ignored. Never fails, because missing averages are calculated on the device later.
 */
export async function prefetchServerAverages(keys: readonly MarketKey[]): Promise<number> {
  const pairs = [...new Set(keys.map(parseMarketKey).flatMap(({ ex, sym }) => (ex === AVERAGE_EXCHANGE ? [sym] : [])))];
  const server = QZ.server;
  if (pairs.length === 0 || !server || !canRequestServerAverages()) return 0;
  const groups: Promise<number>[] = [];
  for (let i = 0; i < pairs.length; i += PAIRS_A_REQUEST)
    groups.push(requestAverages(server, pairs.slice(i, i + PAIRS_A_REQUEST)));
  return (await Promise.all(groups)).reduce((sum, count) => sum + count, 0);
}

export function getServerAverage(pair: string): PricedAverage | null {
  const answer = answers.get(pair);
  return answer?.quote && !isOlderThan(answer.at, QUOTE_MAX_AGE_MS) ? answer.quote : null;
}

export function isPairMissingOnServer(pair: string): boolean {
  const answer = answers.get(pair);
  return answer?.quote === null && !isOlderThan(answer.at, MISSING_PAIR_MAX_AGE_MS);
}
