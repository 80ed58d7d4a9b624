import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';

/** nginx, as it comes, holds so much of an answer in its memory. */
const HELD_BYTES = 32 * 1024;

/** What a guest hasn't read of a longer one it writes to its disk, and a stranger who reads none of hundreds would fill that. */
export function disableProxyBuffering(server: FastifyInstance): void {
  server.addHook<string | Buffer | Readable | null>('onSend', async (_request, reply, payload) => {
    const told = Number(reply.getHeader('content-length') ?? Infinity);
    const bytes = payload instanceof Readable ? told : (payload?.length ?? 0);
    if (bytes > HELD_BYTES) reply.header('X-Accel-Buffering', 'no');
  });
}
