import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../src/foundation/time/durations';
import { every } from '../chores';
import { networkOf } from './caller';

const MOST_UNREAD = 64 * 1024 * 1024;
/** An answer that is written in parts keeps in memory what the rest is made of. */
const LEAST_UNREAD = 512 * 1024;

/**
 * What nobody reads of an answer stays in memory, and asking costs a stranger nothing. So beyond a limit for all answers
 * to one address the oldest are given up.
 */
export function giveUpUnread(server: FastifyInstance, most = MOST_UNREAD, everyMs = 5 * SECOND): void {
  const answers = new Map<ServerResponse, string>();
  server.addHook('onRequest', async ({ ip }, { raw }) => {
    answers.set(raw, networkOf(ip));
    raw.once('close', () => answers.delete(raw));
  });
  every(server, everyMs, () => {
    const unread = new Map<string, number>();
    for (const [answer, network] of [...answers].toReversed()) {
      if (answer.writableLength === 0) continue;
      const sum = (unread.get(network) ?? 0) + Math.max(LEAST_UNREAD, answer.writableLength);
      if (sum > most) answer.destroy();
      else unread.set(network, sum);
    }
  });
}
