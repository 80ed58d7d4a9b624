import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { createGzip } from 'node:zlib';
import Fastify from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { addErrorHandlers } from '../responses/error-handlers';
import { ClientMemoryLimiter } from './connection-memory';
import { runAsPartOfTask, WriteRequestTask } from './server-task';

const MEGABYTE = 1024 * 1024;

/**
 * Starts a server with routes whose responses use much memory. All clients together may use `most` bytes. `files`
 * contains the streams that the server has begun to send.
 */
async function holdingServer(most?: number, isProxy = true) {
  const connections = new ClientMemoryLimiter(
    ({ headers, socket }) => String(isProxy ? headers['x-forwarded-for'] : socket.remoteAddress),
    () => isProxy,
    most,
  );
  const server = Fastify({
    serverFactory: (answer) => connections.createHttpServer(answer),
    forceCloseConnections: true,
  });
  const list = Buffer.alloc(MEGABYTE);
  onTestFinished(() => server.close());
  addErrorHandlers(server);
  connections.trackResponses(server);
  // This response takes as long as one that is being compressed.
  server.addHook('onSend', async (_, __, payload) => (payload === list ? sleep(1500, 'packed') : payload));
  const files: Readable[] = [];
  let heard = 0;
  server.get('/', async () => `${++heard}.`);
  server.get('/list', async () => list);
  server.get('/long', async () => 'A'.repeat(20 * MEGABYTE));
  server.get('/never', () => new Promise(() => heard++));
  server.get('/events', (_, reply) => void reply.hijack().raw.write('first'));
  server.get('/file', async (_, reply) => {
    files.push(Readable.from([Buffer.alloc(20 * MEGABYTE), Buffer.alloc(MEGABYTE)]));
    return reply.send(files.at(-1));
  });
  server.get('/packed', async (_, reply) => {
    const parts = Array<Buffer>(100).fill(randomBytes(MEGABYTE / 4));
    files.push(Readable.from(parts).pipe(createGzip()));
    return reply.header('Content-Encoding', 'gzip').send(files.at(-1));
  });
  server.post('/', async () => 'heard');
  server.post('/upload', { bodyLimit: 100 * MEGABYTE }, async () => 'whole');
  const { port } = new URL(await server.listen({ port: 0, host: '127.0.0.1' }));
  const open = (address: string, first: string, more = '\r\n'): Socket => {
    const socket = connect(Number(port), '127.0.0.1').on('error', () => {});
    onTestFinished(() => void socket.destroy());
    socket.write(first && `${first} HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: ${address}\r\n${more}`);
    return socket;
  };
  return { open, files, heard: () => heard, countFetched: connections.trackFetches.bind(connections) };
}

const answered = (socket: Socket) =>
  new Promise((told) => socket.once('data', (answer) => told(String(answer))).once('close', () => told('cut')));
const BODY = 'Content-Type: application/json\r\nContent-Length';
const closed = (sockets: readonly Socket[]) => sockets.filter((socket) => socket.closed).length;

test.each([
  ['nothing', '', ''],
  ['half a head', 'GET /', 'X-Half: '],
  ['a body that comes slowly', 'POST /', `${BODY}: 1000\r\n\r\n{`],
  ['a body that is too long and only heard out', 'POST /', `${BODY}: 9000000\r\n\r\n{`],
  ['a body that its path doesn’t read', 'GET /never', `${BODY}: 1000\r\n\r\n{`],
  ['a body for no path', 'PUT /nowhere', `${BODY}: 1000\r\n\r\n{`],
  ['a body that comes after its answer', 'GET /', `${BODY}: 1000\r\n\r\n{`],
  ['a body that waits for a word', 'POST /', `Expect: 100-continue\r\n${BODY}: 1000\r\n\r\n`],
  ['a question that waits', 'GET /never', 'Expect: more\r\n\r\n'],
  ['a stream of events', 'GET /events', '\r\n'],
])(
  'the client that uses most memory loses its oldest connections, whatever they contain: %s',
  async (_, first, more) => {
    const { open } = await holdingServer(MEGABYTE);
    const others = Array.from({ length: 20 }, (__, i) => open(`10.0.0.${i}`, 'GET /events').resume());
    await Promise.all(others.map((socket) => once(socket, 'data')));
    const greedy: Socket[] = [];
    for (let i = 0; i < 200; i++) {
      // This client uses one IPv6 site and three IPv4 addresses.
      greedy.push(open(i % 2 ? `2001:db8:1:${i}::1` : `10.0.1.${i % 3}`, first, more).resume());
      if (i % 10 === 0) await sleep(5);
    }
    await expect.poll(() => closed(greedy)).toBeGreaterThan(110);
    const neighbour = open('2001:db8:1::1', 'GET /');
    expect(String((await once(neighbour, 'data'))[0])).toMatch(/^HTTP\/1.1 200/);
    expect([closed(others), greedy[0]?.closed, greedy.at(-1)?.closed]).toEqual([0, true, false]);
  },
);

