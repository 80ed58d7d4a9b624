/**
 * An attacker keeps thousands of requests open, with every method and in every state. The server's memory must stay
 * limited and other clients must still get responses.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { makePage } from '../../scripts/page';
import { FOR_OTHERS, serverProcess, settingsOf } from '../../scripts/server-process';
import { createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { getDatabasePath } from '../../server/settings';
import { withTimeout } from '../../src/foundation/time/waiting';
import { report } from '../measure';
import { apart } from './apart';
import { joinAsMember } from './full-server';
import { guestsAt } from './guests';

/** Each connection needs an open file in this process and one in the server: see `ulimit -Hn`. */
const LINES = 16_000;
/** The attack lasts longer on a busy machine, until the server has accepted this many connections. */
const [ATTACK_MS, LONGEST_MS, LOOK_MS] = [30_000, 120_000, 500];
const HEAP_MEGABYTES = 512;
/**
 * The limits of this benchmark. Response times are measured in processor time of the server, because the machine may be
 * busy with other work.
 */
const SLOWEST_MS = 300;
const SLOWEST_NEWCOMER_MS = 2000;
const MOST_MEGABYTES = 500;

const settings = settingsOf(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const db = openDatabase(getDatabasePath(settings));
const { token } = joinAsMember(createAccountServices(db, settings));
db.close();
const pageDir = join(settings.dataDir, 'page');
await makePage(pageDir, { plain: true });
const script = /src="\.?(\/assets\/[^"]+)/.exec(readFileSync(join(pageDir, 'index.html'), 'utf8'))?.[1] ?? '';
const own = { ...FOR_OTHERS, pageDir };
const server = await serverProcess(settings.dataDir, own, { heapMegabytes: HEAP_MEGABYTES });
const guests = guestsAt(server.address, async () => (await server.load()).cpuMs);
const hoarder = apart(new URL('hoarder.ts', import.meta.url), server.address, token, `${LINES}`, script);

try {
  const began = performance.now();
  let [largest, held] = [0, 0];
  const isOver = () => held > LINES && performance.now() - began > ATTACK_MS;
  const measure = async (): Promise<void> => {
    for (; !isOver(); await sleep(LOOK_MS)) {
      const { megabytes, taken } = await server.load();
      [largest, held] = [Math.max(largest, megabytes), taken];
      if (largest > MOST_MEGABYTES) throw new Error(`The server has grown to ${Math.round(largest)} MB`);
    }
  };
  const [healths = [], firsts = []] = await withTimeout(
    Promise.all([
      guests.waits('/health', 100, isOver),
      guests.waits('/health', 300, isOver, guests.newcomer),
      measure(),
    ]),
    LONGEST_MS,
    () => new Error(`Somebody isn't answered, or the stranger has opened only ${held} lines`),
  );
  const told = `${held} requests left open (${Math.round(largest)} MB)`;
  report(`${told}: the slowest /health of a guest`, healths.slice(-1), { limit: SLOWEST_MS });
  report(`${told}: /health of guests who have just come`, firsts, { limit: SLOWEST_NEWCOMER_MS });
} finally {
  hoarder.kill('SIGKILL');
  guests.leave();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
