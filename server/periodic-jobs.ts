import type { FastifyInstance } from 'fastify';

/**
 * Runs a job repeatedly while the server is running, but never twice at the same time. The server waits for a running
 * job before it closes.
 */
export function runEvery(server: FastifyInstance, intervalMs: number, job: () => unknown): void {
  let timer: NodeJS.Timeout | undefined;
  let running: Promise<unknown> | null = null;
  const run = () => {
    running ??= Promise.resolve()
      .then(job)
      .catch((error: unknown) => console.error(error))
      .finally(() => (running = null));
  };
  server.addHook('onReady', async () => {
    timer = setInterval(run, intervalMs).unref();
  });
  server.addHook('onClose', async () => {
    clearInterval(timer);
    await running;
  });
}
