/**
 * One client must not slow down the others: an attacker requests the largest responses of all data sources, then many
 * accounts of one attacker write at once.
 * An office with many devices behind one address must not be refused when all of them write in the same moment.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { PUBLIC_SERVER, startServerProcess, createTestSettings } from '../../scripts/server-process';
import { DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import { reportTimes } from '../measure';
import { forkScript } from './fork-script';
import { createClients } from './response-times';
import { createMembers } from './members';

const HEAP_MEGABYTES = 512;
const [SPAN_MS, LOAD_INTERVAL_MS] = [12_000, 100];
/**
 * How many requests the attacker sends per second: just below the rate limit for market data, which applies to each
 * client address.
 */
const REQUESTS_PER_SECOND = 45;
const DISCONNECT_AFTER_MS = 8000;
/** The number of the attacker's accounts. Each of them writes twice a second. */
const ACCOUNTS = 720;
const [PEOPLE, WRITES] = [60, 8];
/** The benchmark fails if the median response time is longer or the server uses more memory. */
const [MAX_MEDIAN_MS, MAX_MEGABYTES] = [20, 400];

const settings = { ...createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-'))), unlimited: false };

const members = createMembers(settings, ACCOUNTS + PEOPLE);
const server = await startServerProcess(settings.dataDir, PUBLIC_SERVER, {
  heapMegabytes: HEAP_MEGABYTES,
  farMarket: true,
});
const clients = createClients(server.address);

/**
 * Starts the attack that `order` describes and reports the response times of another client meanwhile. Throws an error
 * if the server uses too much memory.
 */
async function measureDuringAttack(name: string, order: object): Promise<void> {
  const attacker = forkScript(new URL('stranger.ts', import.meta.url), server.address, members[0] ?? '');
  try {
    await once(attacker, 'message');
    attacker.send(order);
    const end = performance.now() + SPAN_MS;
    const isOver = () => performance.now() > end;
    let largest = 0;
    const measure = async (): Promise<void> => {
      for (; !isOver(); await sleep(LOAD_INTERVAL_MS)) largest = Math.max(largest, (await server.load()).megabytes);
    };
    const [waits] = await Promise.all([clients.waits('/health', 50, isOver), measure()]);
    if (largest > MAX_MEGABYTES) throw new Error(`The server has grown to ${Math.round(largest)} MB`);
    reportTimes(`${name} (${Math.round(largest)} MB): /health of a guest`, waits, { limit: MAX_MEDIAN_MS });
  } finally {
    attacker.kill('SIGKILL');
  }
}

const sharedAgent = new Agent();

function writeProfile(token: string, about: string): Promise<number | undefined> {
  const headers = {
    authorization: `Bearer ${token}`,
    'content-type': 'application/json',
    'x-forwarded-for': '10.0.0.2',
  };
  return new Promise((answered, fail) => {
    request(`${server.address}/v1/profile`, { method: 'PUT', agent: sharedAgent, headers }, (answer) => {
      answer.resume().once('close', () => answered(answer.statusCode));
    })
      .on('error', fail)
      .end(JSON.stringify({ about }));
  });
}

try {
  const lists = Object.values(DATA_SOURCE_HOSTS).map((host) => `https://${host}/list?longest=`);
  const long = Array.from({ length: (REQUESTS_PER_SECOND * SPAN_MS) / 1000 }, (_, turn) => {
    return `/v1/relay?u=${encodeURIComponent(`${lists[turn % lists.length]}${turn}`)}`;
  });
  await measureDuringAttack('the longest answers of all sources', {
    hangUpOn: long,
    perSecond: REQUESTS_PER_SECOND,
    afterMs: DISCONNECT_AFTER_MS,
  });

  const office = members.slice(ACCOUNTS);
  const began = performance.now();
  const answers = await Promise.all(
    office.flatMap((token) => Array.from({ length: WRITES }, (_, turn) => writeProfile(token, `${turn}`))),
  );
  const refused = answers.filter((status) => status !== 200).length;
  if (refused > 0) throw new Error(`${refused} of the office's ${answers.length} writes were refused`);
  reportTimes(`${answers.length} writes in one moment behind one address`, [performance.now() - began], {
    limit: 4000,
  });

  await measureDuringAttack(`${ACCOUNTS} accounts write`, {
    writeAs: members.slice(0, ACCOUNTS),
    perSecond: 2 * ACCOUNTS,
  });
} finally {
  clients.leave();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
