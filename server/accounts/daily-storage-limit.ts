/**
 * Limits how much data the accounts behind one network address may store per day. Without it anybody could fill the
 * disk, because accounts are free.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import { getClientNetwork } from '../requests/kit/client-info';
import { LARGE_BODY_BYTES } from '../requests/load-control/large-bodies';
import { HttpError } from '../requests/kit/http-error';
import type { AccountServices } from './services';

const MEGABYTE = 1024 * 1024;
/**
 * How many bytes the accounts behind one network address may store per day: all together, and those that are younger
 * than a week. The second limit is lower, because an attacker's accounts are usually new.
 */
const MAX_BYTES_PER_DAY = { all: 600 * MEGABYTE, ofNew: 400 * MEGABYTE };

/** In the database, a text takes up about six times its length, including the search index. */
const TEXT_STORAGE_FACTOR = 6;
/** A write that stores fewer bytes than this is counted as this many. */
const MIN_STORED_BYTES = 1000;

/**
 * Paths to which the daily storage limit doesn't apply, so that signing out or changing a password is always possible.
 * Their requests store hardly any data.
 */
const UNLIMITED_PATHS = /^\/v1\/(?:auth|account)\//;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Returns how many stored bytes of the account the new data replaces. */
    replaces?: (account: string) => number;
  }
}

/**
 * The bytes that were stored within the last day, by network address. They are added up by the hour, which needs little
 * memory.
 */
class DailyTotals {
  private readonly totalsByHour = new Map<number, Map<string, number>>();

  getTotal(key: string): number {
    let sum = 0;
    for (const [hour, totals] of this.totalsByHour) {
      if (Math.abs(Date.now() - hour * HOUR) > DAY + HOUR) this.totalsByHour.delete(hour);
      else sum += totals.get(key) ?? 0;
    }
    return sum;
  }

  /**
   * Adds stored bytes to the total of a network address. Returns a function that subtracts them again, for example
   * after a failed write.
   */
  add(key: string, bytes: number): () => void {
    const hour = Math.floor(Date.now() / HOUR);
    const totals = this.totalsByHour.get(hour) ?? new Map<string, number>();
    this.totalsByHour.set(hour, totals);
    const change = (difference: number) => void totals.set(key, (totals.get(key) ?? 0) + difference);
    change(bytes);
    return () => change(-bytes);
  }
}

/**
 * Refuses a write if the accounts behind the client's network address would exceed their daily storage limit. A write
 * is counted by the length of its body, so new routes are included automatically. Writes by administrators and failed
 * writes don't count.
 * A write counts only after its body has arrived. Otherwise a client could announce any length and use up the limit of
 * others behind the same address.
 */
export function limitDailyStoragePerClient(
  api: FastifyInstance,
  { auth, settings }: AccountServices,
  maxBytes = MAX_BYTES_PER_DAY,
): void {
  if (settings.unlimited) return;
  const allAccounts = new DailyTotals();
  const newAccounts = new DailyTotals();
  /**
   * Throws if the request would exceed the daily storage limit. Otherwise returns a function `count`. Calling `count`
   * adds the request's estimated bytes to the day's totals, and returns the functions that subtract them again if the
   * request fails. For requests without a limit, `count` does nothing.
   */
  const checkLimit = (request: FastifyRequest): (() => (() => void)[]) => {
    const { method, headers, routeOptions } = request;
    const { url = '', config } = routeOptions;
    const length = Number(headers['content-length'] ?? 0);
    // A body of up to two bytes is at most an empty JSON object, which stores nothing.
    if (method === 'GET' || length <= 2 || UNLIMITED_PATHS.test(url) || config.largeFromAnybody) return () => [];
    const account = auth.findSignedIn(request)?.account;
    if (!account || auth.isAdmin(account)) return () => [];

    const isText = length <= LARGE_BODY_BYTES && !config.replaces;
    const replacedBytes = config.replaces?.(account.id) ?? 0;
    const bytes = Math.max(MIN_STORED_BYTES, (isText ? TEXT_STORAGE_FACTOR : 1) * length - replacedBytes);
    const network = getClientNetwork(request.ip);
    const isNew = !isOlderThan(account.created, WEEK);
    if (
      allAccounts.getTotal(network) + bytes > maxBytes.all ||
      (isNew && newAccounts.getTotal(network) + bytes > maxBytes.ofNew)
    ) {
      // The status isn't 429, because a device that receives 429 removes the pictures from its message before it tries
      // again.
      throw new HttpError(507, 'too_many', 'From here enough was stored for today');
    }
    return () => [allAccounts, ...(isNew ? [newAccounts] : [])].map((day) => day.add(network, bytes));
  };
  // The limit is already checked before the body is read, so that the server doesn't receive a large body in vain. The
  // second check, after the body has arrived, also counts the request.
  api.addHook('onRequest', async (request) => void checkLimit(request));
  api.addHook('preHandler', async (request, reply) => {
    const undoFunctions = checkLimit(request)();
    reply.raw.once('close', () => {
      if (reply.raw.statusCode >= 400) for (const undo of undoFunctions) undo();
    });
  });
}
