import { once } from 'node:events';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import Fastify from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { withoutPipelines } from './pipelines';

test('a line that asks a thousand things at once is cut, and one that waits for each answer isn’t', async () => {
  let answered = 0;
  const server = Fastify({ serverFactory: withoutPipelines, forceCloseConnections: true });
  onTestFinished(() => server.close());
  server.get('/', async () => `${++answered}.`);
  const { port } = new URL(await server.listen({ port: 0, host: '127.0.0.1' }));
  const asking = 'GET / HTTP/1.1\r\nHost: x\r\n\r\n';

  const patient = connect(Number(port), '127.0.0.1');
  for (let turn = 1; turn <= 20; turn++) {
    patient.write(asking);
    expect(String((await once(patient, 'data'))[0])).toContain(`\r\n\r\n${turn}.`);
  }
  patient.destroy();
  const hasty = connect(Number(port), '127.0.0.1');
  hasty.write(asking.repeat(2000));
  await text(hasty).catch(() => {});
  expect(answered).toBeLessThan(30);
});