test.each([
  ['directly', false],
  ['through a proxy', true],
])(
  'a client that connects %s and was disconnected for its memory can’t open thousands of new connections',
  async (_, isProxy) => {
    const { open, heard } = await holdingServer(4 * MEGABYTE, isProxy);
    const began = performance.now();
    for (let i = 0; i < 3000; i++) {
      open('10.0.0.1', 'GET /never');
      if (i % 20 === 0) await sleep(5);
    }
    expect(heard()).toBeLessThan(1000 + (performance.now() - began) / 4);
  },
);

test('the memory of a reused connection doesn’t grow, and refused uploads take none', async () => {
  const { open } = await holdingServer(MEGABYTE);
  const patient = open('10.0.0.1', 'GET /');
  for (let turn = 0; turn < 100; turn++) {
    await once(patient, 'data');
    patient.write(`GET / HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: 10.0.0.1\r\nX-Long: ${'a'.repeat(15_000)}\r\n\r\n`);
  }
  const uploads = Array.from({ length: 10 }, () => open('10.0.0.1', 'POST /', `${BODY}: 9000000\r\n\r\n`));
  for (const upload of uploads) upload.write(Buffer.alloc(5 * MEGABYTE));
  await sleep(1500);
  expect([patient, ...uploads].map((socket) => socket.closed)).toEqual(Array(11).fill(false));
});

test('the rest of an upload that arrives after its response doesn’t count for the next request on the connection', async () => {
  const { open } = await holdingServer(MEGABYTE);
  const patient = open('10.0.0.1', 'GET /', `${BODY}: 9000000\r\n\r\n`);
  await once(patient, 'data');
  patient.write(Buffer.alloc(9_000_000));
  patient.write('GET /never HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: 10.0.0.1\r\n\r\n');
  await sleep(1500);
  expect(patient.closed).toBe(false);
});

test('of many clients with one response each only the last ones are disconnected', async () => {
  const { open } = await holdingServer(100 * MEGABYTE);
  const guests: Socket[] = [];
  for (let i = 0; i < 6; i++) {
    const guest = open(`10.0.0.${i}`, 'GET /long');
    await once(guest, 'readable');
    guests.push(guest);
  }
  await sleep(1500);
  for (const guest of guests) guest.resume();
  const state = () => guests.map(({ closed: isClosed }) => isClosed);
  await expect.poll(state).toEqual([false, false, false, false, true, true]);
});

test('uploads that have just begun don’t cancel those that are nearly complete', async () => {
  const { open } = await holdingServer(20 * MEGABYTE);
  const upload = async (address: string, megabytes: number): Promise<Socket> => {
    const socket = open(address, 'POST /upload', `${BODY}: ${10 * MEGABYTE}\r\n\r\n`);
    await new Promise((sent) => socket.write(Buffer.alloc(megabytes * MEGABYTE), sent));
    return socket;
  };
  const first: Socket[] = [];
  for (let i = 0; i < 3; i++) first.push(await upload(`10.0.0.${i}`, 5));
  const later: Socket[] = [];
  for (let i = 0; i < 6; i++) later.push(await upload(`10.0.1.${i}`, 1));
  await expect.poll(() => closed(later), { timeout: 5000 }).toBeGreaterThan(2);
  expect([closed(first), later[0]?.closed]).toEqual([0, false]);
});

test.each([
  ['before', true],
  ['after', false],
])(
  'a client that connects %s those with large uploads can upload, too, and its event streams stay open',
  async (_, isFirst) => {
    const { open } = await holdingServer(20 * MEGABYTE);
    const upload = async (address: string, whole: number, sent: number): Promise<Socket> => {
      const socket = open(address, 'POST /upload', `${BODY}: ${whole * MEGABYTE}\r\n\r\n`);
      await new Promise((goOn) => socket.write(Buffer.alloc(sent * MEGABYTE), goOn));
      return socket;
    };
    const others = Array.from({ length: 6 }, (__, place) => `10.0.0.${place}`);
    const listen = () => others.flatMap((address) => [1, 2].map(() => open(address, 'GET /events').resume()));
    const early = isFirst ? listen() : [];
    const large = await Promise.all(Array.from({ length: 8 }, (__, place) => upload(`10.0.1.${place}`, 30, 1.5)));
    const lines = [...early, ...(isFirst ? [] : listen())];
    const small = await Promise.all(others.map((address) => upload(address, 2, 1.9)));
    // All uploads together contain 23.4 MB, so the server has to close at least three of the large ones. How many more
    // the server closes depends on how much has arrived when it checks the limit.
    await expect.poll(() => closed(large), { timeout: 5000 }).toBeGreaterThan(2);
    expect([closed(small), closed(lines)]).toEqual([0, 0]);
  },
);

