import { Readable } from 'node:stream';
import Fastify from 'fastify';
import { expect, test } from 'vitest';
import { compressJsonResponses } from './compress';
import { removeBodyFromHeadResponses } from './head-requests';

test('a HEAD request gets the headers only, and nothing of the body is read', async () => {
  const server = Fastify();
  removeBodyFromHeadResponses(server);
  compressJsonResponses(server);
  let read = 0;
  const parts = function* () {
    for (; read < 3; read++) yield Buffer.from('{}');
  };
  server.get('/', async (_, reply) => reply.headers({ 'Content-Length': 6 }).send(Readable.from(parts())));
  const answer = await server.inject({ method: 'HEAD', url: '/' });
  expect([answer.statusCode, answer.headers['content-length'], read]).toEqual([200, '6', 0]);
  expect((await server.inject('/')).payload).toBe('{}{}{}');
});
