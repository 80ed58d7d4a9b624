import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import Fastify, { type preHandlerHookHandler } from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { startTestServer } from '../../accounts/fixture';
import type { AccountServices } from '../../accounts/services';
import { queueRequestsFairly } from '../load-control/request-queue';
import { addErrorHandlers } from './error-handlers';
import { limitLargeRequestBodies } from '../load-control/large-bodies';
import { HttpError } from '../kit/http-error';
import { hasClientDisconnected, runRequestsAsServerTasks } from '../load-control/server-task';
import { queueWriteRequestsFairly } from '../load-control/write-limits';

test.each<[string, string, string?]>([
  ['nested brackets', '['.repeat(1000) + ']'.repeat(1000)],
  ['nested records', '{"a":'.repeat(1000) + '0' + '}'.repeat(1000)],
  ['more lists than any device sends', `[${'[],'.repeat(30_000)}0]`],
  ['more names than any device sends', `{${'"a":0,'.repeat(5000)}"b":0}`],
  ['brackets under a shouted type', '['.repeat(1000) + ']'.repeat(1000), 'Application/JSON; charset=utf-8'],
])('%s are refused before they block the server, but are allowed within a text', async (_, parts, type) => {
  const server = await startTestServer();
  const send = async (sent: string) => {
    const payload = `{"clientId":"a","text":"Hello","diagnostics":{"sent":${sent}}}`;
    const headers = { 'content-type': type ?? 'application/json' };
    const answer = await server.app.inject({ method: 'POST', url: '/v1/support/tickets', headers, payload });
    return [answer.statusCode, answer.json().code];
  };
  expect(await send(parts)).toEqual([400, 'bad_request']);
  expect(await send(JSON.stringify(`"\\${parts}\\"`))).toEqual([200, undefined]);
});

test('a client that sends megabytes of brackets gets an error response', async () => {
  const { address } = await startTestServer();
  const sent = { method: 'POST', headers: { 'content-type': 'application/json' }, body: '['.repeat(5_000_000) };
  const answer = await fetch(`${address}/v1/support/tickets`, sent);
  expect([answer.status, await answer.json()]).toMatchObject([400, { code: 'bad_request' }]);
});

test('a body without a Content-Length is refused and read no further, because it may arrive byte by byte', async () => {
  const { address } = await startTestServer();
  const { hostname, port } = new URL(address);
  const socket = connect(Number(port), hostname).on('error', () => {});
  onTestFinished(() => void socket.destroy());
  socket.write('POST /v1/support/tickets HTTP/1.1\r\nHost: x\r\nTransfer-Encoding: chunked\r\n\r\n1\r\n{\r\n');
  expect(await text(socket)).toMatch(/^HTTP\/1.1 411 [^]*"code":"bad_request"/);
});

/**
 * Sends a request that announces a body of `length` bytes, but only the bytes `sent` of this body. By default, this is
 * a single byte.
 */
function begin(address: string, path: string, length: number, token = '', sent = Buffer.from('{')) {
  const { hostname, port } = new URL(address);
  const socket = connect(Number(port), hostname).on('error', () => {});
  onTestFinished(() => void socket.destroy());
  const headers = [
    'Host: x',
    'X-Forwarded-For: 10.0.0.1',
    `Authorization: Bearer ${token}`,
    'Content-Type: application/json',
    `Content-Length: ${length}`,
  ];
  socket.write(`${token ? 'PUT' : 'POST'} ${path} HTTP/1.1\r\n${headers.join('\r\n')}\r\n\r\n`);
  socket.write(sent);
  return socket;
}

async function firstAnswer(socket: ReturnType<typeof begin>): Promise<string> {
  return new Promise((heard) => {
    socket.once('data', (answer) => heard(/ (\d+) /.exec(String(answer))?.[1] ?? ''));
    // A client that is refused during a large upload may lose the connection before it reads the response.
    socket.once('close', () => heard('cut'));
  });
}

test('large bodies are accepted from signed-in users, and from others only as support messages, a few at once', async () => {
  const { address, as } = await startTestServer({ trustProxy: '127.0.0.1' });
  const large = 5_000_000;
  for (const path of ['/v1/voice/ideas', '/v1/profile/avatar']) {
    expect(await firstAnswer(begin(address, path, large))).toBe('401');
  }
  const nearlyDone = Buffer.alloc(large - 1, ' ');
  for (let i = 0; i < 3; i++) begin(address, '/v1/support/tickets', large, '', nearlyDone);
  await sleep(500);
  expect(await firstAnswer(begin(address, '/v1/support/tickets', large))).toBe('403');
  const message = { clientId: 'a', text: 'Hello', contact: '@'.repeat(400_000) };
  expect((await as(undefined, '10.0.0.2').post('/support/tickets', message)).status).toBe(200);
  expect((await as(undefined, '10.0.0.1').post('/support/tickets', { ...message, contact: null })).status).toBe(200);
});

