/** A hostile stranger does at once all that could hold the server up, and a guest still gets quick answers. */
import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { serverProcess, settingsOf } from '../../scripts/server-process';
import { openOffice } from '../../server/accounts/office';
import { openSquare } from '../../server/community/square';
import { openDatabase } from '../../server/database';
import { databaseFile } from '../../server/settings';
import { randomKeys } from '../../tests/accounts';
import { measured } from '../measure';

const ATTACK_MS = 30_000;
const POSTS = 10_000;
const SEARCHES_AT_ONCE = 200;
const SILENT_CONNECTIONS = 150;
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
const { hostname, port } = new URL(server.address);
const attackers = new Agent();
const guest = new Agent({ keepAlive: true });
const attack = new AbortController();

interface Asked {
  method?: string;
  agent?: Agent;
  body?: Buffer;
}

/** Ends with the answer, or with a refusal of the connection. */
function ask(path: string, { method = 'GET', agent = attackers, body }: Asked = {}): Promise<void> {
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  return new Promise((done) => {
    request(
      { hostname, port, path: `/v1${path}`, method, agent, headers: agent === guest ? {} : headers },
      (answer) => {
        answer.resume().once('close', done);
      },
    )
      .on('error', () => done())
      .end(body);
  });
}

async function again(job: () => Promise<unknown>): Promise<void> {
  while (!attack.signal.aborted) await job();
}

/** Sends all but the end of a body, and then nothing more. */
function silent(body: Buffer): Socket {
  const socket = connect(Number(port), hostname).on('error', () => {});
  socket.write(
    `POST /v1/support/tickets HTTP/1.1\r\nHost: x\r\nContent-Type: application/json\r\nContent-Length: ${body.length + 1}\r\n\r\n`,
  );
  socket.write(body);
  return socket;
}

try {
  await ask('/health', { agent: guest });
  const [brackets, more] = [Buffer.alloc(5.8e6, '['), Buffer.alloc(31e6, '[]  ,')];
  const search = () => ask('/voice/community?about=NOSUCH,Nosuchcoin');
  const attacks = [
    again(() => ask('/support/tickets', { method: 'POST', body: brackets })),
    again(() => ask('/sync/backup', { method: 'PUT', body: more })),
    again(() => Promise.all(Array.from({ length: SEARCHES_AT_ONCE }, search))),
  ];
  const sockets = Array.from({ length: SILENT_CONNECTIONS }, () => silent(brackets));

  const times: number[] = [];
  for (const end = performance.now() + ATTACK_MS; performance.now() < end; await sleep(100)) {
    const began = performance.now();
    await ask('/health', { agent: guest });
    times.push(performance.now() - began);
  }
  const { megabytes } = await server.load();
  attack.abort();
  for (const socket of sockets) socket.destroy();
  attackers.destroy();
  await Promise.all(attacks);

  const slowest = Math.max(...times);
  measured.push({
    name: `attacked by a stranger (${Math.round(megabytes)} MB): the slowest /health of a guest`,
    usual: slowest,
    worst: slowest,
    runs: times.length,
    limit: SLOWEST_MS,
  });
} finally {
  attackers.destroy();
  guest.destroy();
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}
