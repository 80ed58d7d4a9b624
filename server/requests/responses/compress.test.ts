import { randomBytes } from 'node:crypto';
import { connect } from 'node:net';
import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { gunzipSync, gzip } from 'node:zlib';
import Fastify from 'fastify';
import { expect, onTestFinished, test, vi } from 'vitest';
import { compressJsonResponses } from './compress';
import { runRequestsAsServerTasks } from '../load-control/server-task';

vi.mock(import('node:zlib'), { spy: true });

const LIST = Array.from({ length: 500 }, (_, i) => ({ sym: `COIN${i}`, p: i }));

test.each([
  ['a long list', '/list', 'gzip, br', 'gzip'],
  ['a long list for a client that can’t unpack it', '/list', 'identity', undefined],
  ['a long list that comes in parts', '/parts', 'gzip', 'gzip'],
  ['a short answer', '/short', 'gzip', undefined],
  ['a long text that is no JSON', '/text', 'gzip', undefined],
])('%s', async (_, url, takes, encoding) => {
  const server = Fastify();
  compressJsonResponses(server);
  server.get('/list', () => LIST);
  server.get('/parts', (_request, reply) =>
    reply.type('application/json').send(Readable.from(JSON.stringify(LIST).match(/.{1,500}/g) ?? [])),
  );
  server.get('/short', () => LIST.slice(0, 3));
  server.get('/text', (_request, reply) => reply.type('text/event-stream').send(JSON.stringify(LIST)));
  const answer = await server.inject({ url, headers: { 'accept-encoding': takes } });
  expect(answer.headers['content-encoding']).toBe(encoding);
  const body = encoding ? gunzipSync(answer.rawPayload) : answer.rawPayload;
  expect(JSON.parse(body.toString())).toEqual(url === '/short' ? LIST.slice(0, 3) : LIST);
});

test('a response that many clients get is compressed once, as a text and as bytes', async () => {
  const server = Fastify();
  compressJsonResponses(server);
  const bytes = Buffer.from(JSON.stringify(LIST));
  let first = 'a';
  server.get('/text', () => [first, ...LIST]);
  server.get('/bytes', (_request, reply) => reply.type('application/json').send(bytes));
  vi.mocked(gzip).mockClear();
  const get = async (url: string) => {
    const { rawPayload } = await server.inject({ url, headers: { 'accept-encoding': 'gzip' } });
    return JSON.parse(gunzipSync(rawPayload).toString()) as unknown[];
  };
  for (const url of ['/text', '/bytes']) await Promise.all([get(url), get(url)]).then(() => get(url));
  expect(gzip).toHaveBeenCalledTimes(2);
  // A different text with the same length must not come from the cache.
  first = 'b';
  expect((await get('/text'))[0]).toBe('b');
});

test('long texts that compress well don’t fill the memory', async () => {
  const server = Fastify();
  compressJsonResponses(server);
  server.get<{ Params: { page: string } }>('/:page', ({ params }) => [params.page, 'a'.repeat(5_000_000)]);
  vi.mocked(gzip).mockClear();
  const get = (page: number) => server.inject({ url: `/${page}`, headers: { 'accept-encoding': 'gzip' } });
  for (const page of [1, 2, 3, 4, 4, 1]) await get(page);
  expect(gzip).toHaveBeenCalledTimes(5);
});

test('a client that requests many long lists doesn’t delay others, and nothing is compressed for it after it has disconnected', async () => {
  const server = Fastify({ forceCloseConnections: true });
  onTestFinished(() => server.close());
  runRequestsAsServerTasks(server);
  compressJsonResponses(server);
  server.get('/:page', ({ url }) => [url, randomBytes(url.length > 5 ? 5_000_000 : 5000).toString('hex')]);
  vi.mocked(gzip).mockClear();
  const { port } = new URL(await server.listen({ port: 0, host: '127.0.0.1' }));
  const headers = { 'accept-encoding': 'gzip' };
  const lines = Array.from({ length: 10 }, (_, place) => {
    const line = connect(Number(port), '127.0.0.1');
    line.write(`GET /long${place} HTTP/1.1\r\nHost: x\r\nAccept-Encoding: gzip\r\n\r\n`);
    return line;
  });
  await expect.poll(() => vi.mocked(gzip).mock.calls.length).toBe(2);
  await server.inject({ url: '/a', headers, remoteAddress: '10.0.0.2' });
  expect(vi.mocked(gzip).mock.calls.length).toBeLessThan(6);
  for (const line of lines) line.destroy();
  await sleep(1000);
  expect(vi.mocked(gzip).mock.calls.length).toBeLessThan(9);
});
