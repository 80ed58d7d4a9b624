import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import Sqlite from 'better-sqlite3';
import { HOUR } from '../src/foundation/time/durations';
import { createServer } from './app';
import { parseSettings } from './settings';
import { stopServer } from './stop';
import { explainStartupError } from './startup-errors';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jovimar-server-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
});
afterEach(() => {
  vi.useRealTimers();
});

async function server(marketRate = 1000) {
  const app = await createServer({
    port: 0,
    host: '127.0.0.1',
    dataDir: folder,
    pageDir: null,
    simulated: true,
    marketRate,
  });
  // Windows can't delete a folder with an open file. Vitest runs the functions of `onTestFinished` in reverse order, so
  // the server closes before its folder is deleted.
  onTestFinished(() => app.close());
  return app;
}

test('pages of any origin can send requests, also to paths that the server doesn’t have', async () => {
  const app = await server();
  const asked = await app.inject({ method: 'OPTIONS', url: '/v1/me', headers: { origin: 'https://example.com' } });
  expect(asked.statusCode).toBe(204);
  expect(asked.headers['access-control-allow-headers']).toContain('X-Relay-Headers');
  expect(asked.headers).not.toHaveProperty('access-control-allow-credentials');

  const missing = await app.inject('/v1/nothing');
  expect(missing.statusCode).toBe(404);
  expect(missing.headers['access-control-allow-origin']).toBe('*');
  expect(missing.json()).not.toHaveProperty('code');
});

const fields = (count: number) => Array.from({ length: count }, (_, place) => `a${place}`);

test.each([
  ['many are read right', 90, [200, 200, 404]],
  // Newer versions of Node.js refuse so many headers themselves, with the status 431.
  ['thousands, which take long to read, are refused', 2000, [400, expect.toBeOneOf([400, 431]), 400]],
])('of a request’s fields %s, on every path', async (_, count, statuses) => {
  const app = await server();
  const address = await app.listen({ port: 0, host: '127.0.0.1' });
  const headers = Object.fromEntries(fields(count / 2).map((name) => [name, '']));
  const answers = await Promise.all([
    fetch(`${address}/v1/candles?${fields(count).join('&')}&s=BTCUSDT&tf=1h&limit=2`),
    fetch(`${address}/v1/health`, { headers }),
    fetch(`${address}/v1/nothing?${fields(count).join('&')}`),
  ]);
  expect(answers.map(({ status }) => status)).toEqual(statuses);
  await app.close();
});

test('a body that is too large is refused with an explanation', async () => {
  const answer = await (
    await server()
  ).inject({
    method: 'POST',
    url: '/v1/relay?u=x',
    headers: { 'content-type': 'text/plain' },
    payload: 'x'.repeat(300_000),
  });
  expect([answer.statusCode, answer.json().code]).toEqual([413, 'too_large']);
});

test.each([
  '/v1/avg/quotes?s=BTCUSDT&s=ETHUSDT',
  '/v1/avg/candles?s=BTCUSDT&tf=1h&tf=1m',
  '/v1/candles?s=BTCUSDT&tf=1h&limit=-5',
  '/v1/liq?ex=okx&ex=htx',
  '/v1/liq?offset=1e9',
  '/v1/liq/bars?sym=BTC&from=-Infinity',
  '/v1/bigtrades?sym=BTC&min=much',
  '/v1/fx/banks?cur=RUB&cur=KZT',
  '/v1/service?rev=a&rev=b',
])('an invalid query is refused: %s', async (url) => {
  const answer = await (await server()).inject(url);
  expect(answer.statusCode).toBe(400);
  expect(answer.json().code).toMatch(/^bad_/);
});

test('a client that keeps sending too many requests still gets its share of every second', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const app = await server(5);
  const statuses: number[] = [];
  for (let asked = 0; asked < 120; asked++) {
    statuses.push((await app.inject(asked % 2 ? '/v1/fx/banks' : '/v1/fx/rate?bank=42')).statusCode);
    vi.setSystemTime(Date.now() + 50);
  }
  expect(statuses.filter((status) => status === 200)).toHaveLength(30);
  vi.setSystemTime(Date.now() - 1);
  const refused = (await app.inject('/v1/fx/banks')).json();
  expect(refused).toMatchObject({ code: 'too_many', retryAfter: expect.any(Number) });
  // Pages wait exactly as long as `retryAfter` says, so it must be neither 0 nor longer than necessary.
  expect(refused.retryAfter).toBeGreaterThan(0);
  expect(refused.retryAfter).toBeLessThanOrEqual(2);
  expect((await app.inject({ url: '/v1/fx/banks', remoteAddress: '10.0.0.2' })).statusCode).toBe(200);
  expect((await app.inject('/v1/health')).statusCode).toBe(200);
  vi.setSystemTime(Date.now() - HOUR);
  expect((await app.inject('/v1/fx/banks')).statusCode).toBe(200);
});

