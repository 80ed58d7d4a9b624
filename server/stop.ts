import type { FastifyInstance } from 'fastify';
import { SECOND } from '../src/foundation/time/durations';

/** Answers what is under way. Whoever only holds a connection isn't waited for longer than that. */
export async function stopServer(server: FastifyInstance, patienceMs = 5 * SECOND): Promise<void> {
  const timer = setTimeout(() => server.server.closeAllConnections(), patienceMs);
  await server.close();
  clearTimeout(timer);
}
