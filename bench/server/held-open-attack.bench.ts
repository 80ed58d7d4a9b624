/**
 * A hostile stranger leaves thousands of requests open, by every method and in every state. The server's memory has a bound,
 * and another guest still gets his answers.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { makePage } from '../../scripts/page';
import { serverProcess, settingsOf } from '../../scripts/server-process';
import { openOffice } from '../../server/accounts/office';
import { openDatabase } from '../../server/database';
import { databaseFile } from '../../server/settings';
import { report } from '../measure';
import { joinAsMember } from './full-server';
import { guestsAt } from './guests';

/** Each needs an open file here and one in the server: see `ulimit -Hn`. */
const LINES = 16_000;
const ATTACK_MS = 30_000;
const HEAP_MEGABYTES = 512;
/** More than these fails the bench. */
const SLOWEST_MS = 300;
const SLOWEST_NEWCOMER_MS = 3000;
const MOST_MEGABYTES = 500;

const settings = settingsOf(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const db = openDatabase(databaseFile(settings));
const { token } = joinAsMember(openOffice(db, settings));
db.close();
const pageDir = join(settings.dataDir, 'page');
await makePage(pageDir, { plain: true });
const script = /src="\.?(\/assets\/[^"]+)/.exec(readFileSync(join(pageDir, 'index.html'), 'utf8'))?.[1] ?? '';
const own = { pageDir, unlimited: false, marketRate: 50, trustProxy: '127.0.0.1' };
const server = await serverProcess(settings.dataDir, own, { heapMegabytes: HEAP_MEGABYTES });
const guests = guestsAt(server.address);
const hoarder = fork(
  fileURLToPath(new URL('hoarder.ts', import.meta.url)),
  [server.address, token, `${LINES}`, script],
  {
    execArgv: ['--import', 'tsx'],
  },
);

try {
  const end = performance.now() + ATTACK_MS;
  const isOver = () => performance.now() > end;
  let largest = 0;
  const [healths, firsts] = await Promise.all([
    guests.waits('/health', 100, isOver),
    guests.waits('/health', 300, isOver, guests.newcomer),
    (async () => {
      for (; !isOver(); await new Promise((done) => setTimeout(done, 500))) {
        largest = Math.max(largest, (await server.load()).megabytes);
      }
    })(),
  ]);
  hoarder.send('count');
  const [{ opened, open }] = (await once(hoarder, 'message')) as [{ opened: number; open: number }];
  if (opened < LINES) throw new Error(`The stranger has opened only ${opened} lines`);
  if (largest > MOST_MEGABYTES) throw new Error(`The server has grown to ${Math.round(largest)} MB`);
  const held = `${opened} requests left open, ${open} of them still (${Math.round(largest)} MB)`;
  report(`${held}: the slowest /health of a guest`, healths.slice(-1), { limit: SLOWEST_MS });
  report(`${held}: /health of guests who have just come`, firsts, { limit: SLOWEST_NEWCOMER_MS });
} finally {
  hoarder.kill('SIGKILL');
  guests.leave();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
