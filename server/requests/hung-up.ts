import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';

/**
 * A busy server takes a line late, and the question on it too when its sender has long hung up. It hears of that two turns
 * of the event loop later, so the first question on each line waits for those.
 */
export function passOverHungUp(server: FastifyInstance): void {
  const known = new WeakSet<Socket>();
  server.addHook('onRequest', ({ method, raw: { socket } }, _reply, done) => {
    if (known.has(socket) || (method !== 'GET' && method !== 'HEAD')) return done();
    known.add(socket);
    setImmediate(() => setImmediate(() => socket.destroyed || done()));
  });
}
