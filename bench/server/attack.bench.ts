/**
 * An attacker sends the most expensive request of each path and disconnects, then sends everything at once that could
 * block the server. Other clients must still get quick responses.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { buildPageInto } from '../../scripts/build-page';
import { PUBLIC_SERVER, startServerProcess, createTestSettings } from '../../scripts/server-process';
import { reportTimes } from '../measure';
import { forkScript } from './fork-script';
import { fillServer } from './full-server';
import { createClients } from './response-times';
import { type CostliestRequest, findCostliestRequests } from './costliest-requests';
import { createRequestMeter } from './measure-request';

/**
 * How many requests the attacker sends per second: just below the rate limit for market data, which applies to each
 * client address.
 */
const PER_SECOND = 45;
/**
 * How long each path is attacked: `EXPENSIVE_PATH_MS` if its request costs the server more than `EXPENSIVE_FROM_MS` of
 * processor time, otherwise `CHEAP_PATH_MS`.
 */
const [CHEAP_PATH_MS, EXPENSIVE_FROM_MS, EXPENSIVE_PATH_MS] = [1000, 20, 8000];
/** How long the final attack lasts, and how many of the most expensive paths it uses. */
const [ATTACK_MS, EXPENSIVE_PATHS] = [30_000, 12];
const HEAP_MEGABYTES = 512;
/**
 * The benchmark fails if a response takes longer or the server uses more memory. During the final attack, there is no
 * limit for clients with new connections.
 */
const MAX_RESPONSE_MS = 300;
const MAX_CANDLES_RESPONSE_MS = 2000;
const MAX_MEGABYTES = 500;
/**
 * The server must become idle within `IDLE_WITHIN_MS` after the attacker has disconnected. It counts as idle if it uses
 * the processor for less than `IDLE_SHARE` of an interval of `INTERVAL_MS`.
 */
const [IDLE_WITHIN_MS, INTERVAL_MS, IDLE_SHARE] = [2000, 200, 0.2];

const settings = createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const token = fillServer(settings);
const pageDir = join(settings.dataDir, 'page');
await buildPageInto(pageDir);
const own = { ...PUBLIC_SERVER, pageDir };
const server = await startServerProcess(settings.dataDir, own, { heapMegabytes: HEAP_MEGABYTES, farMarket: true });
const clients = createClients(server.address);
const { waits, lasting, newcomer, leave } = clients;

const { tryOut, late } = createRequestMeter(server, clients, token);

async function becomesIdle(withinMs: number): Promise<boolean> {
  for (const end = performance.now() + withinMs; performance.now() < end;) {
    const { cpuMs } = await server.load();
    await sleep(INTERVAL_MS);
    if ((await server.load()).cpuMs - cpuMs < IDLE_SHARE * INTERVAL_MS) return true;
  }
  return false;
}

const attacker = forkScript(new URL('stranger.ts', import.meta.url), server.address, token);

async function attackPath({ url, question, cost }: CostliestRequest) {
  const count = (PER_SECOND * (cost > EXPENSIVE_FROM_MS ? EXPENSIVE_PATH_MS : CHEAP_PATH_MS)) / 1000;
  let isOver = false;
  const over = once(attacker, 'message').then(() => (isOver = true));
  attacker.send({ hangUpOn: Array.from({ length: count }, (_, turn) => question(turn)), perSecond: PER_SECOND });
  const [open = [], fresh = []] = await Promise.all(
    [lasting, newcomer].map((agent) => waits('/health', 50, () => isOver, agent)),
  );
  await over;
  if (!(await becomesIdle(IDLE_WITHIN_MS)))
    throw new Error(`The server goes on working after the stranger has hung up on ${url}`);
  const { megabytes } = await server.load();
  return { url, open: open.at(-1) ?? NaN, fresh: fresh.at(-1) ?? NaN, megabytes };
}

function checkSize(megabytes: number): string {
  if (megabytes > MAX_MEGABYTES) throw new Error(`The server has grown to ${Math.round(megabytes)} MB`);
  return `${Math.round(megabytes)} MB`;
}

try {
  await once(attacker, 'message');
  const paths = await findCostliestRequests(await server.routes(), tryOut);

  if (!(await becomesIdle(IDLE_WITHIN_MS)))
    throw new Error(`The server goes on working for nobody at one of ${[...late].join(', ')}`);
  const alone = [];
  for (const path of paths) alone.push(await attackPath(path));
  const size = checkSize(Math.max(...alone.map(({ megabytes }) => megabytes)));
  for (const [line, name] of [
    ['open', 'a guest'],
    ['fresh', 'a guest who has just come'],
  ] as const) {
    const slowest = alone.reduce((a, b) => (b[line] > a[line] ? b : a));
    const told = `${alone.length} paths asked and hung up on (${size}): the slowest /health of ${name}, at ${slowest.url}`;
    reportTimes(told, [slowest[line]], { limit: MAX_RESPONSE_MS });
  }

  const worst = paths.toSorted((a, b) => b.cost - a.cost).slice(0, EXPENSIVE_PATHS);
  attacker.send({ attackWith: worst.map(({ question }) => Array.from({ length: 1000 }, (_, turn) => question(turn))) });
  await server.load();
  const end = performance.now() + ATTACK_MS;
  const isOver = () => performance.now() > end;
  const [healths, firsts, candles] = await Promise.all([
    waits('/health', 100, isOver),
    waits('/health', 300, isOver, newcomer),
    waits('/candles?s=BTCUSDT&tf=1m&limit=5', 1000, isOver),
  ]);
  const { megabytes, heldMs } = await server.load();
  if (attacker.exitCode !== null) throw new Error('The stranger has given up');
  const attacked = `attacked with everything at once (${checkSize(megabytes)}, held for ${Math.round(heldMs)} ms at most)`;
  reportTimes(`${attacked}: the slowest /health of a guest`, healths.slice(-1), { limit: MAX_RESPONSE_MS });
  reportTimes(`${attacked}: /health of guests who have just come`, firsts);
  reportTimes(`${attacked}: the slowest candles`, candles.slice(-1), { limit: MAX_CANDLES_RESPONSE_MS });
} finally {
  attacker.kill('SIGKILL');
  leave();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
