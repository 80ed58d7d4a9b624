/** Sends a request and measures how much processor time it costs the server. */
import type { startServerProcess } from '../../scripts/server-process';
import type { createClients } from './response-times';
import type { MeasuredResponse } from './costliest-requests';

const TIMEOUT_MS = 200;

type Server = Awaited<ReturnType<typeof startServerProcess>>;
type Guests = ReturnType<typeof createClients>;

export function createRequestMeter(server: Server, { ask, lasting }: Guests, token: string) {
  let asked = 0;
  /** Paths whose response took longer than the timeout. */
  const late = new Set<string>();

  async function tryOut(path: string): Promise<MeasuredResponse> {
    // Each request comes from a different address, so that no rate limit applies.
    const headers = { authorization: `Bearer ${token}`, 'X-Forwarded-For': `10.0.${asked >> 8}.${asked++ & 255}` };
    const { cpuMs } = await server.load();
    const answer = await ask(path, headers, lasting, TIMEOUT_MS).catch(() => {
      late.add(path.replace(/\?.*/, ''));
      // The server refuses a request quickly, so a request that timed out counts as accepted.
      return { status: 200, text: '' };
    });
    return { ...answer, cost: (await server.load()).cpuMs - cpuMs };
  }

  return { tryOut, late };
}
