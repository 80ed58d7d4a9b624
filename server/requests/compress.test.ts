/*
 * Sends requests through Fastify servers that have `compressAnswers` on them, and checks the
 * `Content-Encoding` header, the unpacked body or the number of calls to `gzip`. The calls are
 * recorded for the whole file, so a test that counts them clears the record first.
 */
import { Readable } from 'node:stream';
import { gunzipSync, gzip } from 'node:zlib';
import Fastify from 'fastify';
import { expect, test, vi } from 'vitest';
import { compressAnswers } from './compress';

// With `spy` the real functions still run and only their calls are recorded, so the answers can be
// unpacked again.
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
  compressAnswers(server);
  server.get('/list', () => LIST);
  // A stream's length isn't known beforehand, so these pieces of up to 500 characters are packed
  // without a look at the least size.
  server.get('/parts', (_request, reply) =>
    reply.type('application/json').send(Readable.from(JSON.stringify(LIST).match(/.{1,500}/g) ?? [])),
  );
  // Three entries make 67 bytes of JSON, far below the 1024 from which an answer is packed.
  server.get('/short', () => LIST.slice(0, 3));
  // As long as the list, so only its content type keeps it from being packed.
  server.get('/text', (_request, reply) => reply.type('text/event-stream').send(JSON.stringify(LIST)));
  const answer = await server.inject({ url, headers: { 'accept-encoding': takes } });
  expect(answer.headers['content-encoding']).toBe(encoding);
  const body = encoding ? gunzipSync(answer.rawPayload) : answer.rawPayload;
  expect(JSON.parse(body.toString())).toEqual(url === '/short' ? LIST.slice(0, 3) : LIST);
});

test('what many get alike is packed once, as a text and as bytes', async () => {
  const server = Fastify();
  compressAnswers(server);
  const bytes = Buffer.from(JSON.stringify(LIST));
  let first = 'a';
  server.get('/text', () => [first, ...LIST]);
  server.get('/bytes', (_request, reply) => reply.type('application/json').send(bytes));
  vi.mocked(gzip).mockClear();
  const get = async (url: string) => {
    const { rawPayload } = await server.inject({ url, headers: { 'accept-encoding': 'gzip' } });
    return JSON.parse(gunzipSync(rawPayload).toString()) as unknown[];
  };
  // For each path, two requests at the same moment and a third once both are answered.
  for (const url of ['/text', '/bytes']) await Promise.all([get(url), get(url)]).then(() => get(url));
  expect(gzip).toHaveBeenCalledTimes(2);
  // Another text of the same length.
  first = 'b';
  expect((await get('/text'))[0]).toBe('b');
});

test('long texts that pack well don’t fill the memory', async () => {
  const server = Fastify();
  compressAnswers(server);
  server.get<{ Params: { page: string } }>('/:page', ({ params }) => [params.page, 'a'.repeat(5_000_000)]);
  vi.mocked(gzip).mockClear();
  const get = (page: number) => server.inject({ url: `/${page}`, headers: { 'accept-encoding': 'gzip' } });
  for (const page of [1, 2, 3, 4, 4, 1]) await get(page);
  expect(gzip).toHaveBeenCalledTimes(5);
});
