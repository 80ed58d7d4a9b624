import type { IncomingMessage } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { siteOf } from './caller';
import { USUAL_BODY } from './large-bodies';

/** Of one address, on their way at once. */
const MOST = 32 * 1024 * 1024;
/** What a connection costs beside its body. */
const LEAST = 4 * 1024;

/**
 * Usual bodies are read from anybody, and thousands that never end would fill the memory. Beyond a limit an address
 * loses its oldest ones, so that a neighbour behind it still gets a new one through.
 */
export function limitUsualBodies(server: FastifyInstance): void {
  const arriving = new Map<string, { sum: number; bodies: Map<IncomingMessage, number> }>();
  server.addHook('onRequest', async (request) => {
    const length = Number(request.headers['content-length'] ?? 0);
    if (length === 0 || length > USUAL_BODY || request.raw.complete) return;
    const weight = Math.max(LEAST, length);
    const site = siteOf(request.ip);
    const own = arriving.get(site) ?? { sum: 0, bodies: new Map<IncomingMessage, number>() };
    arriving.set(site, own);
    own.bodies.set(request.raw, weight);
    own.sum += weight;
    request.raw.once('close', () => {
      own.sum -= weight;
      own.bodies.delete(request.raw);
      if (own.bodies.size === 0 && arriving.get(site) === own) arriving.delete(site);
    });
    let over = own.sum - MOST;
    for (const [oldest, size] of own.bodies) {
      if (over <= 0) break;
      over -= size;
      oldest.destroy();
    }
  });
}