test('the owner’s settings reach the devices, and maintenance closes everything else', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const app = await server();
  const before = (await app.inject('/v1/config')).json();
  expect(before).toMatchObject({
    items: {},
    events: [],
    service: { maintenance: null, notices: [], cond: before.rev },
  });
  expect((await app.inject(`/v1/service?rev=${before.service.rev}`)).json()).toEqual({ same: true });

  writeFileSync(
    join(folder, 'conditions.json'),
    JSON.stringify({
      items: { 'feature:voice': { show: { free: false } } },
      season: 'spring',
      maintenance: { on: true, text: 'Back at noon', until: 5 },
      notices: [
        { id: 'a', text: 'Over', to: 1 },
        { id: 'b', text: 'Soon', from: Date.now() + 60_000 },
      ],
    }),
  );
  vi.setSystemTime(Date.now() + 2000);
  const service = (await app.inject(`/v1/service?rev=${before.service.rev}`)).json();
  expect(service).toMatchObject({
    maintenance: { on: true, text: 'Back at noon' },
    notices: [{ id: 'b' }],
    nextAt: expect.any(Number),
  });
  const config = (await app.inject('/v1/config')).json();
  expect(config).toMatchObject({ season: 'spring', rev: service.cond, service });
  expect(config.rev).not.toBe(before.rev);

  const closed = await app.inject('/v1/avg/quotes?s=BTCUSDT');
  expect(closed.statusCode).toBe(503);
  expect(closed.json()).toMatchObject({ code: 'maintenance', text: 'Back at noon', until: 5 });
  expect((await app.inject('/v1/health')).statusCode).toBe(200);
});

/**
 * Writes the owner's configuration file, or deletes it if `text` is null. Then moves the clock forward, so that the
 * server reads the file again at the next request.
 */
function edit(text: string | null): void {
  const file = join(folder, 'conditions.json');
  if (text === null) rmSync(file);
  else writeFileSync(file, text);
  vi.setSystemTime(Date.now() + 2000);
}

const BUILD = { version: '5.1', url: 'https://example.com/a.apk', size: 9, sha256: 'a'.repeat(64) };

test.each([
  '{"season":',
  'null',
  '{"items":[]}',
  '{"notices":[{"id":"a"}]}',
  '{"events":[{"id":"a","title":"A","from":"today","to":5}]}',
  JSON.stringify({ builds: { windows: BUILD } }),
  JSON.stringify({ builds: { android: { ...BUILD, url: 'http://example.com/a.apk' } } }),
  JSON.stringify({ builds: { android: { ...BUILD, sha256: '' } } }),
])('an invalid settings file is logged and changes nothing: %s', async (text) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  complaint.mockClear();
  edit('{"notices":[{"id":"kept","text":"Hello"}]}');
  const app = await server();
  const notices = async () => (await app.inject('/v1/service')).json().notices;
  await notices();
  edit(text);
  expect(await notices()).toMatchObject([{ id: 'kept' }]);
  edit(text);
  expect(await notices()).toMatchObject([{ id: 'kept' }]);
  expect(complaint).toHaveBeenCalledOnce();
});

test('the manual’s example is valid; without a settings file everything is shown and no app version is offered', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const example = /conditions\.json[^]*?```json([^]*?)```/.exec(readFileSync('docs/server.md', 'utf8'))?.[1] ?? '';
  const app = await server();
  const items = async () => (await app.inject('/v1/config')).json().items;
  const shown = { 'feature:library': { show: { free: true } }, 'feature:bot': { show: { free: true } } };
  const hidden = { show: { free: false } };
  for (let round = 0; round < 2; round++) {
    expect(await items()).toEqual(shown);
    expect((await app.inject('/v1/app/latest')).statusCode).toBe(404);
    edit(example.replace('"on": false', '"on": true'));
    expect(await items()).toEqual({ ...shown, 'feature:bot': hidden, 'theme:football': hidden });
    expect((await app.inject('/v1/app/latest')).json().url).toMatch(/\.apk$/);
    expect((await app.inject('/v1/app/latest?platform=windows')).json().url).toMatch(/\.exe$/);
    expect((await app.inject('/v1/app/latest?platform=constructor')).statusCode).toBe(404);
    edit(null);
  }
});

test('once an announcement has begun, devices learn when the next one does', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  edit(JSON.stringify({ notices: [10_000, 20_000].map((from) => ({ id: `n${from}`, text: 'Hello', from })) }));
  const app = await server();
  const { rev } = (await app.inject('/v1/service')).json();
  vi.setSystemTime(11_000);
  expect((await app.inject(`/v1/service?rev=${rev}`)).json().nextAt).toBe(20_000);
});

