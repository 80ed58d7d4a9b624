/*
 * Checks uploading, reading, cleaning up and announcing cloud copies on two levels. Some tests
 * start a server and send HTTP requests, so that validation, rate limits and streams take part;
 * the others call `CloudCopyStore` directly on a database of their own, where they can limit its
 * size, restore it or run the cleanup at a chosen moment. Both levels depend on the chain of base
 * revisions: an upload succeeds when it names the latest revision, so the upload helpers look that
 * up first.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import Sqlite from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';
import type { SignedIn } from '../../tests/test-accounts';
import { type Database, openDatabase } from '../database';
import { MIGRATIONS } from '../database/migrations';
import { createStatementCache } from '../database/statement-cache';
import { advanceTime, type TestServer, startTestServer } from '../accounts/fixture';
import { CloudCopyStore } from './cloud-copy-store';

/**
 * Opens the event stream of a device. When the stream ends, `revisions` resolves with the revisions of the cloud copy
 * that it has announced.
 */
async function listen(server: TestServer, { token }: SignedIn, since = 0) {
  // This resolves once the headers have arrived. The server registers the stream in the same step
  // in which it sends them, so an upload made after `listen` is announced on it.
  const answer = await fetch(`${server.address}/v1/sync/events?since=${since}`, {
    headers: { authorization: `Bearer ${token}` },
  });
  // Not awaited here, because the text is complete only when the server ends the stream. Pings
  // don't match the pattern and are skipped.
  const revisions = answer
    .text()
    .then((text) =>
      [...text.matchAll(/^event: backup\ndata: (.*)\n\n/gm)].map(([, data = '']) => JSON.parse(data).rev),
    );
  // The promise is wrapped in an object, since an async function that returned it directly would
  // wait for the end of the stream.
  return { answer, revisions };
}

type Device = ReturnType<TestServer['as']>;

/** Uploads several copies one after the other, each based on the previous one. Returns their revisions. */
async function uploads(device: Device, ...cloudCopies: string[]): Promise<number[]> {
  // The list starts with the current revision, or 0 without a copy, as the base of the first
  // upload; `slice(1)` removes it from the result.
  const revs = [(await device.get('/me')).backup?.rev ?? 0];
  for (const data of cloudCopies) revs.push((await device.put('/sync/backup', { data, baseRev: revs.at(-1) })).rev);
  return revs.slice(1);
}

test('of several uploads based on the same revision exactly one succeeds, and the other devices get the current state', async () => {
  const server = await startTestServer();
  const device = server.as(await server.newAccount());
  const cloudCopies = ['AAAA', 'BBBB', 'CCCC'];
  // All three name base 0. An upload that passes the first check is checked again in the
  // transaction that commits it, so a second one can't succeed.
  const answers = await Promise.all(cloudCopies.map((data) => device.put('/sync/backup', { data, at: 1, baseRev: 0 })));
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409, 409]);
  const won = answers.findIndex(({ status }) => status === 200);
  const meta = { rev: answers[won].rev, at: answers[won].at, size: 4 };
  // Picks one of the refused answers: if the first upload won, `at(-1)` is the last one. The
  // conflict already carries the winner's revision, time and size.
  expect(answers.at(won - 1)).toMatchObject({ code: 'conflict', ...meta });
  expect(await device.get('/sync/backup')).toMatchObject({ data: cloudCopies[won], ...meta });
  expect((await device.get('/me')).backup).toEqual(meta);
});

test('three revisions are kept, for their own account only', async () => {
  const server = await startTestServer();
  const [device, stranger] = [server.as(await server.newAccount()), server.as(await server.newAccount())];
  const [first, second, third, last = 0] = await uploads(device, 'rev1', 'rev2', 'rev3', 'rev4');
  expect([...(await device.get('/sync/versions'))].map(({ rev }) => rev)).toEqual([last, third, second]);
  expect((await device.get(`/sync/backup?rev=${second}`)).data).toBe('rev2');
  // The fourth upload has displaced this revision. Its number isn't above the account's highest,
  // so the answer is a conflict with the current state, while `last + 1` was never given out and
  // is "not found".
  expect(await device.get(`/sync/backup?rev=${first}`)).toMatchObject({ code: 'conflict', rev: last });
  expect(await device.get(`/sync/backup?rev=${last + 1}`)).toMatchObject({ status: 404, code: 'not_found' });
  expect(await stranger.get(`/sync/backup?rev=${last}`)).toMatchObject({ code: 'not_found' });
  expect(await stranger.put('/sync/backup', { data: 'AAAA', baseRev: last })).toMatchObject({
    code: 'conflict',
    rev: 0,
  });
});

