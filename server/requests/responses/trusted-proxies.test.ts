import Fastify from 'fastify';
import { expect, test, vi } from 'vitest';
import { createTrustedProxyCheck, addUntrustedProxyWarning } from './trusted-proxies';

test.each([
  ['a proxy beside the server that no setting names', '', '172.17.0.1', { 'x-forwarded-for': '198.51.100.7' }, 1],
  ['a trusted proxy', '172.17.0.1', '172.17.0.1', { 'x-forwarded-for': '198.51.100.7' }, 0],
  ['a trusted proxy, for somebody on its own machine', '127.0.0.1', '127.0.0.1', { 'x-forwarded-for': '127.0.0.1' }, 0],
  ['a stranger who says that he is one', '', '8.8.4.4', { 'x-forwarded-for': '198.51.100.7' }, 0],
  ['a browser at home', '', '192.168.0.7', {}, 0],
])(
  'the console warns once of a proxy that no setting names, and of nothing else: %s',
  async (_, trustProxy, remoteAddress, headers, times) => {
    const warning = vi.spyOn(console, 'warn').mockReset().mockReturnValue();
    const server = Fastify({ trustProxy: trustProxy ? createTrustedProxyCheck(trustProxy) : false });
    addUntrustedProxyWarning(server);
    server.get('/', async () => 'hello');
    for (let i = 0; i < 2; i++) await server.inject({ url: '/', remoteAddress, headers });
    expect(warning).toHaveBeenCalledTimes(times);
  },
);
