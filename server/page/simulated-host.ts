/** With a simulated market, "?host=android" or "?host=windows" in the page's address loads a simulated native host. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyPluginAsync } from 'fastify';

const HOST_KINDS: readonly unknown[] = ['android', 'windows'];

export function simulatedNativeHostRoutes(pageDir: string, headers: Record<string, string>): FastifyPluginAsync {
  return async (server) => {
    server.get<{ Querystring: { host?: unknown } }>('/', async (request, reply) => {
      if (!HOST_KINDS.includes(request.query.host)) return reply.sendFile('index.html');
      const page = await readFile(join(pageDir, 'index.html'), 'utf8');
      // The script of the simulated host must run before all others of the page.
      const pageWithHost = page.replace('<script', '<script src="host.js"></script><script');
      return reply.headers(headers).type('text/html; charset=utf-8').send(pageWithHost);
    });

    // The script is loaded on demand, because it belongs to the tests and isn't part of the built page.
    server.get('/host.js', async (_request, reply) => {
      const { getHostScript } = await import('../../tests/fakes/host-script');
      return reply
        .headers(headers)
        .type('text/javascript; charset=utf-8')
        .send(await getHostScript());
    });
  };
}
