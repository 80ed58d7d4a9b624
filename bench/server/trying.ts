/** Sends a request and measures how much processor time it costs the server. */
import type { serverProcess } from '../../scripts/server-process';
import type { guestsAt } from './guests';
import type { Answer } from './questions';

const PATIENCE_MS = 200;

type Server = Awaited<ReturnType<typeof serverProcess>>;
type Guests = ReturnType<typeof guestsAt>;

export function trying(server: Server, { ask, lasting }: Guests, token: string) {
  let asked = 0;
  /** Paths whose response took longer than the timeout. */
  const late = new Set<string>();

  async function tryOut(path: string): Promise<Answer> {
    // Each request comes from another address, so that no rate limit applies.
    const headers = { authorization: `Bearer ${token}`, 'X-Forwarded-For': `10.0.${asked >> 8}.${asked++ & 255}` };
    const { cpuMs } = await server.load();
    const answer = await ask(path, headers, lasting, PATIENCE_MS).catch(() => {
      late.add(path.replace(/\?.*/, ''));
      // A refusal comes quickly, so a request without a response counts as accepted.
      return { status: 200, text: '' };
    });
    return { ...answer, cost: (await server.load()).cpuMs - cpuMs };
  }

  return { tryOut, late };
}
