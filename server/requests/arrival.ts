import type { IncomingMessage } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { MINUTE } from '../../src/foundation/time/durations';
import { every } from '../chores';

/** The slowest mobile line brings more. */
const LEAST_BYTES = 64 * 1024;

interface Mark {
  at: number;
  bytes: number;
}

function markOf({ socket }: IncomingMessage): Mark {
  return { at: performance.now(), bytes: socket.bytesRead };
}

/**
 * What has arrived of a body is held in memory until it ends, so one that hardly moves for a minute is given up.
 * Its whole time has no limit: a large upload over a slow line may take many minutes.
 */
export function giveUpStalled(server: FastifyInstance, spanMs = MINUTE, leastBytes = LEAST_BYTES): void {
  const arriving = new Map<IncomingMessage, Mark>();
  server.addHook('onRequest', async ({ raw, headers }) => {
    if (Number(headers['content-length']) > 0) arriving.set(raw, markOf(raw));
  });
  every(server, spanMs / 4, () => {
    for (const [request, { at, bytes }] of arriving) {
      const mark = markOf(request);
      if (request.complete || request.destroyed) arriving.delete(request);
      else if (mark.at - at < spanMs) continue;
      else if (mark.bytes - bytes < leastBytes) request.socket.destroy();
      else arriving.set(request, mark);
    }
  });
}
