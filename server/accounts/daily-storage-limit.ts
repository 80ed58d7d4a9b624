/**
 * Limits how much data the accounts behind one network address may store per day. Without it anybody could fill the
 * disk, because accounts are free.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import { clientAddressOf } from '../requests/kit/client-info';
import { LARGE_BODY_BYTES } from '../requests/waiting/large-bodies';
import { HttpError } from '../requests/kit/http-error';
import type { AccountServices } from './services';

const MEGABYTE = 1024 * 1024;
/**
 * The limit in bytes. Accounts that are younger than a week may only use a part of it, because an attacker's accounts
 * are usually new.
 */
const MOST = { all: 600 * MEGABYTE, ofNew: 400 * MEGABYTE };

/**
 * With its search index, a text takes about six times its length. The second number is the least that a write takes.
 */
const INDEXED = 6;
const SHORTEST = 1000;

/** Paths without a limit. Signing out or changing a password must always be possible, and stores nothing. */
const SAFETY = /^\/v1\/(?:auth|account)\//;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Returns how many bytes of the account are deleted when the new data is stored. */
    replaces?: (account: string) => number;
  }
}

/** The stored bytes of the last day by client. They are added up by the hour, which needs little memory. */
class LastDay {
  private readonly hours = new Map<number, Map<string, number>>();

  of(key: string): number {
    let sum = 0;
    for (const [hour, totals] of this.hours) {
      if (Math.abs(Date.now() - hour * HOUR) > DAY + HOUR) this.hours.delete(hour);
      else sum += totals.get(key) ?? 0;
    }
    return sum;
  }

  /** Adds bytes. Returns a function that subtracts them again. */
  add(key: string, bytes: number): () => void {
    const hour = Math.floor(Date.now() / HOUR);
    const totals = this.hours.get(hour) ?? new Map<string, number>();
    this.hours.set(hour, totals);
    const change = (difference: number) => void totals.set(key, (totals.get(key) ?? 0) + difference);
    change(bytes);
    return () => change(-bytes);
  }
}

/**
 * Counts every write by the length of its body, so that new routes are included automatically. A write counts only
 * after its body has arrived, because a client could announce any length and use up the limit of others behind the same
 * address.
 */
export function limitDailyStorage(
  api: FastifyInstance,
  { people: auth, settings }: AccountServices,
  maxBytes = MOST,
): void {
  if (settings.unlimited) return;
  const allAccounts = new LastDay();
  const newAccounts = new LastDay();
  /**
   * Throws if the limit would be exceeded. Returns a function that counts the request, which in turn returns functions
   * that undo this.
   */
  const checkLimit = (request: FastifyRequest): (() => (() => void)[]) => {
    const { method, headers, routeOptions } = request;
    const { url = '', config } = routeOptions;
    const length = Number(headers['content-length'] ?? 0);
    // An empty JSON object is two bytes long.
    if (method === 'GET' || length <= 2 || SAFETY.test(url) || config.largeFromAnybody) return () => [];
    const account = auth.findSignedIn(request)?.account;
    if (!account || auth.isAdmin(account)) return () => [];

    const isText = length <= LARGE_BODY_BYTES && !config.replaces;
    const replacedBytes = config.replaces?.(account.id) ?? 0;
    const bytes = Math.max(SHORTEST, (isText ? INDEXED : 1) * length - replacedBytes);
    const network = clientAddressOf(request.ip);
    const isNew = !isOlderThan(account.created, WEEK);
    if (allAccounts.of(network) + bytes > maxBytes.all || (isNew && newAccounts.of(network) + bytes > maxBytes.ofNew)) {
      // The status isn't 429, because a device then deletes the pictures of its message.
      throw new HttpError(507, 'too_many', 'From here enough was stored for today');
    }
    return () => [allAccounts, ...(isNew ? [newAccounts] : [])].map((day) => day.add(network, bytes));
  };
  // Refuses the request before its body is read.
  api.addHook('onRequest', async (request) => void checkLimit(request));
  api.addHook('preHandler', async (request, reply) => {
    const undoFunctions = checkLimit(request)();
    reply.raw.once('close', () => {
      if (reply.raw.statusCode >= 400) for (const undo of undoFunctions) undo();
    });
  });
}
