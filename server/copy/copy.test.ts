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

test('of devices that upload over one revision exactly one wins, and the others learn what stands', async () => {
  const server = await testServer();
  const device = server.as(await server.newAccount());
  const copies = ['AAAA', 'BBBB', 'CCCC'];
  const answers = await Promise.all(copies.map((data) => device.put('/sync/backup', { data, at: 1, baseRev: 0 })));
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409, 409]);
  const won = answers.findIndex(({ status }) => status === 200);
  const meta = { rev: 1, at: answers[won].at, size: 4 };
  expect(answers.at(won - 1)).toMatchObject({ code: 'conflict', ...meta });
  expect(await device.get('/sync/backup')).toMatchObject({ data: copies[won], ...meta });
  expect((await device.get('/me')).backup).toEqual(meta);
});

test('three revisions are kept, for their own account only', async () => {
  const server = await testServer();
  const [device, stranger] = [server.as(await server.newAccount()), server.as(await server.newAccount())];
  for (const baseRev of [0, 1, 2, 3]) await device.put('/sync/backup', { data: `rev${baseRev + 1}`, baseRev });
  expect([...(await device.get('/sync/versions'))].map(({ rev }) => rev)).toEqual([4, 3, 2]);
  expect((await device.get('/sync/backup?rev=2')).data).toBe('rev2');
  expect(await device.get('/sync/backup?rev=1')).toMatchObject({ code: 'conflict', rev: 4 });
  expect(await device.get('/sync/backup?rev=5')).toMatchObject({ status: 404, code: 'not_found' });
  expect(await stranger.get('/sync/backup?rev=4')).toMatchObject({ code: 'not_found' });
  expect(await stranger.put('/sync/backup', { data: 'AAAA', baseRev: 4 })).toMatchObject({ code: 'conflict', rev: 0 });
});

test('a revision of null is not revision 0, and a hasty device is told to wait', async () => {
  const server = await testServer();
  const device = server.as(await server.newAccount());
  for (const baseRev of [null, '0', false]) {
    expect((await device.put('/sync/backup', { data: 'AAAA', baseRev })).status).toBe(400);
  }
  later(0);
  for (const baseRev of [0, 1, 2, 3, 4]) await device.put('/sync/backup', { data: 'AAAA', baseRev });
  const { code, retryAfter } = await device.put('/sync/backup', { data: 'AAAA', baseRev: 5 });
  expect(code).toBe('too_soon');
  later(retryAfter * 1000);
  expect((await device.put('/sync/backup', { data: 'AAAA', baseRev: 5 })).rev).toBe(6);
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
  expect(await upload('A'.repeat(31 << 20))).toMatchObject({ rev: 1 });
  expect((await server.as(account).get('/sync/backup')).data.length).toBe(31 << 20);
});

test('a full disk is told as such and costs no kept revision', () => {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  const copies = new Copies(db, prepared(db));
  for (const baseRev of [0, 1, 2]) copies.swap('a', baseRev, 'AAAA');
  db.pragma('max_page_count = 1');
  expect(() => copies.swap('a', 3, 'A'.repeat(1e6))).toThrow(expect.objectContaining({ code: 'no_space' }));
  expect(copies.versions('a').map(({ rev }) => rev)).toEqual([3, 2, 1]);
});

test('a stream tells what was missed and what comes, until its session ends or the server closes', async () => {
  const server = await testServer();
  const phone = await server.newAccount();
  const desk = await server.anotherDevice(phone);
  const upload = (baseRev: number) => server.as(phone).put('/sync/backup', { data: 'AAAA', baseRev });
  await upload(0);
  const [behind, current] = [await listen(server, desk), await listen(server, phone, 1)];
  const stranger = await listen(server, await server.newAccount());
  expect(behind.answer.headers.get('content-type')).toMatch(/^text\/event-stream/);
  expect(behind.answer.headers.get('access-control-allow-origin')).toBe('*');

  await upload(1);
  await server.as(phone).post('/account/sessions/end', { others: true });
  await upload(2);
  expect(await behind.revisions).toEqual([1, 2]);
  expect((await listen(server, desk)).answer.status).toBe(401);

  await server.app.close();
  expect(await current.revisions).toEqual([2, 3]);
  expect(await stranger.revisions).toEqual([]);
});