test('a revision of null is not revision 0, and a device that uploads too often has to wait', async () => {
  const server = await startTestServer();
  const device = server.as(await server.newAccount());
  // Each of these values would become 0 if it were converted to a number, and 0 is the valid base
  // for a first upload.
  for (const baseRev of [null, '0', false]) {
    expect((await device.put('/sync/backup', { data: 'AAAA', baseRev })).status).toBe(400);
  }
  advanceTime(0);
  // Five uploads use up what the limiter allows at once, so the sixth is refused before the store
  // is called.
  const baseRev = (await uploads(device, 'AAAA', 'AAAA', 'AAAA', 'AAAA', 'AAAA')).at(-1);
  const { code, retryAfter } = await device.put('/sync/backup', { data: 'AAAA', baseRev });
  expect(code).toBe('too_soon');
  advanceTime(retryAfter * 1000);
  // The same base is still valid after the wait, because the refused upload stored nothing.
  expect((await device.put('/sync/backup', { data: 'AAAA', baseRev })).rev).toBeGreaterThan(baseRev ?? 0);
});

test('a large copy arrives complete, and one that is too large is refused with an explanation', async () => {
  const server = await startTestServer();
  const account = await server.newAccount();
  const ask = async (body?: string) => {
    const headers = { authorization: `Bearer ${account.token}`, 'content-type': 'application/json' };
    const answer = await fetch(`${server.address}/v1/sync/backup`, { method: body ? 'PUT' : 'GET', headers, body });
    return answer.json();
  };
  const upload = (data: string) => ask(JSON.stringify({ data, at: 1, baseRev: 0 }));
  // 33 MiB of text exceeds the body limit of 32 MiB.
  expect(await upload('A'.repeat(33 << 20))).toMatchObject({ code: 'too_large' });
  // The quote is escaped in the request, so the JSON is valid, but a download inserts the copy
  // without escaping and therefore needs pure base64.
  expect(await upload(`${'A'.repeat(1 << 20)}"`)).toMatchObject({ code: 'bad_request' });
  // 23 MiB of random bytes become 32,156,332 characters of base64, just below the limit of
  // 33,554,432.
  const copy = randomBytes(23 << 20).toString('base64');
  expect(await upload(copy)).toMatchObject({ size: copy.length });
  expect((await ask()).data === copy).toBe(true);
});

/** Returns the cloud copy store of this database, and a function that uploads a copy for a test account. */
function copiesIn(db: Database) {
  const cloudCopies = new CloudCopyStore(db, createStatementCache(db));
  // The default base is looked up at each call, so awaited uploads follow each other. The data is
  // a single chunk and is thus stored as one part.
  const upload = (data: string, baseRev = cloudCopies.findLatest('a')?.rev ?? 0) =>
    cloudCopies.upload('a', baseRev, [Buffer.from(data)], () => {});
  return { copies: cloudCopies, upload };
}

function emptyAccount(): Database {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  return db;
}

test('copies that were stored before the split into parts can still be read', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-copies-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'test.sqlite');
  // Applies only the first 13 migrations, so that a copy is still inserted as a single value in
  // its row. Opening the file again below applies the rest.
  const old = openDatabase(file, MIGRATIONS.slice(0, 13));
  old.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  const kept = [randomBytes(3 << 19).toString('base64'), 'AAAA'];
  for (const [rev, data] of kept.entries()) {
    old.prepare("INSERT INTO copies VALUES ('a', ?, 0, ?, ?)").run(rev + 1, data.length, data);
  }
  old.close();
  const db = openDatabase(file);
  const { copies: cloudCopies, upload } = copiesIn(db);
  // Runs before anything is read, to show that the cleanup doesn't take the converted copies for
  // unused ones.
  await cloudCopies.deleteUnused();
  expect((await upload('BBBB')).size).toBe(4);
  const found = await Promise.all(
    [1, 2, undefined].map((rev) => cloudCopies.read(cloudCopies.find('a', rev)).then(text)),
  );
  expect(found).toEqual([...kept, 'BBBB']);
  db.close();
});

