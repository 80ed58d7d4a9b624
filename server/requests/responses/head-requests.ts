import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';

/** Responds to HEAD requests without a body, so that no file is read for them. */
export function removeBodyFromHeadResponses(server: FastifyInstance): void {
  server.addHook('onSend', async ({ method }, _reply, payload) => {
    if (method !== 'HEAD' || !(payload instanceof Readable)) return payload;
    payload.destroy();
    return Readable.from([]);
  });
}
