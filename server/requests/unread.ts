import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../src/foundation/time/durations';
import { every } from '../chores';
import { siteOf } from './caller';

const MOST_UNREAD = 64 * 1024 * 1024;
/** An answer that is written in parts keeps in memory what the rest is made of. */
const LEAST_UNREAD = 512 * 1024;

/**
 * What nobody reads of an answer stays in memory, and asking costs a stranger nothing. So beyond a limit for all answers
 * to one address the oldest are given up.
 */
export function giveUpUnread(server: FastifyInstance, most = MOST_UNREAD, everyMs = 5 * SECOND): void {
  /** By address, oldest first, each with the size of what is sent in one piece. */
  const answers = new Map<string, Map<ServerResponse, number>>();
  const trim = (own: ReadonlyMap<ServerResponse, number>): void => {
    let sum = 0;
    for (const [answer, size] of [...own].toReversed()) {
      const unread = Math.max(size, answer.writableLength);
      if (unread === 0) continue;
      const next = sum + Math.max(LEAST_UNREAD, unread);
      if (next > most) answer.destroy();
      else sum = next;
    }
  };

  server.addHook('onRequest', async ({ ip }, { raw }) => {
    const site = siteOf(ip);
    const own = answers.get(site) ?? new Map<ServerResponse, number>();
    answers.set(site, own.set(raw, 0));
    raw.once('close', () => {
      own.delete(raw);
      if (own.size === 0 && answers.get(site) === own) answers.delete(site);
    });
  });
  // Five seconds are long enough to ask for gigabytes.
  server.addHook('onSend', async ({ ip }, { raw }, payload) => {
    const size = typeof payload === 'string' || Buffer.isBuffer(payload) ? payload.length : 0;
    const own = answers.get(siteOf(ip));
    if (size < LEAST_UNREAD || !own?.has(raw)) return;
    own.set(raw, size);
    trim(own);
  });
  every(server, everyMs, () => {
    for (const own of answers.values()) trim(own);
  });
}
