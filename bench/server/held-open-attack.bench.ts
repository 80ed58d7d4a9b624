/**
 * An attacker keeps thousands of requests open, with every method and in every state. The server's memory must stay
 * limited and other clients must still get responses.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { buildPageInto } from '../../scripts/build-page';
import { PUBLIC_SERVER, startServerProcess, createTestSettings } from '../../scripts/server-process';
import { createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { getDatabasePath } from '../../server/settings';
import { withTimeout } from '../../src/foundation/time/waiting';
import { reportTimes } from '../measure';
import { forkScript } from './fork-script';
import { createMemberWithCopy } from './full-server';
import { createClients } from './response-times';

/**
 * The number of the attacker's connections. Each one needs a file descriptor in the attacker's process and one in the
 * server, so `ulimit -Hn` must be higher.
 */
const CONNECTIONS = 16_000;
/**
 * The attack lasts at least `ATTACK_MS`, and on a busy machine until the server has accepted `CONNECTIONS` connections.
 * The benchmark fails if this takes longer than `LONGEST_MS`.
 */
const [ATTACK_MS, LONGEST_MS, LOOK_MS] = [30_000, 120_000, 500];
const HEAP_MEGABYTES = 512;
/**
 * The benchmark fails if a response on an open connection takes longer than `MAX_RESPONSE_MS`, if the median for new
 * connections is longer than `MAX_NEW_CLIENT_MS`, or if the server uses more memory. Response times are measured in
 * processor time of the server, because the machine may be busy with other work.
 */
const MAX_RESPONSE_MS = 300;
const MAX_NEW_CLIENT_MS = 2000;
const MAX_MEGABYTES = 500;

const settings = createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const db = openDatabase(getDatabasePath(settings));
const { token } = createMemberWithCopy(createAccountServices(db, settings));
db.close();
const pageDir = join(settings.dataDir, 'page');
await buildPageInto(pageDir, { plain: true });
const script = /src="\.?(\/assets\/[^"]+)/.exec(readFileSync(join(pageDir, 'index.html'), 'utf8'))?.[1] ?? '';
const own = { ...PUBLIC_SERVER, pageDir };
const server = await startServerProcess(settings.dataDir, own, { heapMegabytes: HEAP_MEGABYTES });
const clients = createClients(server.address, async () => (await server.load()).cpuMs);
const attacker = forkScript(new URL('hoarder.ts', import.meta.url), server.address, token, `${CONNECTIONS}`, script);

try {
  const began = performance.now();
  let [largest, held] = [0, 0];
  const isOver = () => held > CONNECTIONS && performance.now() - began > ATTACK_MS;
  const measure = async (): Promise<void> => {
    for (; !isOver(); await sleep(LOOK_MS)) {
      const { megabytes, taken } = await server.load();
      [largest, held] = [Math.max(largest, megabytes), taken];
      if (largest > MAX_MEGABYTES) throw new Error(`The server has grown to ${Math.round(largest)} MB`);
    }
  };
  const [healths = [], firsts = []] = await withTimeout(
    Promise.all([
      clients.waits('/health', 100, isOver),
      clients.waits('/health', 300, isOver, clients.newcomer),
      measure(),
    ]),
    LONGEST_MS,
    () => new Error(`Somebody isn't answered, or the stranger has opened only ${held} lines`),
  );
  const told = `${held} requests left open (${Math.round(largest)} MB)`;
  reportTimes(`${told}: the slowest /health of a guest`, healths.slice(-1), { limit: MAX_RESPONSE_MS });
  reportTimes(`${told}: /health of guests who have just come`, firsts, { limit: MAX_NEW_CLIENT_MS });
} finally {
  attacker.kill('SIGKILL');
  clients.leave();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
