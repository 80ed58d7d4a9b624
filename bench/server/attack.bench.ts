/** A hostile stranger does at once all that could hold the server up, and a guest still gets quick answers. */
import { fork } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { serverProcess, settingsOf } from '../../scripts/server-process';
import { openOffice } from '../../server/accounts/office';
import { openSquare } from '../../server/community/square';
import { openDatabase } from '../../server/database';
import { LiquidationRecord } from '../../server/liquidations/record/record';
import { mediaPath } from '../../server/media/files';
import { databaseFile } from '../../server/settings';
import { randomKeys } from '../../tests/accounts';
import { report } from '../measure';
import { fill } from './busy-market';

const ATTACK_MS = 30_000;
const WARM_UP_MS = 5000;
const POSTS = 10_000;
const LIQUIDATIONS = 1_000_000;
const FILE_BYTES = 10e6;
/** More than these fails the bench. */
const SLOWEST_MS = 300;
const SLOWEST_CANDLES_MS = 2000;
const MOST_MEGABYTES = 500;

const settings = settingsOf(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));

/** Much to search. Gives a member's token: an account is free, so a stranger has one too. And the path of a video. */
function prepare(): [token: string, file: string] {
  const db = openDatabase(databaseFile(settings));
  const office = openOffice(db, settings);
  const { profiles, records, files } = openSquare(office);
  const keys = randomKeys();
  const { id: account } = office.accounts.create('stranger@mail.example', keys, keys.dataKey);
  profiles.change(account, { nick: 'Stranger' });
  const text = 'Bought a little more BTC, as on every Friday. '.repeat(10);
  db.transaction(() => {
    for (let place = 0; place < POSTS; place++) records.add({ account, feed: 'community', text, print: `${place}` });
  })();
  const post = records.add({ account, feed: 'community', text, print: 'with a file' });
  const file = files.begin({ record: post.id }, { size: FILE_BYTES });
  files.append(file, Buffer.alloc(FILE_BYTES));
  fill(new LiquidationRecord(db), LIQUIDATIONS);
  const caller = { ip: '127.0.0.1', platform: 'web', version: '', language: 'en' } as const;
  const token = office.sessions.open(account, { device: 'one', deviceKey: null, via: 'code' }, caller);
  const path = mediaPath(files.finish(file, 'video/mp4')).replace('/v1', '');
  db.close();
  return [token, path];
}

const [token, file] = prepare();
const server = await serverProcess(settings.dataDir, { unlimited: false, marketRate: 50, trustProxy: '127.0.0.1' });
const guest = new Agent({ keepAlive: true });
/** Each of his connections stands behind all that the stranger has just opened. */
const newcomer = new Agent();
const headers = { 'X-Forwarded-For': '198.51.100.7' };

/** How long the guest, who has an address of his own, waits for an answer. */
async function wait(path: string, agent = guest): Promise<number> {
  const began = performance.now();
  await new Promise<void>((done, fail) => {
    request(`${server.address}/v1${path}`, { agent, headers }, (answer) => {
      const refused = new Error(`A guest is told ${answer.statusCode} at ${path}`);
      answer.resume().once('close', () => (answer.statusCode === 200 ? done() : fail(refused)));
    })
      .on('error', fail)
      .end();
  });
  return performance.now() - began;
}

// In a process of its own: what its thousands of requests cost there must not count as the guest's wait.
const stranger = fork(fileURLToPath(new URL('stranger.ts', import.meta.url)), [server.address, token, file], {
  execArgv: ['--import', 'tsx'],
});
try {
  // The made-up market has much to make up at first.
  await wait('/candles?s=BTCUSDT&tf=1m&limit=5');
  await sleep(WARM_UP_MS);
  await new Promise((ready) => stranger.once('message', ready));
  await server.load();
  const end = performance.now() + ATTACK_MS;
  const again = async (path: string, pauseMs: number, agent?: Agent): Promise<number[]> => {
    const times: number[] = [];
    for (; performance.now() < end; await sleep(pauseMs)) times.push(await wait(path, agent));
    return times.toSorted((a, b) => a - b);
  };
  const [healths, firsts, candles] = await Promise.all([
    again('/health', 100),
    again('/health', 300, newcomer),
    again('/candles?s=BTCUSDT&tf=1m&limit=5', 1000),
  ]);
  const { megabytes, heldMs } = await server.load();
  if (stranger.exitCode !== null) throw new Error('The stranger has given up');

  const cost = `${Math.round(megabytes)} MB, held for ${Math.round(heldMs)} ms at most`;
  const attacked = `attacked by a stranger (${cost})`;
  report(`${attacked}: the slowest /health of a guest`, healths.slice(-1), { limit: SLOWEST_MS });
  report(`${attacked}: /health of guests who have just come`, firsts);
  report(`${attacked}: the slowest candles`, candles.slice(-1), { limit: SLOWEST_CANDLES_MS });
  if (megabytes > MOST_MEGABYTES) throw new Error(`The server has grown to ${cost}`);
} finally {
  stranger.kill('SIGKILL');
  guest.destroy();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
