import type { FastifyInstance } from 'fastify';

/** A job that is done again and again while the server runs, never twice at once. Closing waits for it. */
export function runEvery(server: FastifyInstance, ms: number, job: () => unknown): void {
  let timer: NodeJS.Timeout | undefined;
  let running: Promise<unknown> | null = null;
  const turn = () => {
    running ??= Promise.resolve()
      .then(job)
      .catch((error: unknown) => console.error(error))
      .finally(() => (running = null));
  };
  server.addHook('onReady', async () => {
    timer = setInterval(turn, ms).unref();
  });
  server.addHook('onClose', async () => {
    clearInterval(timer);
    await running;
  });
}
