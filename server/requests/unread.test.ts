import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import Fastify from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { giveUpUnread } from './unread';

const MEGABYTE = 1024 * 1024;

test('of the answers that a guest doesn’t read the oldest are given up, and nobody else’s', async () => {
  const server = Fastify({ trustProxy: '127.0.0.1', forceCloseConnections: true });
  onTestFinished(() => server.close());
  giveUpUnread(server, 50 * MEGABYTE, 20);
  server.get('/', async () => 'A'.repeat(20 * MEGABYTE));
  const { port } = new URL(await server.listen({ port: 0, host: '127.0.0.1' }));

  /** Reads a little, and then nothing more. */
  const ask = async (address: string): Promise<Socket> => {
    const socket = connect(Number(port), '127.0.0.1').on('error', () => {});
    onTestFinished(() => void socket.destroy());
    socket.write(`GET / HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: ${address}\r\n\r\n`);
    await once(socket, 'readable');
    return socket;
  };
  const whole = (socket: Socket) =>
    new Promise<boolean>((told) => {
      let length = 0;
      socket.on('data', (chunk: Buffer) => (length += chunk.length) > 20 * MEGABYTE && told(true));
      if (socket.closed) told(false);
      else socket.once('close', () => told(false));
    });
  const others = await ask('10.0.0.2');
  const greedy = [];
  for (let i = 0; i < 4; i++) greedy.push(await ask(`2001:db8:1:${i}::1`));
  const open = () => new Promise<number>((told) => server.server.getConnections((_, count) => told(count)));
  await expect.poll(open).toBeLessThan(5);
  expect(await Promise.all([others, ...greedy].map(whole))).toEqual([true, false, false, true, true]);
});