test.each([
  ['announces large uploads again and again', 1, 12],
  ['stops half way', 12_000_000, 0],
])('a client that %s doesn’t keep others behind its address from uploading their copies', async (_, came, hungUp) => {
  const server = await startTestServer({ trustProxy: '127.0.0.1' });
  const [stranger, neighbour] = [await server.newAccount(), await server.newAccount()];
  const large = 32 * 1024 * 1024;
  const stopped = Buffer.alloc(came, 'A').fill('{"data":"', 0, Math.min(came, 9));
  const upload = () =>
    server.as(neighbour, '10.0.0.1').put('/sync/backup', { data: 'A'.repeat(1_000_000), baseRev: 0 });
  const begun = () => begin(server.address, '/v1/sync/backup', large, stranger.token, stopped);
  for (let turn = 0; turn < hungUp; turn++) {
    const hasty = begun();
    await sleep(20);
    hasty.destroy();
  }
  begun();
  begun();
  await sleep(500);
  // The upload is repeated until it succeeds, because a refused device also tries again after a while.
  await expect.poll(async () => (await upload()).status, { interval: 1500, timeout: 10_000 }).toBe(200);
});

const LARGE = 12 * 1024 * 1024;
const WHOLE = Buffer.alloc(LARGE, ' ').fill('{}', 0, 2);

const dropTheGone: preHandlerHookHandler = (_, { raw }, done) =>
  void setTimeout(() => hasClientDisconnected(raw) || done(), 100);

/**
 * Starts a server with a route for each way in which an upload can end. The uploads are so large that one IP address
 * may send only one at a time.
 */
async function uploadServer() {
  const server = Fastify({ forceCloseConnections: true });
  onTestFinished(() => server.close());
  queueRequestsFairly(server);
  addErrorHandlers(server);
  queueWriteRequestsFairly(server);
  runRequestsAsServerTasks(server);
  limitLargeRequestBodies(server, { settings: {} } as AccountServices);
  const begun: (() => void)[] = [];
  const large = { bodyLimit: LARGE, config: { largeFromAnybody: true } } as const;
  server.post('/taken', large, async () => 'taken');
  server.post('/works', large, () => new Promise((done) => begun.push(() => done('done'))));
  server.post('/fails', large, async () => {
    await sleep(100);
    throw new HttpError(409, 'conflict', 'It has changed meanwhile');
  });
  server.post('/hijacked', large, async (_, reply) => void reply.hijack().raw.end('hijacked'));
  server.post('/calls', large, (_, reply) => void setTimeout(() => reply.send('called'), 100));
  server.post('/dropped', { ...large, preHandler: dropTheGone }, async () => 'kept');
  const address = await server.listen({ port: 0, host: '127.0.0.1' });
  const send = (path: string, sent = WHOLE) => begin(address, path, LARGE, '', sent);
  return { begun, send };
}

test('a received body counts until its handler has finished, also when its client has disconnected', async () => {
  const { begun, send } = await uploadServer();
  const hasty = send('/works');
  await expect.poll(() => begun.length).toBe(1);
  hasty.destroy();
  await sleep(50);
  expect(await firstAnswer(send('/taken', WHOLE.subarray(0, 1)))).toBe('403');
  begun[0]?.();
  await expect.poll(() => firstAnswer(send('/taken'))).toBe('200');
});

test.each<[string, string, { came?: number; hangsUpMs?: number }]>([
  ['is answered', '/taken', {}],
  ['fails', '/fails', {}],
  ['is answered by other means', '/hijacked', {}],
  ['is answered later', '/calls', {}],
  ['breaks off half way', '/taken', { came: LARGE / 2, hangsUpMs: 50 }],
  ['loses its sender with the last byte', '/taken', { hangsUpMs: 0 }],
  ['fails when its sender has gone', '/fails', { hangsUpMs: 50 }],
  ['is dropped, since its sender has gone', '/dropped', { hangsUpMs: 50 }],
])('an upload that %s makes room for the next one', async (_, path, { came = LARGE, hangsUpMs }) => {
  const { send } = await uploadServer();
  const upload = send(path, WHOLE.subarray(0, came));
  if (hangsUpMs === undefined) await firstAnswer(upload);
  else {
    await new Promise((sent) => upload.write('', sent));
    await sleep(hangsUpMs);
    upload.destroy();
  }
  await expect.poll(() => firstAnswer(send('/taken'))).toBe('200');
});
