import { compile } from '@fastify/proxy-addr';
import type { FastifyInstance } from 'fastify';
import { isPublicIpAddress } from '../../data-sources/public-ip-addresses';

/**
 * Returns a function that checks whether an IP address belongs to a trusted reverse proxy, which may report its
 * clients' addresses.
 * The last result is cached, because each request checks the same address several times and the library parses it each
 * time.
 */
export function createTrustedProxyCheck(trustedAddresses = ''): (address: string) => boolean {
  const isTrusted = compile(trustedAddresses.split(',').flatMap((part) => part.trim() || []));
  let last = { address: '', isProxy: false };
  return (address) => {
    if (last.address !== address) last = { address, isProxy: isTrusted(address, 0) };
    return last.isProxy;
  };
}

/**
 * Logs a warning once when requests come through an untrusted proxy in the local network. All clients behind this proxy
 * seem to have the same address, so they share the rate limits of a single client.
 */
export function addUntrustedProxyWarning(server: FastifyInstance): void {
  let hasWarned = false;
  server.addHook('onRequest', async (request) => {
    if (hasWarned || !request.headers['x-forwarded-for']) return;
    const { ip, ips = [] } = request;
    // Only a proxy in the local network is reported, because any client on the internet can send this header. A client
    // that has disconnected has no address.
    if (!ip || ips.length > 1 || isPublicIpAddress(ip)) return;
    hasWarned = true;
    console.warn(
      `Requests come through a proxy at ${ip}: until TRUST_PROXY names it, all people share the limits of one`,
    );
  });
}
