/**
 * Every path of the server is attacked in several ways, and other clients must still get quick responses. The server
 * itself lists its paths, so new ones are included.
 * `npm run bench every-path unread` runs only the attacks with that word in their name.
 */
import { once } from 'node:events';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { PUBLIC_SERVER, startServerProcess, createTestSettings } from '../../scripts/server-process';
import { withTimeout } from '../../src/foundation/time/waiting';
import { reportTimes } from '../measure';
import { forkScript } from './fork-script';
import { createInflatedBodies, createInvalidBodies } from './request-bodies';
import type { AttackPlan } from './crowd';
import { fillServer } from './full-server';
import { createClients } from './response-times';
import { findCostliestRequests } from './costliest-requests';
import { createRequestMeter } from './measure-request';

const only = process.argv[3] ?? '';
/** The limit for the server's JavaScript heap, as on a machine with 1 GB of memory. */
const HEAP_MEGABYTES = 512;
/** The duration of each attack, and the interval at which new clients send a request meanwhile. */
const [SPAN_MS, NEWCOMER_MS] = [700, 15];
/** How long to search for the most expensive request of a path. */
const TRYING_MS = 500;
const MAX_WAIT_MS = 20_000;
/**
 * The benchmark fails if the median response time is longer than `MAX_MEDIAN_MS`, if one in twenty responses takes
 * longer than `MAX_SLOW_MS`, or if the server uses more memory.
 */
const [MAX_MEDIAN_MS, MAX_SLOW_MS, MAX_MEGABYTES] = [100, 500, 400];

const settings = createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const token = fillServer(settings);
/**
 * The folder with the page that the server sends. The page's large scripts are left out, because sending gigabytes
 * within one machine would only measure how fast the system copies.
 */
const pageDir = join(settings.dataDir, 'page');
mkdirSync(pageDir);
copyFileSync('index.html', join(pageDir, 'index.html'));
copyFileSync('public/server.js', join(pageDir, 'server.js'));
/** Paths that exist only with the simulated market. They aren't attacked. */
const SIMULATED_PATHS = /^\/v1\/simulated\/|^\/host\.js$/;

async function startServer() {
  const own = { ...PUBLIC_SERVER, pageDir };
  const server = await startServerProcess(settings.dataDir, own, { heapMegabytes: HEAP_MEGABYTES, farMarket: true });
  return { server, guests: createClients(server.address) };
}

interface AttackCase {
  name: string;
  order: AttackPlan;
}

type AttackOptions = Pick<AttackPlan, 'lines'> & Partial<AttackPlan>;

/** Returns the requests to attack each path with, by the kind of attack. */
async function listAttacks(): Promise<Record<string, AttackCase[]>> {
  const { server, guests: clients } = await startServer();
  const routes = (await server.routes()).filter(({ url }) => !SIMULATED_PATHS.test(url));
  const questions = await findCostliestRequests(routes, createRequestMeter(server, clients, token).tryOut, TRYING_MS);
  clients.leave();
  await server.kill();

  const sending = (bodies: typeof createInvalidBodies, how: AttackOptions) =>
    routes.flatMap(({ methods, url, body }) =>
      methods.flatMap((method) => {
        const order = { method, paths: [url.replace(/:\w+|\*/g, '1')], bodies: bodies(body), ...how };
        return method === 'GET' ? [] : { name: `${method} ${url}`, order };
      }),
    );
  let turn = 0;
  const asking = (different: number, how: AttackOptions) =>
    questions.map(({ url, question }) => {
      const paths = Array.from({ length: different }, () => question(++turn));
      return { name: url, order: { method: 'GET', paths, token, ...how } };
    });
  return {
    'bodies that end in one moment': sending(createInflatedBodies, { lines: 1000, together: true }),
    'wrong bodies': sending(createInvalidBodies, { lines: 250, againMs: 0 }),
    'answers left unread': asking(300, { lines: 300, unread: true }),
    'alike questions in one moment': asking(1, { lines: 95 }),
    'the same again and again': asking(1, { lines: 500, againMs: 0 }),
  };
}

/**
 * Attacks the paths one after the other in the same way, and reports the response times of new clients during the worst
 * of these attacks.
 */
async function runAttack(way: string, cases: readonly AttackCase[]): Promise<void> {
  const { server, guests: clients } = await startServer();
  const attacker = forkScript(new URL('crowd.ts', import.meta.url), server.address);

  /**
   * Attacks one path and returns the response times of new clients and the server's memory. The clients send requests
   * at fixed times, even if earlier ones aren't answered yet.
   */
  async function during({ name, order }: AttackCase) {
    const begun = once(attacker, 'message');
    attacker.send(order);
    await begun;
    const waits: Promise<number>[] = [];
    for (const end = performance.now() + SPAN_MS; performance.now() < end; await sleep(NEWCOMER_MS)) {
      waits.push(clients.wait('/health', clients.newcomer));
    }
    const late = () => new Error(`${way}: at ${name} the others aren't answered for ${MAX_WAIT_MS / 1000} s`);
    const times = (await withTimeout(Promise.all(waits), MAX_WAIT_MS, late)).toSorted((a, b) => a - b);
    const after = (part: number) => times[Math.floor(part * times.length)] ?? NaN;
    return { name, usual: after(1 / 2), oneInTwenty: after(19 / 20), megabytes: (await server.load()).megabytes };
  }

  try {
    await once(attacker, 'message');
    const told: Awaited<ReturnType<typeof during>>[] = [];
    for (const one of cases) told.push(await during(one));
    const worst = (of: 'usual' | 'oneInTwenty' | 'megabytes') => told.reduce((a, b) => (b[of] > a[of] ? b : a));
    const [{ megabytes, name }, usual, oneInTwenty] = [worst('megabytes'), worst('usual'), worst('oneInTwenty')];
    const size = `${Math.round(megabytes)} MB`;
    if (megabytes > MAX_MEGABYTES) throw new Error(`${way}: at ${name} the server has grown to ${size}`);
    const tried = `${way}, at each of ${told.length} paths (${size})`;
    reportTimes(`${tried}: newcomers, at ${usual.name}`, [usual.usual], { limit: MAX_MEDIAN_MS });
    reportTimes(`${tried}: one in twenty of them, at ${oneInTwenty.name}`, [oneInTwenty.oneInTwenty], {
      limit: MAX_SLOW_MS,
    });
  } finally {
    attacker.kill('SIGKILL');
    clients.leave();
    await server.kill();
  }
}

const faults: unknown[] = [];
try {
  for (const [way, cases] of Object.entries(await listAttacks())) {
    if (way.includes(only)) await runAttack(way, cases).catch((error: unknown) => faults.push(error));
  }
} finally {
  rmSync(settings.dataDir, { recursive: true });
}
if (faults.length > 0) throw new AggregateError(faults);
