import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';

/** Whoever asks for the headers alone gets no body, so none is read from the disk either. */
export function sendNoBodyToHead(server: FastifyInstance): void {
  server.addHook('onSend', async ({ method }, _reply, payload) => {
    if (method !== 'HEAD' || !(payload instanceof Readable)) return payload;
    payload.destroy();
    return Readable.from([]);
  });
}
