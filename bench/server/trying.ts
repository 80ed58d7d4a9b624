/** Somebody who tries the paths out, and sees what each answer has cost the server. */
import type { serverProcess } from '../../scripts/server-process';
import type { guestsAt } from './guests';
import type { Answer } from './questions';

const PATIENCE_MS = 200;

type Server = Awaited<ReturnType<typeof serverProcess>>;
type Guests = ReturnType<typeof guestsAt>;

export function trying(server: Server, { ask, lasting }: Guests, token: string) {
  let asked = 0;
  /** The paths that took longer than he waits. */
  const late = new Set<string>();

  async function tryOut(path: string): Promise<Answer> {
    // Each from another address, so that none is refused for the others.
    const headers = { authorization: `Bearer ${token}`, 'X-Forwarded-For': `10.0.${asked >> 8}.${asked++ & 255}` };
    const { cpuMs } = await server.load();
    const answer = await ask(path, headers, lasting, PATIENCE_MS).catch(() => {
      late.add(path.replace(/\?.*/, ''));
      // What is refused is refused at once.
      return { status: 200, text: '' };
    });
    return { ...answer, cost: (await server.load()).cpuMs - cpuMs };
  }

  return { tryOut, late };
}
