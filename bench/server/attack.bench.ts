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
import { databaseFile } from '../../server/settings';
import { randomKeys } from '../../tests/accounts';
import { measured } from '../measure';

const ATTACK_MS = 30_000;
const POSTS = 10_000;
/** Longer than this fails the bench. */
const SLOWEST_MS = 300;

const settings = settingsOf(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));

/** Much to search. Gives a member's token: an account is free, so a stranger has one too. */
function prepare(): string {
  const db = openDatabase(databaseFile(settings));
  const office = openOffice(db, settings);
  const { profiles, records } = openSquare(office);
  const keys = randomKeys();
  const { id: account } = office.accounts.create('stranger@mail.example', keys, keys.dataKey);
  profiles.change(account, { nick: 'Stranger' });
  const text = 'Bought a little more BTC, as on every Friday. '.repeat(10);
  db.transaction(() => {
    for (let place = 0; place < POSTS; place++) records.add({ account, feed: 'community', text, print: `${place}` });
  })();
  const caller = { ip: '127.0.0.1', platform: 'web', version: '', language: 'en' } as const;
  const token = office.sessions.open(account, { device: 'one', deviceKey: null, via: 'code' }, caller);
  db.close();
  return token;
}

const token = prepare();
const server = await serverProcess(settings.dataDir, { unlimited: false, marketRate: 50 });
const guest = new Agent({ keepAlive: true });

function askHealth(): Promise<void> {
  return new Promise((done, fail) => {
    request(`${server.address}/v1/health`, { agent: guest }, (answer) => {
      answer.resume().once('close', () => (answer.statusCode === 200 ? done() : fail(new Error('The server failed'))));
    })
      .on('error', fail)
      .end();
  });
}

// In a process of its own: what its thousands of requests cost there must not count as the guest's wait.
const stranger = fork(fileURLToPath(new URL('stranger.ts', import.meta.url)), [server.address, token], {
  execArgv: ['--import', 'tsx'],
});
try {
  await askHealth();
  await new Promise((ready) => stranger.once('message', ready));
  await server.load();
  const times: number[] = [];
  for (const end = performance.now() + ATTACK_MS; performance.now() < end; await sleep(100)) {
    const began = performance.now();
    await askHealth();
    times.push(performance.now() - began);
  }
  const { megabytes, heldMs } = await server.load();
  if (stranger.exitCode !== null) throw new Error('The stranger has given up');

  times.sort((a, b) => a - b);
  const cost = `${Math.round(megabytes)} MB, held for ${Math.round(heldMs)} ms at most`;
  const worst = times.at(-1) ?? NaN;
  measured.push({
    name: `attacked by a stranger (${cost}): the slowest /health of a guest`,
    usual: worst,
    worst,
    runs: times.length,
    limit: SLOWEST_MS,
  });
} finally {
  stranger.kill('SIGKILL');
  guest.destroy();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
