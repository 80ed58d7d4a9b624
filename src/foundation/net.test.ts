import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHost, type HostResult } from '../../tests/fakes/simulated-host';
import { DATA_SOURCE_HOSTS } from './network/hosts';
import type { Namespace } from './qz';

const SOURCE = `https://${DATA_SOURCE_HOSTS.okx}/api`;
const MAIN = 'https://main.example';
const MIRROR = 'https://mirror.example';
const DOWN = new Error('unreachable');

interface Network {
  /** The response to a request to this URL, or the error with which the request fails. */
  answer: (url: string) => HostResult | Error;
  delay?: (url: string) => number;
  inHost?: boolean;
  servers?: string[];
  mode?: string;
}

/**
 * Loads the network module with simulated responses of a data source, the app's server and its mirror. The returned
 * `sent` lists each request's route ("direct", "main" or "mirror") and its time in milliseconds.
 */
async function page({ answer, delay = () => 10, inHost = false, servers = [MAIN, MIRROR], mode }: Network) {
  vi.resetModules();
  const began = Date.now();
  const sent: string[] = [];
  const name = (url: string) => (url.startsWith(MAIN) ? 'main' : url.startsWith(MIRROR) ? 'mirror' : 'direct');
  const ask = (url: string): Promise<HostResult> =>
    new Promise((done, fail) => {
      sent.push(`${name(url)} ${Date.now() - began}`);
      const result = answer(url);
      setTimeout(() => (result instanceof Error ? fail(result) : done(result)), delay(url));
    });
  vi.stubGlobal(
    'QZAndroid',
    inHost ? createHost({ kind: 'android', lacks: ['httpEx'], answer: { http: ask } }).bridge : undefined,
  );
  const fetched = vi.fn<typeof fetch>(async (url, init) => {
    const gone = new Promise<never>((_, fail) => {
      init?.signal?.addEventListener('abort', () => fail(init.signal?.reason as Error));
    });
    const { status, text } = await Promise.race([ask(String(url)), gone]);
    return new Response(text ?? null, { status });
  });
  vi.stubGlobal('fetch', fetched);
  const baseFailed = vi.fn<(address: string) => void>();
  const ping = vi.fn<() => Promise<boolean>>().mockResolvedValue(true);
  vi.stubGlobal('QZ', {
    server: { base: () => servers[0] ?? null, tryBases: () => servers, baseOk: () => {}, baseFailed, ping },
    engine: { get: () => ({ settings: { netRoute: mode } }) },
  } as unknown as Namespace);
  const { net } = await import('./net');
  const { QZ } = await import('./qz');
  const asked = () => sent.splice(0).map((line) => line.split(' ')[0]);
  return { net, QZ, sent, asked, baseFailed, fetched, ping };
}

/** Advances the clock by a minute and returns the request's result or error message. */
async function settle<Result>(result: Promise<Result>): Promise<Result | string> {
  const outcome = result.catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(60_000);
  return outcome;
}

async function failure(asking: Promise<unknown>): Promise<unknown> {
  const caught = asking.catch((error: Error) => ({ ...error, message: error.message }));
  await vi.advanceTimersByTimeAsync(100);
  return caught;
}

const ok: HostResult = { status: 200, text: '{"a":1}' };
const isRelay = (url: string) => url.startsWith(MAIN) || url.startsWith(MIRROR);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['a source goes through the server', {}, SOURCE, 'main'],
  ['a source is requested directly when the settings say so', { mode: 'direct' }, SOURCE, 'direct'],
  ['a build without a server goes straight', { servers: [] }, SOURCE, 'direct'],
  [
    'an address that isn’t of a source goes straight, even in server mode',
    { mode: 'server' },
    'https://example.org/x',
    'direct',
  ],
  ['a look-alike of a source isn’t relayed', {}, `https://${DATA_SOURCE_HOSTS.okx}.example.org/`, 'direct'],
])('%s', async (_, more, url, way) => {
  const { net, asked } = await page({ answer: () => ok, ...more });
  expect(await settle(net.get(url))).toEqual(ok);
  expect(asked()).toEqual([way]);
});

