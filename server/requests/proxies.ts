import type { FastifyInstance } from 'fastify';
import { isPublic } from '../outside/addresses';

/** Behind a proxy that isn't trusted everybody is one guest to every limit. The owner hears of that once. */
export function tellOfStrangeProxy(server: FastifyInstance): void {
  let told = false;
  server.addHook('onRequest', async (request) => {
    if (told || !request.headers['x-forwarded-for']) return;
    const { ip, ips = [] } = request;
    // A stranger may send the header too, but not from nearby; who has hung up has no address any more.
    if (!ip || ips.length > 1 || isPublic(ip)) return;
    told = true;
    console.warn(
      `Requests come through a proxy at ${ip}: until TRUST_PROXY names it, all people share the limits of one`,
    );
  });
}
