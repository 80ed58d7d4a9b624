/*
 * Checks how requests to data sources are sent, mostly over real sockets to a local HTTP server
 * that answers in place of the requested host. These requests pass through the real redirect
 * follower, DNS filter and request sender, and in some tests also through the circuit breaker,
 * which takes the client from the task in which the request is made. The redirect tests need no
 * network, because a scripted function replaces the sender. Each local server registers its own
 * closing, which runs after the test.
 */
import { createServer, request as openPlain, type RequestListener } from 'node:http';
import type { RequestOptions } from 'node:https';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test } from 'vitest';
import { createJsonFetcher } from '../market/json-fetcher';
import { ClientsDisconnectedError, runAsPartOfTask, WriteRequestTask } from '../requests/load-control/server-task';
import { isPublicIpAddress } from './public-ip-addresses';
import { withCircuitBreaker } from './circuit-breaker';
import { createRedirectFollowingFetcher, createPublicDnsLookup, createHttpRequestSender } from './index';

/**
 * The redirect follower keeps its default check of URLs in these tests, so this must belong to a
 * known data source, although no request gets there.
 */
const URL_ = 'https://api.mexc.com/api/v3/time';
const GET = { method: 'GET', url: URL_, headers: {} } as const;

const opened: (() => void)[] = [];
// `splice(0)` also empties the list, so that no server is closed again after the next test.
afterEach(() => opened.splice(0).forEach((close) => close()));

/**
 * Starts a local HTTP server that replaces a data source. Returns a function that sends requests for the data source's
 * URLs to this server.
 */
