/** Bodies above the usual size cost memory and time before any handler sees them, so they are judged as they begin. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { Office } from '../accounts/office';
import { networkOf } from './caller';
import { Refusal } from './refusal';
import { Tally } from './tally';

export const USUAL_BODY = 256 * 1024;
const MEGABYTE = 1024 * 1024;
/** On their way from one address. */
const MOST_AT_ONCE = 8;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** A large body is read also from somebody without an account. */
    largeFromAnybody?: true;
  }
}

/** In megabytes. One of unknown length may become as long as its path allows. */
function weightOf({ headers, routeOptions: { bodyLimit = 0 } }: FastifyRequest): number {
  const length = headers['transfer-encoding'] ? Infinity : Number(headers['content-length'] ?? 0);
  return bodyLimit > USUAL_BODY && length > USUAL_BODY ? Math.ceil(Math.min(length, bodyLimit) / MEGABYTE) : 0;
}

export function judgeLargeBodies(api: FastifyInstance, { people, settings }: Office): void {
  const most = (megabytes: number) => (settings.unlimited ? Infinity : megabytes);
  const fromMembers = new Tally(most(300), MINUTE);
  // Not 429: on that a device throws the pictures of its message away.
  const fromAnybody = new Tally(most(100), HOUR, { status: 403, code: 'too_soon' });
  const arriving = new Map<string, number>();

  api.addHook('onRequest', async (request) => {
    const weight = weightOf(request);
    if (weight === 0) return;
    const { largeFromAnybody } = request.routeOptions.config;
    const member = people.visitor(request);
    if (!member && !largeFromAnybody) throw new Refusal(401, 'unauthorized', 'Sign in first');

    const network = networkOf(request.ip);
    const atOnce = arriving.get(network) ?? 0;
    if (atOnce >= most(MOST_AT_ONCE)) {
      throw new Refusal(largeFromAnybody ? 403 : 429, 'too_soon', 'Too much is on its way', { retryAfter: 5 });
    }
    (member ? fromMembers : fromAnybody).take(network, weight);
    arriving.set(network, atOnce + 1);
    request.raw.once('close', () => {
      const left = (arriving.get(network) ?? 0) - 1;
      if (left > 0) arriving.set(network, left);
      else arriving.delete(network);
    });
  });
}