test('the relay gets the source’s URL and only the headers that may be forwarded', async () => {
  const { net, QZ, fetched } = await page({ answer: () => ok });
  QZ.app = { version: '5.0.0' } as typeof QZ.app;
  await settle(net.get(`${SOURCE}?a=1&b=ы`, undefined, { fresh: true }));
  expect(fetched.mock.lastCall).toMatchObject([
    `${MAIN}/v1/relay?u=${encodeURIComponent(`${SOURCE}?a=1&b=ы`)}&fresh=1`,
    { method: 'GET', headers: {}, cache: 'no-store' },
  ]);
  await settle(net.request('POST', SOURCE, { Referer: 'r', SOAPAction: 'Rates', 'X-Own': '1' }, 'body'));
  expect(fetched.mock.lastCall?.[1]).toMatchObject({
    method: 'POST',
    headers: {
      'X-Relay-Headers': '{"Referer":"r","SOAPAction":"Rates"}',
      'X-App-Version': '5.0.0',
      'Content-Type': 'text/plain; charset=utf-8',
    },
    body: 'body',
  });
});

test('when the server simulates the market, the real data sources are never requested', async () => {
  const { net, asked } = await page({ answer: (url) => (isRelay(url) ? DOWN : ok), servers: [MAIN] });
  vi.stubGlobal('QZ_MADE_UP', true);
  expect(await settle(net.get(SOURCE, undefined, { direct: true }))).toContain('Нет соединения');
  expect(asked()).toEqual(['main']);
});

test('a relay that fails is not used during its cooldown, and the direct route is used instead', async () => {
  const { net, asked, baseFailed } = await page({ answer: (url) => (isRelay(url) ? DOWN : ok) });
  expect(await settle(net.get(SOURCE))).toEqual(ok);
  expect(asked()).toEqual(['main', 'mirror', 'direct']);
  expect(baseFailed.mock.calls).toEqual([[MAIN], [MIRROR]]);
  net.route.relayDownUntil = Date.now() + 1000;
  await settle(net.get(SOURCE));
  expect(asked()).toEqual(['direct']);
  // If both routes are in their cooldown, the relay is tried first again.
  net.route.relayDownUntil = Date.now() + 1000;
  net.route.directDown.set(DATA_SOURCE_HOSTS.okx, Date.now() + 1000);
  await settle(net.get(SOURCE));
  expect(asked()).toEqual(['main', 'mirror', 'direct']);
});

test('the server is checked once when its relay works again', async () => {
  let answer: HostResult | Error = DOWN;
  const { net, ping } = await page({ answer: () => answer });
  await settle(net.get(SOURCE));
  expect(ping).not.toHaveBeenCalled();
  answer = ok;
  for (const path of ['/a', '/b']) await settle(net.get(`${SOURCE}${path}`));
  expect(ping.mock.calls).toEqual([[true]]);
});

test('each further failure in a row doubles the cooldown of a route, up to a limit', async () => {
  const { net } = await page({ answer: () => DOWN });
  const direct: number[] = [];
  const relay: number[] = [];
  for (let i = 0; i < 8; i++) {
    net.route.silent.clear();
    await settle(net.get(SOURCE));
    const ended = Date.now() - 60_000 + 30;
    direct.push(Math.round(((net.route.directDown.get(DATA_SOURCE_HOSTS.okx) ?? 0) - ended) / 60_000));
    relay.push(Math.round((net.route.relayDownUntil - ended) / 30_000));
  }
  expect(direct).toEqual([1, 2, 4, 8, 16, 32, 60, 60]);
  expect(relay).toEqual([1, 2, 4, 8, 10, 10, 10, 10]);
});