async function sourceAt(
  listener: RequestListener,
  { allowed = (address: string) => address !== '', limitMs = 5000 } = {},
) {
  const server = createServer(listener).listen(0, '127.0.0.1');
  // The port is chosen by the system and is known only once the server listens.
  await new Promise((ready) => server.once('listening', ready));
  opened.push(() => {
    // `close` alone would wait for requests that a listener deliberately leaves unanswered.
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const lookup = createPublicDnsLookup(
    ((_host: string, _options: unknown, done: (error: null, found: unknown) => void) =>
      done(null, [{ address: '127.0.0.1', family: 4 }])) as never,
    allowed,
  );
  // Replaces HTTPS with plain HTTP and redirects to the local port. The host name stays, because
  // Node.js calls `lookup` only for names, not for IP addresses. A query string is dropped.
  const open = ((url: string, options: RequestOptions, answered: never) => {
    const { hostname, pathname } = new URL(url);
    return openPlain({ ...options, hostname, port, path: pathname }, answered);
  }) as never;
  return createRedirectFollowingFetcher(createHttpRequestSender({ lookup }, open), limitMs);
}

test('decompresses a response, and sends a User-Agent of its own', async () => {
  const source = await sourceAt((request, response) => {
    response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Encoding': 'gzip' });
    response.end(gzipSync(JSON.stringify(Object.keys(request.headers).toSorted())));
  });
  // The server answers with the names of the headers it received, so one body proves both the
  // decompression and which headers were sent. Node.js itself adds `connection` and `host`.
  const { type, body } = await source({ ...GET, headers: { accept: 'application/json' } });
  expect(type).toBe('application/json');
  expect(JSON.parse(body.toString())).toEqual(['accept', 'accept-encoding', 'connection', 'host', 'user-agent']);
});

test('reads how long a source asks to wait, in seconds or as a date', async () => {
  const waits = ['120', new Date(Date.now() + 90_000).toUTCString(), 'soon'];
  const source = await sourceAt((_, response) => {
    response.writeHead(429, { 'Retry-After': waits.shift() });
    response.end();
  });
  const heard = async () => (await source(GET)).retryAfterMs;
  expect(await heard()).toBe(120_000);
  // `toUTCString` cuts off the milliseconds and some time passes before the header is read, so the
  // result is slightly below 90,000.
  expect(Math.abs(((await heard()) ?? 0) - 90_000)).toBeLessThan(5000);
  expect(await heard()).toBeUndefined();
});

test('never connects to this machine or its local network, whatever the host name resolves to', async () => {
  let asked = 0;
  const source = await sourceAt(
    (_, response) => {
      asked += 1;
      response.end();
    },
    { allowed: isPublicIpAddress },
  );
  await expect(source(GET)).rejects.toThrow(/no public address/);
  expect(asked).toBe(0);
});

test('cancels a response that is too large or too slow, and still sends requests to the source', async () => {
  // 20 MiB of zeros shrink to a small gzip file. It still exceeds the limit of 16 MiB, because the
  // bytes are counted after decompression.
  const bomb = gzipSync(Buffer.alloc(20 * 1024 * 1024));
  const large = await sourceAt(({ url }, response) => {
    response.writeHead(200, { 'Content-Encoding': 'gzip' });
    response.end(url === '/large' ? bomb : gzipSync('{}'));
  });
  const source = withCircuitBreaker(large);
  await expect(source({ ...GET, url: 'https://api.mexc.com/large' })).rejects.toThrow(/broke off/);
  // The error for a broken-off response has no `code`, so the circuit breaker takes it as a sign
  // of life and doesn't pause the source.
  expect((await source(GET)).body.toString()).toBe('{}');
  const slow = await sourceAt(
    (_, response) => {
      response.write('{');
    },
    { limitMs: 100 },
  );
  // The time limit also covers the body. Once the signal has fired, its reason replaces the "broke
  // off" error.
  await expect(slow(GET)).rejects.toThrow(/aborted/);
});

/**
 * The timeout for responses in the following tests. It is long enough to connect to the local server on a busy machine.
 */
const PATIENCE_MS = 300;

/** Runs a job as part of a request from the client `guest`. */
function as<Result>(guest: string, job: () => Result): Result {
  // The circuit breaker reads the client when it is called, so the request must start inside
  // `job`; its result may be awaited outside.
  return runAsPartOfTask(new WriteRequestTask(guest), job);
}

test.each<[string, RequestListener]>([
  ['hangs up', (_, response) => response.destroy()],
  ['never answers', () => {}],
  ['takes long over its answer', (_, response) => response.write('{')],
  ['is under repair for a day', (_, response) => response.writeHead(503, { 'Retry-After': 86_400 }).end()],
  ['limits', (_, response) => response.writeHead(429).end()],
  ['forbids for ten minutes', (_, response) => response.writeHead(403, { 'Retry-After': 600 }).end()],
  ['shuts out for its country', (_, response) => response.writeHead(451).end()],
  ['misses a page for a day', (_, response) => response.writeHead(404, { 'Retry-After': 86_400 }).end()],
])('a source that %s after an unusual request of one client still serves the others', async (_, odd) => {
  const open = await sourceAt((request, response) => {
    if (request.url?.endsWith('odd')) odd(request, response);
    else response.end();
  });
  const source = withCircuitBreaker(open, { timeoutMs: PATIENCE_MS });
  // Some of these requests never finish during the test, so nothing waits for them. The `catch`
  // keeps a late failure from counting as an unhandled rejection.
  void as('stranger', () => source({ ...GET, url: `${URL_}/odd` })).catch(() => {});
  // The circuit breaker's timeout must have run out before the guest asks, or a silent source
  // wouldn't have been noted yet.
  await sleep(2 * PATIENCE_MS);
  expect((await as('guest', () => source(GET))).status).toBe(200);
});

test('a source that can’t be reached is paused for all clients at once; one that never responds, after several clients have tried', async () => {
  let asked = 0;
  const silent = withCircuitBreaker(await sourceAt(() => void asked++), { timeoutMs: PATIENCE_MS });
  const gone = withCircuitBreaker(async () =>
    Promise.reject(Object.assign(new Error('No way'), { code: 'ECONNREFUSED' })),
  );
  await expect(as('a', () => gone(GET))).rejects.toThrow('No way');
  await expect(as('b', () => gone(GET))).rejects.toThrow('silent');
  // Each pause of 450 ms outlasts the timeout of 300 ms, so each silence is noted before the next
  // request. The first `a`, `b` and `c` reach the server; the second `a` is stopped by its own
  // earlier failure, and `d` and `e` because three clients have failed by then. That makes 3.
  for (const guest of ['a', 'a', 'b', 'c', 'd', 'e']) {
    void as(guest, () => silent(GET)).catch(() => {});
    await sleep(1.5 * PATIENCE_MS);
  }
  expect(asked).toBe(3);
});

test('a source that didn’t respond to a client is missing in the averages of this client only', async () => {
  const open = await sourceAt((request, response) => void (request.url?.endsWith('odd') || response.end('{}')));
  const source = withCircuitBreaker(open, { timeoutMs: PATIENCE_MS });
  const average = createJsonFetcher(source);
  const url = 'https://api.binance.com/api/v3/klines';
  void as('stranger', () => source({ ...GET, url: `${url}/odd` })).catch(() => {});
  await sleep(2 * PATIENCE_MS);
  await expect(as('stranger', () => average(url, 1000))).rejects.toThrow('did not answer');
  expect(await as('guest', () => average(url, 1000))).toEqual({});
});

test('a request that is cancelled because its client uses too much memory doesn’t affect the source', async () => {
  const source = withCircuitBreaker(await sourceAt((_, response) => response.end()));
  const breaking = new AbortController();
  const asking = as('stranger', () => source({ ...GET, signal: breaking.signal }));
  // Aborts before a connection exists. An ordinary abort error has a `code` and would pause the
  // host for all clients, but the reason given here is passed on and recognized.
  breaking.abort(new ClientsDisconnectedError());
  await expect(asking).rejects.toThrow(ClientsDisconnectedError);
  expect((await as('guest', () => source(GET))).status).toBe(200);
});

test('reports the size of received chunks, and stops at a signal', async () => {
  const source = await sourceAt((_, response) => response.write(Buffer.alloc(5000)));
  const breaking = new AbortController();
  let came = 0;
  const onPart = (bytes: number) => {
    came += bytes;
    // The server never ends its response, so only this abort, after exactly 5000 reported bytes,
    // can produce the expected error.
    if (came === 5000) breaking.abort(new Error('Enough'));
  };
  await expect(source({ ...GET, signal: breaking.signal, onChunk: onPart })).rejects.toThrow('Enough');
});

/**
 * Answers with a redirect to each location in turn, then with 200. `asked` lists only URLs that
 * passed the check, because the sender is called after it.
 */
function leading(locations: readonly string[]) {
  const ways = [...locations];
  const asked: string[] = [];
  const source = createRedirectFollowingFetcher(async ({ url }) => {
    asked.push(url);
    const location = ways.shift();
    return { status: location ? 302 : 200, type: 'text/plain', body: Buffer.alloc(0), location };
  });
  return { source, asked };
}

test.each([
  ['https://www.okx.com/a', 'https://www.okx.com/a'],
  ['/b', 'https://api.mexc.com/b'],
])('follows a redirect to %s', async (location, end) => {
  const { source, asked } = leading([location]);
  await source(GET);
  expect(asked.at(-1)).toBe(end);
});

// For the circle, the first request and three redirects are sent; the fourth redirect exceeds the
// limit. Redirects are counted, not compared, so a long chain without repetition would fail too.
test.each([
  ['to an unlisted host', ['https://example.com/'], /not listed/],
  ['to this machine', ['http://127.0.0.1:8080/v1/me'], /not listed/],
  ['in circles', ['/a', '/b', '/a', '/b', '/a'], /circles/],
])('refuses a redirect that leads %s', async (_name, locations, reason) => {
  const { source, asked } = leading(locations);
  await expect(source(GET)).rejects.toThrow(reason);
  expect(asked.every((url) => url.startsWith('https://api.mexc.com/'))).toBe(true);
});

test.each([
  ['1.1.1.1', true],
  ['198.18.0.5', true],
  ['2606:4700::1111', true],
  ['127.0.0.1', false],
  ['10.1.2.3', false],
  ['172.20.0.1', false],
  ['192.168.1.1', false],
  ['169.254.169.254', false],
  ['100.64.0.1', false],
  ['0.0.0.0', false],
  ['224.0.0.1', false],
  ['255.255.255.255', false],
  ['::1', false],
  ['::', false],
  ['fe80::1', false],
  ['fd00::1', false],
  ['::ffff:127.0.0.1', false],
  ['64:ff9b::7f00:1', false],
  ['2002:7f00:1::', false],
  ['localhost', false],
])('%s belongs to the open internet: %s', (address, expected) => {
  expect(isPublicIpAddress(address)).toBe(expected);
});
