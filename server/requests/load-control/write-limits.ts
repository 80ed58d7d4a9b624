/**
 * Limits how many write requests an account may send. Also starts write requests one by one, so that a client with many
 * of them doesn't delay the others.
 */
import { Readable } from 'node:stream';
import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { getClientNetwork } from '../kit/client-info';
import { LARGE_BODY_BYTES } from './large-bodies';
import { RateLimiter } from '../kit/rate-limiter';
import { ConcurrencyLimiter } from './concurrency-limiter';
import { ReadRequestTask, runAsPartOfTask } from './server-task';

/** How many write requests an account may send within `WINDOW_MS`. This is far more than all devices of a user need. */
const MAX_WRITES_PER_ACCOUNT = 40;
/**
 * How many write requests one device may send within `WINDOW_MS`. This is less than for the whole account, so that a
 * stolen device can't prevent the owner from ending its session.
 */
const MAX_WRITES_PER_DEVICE = 30;
const WINDOW_MS = 20 * SECOND;
const ONE_BY_ONE = { maxRunning: 1, maxRunningPerClient: 1, maxWaitingPerClient: Infinity };

/**
 * Limits how many writes an account may send, because each may wait for the disk. They are counted before their bodies
 * are read. Large bodies, such as parts of a video, are limited elsewhere.
 */
export function limitWriteRequests(api: FastifyInstance, { auth, settings }: AccountServices): void {
  const createLimiter = (most: number) => new RateLimiter(settings.unlimited ? Infinity : most, WINDOW_MS);
  const [accountLimiter, deviceLimiter] = [createLimiter(MAX_WRITES_PER_ACCOUNT), createLimiter(MAX_WRITES_PER_DEVICE)];
  api.addHook('onRequest', async (request) => {
    const { method, headers } = request;
    if ((method !== 'POST' && method !== 'PUT') || Number(headers['content-length']) > LARGE_BODY_BYTES) return;
    const client = auth.findSignedIn(request);
    if (!client) return;
    accountLimiter.check(client.account.id);
    deviceLimiter.take(client.session.id);
    accountLimiter.add(client.account.id);
  });
}

/**
 * Starts one write request per turn of the event loop, and lets clients take turns. A client with many writes therefore
 * doesn't delay the others, and no write has to be refused. A request gets its turn when its body is complete but not
 * yet parsed, because the parsed data can take twenty times as much memory.
 */
export function queueWriteRequestsFairly(server: FastifyInstance): void {
  const limiter = new ConcurrencyLimiter(ONE_BY_ONE);
  server.addHook('preParsing', async ({ ip, method, headers }, { raw }, body) => {
    if (method === 'GET' || method === 'HEAD') return body;
    const waitForTurn = () =>
      runAsPartOfTask(new ReadRequestTask(getClientNetwork(ip), raw), () => limiter.run(() => letOthersIn()));
    // A request with a body waits for its turn when the body was read. An empty body is never read, so its request
    // waits below.
    if (Number(headers['content-length'] ?? 0) > 0)
      return Readable.from(readThenWaitForTurn(body as Readable, waitForTurn), { objectMode: false });
    await waitForTurn();
    return body;
  });
}

async function* readThenWaitForTurn(body: Readable, waitForTurn: () => Promise<void>): AsyncGenerator<Buffer> {
  yield* body.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>;
  await waitForTurn();
}
