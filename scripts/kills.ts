/**
 * `npm run kills`: kills the server 200 times while devices upload copies of their diaries, and checks after each
 * restart that no confirmed upload is lost.
 */
import assert from 'node:assert/strict';
import { randomBytes, randomInt } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { openDatabase } from '../server/database';
import { hashSecret } from '../server/secrets';
import { createAccount } from '../tests/test-accounts';
import { startServerProcess } from './server-process';

const KILLS = Number(process.argv[2] ?? 200);
const DEVICES = 4;
const STORED_REVISIONS = 3;

interface Device {
  token: string;
  /** The uploads that the server has stored, oldest first: their revision numbers and the hashes of their data. */
  confirmed: { rev: number; hash: string }[];
  /**
   * The hash of the last upload's data. If the server was killed before it responded, it may have stored this upload or
   * not.
   */
  unsure: string | null;
}

const counts = { confirmed: 0, writtenUnanswered: 0 };

async function sendRequest(address: string, { token }: Device, path: string, body?: object) {
  const answer = await fetch(`${address}/v1${path}`, {
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    ...(body && { method: 'PUT', body: JSON.stringify(body) }),
  });
  return answer.json();
}

/**
 * Uploads random data for the device, again and again, until the server is killed. Calls `onConfirmed` after each
 * upload that the server has confirmed.
 */
async function uploadUntilKilled(address: string, device: Device, onConfirmed: () => void): Promise<void> {
  for (;;) {
    const data = randomBytes(randomInt(1, 600_000)).toString('base64');
    const baseRev = device.confirmed.at(-1)?.rev ?? 0;
    device.unsure = hashSecret(data);
    const answer = await sendRequest(address, device, '/sync/backup', { data, baseRev }).catch(() => null);
    if (!answer) return;
    assert.ok(answer.rev > baseRev, JSON.stringify(answer));
    device.confirmed.push({ rev: answer.rev, hash: device.unsure });
    counts.confirmed++;
    onConfirmed();
  }
}

/**
 * Checks that the server still has the latest confirmed uploads unchanged, and that an unconfirmed upload was stored
 * completely or not at all.
 */
async function checkRevisions(address: string, device: Device): Promise<void> {
  const kept: number[] = (await sendRequest(address, device, '/sync/versions')).map(({ rev }: { rev: number }) => rev);
  const [latest = 0] = kept;
  if (device.unsure && latest > (device.confirmed.at(-1)?.rev ?? 0)) {
    device.confirmed.push({ rev: latest, hash: device.unsure });
    counts.writtenUnanswered++;
  }
  const expected = device.confirmed.slice(-STORED_REVISIONS).toReversed();
  assert.deepEqual(
    kept,
    expected.map(({ rev }) => rev),
  );
  for (const { rev, hash } of expected) {
    const { data } = await sendRequest(address, device, `/sync/backup?rev=${rev}`);
    assert.equal(hashSecret(data), hash, `Revision ${rev} has changed`);
  }
}

const dataDir = mkdtempSync(join(tmpdir(), 'jovimar-kills-'));
let server = await startServerProcess(dataDir);
try {
  const accounts = Array.from({ length: DEVICES }, () => createAccount({ address: server.address, dataDir }));
  const devices = (await Promise.all(accounts)).map(({ token }): Device => ({ token, confirmed: [], unsure: null }));
  for (let kill = 1; kill <= KILLS; kill++) {
    const doomed = server;
    let uploads: Promise<unknown> | undefined;
    await new Promise<void>((underWay, fail) => {
      uploads = Promise.all(devices.map((device) => uploadUntilKilled(doomed.address, device, underWay)));
      uploads.then(() => fail(new Error('The server confirmed nothing')), fail);
    });
    await sleep(randomInt(150));
    await doomed.kill();
    await uploads;
    server = await startServerProcess(dataDir);
    await Promise.all(devices.map((device) => checkRevisions(server.address, device)));
    if (kill % 20 === 0) console.log(`${kill} kills`);
  }
  await server.kill();
  const db = openDatabase(join(dataDir, 'simulated.sqlite'));
  assert.equal(db.pragma('integrity_check', { simple: true }), 'ok');
  db.close();
  console.log(
    `${KILLS} kills, ${counts.confirmed} confirmed uploads, none lost; ` +
      `${counts.writtenUnanswered} more were written whole without an answer`,
  );
} finally {
  await server.kill();
  rmSync(dataDir, { recursive: true });
}
