/** Three months of a busy market on disk: how long an answer takes, and for how long any query holds the server. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Fastify from 'fastify';
import { openDatabase } from '../../server/database';
import { liquidations } from '../../server/liquidations';
import type { Told } from '../../server/liquidations/liquidation';
import { LiquidationRecord } from '../../server/liquidations/record/record';
import { Recorder } from '../../server/liquidations/recorder';
import { STREAMS } from '../../server/liquidations/streams';
import { chance, normal } from '../../server/simulated/random';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { measure, measured } from '../measure';

const STORED = 5_000_000;
const AT_ONCE = 100_000;
const COINS = 500;
const LIMIT_MS = 50;
const RUNS = 5;

const now = Date.now();
const luck = chance('bench');

/** A seventh of them are of the first coin, one in sixty is above 100,000 dollars. */
function told(place: number): Told {
  const sym = `C${Math.floor(COINS * luck() ** 3.2)}`;
  return {
    at: Math.floor(now - 90 * DAY * (1 - place / STORED)),
    sym,
    ex: STREAMS[Math.floor(STREAMS.length * luck() ** 1.5)]?.ex ?? '',
    side: luck() < 0.6 ? 'long' : 'short',
    usd: Math.ceil(900 * Math.exp(2.2 * normal(luck))),
    price: 100 + luck(),
    pair: `${sym}USDT`,
  };
}

/** The longest time in which nothing else could have been served. */
async function heldBy(job: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let since = performance.now();
  const look = () => {
    longest = Math.max(longest, performance.now() - since);
    since = performance.now();
  };
  const turn = () => {
    look();
    next = setImmediate(turn);
  };
  let next = setImmediate(turn);
  await job();
  clearImmediate(next);
  look();
  return longest;
}

const folder = mkdtempSync(join(tmpdir(), 'jovimar-bench-'));
const db = openDatabase(join(folder, 'bench.sqlite'));
const record = new LiquidationRecord(db);
const api = Fastify();
try {
  for (let done = 0; done < STORED; done += AT_ONCE) {
    record.add(Array.from({ length: AT_ONCE }, (_, i) => told(done + i)));
  }
  const silent = { source: () => new Promise<never>(() => {}), connect: () => ({ send() {}, ping() {}, close() {} }) };
  await api.register(liquidations(new Recorder(record, silent)));
  const asking = (url: string) => async () => {
    const { statusCode } = await api.inject(url);
    if (statusCode !== 200) throw new Error(`${url}: ${statusCode}`);
  };

  const usual = {
    'a page of 200 with its count': '/liq?limit=200&count=1',
    'the last page of a coin': '/liq?limit=200&count=1&sym=C0&offset=9800',
    'a page with every filter': `/liq?limit=200&count=1&ex=gate,htx&side=short&min=50000&to=${now - 40 * DAY}`,
    'a summary of a day': '/liq/summary?h=24',
    'a summary of 90 days': '/liq/summary?h=2160',
    'a summary of 90 days by day': `/liq/summary?h=2160&step=${DAY}`,
    'a summary of 90 days of a coin': '/liq/summary?h=2160&sym=C0',
  };
  for (const [name, url] of Object.entries(usual)) {
    await measure(`5 million liquidations: ${name}`, asking(url), { limit: LIMIT_MS });
  }
  await measure('5 million liquidations: 200 more', () => record.add(Array.from({ length: 200 }, () => told(STORED))), {
    limit: LIMIT_MS,
  });

  const hard = {
    'a page that finds nothing': '/liq?ex=nosuch&count=1',
    '90 days by hour': `/liq/summary?h=2160&step=${HOUR}`,
    '90 days of two exchanges': '/liq/summary?h=2160&ex=okx,htx&side=long',
    '90 days from 100,000 dollars': '/liq/summary?h=2160&min=100000',
    '90 days from 1 dollar': `/liq/summary?h=2160&min=1&step=${HOUR}`,
    '20,000 bars': `/liq/bars?sym=C0&tf=${5 * MINUTE}`,
    'the list of coins': '/liq/syms',
  };
  for (const [name, url] of Object.entries(hard)) {
    const began = performance.now();
    const holds = [] as number[];
    for (let run = 0; run < RUNS; run++) holds.push(await heldBy(asking(url)));
    holds.sort((a, b) => a - b);
    measured.push({
      name: `held by ${name} (answered in ${Math.round((performance.now() - began) / RUNS)} ms)`,
      usual: holds[RUNS >> 1] ?? NaN,
      worst: holds.at(-1) ?? NaN,
      runs: RUNS,
      limit: LIMIT_MS,
    });
  }
} finally {
  await api.close();
  db.close();
  rmSync(folder, { recursive: true });
}
