/** Larger bodies are checked before they are received, because they take memory and time before a handler gets them. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { IncomingBody, MEGABYTE } from './incoming-body';
import { clientAddressOf } from '../kit/client-info';
import { FloodError } from '../kit/http-error';
import { RateLimiter } from '../kit/rate-limiter';

export const LARGE_BODY_BYTES = 256 * 1024;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether this path accepts large bodies from users without an account. */
    largeFromAnybody?: true;
  }
}

/** Returns the announced size of a large body in megabytes, and 0 for any other request. */
function weightOf({ headers, routeOptions: { bodyLimit = 0 } }: FastifyRequest): number {
  const length = Number(headers['content-length'] ?? 0);
  return bodyLimit > LARGE_BODY_BYTES && length > LARGE_BODY_BYTES
    ? Math.ceil(Math.min(length, bodyLimit) / MEGABYTE)
    : 0;
}

/**
 * How many megabytes one client may send: at the same time, and within a time window. The status of the error depends
 * on the path, because devices react differently to it.
 */
interface Share {
  atOnce: number;
  inAll: RateLimiter;
  status: number;
}

/** Limits how many megabytes each client may send in large request bodies. */
export function limitLargeBodies(api: FastifyInstance, { people, settings }: AccountServices): void {
  const most = (megabytes: number) => (settings.unlimited ? Infinity : megabytes);
  const ofMembers: Share = { atOnce: most(64), inAll: new RateLimiter(most(300), MINUTE), status: 429 };
  // After a 429 a device deletes the pictures of its message, so a 403 is used here.
  const ofAnybody: Share = {
    atOnce: most(16),
    inAll: new RateLimiter(most(100), HOUR, { status: 403, code: 'too_soon' }),
    status: 403,
  };
  /**
   * The large bodies that are in memory. They stay in this set until the handler has finished, even if the client
   * disconnects.
   */
  const arriving = new Set<IncomingBody>();
  const works = new WeakMap<FastifyRequest, unknown>();

  /**
   * Whether a client may send another large body. Bodies that have stopped arriving are cancelled to make room, because
   * several users can share one address.
   */
  const hasRoom = (sender: string, weight: number, atOnce: number): boolean => {
    const others = [...arriving].filter((other) => other.sender === sender);
    let sum = others.reduce((all, other) => all + other.weight, 0);
    const fits = () => sum === 0 || sum + weight <= atOnce;
    if (fits()) return true;
    const paces = others.map((other) => ({ other, pace: other.relativeSpeed }));
    for (const { other, pace } of paces.toSorted((a, b) => a.pace - b.pace)) {
      if (pace >= 1 || fits()) break;
      sum -= other.weight;
      arriving.delete(other);
      other.cut();
    }
    return fits();
  };

  api.addHook('onRequest', async (request, reply) => {
    const weight = weightOf(request);
    if (weight === 0) return;
    const open = request.routeOptions.config.largeFromAnybody === true;
    if (!open) people.signedIn(request);

    const { atOnce, inAll, status } = open ? ofAnybody : ofMembers;
    const site = clientAddressOf(request.ip);
    const sender = `${site} ${status}`;
    inAll.check(site);
    if (!hasRoom(sender, weight, atOnce)) {
      throw new FloodError(status, 'too_soon', 'Too much is on its way', { retryAfter: 5 });
    }
    const arrival = new IncomingBody(weight, sender, request.raw);
    arriving.add(arrival);
    reply.raw.once('close', () => {
      inAll.add(site, arrival.receivedMegabytes);
      const end = (): unknown => arriving.delete(arrival);
      // If the body was interrupted, the handler was never called.
      Promise.resolve(works.get(request)).then(end, end);
    });
  });

  api.addHook('onRoute', (route) => {
    if ((route.bodyLimit ?? 0) <= LARGE_BODY_BYTES) return;
    const { handler } = route;
    route.handler = function work(request, reply) {
      const result: unknown = handler.call(this, request, reply);
      works.set(request, result);
      return result;
    };
  });
}
