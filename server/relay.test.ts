import Fastify from 'fastify';
import { describe, expect, test } from 'vitest';
import { knowWhoWaits } from './requests/work';
import { relay } from './relay';
import type { SourceAnswer, SourceRequest } from './outside/source';

const TICKER = 'https://api.mexc.com/api/v3/ticker/price?symbol=BTCUSDT';

function relayOver(answer: Partial<SourceAnswer> | Error = {}) {
  const asked: SourceRequest[] = [];
  const server = Fastify();
  void server.register(
    relay(async (request) => {
      asked.push(request);
      if (answer instanceof Error) throw answer;
      return { status: 200, type: 'application/json', body: Buffer.from('{"price":"1"}'), ...answer };
    }),
  );
  const get = (url: string, query = '', headers = {}) =>
    server.inject({ url: `/relay?u=${encodeURIComponent(url)}${query}`, headers });
  return { server, asked, get };
}

test.each([
  'http://api.mexc.com/',
  'https://example.com/',
  'https://api.mexc.com.example.com/',
  'https://example.com/https://api.mexc.com/',
  'https://api.mexc.com@example.com/',
  'https://example.com#https://api.mexc.com/',
  'https://user:word@api.mexc.com/',
  'https://api.mexc.com:8443/',
  'https://api.mexc.com./',
  'https://api.mexc.com\\@example.com/',
  'https://127.0.0.1/',
  'https://localhost/',
  '//api.mexc.com/',
  'file:///etc/passwd',
  '',
])('never asks %s', async (url) => {
  const { asked, get } = relayOver();
  const answer = await get(url);
  expect(answer.statusCode).toBe(400);
  expect(answer.json()).toMatchObject({ code: 'bad_address' });
  expect(asked).toEqual([]);
});

test('hands the answer on unchanged, and lets nothing in it run', async () => {
  const body = Buffer.from('<svg onload="steal()"/>');
  const answer = await relayOver({ type: 'image/svg+xml', body }).get(TICKER);
  expect(answer.rawPayload).toEqual(body);
  expect(answer.headers).toMatchObject({ 'content-type': 'image/svg+xml', 'content-security-policy': 'sandbox' });
});

test('tells the source only what the client wants it to know', async () => {
  const { asked, get } = relayOver();
  await get(TICKER, '', {
    authorization: 'Bearer secret',
    cookie: 'session=secret',
    'x-forwarded-for': '203.0.113.7',
    'x-relay-headers': JSON.stringify({
      Referer: 'https://www.mexc.com/',
      accept: 'text/xml',
      Cookie: 'a=b',
      Authorization: 'x',
      Origin: 'a\r\nb: c',
    }),
  });
  expect(asked[0]?.headers).toEqual({ referer: 'https://www.mexc.com/', accept: 'text/xml' });
});

test('a POST brings its body to the source', async () => {
  const { server, asked } = relayOver();
  await server.inject({
    method: 'POST',
    url: `/relay?u=${encodeURIComponent('https://scanner.tradingview.com/global/scan')}`,
    headers: { 'content-type': 'text/plain; charset=utf-8' },
    payload: '{"columns":["close"]}',
  });
  expect(asked[0]).toMatchObject({ method: 'POST', body: '{"columns":["close"]}' });
});

describe('what a client could mistake for a failure of the relay itself', () => {
  test.each([404, 405, 429, 502, 503, 504])('a source’s %i is told in the body', async (status) => {
    const answer = await relayOver({ status, type: 'text/html', body: Buffer.from('<html>') }).get(TICKER);
    expect(answer.statusCode).toBe(502);
    expect(answer.json()).toMatchObject({ code: 'source', status });
  });

  test.each([400, 403, 451])('a source’s %i goes on as it is', async (status) => {
    const answer = await relayOver({ status, body: Buffer.from('{"msg":"no"}') }).get(TICKER);
    expect(answer.statusCode).toBe(status);
    expect(answer.json()).toEqual({ msg: 'no' });
  });

  test('no answer at all is a failure of the source', async () => {
    const answer = await relayOver(new Error('ECONNREFUSED')).get(TICKER);
    expect(answer.statusCode).toBe(502);
    expect(answer.json()).toMatchObject({ code: 'source' });
  });

  test('a source that takes too long fails before the client gives up on the server', async () => {
    const server = Fastify();
    void server.register(relay(() => new Promise(() => {}), {}, { patienceMs: 30 }));
    const answer = await server.inject(`/relay?u=${encodeURIComponent(TICKER)}`);
    expect([answer.statusCode, answer.json().code]).toEqual([502, 'source']);
  });
});

test('gives an answer again for a moment, unless it was bad or a new one is wanted', async () => {
  const good = relayOver();
  await Promise.all([good.get(TICKER), good.get(TICKER)]);
  await good.get(TICKER);
  expect(good.asked).toHaveLength(1);
  await good.get(TICKER, '&fresh=1');
  await good.get(TICKER, '', { 'x-relay-headers': '{"Accept":"text/xml"}' });
  expect(good.asked).toHaveLength(3);

  const bad = relayOver({ status: 400 });
  await bad.get(TICKER);
  await bad.get(TICKER);
  expect(bad.asked).toHaveLength(2);
});

test('one guest neither takes all lines to an exchange nor all that it allows this server', async () => {
  const open: (() => void)[] = [];
  const server = Fastify({ trustProxy: true });
  knowWhoWaits(server);
  const source = async (): Promise<SourceAnswer> => {
    await new Promise<void>((answer) => open.push(answer));
    return { status: 200, type: 'application/json', body: Buffer.alloc(300_000) };
  };
  void server.register(relay(source, {}, { aMinute: 8 }));
  let turn = 0;
  const get = (guest: string) =>
    server.inject({
      url: `/relay?u=${encodeURIComponent(`${TICKER}${turn++}`)}`,
      headers: { 'x-forwarded-for': guest },
    });

  const greedy = Array.from({ length: 6 }, () => get('198.51.100.1'));
  await expect.poll(() => open.length).toBe(4);
  const other = get('198.51.100.2');
  await expect.poll(() => open.length).toBe(5);
  for (const answer of open.splice(0)) answer();
  expect((await other).statusCode).toBe(200);
  // Each long list counted for three.
  expect((await Promise.all(greedy)).map(({ statusCode }) => statusCode)).toEqual([200, 200, 200, 200, 429, 429]);
});