test.each([
  [{ PORT: 'many' }, /PORT/],
  [{ PORT: '70000' }, /PORT/],
  [{ MARKET: 'fake' }, /MARKET/],
  [{ ADMINS: 'boss@mail.example, boss' }, /ADMINS/],
  [{ SMTP_URL: 'smtps://mail.example' }, /MAIL_FROM/],
  [{ SMTP_URL: 'smtps://diary:pass#word@mail.example' }, /password.*%23/],
  [{ SMTP_URL: 'smtps://diary:12#word@mail.example' }, /password.*%23/],
  [{ MAIL_A_DAY: 'many' }, /MAIL_A_DAY/],
  [{ GOOGLE_CLIENT_ID: 'id' }, /GOOGLE_CLIENT_SECRET/],
  [{ SECRET_KEY: 'short' }, /SECRET_KEY/],
  [{ TRUST_PROXY: 'true' }, /TRUST_PROXY/],
  [{ TRUST_PROXY: '127.0.0.1/0' }, /TRUST_PROXY/],
  [{ TRUST_PROXY: '::1/64, 10.0.0.0/33' }, /TRUST_PROXY.*33/],
])('invalid settings are refused: %j', (env, reason) => {
  expect(() => parseSettings(env)).toThrow(reason);
});

test('the defaults suit the owner’s own machine, until a mail server makes accounts possible for others', () => {
  const SMTP_URL = 'smtps://mail.example';
  const named = parseSettings({ SMTP_URL, MAIL_FROM: 'Jovimar <diary@example.com>', PORT: '90' });
  expect(named).toMatchObject({ port: 90, ownMachine: false, smtp: { from: 'diary@example.com', name: 'Jovimar' } });
  expect(parseSettings({})).toMatchObject({ port: 8080, ownMachine: true });
  expect(parseSettings({ MARKET: 'simulated' }).port).not.toBe(8080);
});

test('an unknown name in the settings file is reported, and the rest applies', async () => {
  const warning = vi.spyOn(console, 'warn').mockReturnValue();
  edit('{"seasn":"winter","notices":[{"id":"a","text":"Hello","form":1}]}');
  expect((await (await server()).inject('/v1/service')).json().notices).toMatchObject([{ id: 'a' }]);
  expect(warning.mock.calls.join()).toMatch(/\/seasn, \/notices\/0\/form/);
});

test.each([
  [Object.assign(new Error('x'), { code: 'ENOSPC' }), /full/],
  [Object.assign(new Error('x'), { code: 'EROFS' }), /read-only/],
  [Object.assign(new Error('x'), { code: 'SQLITE_READONLY_DIRECTORY' }), /rights/],
  [Object.assign(new Error('x'), { code: 'EACCES', syscall: 'listen', port: 80 }), /port/],
  [Object.assign(new Error('x'), { code: 'ENOTFOUND', syscall: 'getaddrinfo' }), /HOST/],
])('an error that the owner can fix is explained in a sentence: %s', (error, sentence) => {
  expect(explainStartupError(error)).toMatch(sentence);
  expect(explainStartupError(new Error('nobody foresaw it'))).toBeNull();
});

test('a second server on the same data is refused, until the first one has ended', async () => {
  const first = await server();
  await expect(server()).rejects.toThrow(/Another server works on/);
  await first.close();
  await (await server()).close();
});

test('a damaged database is reported in a sentence, and isn’t changed', async () => {
  await (await server()).close();
  const file = join(folder, 'simulated.sqlite');
  const bytes = readFileSync(file);
  // The second half of the file is overwritten, as if a backup had been restored beside the journal of another
  // database.
  const broken = Buffer.concat([bytes.subarray(0, 8192), Buffer.alloc(bytes.length - 8192, 7)]);
  writeFileSync(file, broken);
  await expect(server()).rejects.toThrow(/is damaged.*docs\/server\.md/);
  expect(readFileSync(file).equals(broken)).toBe(true);
});

test('a missing key and a newer database are reported in a sentence', async () => {
  await (await server()).close();
  rmSync(join(folder, 'secret.key'));
  const refusal = () => server().then(() => null, explainStartupError);
  expect(await refusal()).toMatch(/put back .*secret\.key/);
  const db = new Sqlite(join(folder, 'simulated.sqlite'));
  db.pragma('user_version = 999');
  db.close();
  expect(await refusal()).toMatch(/newer version/);
});

test('an interrupted upload isn’t logged', async () => {
  const errors = vi.spyOn(console, 'error').mockReset().mockReturnValue();
  const app = await server();
  const begun = new Promise<void>((told) => void app.addHook('onRequest', async () => told()));
  const ended = new Promise<void>((told) => void app.addHook('onSend', async () => told()));
  const { port } = new URL(await app.listen({ port: 0, host: '127.0.0.1' }));
  const line = connect(Number(port), '127.0.0.1');
  line.write('PUT /v1/sync/backup HTTP/1.1\r\nHost: x\r\nContent-Type: application/json\r\n');
  line.write('Content-Length: 9000\r\n\r\n{"data":"AAAA');
  await begun;
  line.destroy();
  await ended;
  await app.close();
  expect(errors).not.toHaveBeenCalled();
});

test('a server that stops waits only a moment for an unused connection', async () => {
  const app = await server();
  const { port } = new URL(await app.listen({ port: 0, host: '127.0.0.1' }));
  const idle = connect(Number(port), '127.0.0.1');
  await once(idle, 'connect');
  const began = performance.now();
  await stopServer(app, 100);
  expect(performance.now() - began).toBeLessThan(5000);
  idle.destroy();
});