test('an unreachable source is requested less and less often, and at once when the connection is back', async () => {
  let back = false;
  const { net, QZ, asked } = await page({ answer: () => (back ? ok : DOWN) });
  const askedIn = async (minutes: number) => {
    const times: number[] = [];
    for (let i = 0; i < minutes; i++) {
      await settle(net.get(SOURCE));
      if (asked().length > 0) times.push(i);
    }
    return times;
  };
  // The first cooldowns are shorter than the minute between two requests, the longest one lasts half an hour.
  expect(await askedIn(100)).toEqual([0, 1, 2, 3, 4, 6, 9, 15, 26, 48, 79]);
  QZ.emit('win:resume');
  expect(await askedIn(1)).toEqual([0]);
  await settle(net.get(`https://${DATA_SOURCE_HOSTS.yahoo}/`));
  back = true;
  await vi.advanceTimersByTimeAsync(60_000);
  // When one source responds again, all other sources are requested again, too.
  expect([await settle(net.get(SOURCE)), await settle(net.get(`https://${DATA_SOURCE_HOSTS.yahoo}/`))]).toEqual([
    ok,
    ok,
  ]);
});

test('a source that returns an error, or a server that is too busy, doesn’t count as unreachable', async () => {
  let status = 404;
  const code = () => (status === 404 ? 'source' : 'too_many');
  const relayed = () => ({ status: status === 404 ? 502 : 429, text: JSON.stringify({ code: code(), status }) });
  const { net, asked } = await page({ answer: (url) => (isRelay(url) ? relayed() : DOWN) });
  expect(await settle(net.get(SOURCE))).toEqual({ status: 404, text: null });
  expect(asked()).toEqual(['main']);
  status = 429;
  await settle(net.get(SOURCE));
  expect(net.route.silent.size).toBe(0);
});

/**
 * Simulates the rate limit of the app's server, which applies to all users behind one IP address together. In each
 * period of two seconds, the first `most` requests are answered, and further ones get HTTP 429.
 */
function sharedRelay(most: number) {
  const said = { answered: [] as string[], refused: 0 };
  let [began, count] = [0, 0];
  const answer = (url: string): HostResult | Error => {
    if (!isRelay(url)) return DOWN;
    if (Date.now() - began >= 2000) [began, count] = [Date.now(), 0];
    if (++count <= most) {
      said.answered.push(url);
      return ok;
    }
    said.refused += 1;
    const retryAfter = (began + 2000 - Date.now()) / 1000;
    return { status: 429, text: JSON.stringify({ code: 'too_many', retryAfter }) };
  };
  return { answer, said };
}

test('requests refused by the relay’s rate limit are repeated when the relay allows it, prices first, and none is lost', async () => {
  const { answer, said } = sharedRelay(10);
  const { net } = await page({ answer, servers: [MAIN] });
  const candles = Array.from({ length: 60 }, (_, i) => net.get(`${SOURCE}/candles?n=${i}`));
  await vi.advanceTimersByTimeAsync(1000);
  expect([said.answered.length, said.refused]).toEqual([10, 50]);
  const averages = net.requestJson('GET', `${MAIN}/v1/avg/quotes?s=BTCUSDT`);
  const price = net.get(`${SOURCE}/ticker`, undefined, { fresh: true });
  await vi.advanceTimersByTimeAsync(3000);
  expect([await averages, await price]).toEqual([{ a: 1 }, ok]);
  expect(said.answered.slice(10, 12).map((url) => /quotes|ticker/.exec(url)?.[0])).toEqual(['quotes', 'ticker']);
  expect(await settle(Promise.all(candles))).toEqual(candles.map(() => ok));
  expect(said.refused).toBeLessThan(50 + 15);
  expect(net.route.silent.size).toBe(0);
});

test('twenty pages that share a relay’s rate limit all get their prices within seconds, and few requests are refused', async () => {
  const { answer, said } = sharedRelay(50);
  const pages = [];
  for (let i = 0; i < 20; i++) pages.push((await page({ answer, servers: [MAIN] })).net);
  const prices = pages.map((net, i) => {
    for (let n = 0; n < 30; n++) void net.get(`${SOURCE}/candles?n=${i}-${n}`).catch(() => {});
    return net.requestJson('GET', `${MAIN}/v1/avg/quotes?s=BTCUSDT&page=${i}`);
  });
  await vi.advanceTimersByTimeAsync(6000);
  expect(said.answered.filter((url) => url.includes('quotes'))).toHaveLength(20);
  await Promise.all(prices);
  const [answered, refused] = [said.answered.length, said.refused];
  await vi.advanceTimersByTimeAsync(20_000);
  expect(said.refused - refused).toBeLessThan(0.2 * (said.answered.length - answered));
});

