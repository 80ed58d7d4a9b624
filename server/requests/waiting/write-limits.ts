import { Readable } from 'node:stream';
import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { clientAddressOf } from '../kit/client-info';
import { LARGE_BODY_BYTES } from './large-bodies';
import { RateLimiter } from '../kit/rate-limiter';
import { ConcurrencyLimiter } from './concurrency-limiter';
import { ResponseWork, runInWorkContext } from './work';

/** Far more than all devices of a person send, whatever it is that they change. */
const MOST = 40;
/** A device leaves some to the others: else a stolen one could keep its owner from ending its session. */
const OF_ONE = 30;
const SPAN_MS = 20 * SECOND;
const ONE_BY_ONE = { atOnce: 1, ofOne: 1, waiting: Infinity };

/**
 * An account is free, and each write may wait for the disk. So a member's are counted as they begin, before any is read.
 * Large ones, as a video's parts, have a count of their own.
 */
export function limitWrites(api: FastifyInstance, { people, settings }: AccountServices): void {
  const limit = (most: number) => new RateLimiter(settings.unlimited ? Infinity : most, SPAN_MS);
  const [ofAccounts, ofDevices] = [limit(MOST), limit(OF_ONE)];
  api.addHook('onRequest', async (request) => {
    const { method, headers } = request;
    if ((method !== 'POST' && method !== 'PUT') || Number(headers['content-length']) > LARGE_BODY_BYTES) return;
    const visitor = people.findSignedIn(request);
    if (!visitor) return;
    ofAccounts.check(visitor.account.id);
    ofDevices.take(visitor.session.id);
    ofAccounts.add(visitor.account.id);
  });
}

/**
 * However many accounts somebody has: in a turn of the event loop one write begins, and each address has its turn. So nobody
 * is refused. Whoever has hung up before his turn sends it anew. Its turn comes once all of it has come, and before anything is made of
 * that: of thousands that end in the same moment only the bytes wait, and what comes of them may be twenty times as large.
 */
export function queueWritesFairly(server: FastifyInstance): void {
  const turns = new ConcurrencyLimiter(ONE_BY_ONE);
  server.addHook('preParsing', async ({ ip, method, headers }, { raw }, body) => {
    if (method === 'GET' || method === 'HEAD') return body;
    const turn = () =>
      runInWorkContext(new ResponseWork(clientAddressOf(ip), raw), () => turns.take(() => letOthersIn()));
    // Nobody would read an empty one to its end.
    if (Number(headers['content-length'] ?? 0) > 0)
      return Readable.from(wholeInTurn(body as Readable, turn), { objectMode: false });
    await turn();
    return body;
  });
}

async function* wholeInTurn(body: Readable, turn: () => Promise<void>): AsyncGenerator<Buffer> {
  yield* body.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>;
  await turn();
}
