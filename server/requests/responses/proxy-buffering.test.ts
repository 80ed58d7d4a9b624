import { Readable } from 'node:stream';
import Fastify from 'fastify';
import { expect, test } from 'vitest';
import { compressJsonResponses } from './compress';
import { disableProxyBuffering } from './proxy-buffering';

const LONG = 100_000;
const parts = (length: number) => Readable.from([Buffer.alloc(length)]);

test.each<[string, unknown, number | undefined, string | undefined]>([
  ['a long text', 'a'.repeat(LONG), undefined, 'no'],
  ['long bytes', Buffer.alloc(LONG), undefined, 'no'],
  ['a long file', parts(LONG), LONG, 'no'],
  ['parts of any length', parts(10), undefined, 'no'],
  ['a long list that is short once packed', Array(LONG).fill(1), undefined, undefined],
  ['a short file', parts(10), 10, undefined],
  ['nothing', null, undefined, undefined],
])('a proxy is told not to buffer a response on its disk if it may be too long for its memory: %s', async (...row) => {
  const [, answer, length, told] = row;
  const server = Fastify();
  compressJsonResponses(server);
  disableProxyBuffering(server);
  server.get('/', (_request, reply) => reply.headers(length ? { 'Content-Length': length } : {}).send(answer));
  const { headers } = await server.inject({ url: '/', headers: { 'accept-encoding': 'gzip' } });
  expect(headers['x-accel-buffering']).toBe(told);
});