test('requests don’t wait for the relay’s rate limit when the direct route works', async () => {
  const { answer, said } = sharedRelay(0);
  const { net, asked } = await page({ answer: (url) => (isRelay(url) ? answer(url) : ok), servers: [MAIN] });
  const all = [net.get(SOURCE), net.get(`${SOURCE}?again`)];
  await vi.advanceTimersByTimeAsync(100);
  expect(await Promise.all(all)).toEqual([ok, ok]);
  asked();
  await vi.advanceTimersByTimeAsync(100);
  const later = net.get(`https://${DATA_SOURCE_HOSTS.gate}/`);
  await vi.advanceTimersByTimeAsync(100);
  expect([await later, asked(), said.refused]).toEqual([ok, ['direct'], 2]);
  // After a few minutes the relay is tried first again.
  await vi.advanceTimersByTimeAsync(200_000);
  await settle(net.get(SOURCE));
  expect(asked()).toEqual(['main', 'direct']);
});

test('a source whose quota is used up isn’t requested until the time that the server gives, but other sources are', async () => {
  const busy = { status: 429, text: '{"code":"busy","retryAfter":30}' };
  const { net, asked } = await page({
    answer: (url) => (!isRelay(url) ? DOWN : url.includes(DATA_SOURCE_HOSTS.okx) ? busy : ok),
    servers: [MAIN],
  });
  for (let i = 0; i < 5; i++) expect(await failure(net.get(`${SOURCE}?n=${i}`))).toMatchObject({ message: /Нет/ });
  expect(asked().filter((way) => way === 'main')).toHaveLength(1);
  expect(await settle(net.get(`https://${DATA_SOURCE_HOSTS.gate}/`))).toEqual(ok);
});

test.each<[string, HostResult, string[], boolean]>([
  [
    'the server can’t reach the source: no mirror is asked',
    { status: 503, text: '{"code":"source"}' },
    ['main', 'direct'],
    true,
  ],
  ['a gateway’s page: the address failed', { status: 502, text: ' <html>' }, ['main', 'mirror', 'direct'], false],
  ['no relay at that address', { status: 404, text: '{}' }, ['main', 'mirror', 'direct'], false],
])('%s', async (_, answer, ways, skipped) => {
  const { net, asked, baseFailed } = await page({ answer: (url) => (isRelay(url) ? answer : ok) });
  expect(await settle(net.get(SOURCE))).toEqual(ok);
  expect(asked()).toEqual(ways);
  expect(net.route.hostSkip.has(DATA_SOURCE_HOSTS.okx)).toBe(skipped);
  expect(baseFailed.mock.calls.length > 0).toBe(!skipped);
  expect(net.route.relayDownUntil > 0).toBe(!skipped);
});

test('an error response from the source itself is returned without trying another route', async () => {
  const { net, asked } = await page({ answer: () => ({ status: 451, text: '{"msg":"no"}' }) });
  expect(await settle(net.get(SOURCE))).toEqual({ status: 451, text: '{"msg":"no"}' });
  expect(asked()).toEqual(['main']);
});

test('when both routes fail, the error of the direct route is reported, and a relay that doesn’t answer times out', async () => {
  const { net, sent } = await page({ answer: () => DOWN, delay: (url) => (isRelay(url) ? 100_000 : 10) });
  expect(await settle(net.get(SOURCE, 12_000))).toBe('Нет соединения: unreachable');
  // The relay's first address has 5 s to answer and its last address 9 s. Then the source is requested directly.
  expect(sent).toEqual(['main 0', 'mirror 5000', 'direct 14000']);
});

test('data that changes every second is requested directly first', async () => {
  const { net, sent } = await page({
    answer: (url) => (isRelay(url) ? ok : DOWN),
    delay: (url) => (isRelay(url) ? 10 : 100_000),
  });
  expect(await settle(net.get(SOURCE, 12_000, { direct: true }))).toEqual(ok);
  expect(sent).toEqual(['direct 0', 'main 8000']);
});

