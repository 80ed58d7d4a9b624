import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createServer } from './app';
import { settingsFrom } from './settings';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jovimar-server-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

function server() {
  return createServer({
    port: 0,
    host: '127.0.0.1',
    dataDir: folder,
    pageDir: null,
    simulated: true,
    marketRate: 1000,
  });
}

test('a page of any origin may ask, also for what this server lacks', async () => {
  const app = await server();
  const asked = await app.inject({ method: 'OPTIONS', url: '/v1/me', headers: { origin: 'https://example.com' } });
  expect(asked.statusCode).toBe(204);
  expect(asked.headers['access-control-allow-headers']).toContain('X-Relay-Headers');
  expect(asked.headers).not.toHaveProperty('access-control-allow-credentials');

  const missing = await app.inject('/v1/me');
  expect(missing.statusCode).toBe(404);
  expect(missing.headers['access-control-allow-origin']).toBe('*');
  expect(missing.json()).not.toHaveProperty('code');
});

test('a body that is too large is refused in words', async () => {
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

test('the owner’s conditions reach the devices, and a maintenance closes the rest', async () => {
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

test('an owner’s file that can’t be read changes nothing', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  const file = join(folder, 'conditions.json');
  writeFileSync(file, '{"season":"summer"}');
  const app = await server();
  expect((await app.inject('/v1/config')).json().season).toBe('summer');
  writeFileSync(file, '{"season":');
  vi.setSystemTime(Date.now() + 2000);
  expect((await app.inject('/v1/config')).json().season).toBe('summer');
  expect(complaint).toHaveBeenCalledOnce();
});

test.each([
  [{ PORT: 'many' }, /PORT/],
  [{ PORT: '70000' }, /PORT/],
  [{ MARKET: 'fake' }, /MARKET/],
])('settings that mean nothing are refused: %j', (env, reason) => {
  expect(() => settingsFrom(env)).toThrow(reason);
});
