import type { FastifyInstance } from 'fastify';
import { SECOND } from '../src/foundation/time/durations';

/** Finishes running requests and closes the server. Connections that are still open after the timeout are closed. */
export async function stopServer(server: FastifyInstance, timeoutMs = 5 * SECOND): Promise<void> {
  const timer = setTimeout(() => server.server.closeAllConnections(), timeoutMs);
  await server.close();
  clearTimeout(timer);
}
