/**
 * Measures queries over three months of stored liquidations: the response times of common queries, and for how long
 * expensive ones block the server.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Fastify from 'fastify';
import { openDatabase } from '../../server/database';
import { liquidationRoutes } from '../../server/liquidations';
import { LiquidationStore } from '../../server/liquidations/record/liquidation-store';
import { LiquidationRecorder } from '../../server/liquidations/liquidation-recorder';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { measure, reportTimes } from '../measure';
import { addLiquidations, createRandomLiquidation } from './busy-market';

const STORED = 5_000_000;
const LIMIT_MS = 50;
const RUNS = 5;

const now = Date.now();

/** Runs the job and returns the longest time, in milliseconds, for which it blocked the event loop. */
async function measureBlocking(job: () => Promise<unknown>): Promise<number> {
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
const store = new LiquidationStore(db);
const api = Fastify();
try {
  addLiquidations(store, STORED);
  const silent = { source: () => new Promise<never>(() => {}), connect: () => ({ send() {}, ping() {}, close() {} }) };
  await api.register(liquidationRoutes(new LiquidationRecorder(store, silent)));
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
  await measure(
    '5 million liquidations: 200 more',
    () => store.add(Array.from({ length: 200 }, () => createRandomLiquidation(1))),
    {
      limit: LIMIT_MS,
    },
  );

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
    for (let run = 0; run < RUNS; run++) holds.push(await measureBlocking(asking(url)));
    const answered = Math.round((performance.now() - began) / RUNS);
    reportTimes(`held by ${name} (answered in ${answered} ms)`, holds, { limit: LIMIT_MS });
  }
} finally {
  await api.close();
  db.close();
  rmSync(folder, { recursive: true });
}