test('of the responses that a client doesn’t read the oldest are cancelled, and none of other clients', async () => {
  const { open } = await holdingServer(60 * MEGABYTE);
  /** Requests a long response and waits only for its beginning, so that the server has to keep the rest in memory. */
  const ask = async (address: string): Promise<Socket> => {
    const socket = open(address, 'GET /long');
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
  await sleep(1500);
  expect(await Promise.all([others, ...greedy].map(whole))).toEqual([true, false, false, false, true]);
});

test('a response that is compressed while it is sent counts with all the memory that it takes', async () => {
  const { open, files } = await holdingServer(10 * MEGABYTE);
  const cut = () => files.filter(({ destroyed }) => destroyed).length;
  for (let i = 0; i < 20; i++) open('10.0.0.1', 'GET /packed');
  await expect.poll(cut).toBeGreaterThan(5);
  expect(cut()).toBeLessThan(20);
});

test('requests on one connection are answered one after the other, and no file stays open when it closes', async () => {
  const { open, files } = await holdingServer();
  const patient = open('10.0.0.1', 'GET /');
  const others = 'GET / HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(2);
  patient.write(`${others}GET / HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n`);
  expect([...(await text(patient)).matchAll(/\r\n\r\n(\d)/g)].map(([, turn]) => turn)).toEqual(['1', '2', '3', '4']);

  const hasty = open('10.0.0.1', 'GET /file');
  hasty.write('GET /file HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(3));
  await once(hasty, 'readable');
  hasty.destroy();
  await sleep(100);
  expect(files.map(({ destroyed }) => destroyed)).toEqual([true]);

  // This body is refused as too large, and the server must not answer any further request on its connection.
  const long = open('10.0.0.1', 'POST /', `${BODY}: ${2 * MEGABYTE}\r\n\r\n`);
  long.write(Buffer.alloc(2 * MEGABYTE));
  long.write('GET /file HTTP/1.1\r\nHost: x\r\n\r\n');
  expect(await text(long)).toMatch(/^HTTP\/1.1 413/);
  await sleep(100);
  expect(files.every(({ destroyed }) => destroyed)).toBe(true);
});

test('a request with “Expect: 100-continue” gets no response before its body begins, and its connection can be reused', async () => {
  const { open } = await holdingServer();
  const patient = open('10.0.0.1', 'GET /', `Expect: 100-continue\r\n${BODY}: 1000000\r\n\r\n`);
  await sleep(200);
  expect(patient.bytesRead).toBe(0);
  patient.write(Buffer.alloc(10_000));
  expect(await answered(patient)).toMatch(/^HTTP\/1.1 200/);
  patient.write(Buffer.alloc(990_000));
  patient.write('GET / HTTP/1.1\r\nHost: x\r\nExpect: 100-continue\r\n\r\n');
  expect(await answered(patient)).toMatch(/^HTTP\/1.1 200/);
});

test('a connection with thousands of simultaneous requests is closed', async () => {
  const { open, heard } = await holdingServer();
  const hasty = open('10.0.0.1', 'GET /');
  hasty.write('GET / HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(2000));
  await text(hasty).catch(() => {});
  expect(heard()).toBeLessThan(5);
});

test('the client whose requests to data sources take most memory loses the largest of them', async () => {
  const connections = new ClientMemoryLimiter(
    () => '',
    () => false,
    10 * MEGABYTE,
  );
  const lost: string[] = [];
  const source = connections.trackFetches(async ({ url, signal, onChunk: onPart }) => {
    signal?.addEventListener('abort', () => lost.push(url));
    onPart?.(Number(url) * MEGABYTE);
    return new Promise(() => {});
  });
  const fetch = (site: string, megabytes: number) =>
    void runAsPartOfTask(new WriteRequestTask(site), () => source({ method: 'GET', url: `${megabytes}`, headers: {} }));
  for (const megabytes of [1, 4, 3]) fetch('stranger', megabytes);
  fetch('guest', 3);
  await expect.poll(() => lost).toEqual(['4']);
});

test('a client that loses connections keeps a request to a data source that has received nothing yet', async () => {
  const { open, countFetched } = await holdingServer(MEGABYTE);
  let isLost = false;
  const source = countFetched(({ signal }) => {
    signal?.addEventListener('abort', () => (isLost = true));
    return new Promise(() => {});
  });
  void runAsPartOfTask(new WriteRequestTask('10.0.0.1'), () => source({ method: 'GET', url: '', headers: {} }));
  const greedy = Array.from({ length: 200 }, () => open('10.0.0.1', 'GET /events').resume());
  await expect.poll(() => closed(greedy)).toBeGreaterThan(50);
  expect(isLost).toBe(false);
});

test('many devices behind one address that load the same long list at once keep their connections', async () => {
  const { open } = await holdingServer(20 * MEGABYTE);
  const office = Array.from({ length: 60 }, () => open('10.0.0.1', 'GET /list'));
  const answers = await Promise.all(office.map(answered));
  expect(answers.filter((answer) => !String(answer).endsWith('packed'))).toEqual([]);
});
