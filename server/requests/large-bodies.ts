/** Bodies above the usual size cost memory and time before any handler sees them, so they are judged as they begin. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { Office } from '../accounts/office';
import { siteOf } from './caller';
import { Flood } from './refusal';
import { Tally } from './tally';

export const USUAL_BODY = 256 * 1024;
const MEGABYTE = 1024 * 1024;

declare module 'fastify' {
  interface FastifyContextConfig {
    /** A large body is read also from somebody without an account. */
    largeFromAnybody?: true;
  }
}

/** In megabytes. */
function weightOf({ headers, routeOptions: { bodyLimit = 0 } }: FastifyRequest): number {
  const length = Number(headers['content-length'] ?? 0);
  return bodyLimit > USUAL_BODY && length > USUAL_BODY ? Math.ceil(Math.min(length, bodyLimit) / MEGABYTE) : 0;
}

/** What one address may send, in megabytes. Devices read the refusal differently from path to path. */
interface Share {
  atOnce: number;
  inAll: Tally;
  status: number;
}

export function judgeLargeBodies(api: FastifyInstance, { people, settings }: Office): void {
  const most = (megabytes: number) => (settings.unlimited ? Infinity : megabytes);
  const ofMembers: Share = { atOnce: most(64), inAll: new Tally(most(300), MINUTE), status: 429 };
  // On a 429 a device throws the pictures of its message away.
  const ofAnybody: Share = {
    atOnce: most(16),
    inAll: new Tally(most(100), HOUR, { status: 403, code: 'too_soon' }),
    status: 403,
  };
  /** By sender, in megabytes. What has arrived is held until it is answered. */
  const held = new Map<string, number>();

  api.addHook('onRequest', async (request, reply) => {
    const weight = weightOf(request);
    if (weight === 0) return;
    const open = request.routeOptions.config.largeFromAnybody === true;
    if (!open) people.signedIn(request);

    const { atOnce, inAll, status } = open ? ofAnybody : ofMembers;
    const site = siteOf(request.ip);
    const sender = `${site} ${status}`;
    const before = held.get(sender) ?? 0;
    if (before > 0 && before + weight > atOnce) {
      throw new Flood(status, 'too_soon', 'Too much is on its way', { retryAfter: 5 });
    }
    inAll.take(site, weight);
    held.set(sender, before + weight);
    reply.raw.once('close', () => {
      const left = (held.get(sender) ?? 0) - weight;
      if (left > 0) held.set(sender, left);
      else held.delete(sender);
    });
  });
}