test('of hundreds of copies that a client reads at once some are refused, before their responses begin', async () => {
  const server = await startTestServer();
  const member = await server.newAccount();
  await uploads(server.as(member), 'AAAA'.repeat(5e5));
  const headers = { authorization: `Bearer ${member.token}` };
  const ask = () =>
    new Promise<number | undefined>((told) => {
      // `agent: false` gives each request its own connection. The status is known as soon as the
      // headers arrive, so the body is discarded.
      get(`${server.address}/v1/sync/backup`, { agent: false, headers }, (answer) => {
        told(answer.statusCode);
        answer.destroy();
      });
    });
  const statuses = await Promise.all(Array.from({ length: 300 }, ask));
  expect([...new Set(statuses)].toSorted()).toEqual([200, 429]);
});

test('a full disk is reported as such, and no stored revision is lost', async () => {
  const db = emptyAccount();
  const { copies: cloudCopies, upload } = copiesIn(db);
  const kept = [await upload('AAAA'), await upload('AAAA'), await upload('AAAA')].toReversed();
  // SQLite doesn't set this limit below the current size, so the database simply can't grow any
  // more.
  db.pragma('max_page_count = 1');
  // Three revisions are stored, so a successful upload would drop the oldest. This one fails while
  // its part is being appended, before the commit deletes anything.
  await expect(upload('A'.repeat(1e6))).rejects.toMatchObject({ code: 'no_space' });
  expect(cloudCopies.listRevisions('a')).toEqual(kept);
});

test('a server that was restored from an older backup uses no revision number again', async () => {
  const db = emptyAccount();
  const earlier = db.serialize();
  const before = copiesIn(db);
  const given = [(await before.upload('AAAA')).rev, (await before.upload('AAAA')).rev];
  // The restored database has forgotten the highest number. Two quick uploads get at most a few
  // numbers beyond the current milliseconds, and three seconds later the time alone exceeds them.
  advanceTime(3000);
  expect(given).not.toContain((await copiesIn(new Sqlite(earlier)).upload('BBBB')).rev);
});

test('nothing remains of replaced revisions and refused uploads, and uploads under way aren’t deleted', async () => {
  const db = emptyAccount();
  const { copies: cloudCopies, upload } = copiesIn(db);
  const size = () => db.prepare('SELECT count(*) FROM copy_parts').pluck().get();
  // Both uploads start from base 0 before either commits, so one fails at its commit. Each cleanup
  // begins while an upload is waiting between its steps, and must skip it.
  const uploads = await Promise.allSettled(
    ['AAAA', 'BBBB'].map((data) => Promise.all([upload(data.repeat(1e6), 0), cloudCopies.deleteUnused()])),
  );
  expect(uploads.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  for (const data of ['CCCC', 'DDDD', 'EEEE']) await upload(data);
  // `confirm` throws after the part was written, which leaves a part without a revision for the
  // cleanup.
  const refused = cloudCopies.upload('a', cloudCopies.findLatest('a')?.rev ?? 0, [Buffer.from('FFFF')], () => {
    throw new Error('signed out meanwhile');
  });
  await expect(refused).rejects.toThrow('signed out');
  await cloudCopies.deleteUnused();
  // Three revisions of one part each remain.
  expect(size()).toBe(3);
  expect(await text(await cloudCopies.read(cloudCopies.find('a')))).toBe('EEEE');
});

test('a stream sends missed and new revisions, until its session ends or the server closes', async () => {
  const server = await startTestServer();
  const phone = await server.newAccount();
  const desk = await server.anotherDevice(phone);
  const upload = async () => (await uploads(server.as(phone), 'AAAA'))[0] ?? 0;
  const first = await upload();
  // The desk has seen nothing and is sent `first` at once; the phone already has it and begins
  // with a ping.
  const [behind, current] = [await listen(server, desk), await listen(server, phone, first)];
  const stranger = await listen(server, await server.newAccount());
  expect(behind.answer.headers.get('content-type')).toMatch(/^text\/event-stream/);
  // The stream bypasses Fastify's normal sending, so this header arrives only because `open`
  // copies the headers of the reply.
  expect(behind.answer.headers.get('access-control-allow-origin')).toBe('*');

  const second = await upload();
  await server.as(phone).post('/account/sessions/end', { others: true });
  const third = await upload();
  // Ending the desk's session ends its stream, which lets this promise resolve; `third` came too
  // late for it.
  expect(await behind.revisions).toEqual([first, second]);
  expect((await listen(server, desk)).answer.status).toBe(401);

  // Closing ends the remaining streams first. Otherwise the server would wait for them, and the
  // promises below would stay pending.
  await server.app.close();
  expect(await current.revisions).toEqual([second, third]);
  expect(await stranger.revisions).toEqual([]);
});
