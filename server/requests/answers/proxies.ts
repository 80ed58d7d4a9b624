import { compile } from '@fastify/proxy-addr';
import type { FastifyInstance } from 'fastify';
import { isPublicIpAddress } from '../../outside/addresses';

/**
 * Whether an address is that of a proxy whose word for its guests' addresses is taken. It is asked several times for each request,
 * mostly about the same one, and the library reads the address anew each time.
 */
export function createTrustedProxyCheck(trusted = ''): (address: string) => boolean {
  const judge = compile(trusted.split(',').flatMap((one) => one.trim() || []));
  let last = { address: '', isProxy: false };
  return (address) => {
    if (last.address !== address) last = { address, isProxy: judge(address, 0) };
    return last.isProxy;
  };
}

/** Behind a proxy that isn't trusted everybody is one guest to every limit. The owner hears of that once. */
export function warnOfUntrustedProxy(server: FastifyInstance): void {
  let told = false;
  server.addHook('onRequest', async (request) => {
    if (told || !request.headers['x-forwarded-for']) return;
    const { ip, ips = [] } = request;
    // A stranger may send the header too, but not from nearby; who has hung up has no address any more.
    if (!ip || ips.length > 1 || isPublicIpAddress(ip)) return;
    told = true;
    console.warn(
      `Requests come through a proxy at ${ip}: until TRUST_PROXY names it, all people share the limits of one`,
    );
  });
}
