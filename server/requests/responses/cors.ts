import type { FastifyInstance } from 'fastify';

const HEADERS = [
  'Authorization',
  'X-Device',
  'X-Platform',
  'X-App-Version',
  'Accept-Language',
  'Content-Type',
  'X-Relay-Headers',
].join(', ');

/** Allows requests from pages of any origin. That is safe because sessions are sent in a header and not in a cookie. */
export function allowCrossOriginRequests(server: FastifyInstance, pathPrefix: string): void {
  server.addHook('onRequest', async (request, reply) => {
    if (!request.url.startsWith(`${pathPrefix}/`)) return;
    reply.headers({
      'Access-Control-Allow-Origin': '*',
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
    });
    if (request.method !== 'OPTIONS') return;
    reply.headers({
      'Access-Control-Allow-Methods': 'GET, POST, PUT',
      'Access-Control-Allow-Headers': HEADERS,
      'Access-Control-Max-Age': '86400',
    });
    await reply.code(204).send();
  });
}
