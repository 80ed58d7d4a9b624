/*
 * Streams a body over a raw socket to an HTTP server in the same process and checks that it
 * arrives unchanged but in few chunks. The handler answers with the number of chunks and their
 * joined text as JSON. It reads either immediately or only after more than 10,000 bytes have come
 * in.
 */
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { setImmediate as letItGo } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { ClientMemoryLimiter } from './connection-memory';

/**
 * The chunks in which the request body is sent: mostly single bytes, and a few that are larger than the server's
 * buffer.
 */
const SENT = Array.from({ length: 3000 }, (_, place) => `${place % 10}`.repeat(place % 500 === 250 ? 9000 : 1));

test.each([
  ['at once', async () => {}],
  ['late', ({ socket }: IncomingMessage) => expect.poll(() => socket.bytesRead).toBeGreaterThan(10_000)],
])('a body that arrives byte by byte and is read %s is complete, and consists of few chunks', async (_, begin) => {
  const connections = new ClientMemoryLimiter(
    () => '',
    () => false,
  );
  const server = connections.createHttpServer(async (request, response) => {
    await begin(request);
    const pieces: Buffer[] = [];
    await once(
      request.on('data', (piece: Buffer) => pieces.push(piece)),
      'end',
    );
    response.end(JSON.stringify([pieces.length, Buffer.concat(pieces).toString()]));
  });
  onTestFinished(() => void server.close());
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const socket = connect((server.address() as { port: number }).port, '127.0.0.1').setNoDelay();
  socket.write(`POST / HTTP/1.1\r\nHost: x\r\nConnection: close\r\nContent-Length: ${SENT.join('').length}\r\n\r\n`);
  const answer = text(socket);
  for (const piece of SENT) {
    socket.write(piece);
    // Lets the server read this piece before the next one is written; otherwise the single bytes
    // could arrive already joined.
    await letItGo();
  }
  const [pieces, body] = JSON.parse((await answer).split('\r\n\r\n')[1] ?? '');
  // Six pieces exceed the 4096-byte buffer. With the small ones joined before, between and after
  // them, that makes about 13 chunks instead of 3000.
  expect([pieces < 30, body]).toEqual([true, SENT.join('')]);
});
