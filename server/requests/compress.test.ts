import { Readable } from 'node:stream';
import { gunzipSync } from 'node:zlib';
import Fastify from 'fastify';
import { expect, test } from 'vitest';
import { compressAnswers } from './compress';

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
