/** 10,000 signed-in devices on one server, each with an open event stream and a request of `/me` every 15 seconds. */
import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { startServerProcess, createTestSettings } from '../../scripts/server-process';
import { createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { reportTimes } from '../measure';
import { createAccount, signInDevice } from './members';

/**
 * The number of devices. Each one needs a file descriptor in this process and one in the server, so `ulimit -Hn` must
 * be higher.
 */
const DEVICES = 10_000;
const POLL_MS = 15_000;
/**
 * How many times each device requests `/me`. This takes long enough for the server to send a ping on all event streams.
 */
const ROUNDS = 2;
const UPLOADS_A_SECOND = 10;
const COPY = 'A'.repeat(100_000);
const AT_ONCE = 200;

const dataDir = mkdtempSync(join(tmpdir(), 'jovimar-bench-'));

interface Device {
  token: string;
  /** The revision of the account's cloud copy that the device has. */
  rev: number;
}

/**
 * Creates the accounts and signs in two devices for each. Returns all devices; the two devices of an account follow
 * each other.
 */
function signAllIn(): Device[] {
  const db = openDatabase(join(dataDir, 'simulated.sqlite'));
  const office = createAccountServices(db, createTestSettings(dataDir));
  const { cloudCopies: copies } = office;
  const devicesOf = (place: number) => {
    const id = createAccount(office, `${place}`);
    let rev = 0;
    for (let revision = 0; revision < 3; revision++) {
      const parts = copies.beginUpload();
      copies.append(parts, 0, Buffer.from('AAAA'));
      rev = copies.commitRevision(id, rev, parts, 4).rev;
    }
    return ['phone', 'desk'].map((device) => {
      return { token: signInDevice(office, id, device), rev };
    });
  };
  const signedIn = db.transaction(() => Array.from({ length: DEVICES / 2 }, (_, place) => devicesOf(place)).flat())();
  db.close();
  return signedIn;
}

const devices = signAllIn();
const server = await startServerProcess(dataDir);
// As behind a reverse proxy, all requests except event streams share a limited number of connections.
const [shared, own] = [new Agent({ keepAlive: true, maxSockets: 100 }), new Agent()];

function ask(device: number, path: string, agent: Agent, body?: object): Promise<IncomingMessage> {
  const headers = { authorization: `Bearer ${devices[device]?.token}`, 'content-type': 'application/json' };
  return new Promise((answered, fail) => {
    request(`${server.address}/v1${path}`, { agent, headers, method: body ? 'PUT' : 'GET' }, (answer) => {
      if (answer.statusCode === 200) answered(answer);
      else fail(new Error(`${path}: ${answer.statusCode}`));
    })
      .on('error', fail)
      .end(body && JSON.stringify(body));
  });
}

/**
 * Starts `perSecond` jobs per second, even if earlier ones aren't finished. Returns the milliseconds from the planned
 * start of each job to its end, the shortest first.
 */
async function steadily(perSecond: number, job: (turn: number) => Promise<unknown>): Promise<number[]> {
  const began = performance.now();
  const times: Promise<number>[] = [];
  for (let turn = 0; turn < (perSecond * ROUNDS * POLL_MS) / 1000; turn++) {
    const due = began + (turn * 1000) / perSecond;
    if (due > performance.now()) await sleep(due - performance.now());
    times.push(job(turn).then(() => performance.now() - due));
  }
  return (await Promise.all(times)).toSorted((a, b) => a - b);
}

try {
  const onRevision = new Map<number, () => void>();
  let cut = 0;
  const listen = async (device: number) => {
    const stream = await ask(device, `/sync/events?since=${devices[device]?.rev}`, own);
    stream.on('data', (chunk: Buffer) => chunk.includes('event: backup') && onRevision.get(device)?.());
    stream.on('close', () => cut++);
  };
  for (let first = 0; first < DEVICES; first += AT_ONCE) {
    await Promise.all(Array.from({ length: AT_ONCE }, (_, i) => listen(first + i)));
  }

  const before = await server.load();
  const began = performance.now();
  const [polls, uploads] = await Promise.all([
    steadily(DEVICES / (POLL_MS / 1000), async (turn) => text(await ask(turn % DEVICES, '/me', shared))),
    steadily(UPLOADS_A_SECOND, async (account) => {
      const heard = new Promise<void>((hear) => onRevision.set(2 * account + 1, hear));
      await text(await ask(2 * account, '/sync/backup', shared, { data: COPY, baseRev: devices[2 * account]?.rev }));
      await heard;
    }),
  ]);
  const after = await server.load();
  if (cut > 0) throw new Error(`${cut} streams were cut`);

  const busy = (after.cpuMs - before.cpuMs) / (performance.now() - began);
  const cost = `${Math.round(100 * busy)} % of a core, ${Math.round(after.megabytes)} MB`;
  const room = (Math.floor(DEVICES / busy / 1000) * 1000).toLocaleString('en');
  reportTimes(`10,000 devices (${cost}; a full core would carry ${room}): /me`, polls, { limit: 50 });
  reportTimes('10,000 devices: an upload of 100 KB, until the other device hears of it', uploads, { limit: 200 });
} finally {
  shared.destroy();
  own.destroy();
  await server.kill();
  rmSync(dataDir, { recursive: true });
}
