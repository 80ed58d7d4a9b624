/** An account is free, and keeps what it was given: so what all of one address make the server keep in a day has a bound. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import { clientAddressOf } from '../requests/kit/client-info';
import { LARGE_BODY_BYTES } from '../requests/waiting/large-bodies';
import { HttpError } from '../requests/kit/http-error';
import type { AccountServices } from './services';

const MEGABYTE = 1024 * 1024;
/** Accounts younger than a week leave some to those that have long been there: a stranger's are all new. */
const MOST = { all: 600 * MEGABYTE, ofNew: 400 * MEGABYTE };

/** What a text takes with all that makes it found again, for each of its bytes; and what the shortest takes. */
const INDEXED = 6;
const SHORTEST = 1000;

/** Signing out, a new password and the like keep nothing, and nobody may be kept from them. */
const SAFETY = /^\/v1\/(?:auth|account)\//;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** How many bytes of the account go when these come. */
    replaces?: (account: string) => number;
  }
}

/** By the hour, so that it holds little however many write. */
class LastDay {
  private readonly hours = new Map<number, Map<string, number>>();

  of(key: string): number {
    let sum = 0;
    for (const [hour, kept] of this.hours) {
      if (Math.abs(Date.now() - hour * HOUR) > DAY + HOUR) this.hours.delete(hour);
      else sum += kept.get(key) ?? 0;
    }
    return sum;
  }

  /** Answers how to take it back. */
  add(key: string, bytes: number): () => void {
    const hour = Math.floor(Date.now() / HOUR);
    const kept = this.hours.get(hour) ?? new Map<string, number>();
    this.hours.set(hour, kept);
    const change = (by: number) => void kept.set(key, (kept.get(key) ?? 0) + by);
    change(bytes);
    return () => change(-bytes);
  }
}

/**
 * Every path is counted by what it is sent, so a new one can't forget it: once that has come, since whoever merely says that
 * much will come must not take his neighbours' room.
 */
export function limitDailyStorage(api: FastifyInstance, { people, settings }: AccountServices, most = MOST): void {
  if (settings.unlimited) return;
  const all = new LastDay();
  const ofNew = new LastDay();
  /** Refuses what there is no room for. Gives how to count it, which gives how to take that back. */
  const roomFor = (request: FastifyRequest): (() => (() => void)[]) => {
    const { method, headers, routeOptions } = request;
    const { url = '', config } = routeOptions;
    const length = Number(headers['content-length'] ?? 0);
    // An empty record is two bytes long.
    if (method === 'GET' || length <= 2 || SAFETY.test(url) || config.largeFromAnybody) return () => [];
    const account = people.findSignedIn(request)?.account;
    if (!account || people.isAdmin(account)) return () => [];

    const isText = length <= LARGE_BODY_BYTES && !config.replaces;
    const leaving = config.replaces?.(account.id) ?? 0;
    const bytes = Math.max(SHORTEST, (isText ? INDEXED : 1) * length - leaving);
    const site = clientAddressOf(request.ip);
    const isNew = !isOlderThan(account.created, WEEK);
    if (all.of(site) + bytes > most.all || (isNew && ofNew.of(site) + bytes > most.ofNew)) {
      // Not 429: on that a device throws the pictures of its message away.
      throw new HttpError(507, 'too_many', 'From here enough was stored for today');
    }
    return () => [all, ...(isNew ? [ofNew] : [])].map((day) => day.add(site, bytes));
  };
  // What has no room isn't even read.
  api.addHook('onRequest', async (request) => void roomFor(request));
  api.addHook('preHandler', async (request, reply) => {
    const takeBack = roomFor(request)();
    reply.raw.once('close', () => {
      if (reply.raw.statusCode >= 400) for (const back of takeBack) back();
    });
  });
}
