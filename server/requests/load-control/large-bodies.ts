/**
 * Limits large request bodies before they are received, because they take memory and time before a handler gets them.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { RequestBodyProgress, MEGABYTE } from './incoming-body';
import { getClientNetwork } from '../kit/client-info';
import { ConcurrentUploadLimitError } from '../kit/http-error';
import { RateLimiter } from '../kit/rate-limiter';

export const LARGE_BODY_BYTES = 256 * 1024;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether this route accepts large bodies from users who aren't signed in. */
    largeFromAnybody?: true;
  }
}

/** Returns the announced size of a large body in megabytes, and 0 for any other request. */
function getLargeBodyMegabytes({ headers, routeOptions: { bodyLimit = 0 } }: FastifyRequest): number {
  const length = Number(headers['content-length'] ?? 0);
  return bodyLimit > LARGE_BODY_BYTES && length > LARGE_BODY_BYTES
    ? Math.ceil(Math.min(length, bodyLimit) / MEGABYTE)
    : 0;
}

/**
 * How many megabytes one client may send at the same time (`maxArriving`) and within a time window (`rateLimiter`).
 * Further requests are refused with the HTTP status `status`. This status depends on the route, because devices react
 * differently to different statuses.
 */
interface UploadLimits {
  maxArriving: number;
  rateLimiter: RateLimiter;
  status: number;
}

/**
 * Limits how many megabytes each client may send in large request bodies, both at the same time and within a time
 * window. Most routes accept such bodies only from signed-in users.
 */
export function limitLargeRequestBodies(api: FastifyInstance, { auth, settings }: AccountServices): void {
  const limitUnlessUnlimited = (megabytes: number) => (settings.unlimited ? Infinity : megabytes);
  const signedInLimits: UploadLimits = {
    maxArriving: limitUnlessUnlimited(64),
    rateLimiter: new RateLimiter(limitUnlessUnlimited(300), MINUTE),
    status: 429,
  };
  // After a 429 a device deletes the pictures of its message, so a 403 is used here.
  const anonymousLimits: UploadLimits = {
    maxArriving: limitUnlessUnlimited(16),
    rateLimiter: new RateLimiter(limitUnlessUnlimited(100), HOUR, { status: 403, code: 'too_soon' }),
    status: 403,
  };
  /**
   * The large bodies that are being received or processed. They stay in this set until the handler has finished, even
   * if the client disconnects.
   */
  const arriving = new Set<RequestBodyProgress>();
  const handlerResults = new WeakMap<FastifyRequest, unknown>();

  /**
   * Whether another large body from this sender can be accepted. If there is no room, this function cancels bodies that
   * arrive too slowly to be completed in time, the slowest first, until there is room. Without this, one slow client
   * could block other users with the same IP address.
   */
  const hasRoom = (senderKey: string, weight: number, maxArriving: number): boolean => {
    const others = [...arriving].filter((other) => other.senderKey === senderKey);
    let megabytes = others.reduce((all, other) => all + other.announcedMegabytes, 0);
    const fits = () => megabytes === 0 || megabytes + weight <= maxArriving;
    if (fits()) return true;
    const speeds = others.map((other) => ({ other, speed: other.relativeSpeed }));
    for (const { other, speed } of speeds.toSorted((a, b) => a.speed - b.speed)) {
      if (speed >= 1 || fits()) break;
      megabytes -= other.announcedMegabytes;
      arriving.delete(other);
      other.abort();
    }
    return fits();
  };

  api.addHook('onRequest', async (request, reply) => {
    const megabytes = getLargeBodyMegabytes(request);
    if (megabytes === 0) return;
    const isOpenToAnybody = request.routeOptions.config.largeFromAnybody === true;
    if (!isOpenToAnybody) auth.requireSignedIn(request);

    const { maxArriving, rateLimiter, status } = isOpenToAnybody ? anonymousLimits : signedInLimits;
    const network = getClientNetwork(request.ip);
    const senderKey = `${network} ${status}`;
    rateLimiter.check(network);
    if (!hasRoom(senderKey, megabytes, maxArriving)) {
      throw new ConcurrentUploadLimitError(status, 'too_soon', 'Too much is on its way', { retryAfter: 5 });
    }
    const body = new RequestBodyProgress(megabytes, senderKey, request.raw);
    arriving.add(body);
    reply.raw.once('close', () => {
      rateLimiter.add(network, body.receivedMegabytes);
      const end = (): unknown => arriving.delete(body);
      // If the body was interrupted, the handler was never called and there is no result to wait for.
      Promise.resolve(handlerResults.get(request)).then(end, end);
    });
  });

  api.addHook('onRoute', (route) => {
    if ((route.bodyLimit ?? 0) <= LARGE_BODY_BYTES) return;
    const { handler } = route;
    route.handler = function work(request, reply) {
      const result: unknown = handler.call(this, request, reply);
      handlerResults.set(request, result);
      return result;
    };
  });
}