test('in a native host, the other route joins a slow one, and the first response wins', async () => {
  let server = 1000;
  const { net, sent, asked } = await page({
    inHost: true,
    answer: () => ok,
    delay: (url) => (isRelay(url) ? server : 200),
  });
  await settle(net.get(SOURCE));
  // While the speed of the two routes is unknown, both start at once. Afterwards the faster one is tried first.
  expect(sent.splice(0)).toEqual(['main 0', 'direct 0']);
  await settle(net.get(SOURCE));
  expect(asked()).toEqual(['direct']);
  const means = (host: { server: number; direct: number }) => {
    net.route.hosts.set('h', { ...host, at: Date.now() });
    return net.route.plan('h', Date.now());
  };
  expect(means({ server: 600, direct: 200 })).toEqual({ first: 'direct', delay: 600 });
  expect(means({ server: 300, direct: 2000 })).toEqual({ first: 'server', delay: 700 });
  net.route.lat.server = 0;
  expect(means({ server: 0, direct: 0 })).toEqual({ first: 'server', delay: 1500 });

  net.route.hosts.set(DATA_SOURCE_HOSTS.okx, { server: 500, direct: 900, at: Date.now() });
  server = 100_000;
  expect(await settle(net.get(SOURCE))).toEqual(ok);
  expect(asked().slice(0, 2)).toEqual(['main', 'direct']);
});

test('identical requests in flight are sent once, but one that asks for fresh data is sent separately', async () => {
  const { net, asked } = await page({ answer: () => ok });
  await settle(
    Promise.all([net.get(SOURCE), net.get(SOURCE), net.get(SOURCE, 1000, { fresh: true }), net.request('GET', SOURCE)]),
  );
  expect(asked()).toHaveLength(3);
  await settle(net.get(SOURCE));
  expect(asked()).toHaveLength(1);
});

test('the error of a JSON request has the server’s message, status and code', async () => {
  let answer: HostResult = { status: 429, text: '{"error":"Slow down","code":"busy","retryAfter":3,"msg":"other"}' };
  const { net } = await page({ answer: () => answer, mode: 'direct' });
  expect(await failure(net.requestJson('GET', SOURCE))).toMatchObject({
    message: 'Slow down',
    status: 429,
    code: 'busy',
    retryAfter: 3,
  });
  expect(await failure(net.json(SOURCE))).toMatchObject({ message: 'other', status: 429, body: { code: 'busy' } });
  answer = { status: 403, text: '{"id":1,"error":{"code":-32602,"message":"Not without a key"}}' };
  expect(await failure(net.requestJson('POST', SOURCE))).toMatchObject({ message: 'Not without a key' });
  expect(await failure(net.json(SOURCE))).toMatchObject({ message: 'Not without a key' });
  answer = { status: 500, text: '[{"id":0,"error":{"code":31,"message":"Too many calls"}}]' };
  expect(await failure(net.requestJson('POST', SOURCE))).toMatchObject({ message: 'Too many calls' });
  answer = { status: 500, text: 'null' };
  expect(await failure(net.json(SOURCE))).toMatchObject({ message: 'HTTP 500', status: 500 });
  answer = { status: 502, text: '<html>' };
  expect(await failure(net.requestJson('GET', SOURCE))).toEqual({ message: 'Некорректный ответ сервера (502)' });
  answer = ok;
  expect(await failure(net.json(SOURCE))).toEqual({ a: 1 });
});

test('several network changes in a row reset the routes once, after the last change', async () => {
  const { net, QZ } = await page({ answer: () => DOWN });
  await settle(net.get(SOURCE));
  const heard = vi.fn<(why: unknown) => void>();
  QZ.on('net:changed', heard);
  for (let i = 0; i < 3; i++) {
    net.changed('wifi');
    await vi.advanceTimersByTimeAsync(600);
  }
  expect(heard).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(heard.mock.calls).toEqual([['wifi']]);
  expect(net.route).toMatchObject({ relayDownUntil: 0, relayFails: 0, directDown: new Map(), directFails: new Map() });
});

test('nothing is sent while the device is offline', async () => {
  const { net, asked } = await page({ answer: () => ok });
  vi.stubGlobal('navigator', { onLine: false });
  expect(await settle(net.get(SOURCE))).toBe('Нет соединения');
  expect(asked()).toEqual([]);
});
