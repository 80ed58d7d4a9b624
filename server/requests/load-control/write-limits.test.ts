import Fastify from 'fastify';
import { expect, test } from 'vitest';
import { queueWriteRequestsFairly } from './write-limits';

test('writes take turns by address, however many accounts share one, and none is refused', async () => {
  const api = Fastify();
  queueWriteRequestsFairly(api);
  const written: string[] = [];
  api.put('/', async ({ ip }) => written.push(ip));
  const write = (remoteAddress: string) => api.inject({ method: 'PUT', url: '/', remoteAddress });
  const office = Array.from({ length: 480 }, () => write('10.0.0.1'));
  const answers = await Promise.all([...office, write('10.0.0.2')]);
  expect(new Set(answers.map(({ statusCode }) => statusCode))).toEqual(new Set([200]));
  expect(written).toHaveLength(481);
  expect(written.indexOf('10.0.0.2')).toBeLessThan(5);
});
