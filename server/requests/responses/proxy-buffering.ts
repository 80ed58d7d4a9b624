import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';

/** With its default settings, nginx buffers this much of a response in memory. */
const NGINX_BUFFER_BYTES = 32 * 1024;

/**
 * Tells nginx not to buffer long responses. Otherwise nginx writes the part that doesn't fit into its memory to the
 * disk. Clients that send many requests and don't read the responses could fill that disk.
 */
export function disableProxyBuffering(server: FastifyInstance): void {
  server.addHook<string | Buffer | Readable | null>('onSend', async (_request, reply, payload) => {
    const announcedBytes = Number(reply.getHeader('content-length') ?? Infinity);
    const bytes = payload instanceof Readable ? announcedBytes : (payload?.length ?? 0);
    if (bytes > NGINX_BUFFER_BYTES) reply.header('X-Accel-Buffering', 'no');
  });
}
