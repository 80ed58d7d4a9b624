import Sqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import type { SignedIn } from '../../tests/accounts';
import { openDatabase } from '../database';
import { prepared } from '../database/prepared';
import { later, type TestServer, testServer } from '../accounts/fixture';
import { Copies } from './copies';

/** Collects what a device hears until its line ends. */
async function listen(server: TestServer, { token }: SignedIn, since = 0) {
  const answer = await fetch(`${server.address}/v1/sync/events?since=${since}`, {
    headers: { authorization: `Bearer ${token}` },
  });
  const revisions = answer
    .text()
    .then((text) =>
      [...text.matchAll(/^event: backup\ndata: (.*)\n\n/gm)].map(([, data = '']) => JSON.parse(data).rev),
    );
  return { answer, revisions };
}

type Device = ReturnType<TestServer['as']>;

/** Each over the one before. Answers their revisions. */
async function uploads(device: Device, ...copies: string[]): Promise<number[]> {
  const revs = [(await device.get('/me')).backup?.rev ?? 0];
  for (const data of copies) revs.push((await device.put('/sync/backup', { data, baseRev: revs.at(-1) })).rev);
  return revs.slice(1);
}

test('of devices that upload over one revision exactly one wins, and the others learn what stands', async () => {
  const server = await testServer();
  const device = server.as(await server.newAccount());
  const copies = ['AAAA', 'BBBB', 'CCCC'];
  const answers = await Promise.all(copies.map((data) => device.put('/sync/backup', { data, at: 1, baseRev: 0 })));
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409, 409]);
  const won = answers.findIndex(({ status }) => status === 200);
  const meta = { rev: answers[won].rev, at: answers[won].at, size: 4 };
  expect(answers.at(won - 1)).toMatchObject({ code: 'conflict', ...meta });
  expect(await device.get('/sync/backup')).toMatchObject({ data: copies[won], ...meta });
  expect((await device.get('/me')).backup).toEqual(meta);
});

test('three revisions are kept, for their own account only', async () => {
  const server = await testServer();
  const [device, stranger] = [server.as(await server.newAccount()), server.as(await server.newAccount())];
  const [first, second, third, last = 0] = await uploads(device, 'rev1', 'rev2', 'rev3', 'rev4');
  expect([...(await device.get('/sync/versions'))].map(({ rev }) => rev)).toEqual([last, third, second]);
  expect((await device.get(`/sync/backup?rev=${second}`)).data).toBe('rev2');
  expect(await device.get(`/sync/backup?rev=${first}`)).toMatchObject({ code: 'conflict', rev: last });
  expect(await device.get(`/sync/backup?rev=${last + 1}`)).toMatchObject({ status: 404, code: 'not_found' });
  expect(await stranger.get(`/sync/backup?rev=${last}`)).toMatchObject({ code: 'not_found' });
  expect(await stranger.put('/sync/backup', { data: 'AAAA', baseRev: last })).toMatchObject({
    code: 'conflict',
    rev: 0,
  });
});

test('a revision of null is not revision 0, and a hasty device is told to wait', async () => {
  const server = await testServer();
  const device = server.as(await server.newAccount());
  for (const baseRev of [null, '0', false]) {
    expect((await device.put('/sync/backup', { data: 'AAAA', baseRev })).status).toBe(400);
  }
  later(0);
  const baseRev = (await uploads(device, 'AAAA', 'AAAA', 'AAAA', 'AAAA', 'AAAA')).at(-1);
  const { code, retryAfter } = await device.put('/sync/backup', { data: 'AAAA', baseRev });
  expect(code).toBe('too_soon');
  later(retryAfter * 1000);
  expect((await device.put('/sync/backup', { data: 'AAAA', baseRev })).rev).toBeGreaterThan(baseRev ?? 0);
});

test('a large copy arrives whole, and one that is too large is refused in words', async () => {
  const server = await testServer();
  const account = await server.newAccount();
  const upload = (data: string) =>
    fetch(`${server.address}/v1/sync/backup`, {
      method: 'PUT',
      headers: { authorization: `Bearer ${account.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ data, baseRev: 0 }),
    }).then((answer) => answer.json());
  expect(await upload('A'.repeat(33 << 20))).toMatchObject({ code: 'too_large' });
  expect(await upload('A'.repeat(31 << 20))).toMatchObject({ size: 31 << 20 });
  expect((await server.as(account).get('/sync/backup')).data.length).toBe(31 << 20);
});

test('a full disk is told as such and costs no kept revision', () => {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  const copies = new Copies(db, prepared(db));
  const upload = (data: string) => copies.swap('a', copies.latest('a')?.rev ?? 0, data);
  const kept = [upload('AAAA'), upload('AAAA'), upload('AAAA')].toReversed();
  db.pragma('max_page_count = 1');
  expect(() => upload('A'.repeat(1e6))).toThrow(expect.objectContaining({ code: 'no_space' }));
  expect(copies.versions('a')).toEqual(kept);
});

test('a server that was put back to an older day gives no revision’s number again', () => {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  const earlier = db.serialize();
  const before = new Copies(db, prepared(db));
  const first = before.swap('a', 0, 'AAAA').rev;
  const given = [first, before.swap('a', first, 'AAAA').rev];
  later(3000);
  const older = new Sqlite(earlier);
  expect(given).not.toContain(new Copies(older, prepared(older)).swap('a', 0, 'BBBB').rev);
});

test('a stream tells what was missed and what comes, until its session ends or the server closes', async () => {
  const server = await testServer();
  const phone = await server.newAccount();
  const desk = await server.anotherDevice(phone);
  const upload = async () => (await uploads(server.as(phone), 'AAAA'))[0] ?? 0;
  const first = await upload();
  const [behind, current] = [await listen(server, desk), await listen(server, phone, first)];
  const stranger = await listen(server, await server.newAccount());
  expect(behind.answer.headers.get('content-type')).toMatch(/^text\/event-stream/);
  expect(behind.answer.headers.get('access-control-allow-origin')).toBe('*');

  const second = await upload();
  await server.as(phone).post('/account/sessions/end', { others: true });
  const third = await upload();
  expect(await behind.revisions).toEqual([first, second]);
  expect((await listen(server, desk)).answer.status).toBe(401);

  await server.app.close();
  expect(await current.revisions).toEqual([second, third]);
  expect(await stranger.revisions).toEqual([]);
});
