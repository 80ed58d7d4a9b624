// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { net, type ResponseError } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { server } from '../server';
import { replaceStoredAccount } from './account-record';

const MAIN = 'https://main.example';
const FORMER = 'https://former.example';
const IDA = { token: 'first', user: { id: 'ida', kind: 'account' }, key: 'key', sync: {} };
const asked = vi.spyOn(net, 'requestJson');

/** Creates the error of a failed request. Its fields may have any type, because a faulty server may send anything. */
function refusal(more: Partial<Record<keyof ResponseError, unknown>>): Error {
  return Object.assign(new Error('refused'), more);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('QZ_SERVER_BASE', `${MAIN}//`);
  asked.mockReset();
  server.resetHealth();
  server.signOut();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a build without a server address sends no requests, and its errors say so', async () => {
  vi.stubGlobal('QZ_SERVER_BASE', '');
  expect(server.enabled()).toBe(false);
  for (const send of [server.request, server.authed])
    expect(await send('GET', '/me').catch(server.errorText)).toBe('Сервер приложения пока не подключён');
  expect([await server.ping(), await server.probe(), server.connected()]).toEqual([false, null, false]);
  expect(asked).not.toHaveBeenCalled();
});

test('an error from the server is passed on, and an address that doesn’t respond is still tried last', async () => {
  const said = refusal({ status: 503, code: 'maintenance' });
  asked.mockRejectedValueOnce(said);
  await expect(server.request('POST', '/x', { a: 1 })).rejects.toBe(said);
  expect(asked.mock.lastCall).toMatchObject([
    'POST',
    `${MAIN}/v1/x`,
    { 'Content-Type': 'application/json; charset=utf-8' },
    '{"a":1}',
    15_000,
  ]);
  asked.mockRejectedValueOnce(refusal({}));
  await expect(server.request('GET', '/x')).rejects.toThrow('Нет связи');
  expect(server.tryBases()).toEqual([MAIN]);
});

test('whether the server provides average prices is requested again only after ten minutes', async () => {
  asked.mockResolvedValue({ ok: true, features: { avg: true } });
  expect(server.hasAvg()).toBe(false);
  await vi.advanceTimersByTimeAsync(0);
  expect(server.hasAvg()).toBe(true);
  expect(asked).toHaveBeenCalledTimes(1);
  asked.mockRejectedValue(refusal({}));
  await vi.advanceTimersByTimeAsync(600_000);
  expect(server.hasAvg()).toBe(true);
  expect(await server.features()).toEqual({ mail: true, unknown: true });
  expect(asked).toHaveBeenCalledTimes(2);
});

test('the cooldowns of data sources end when the server provides average prices again', async () => {
  asked.mockResolvedValue({ ok: true, features: { avg: false } });
  vi.advanceTimersByTime(600_000);
  await server.features();
  net.route.silent.set('www.okx.com', { until: Date.now() + 1_800_000, times: 6 });
  asked.mockResolvedValue({ ok: true, features: { avg: true } });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.hasAvg()).toBe(false);
  await vi.advanceTimersByTimeAsync(0);
  expect([server.hasAvg(), net.route.silent.size]).toEqual([true, 0]);
});

test('a sign-in during the request for the server’s features loses none of them', async () => {
  vi.advanceTimersByTime(600_000);
  asked.mockResolvedValue({ ok: true, features: { alerts: true } });
  asked.mockImplementationOnce(async () => {
    replaceStoredAccount(IDA);
    return { ok: true };
  });
  expect(await server.features()).toMatchObject({ alerts: true });
});

test('candles are returned as numbers, and an invalid volume as null', async () => {
  asked.mockResolvedValue({
    candles: [
      ['1', '2', '3', '1', '2', -5],
      [2, 2, 3, 1, 2, 7],
    ],
  });
  expect(await server.candles('BTCUSDT', '1h', 10.7, 0)).toEqual([
    [1, 2, 3, 1, 2, null],
    [2, 2, 3, 1, 2, 7],
  ]);
  expect(asked.mock.lastCall?.[1]).toBe(`${MAIN}/v1/candles?s=BTCUSDT&tf=1h&from=10&limit=1000`);
});

test('a server address that fails is tried last during a cooldown, which grows from 30 seconds to 5 minutes', async () => {
  vi.stubGlobal('QZ_SERVER_OLD_BASE', FORMER);
  asked.mockImplementation(async (_, url = '') =>
    url.startsWith(MAIN) ? Promise.reject(refusal({ status: 503 })) : {},
  );
  await server.request('GET', '/x');
  await server.request('GET', '/y');
  expect(asked.mock.calls.map(([, url, , , limit]) => [url, limit])).toEqual([
    [`${MAIN}/v1/x`, 8000],
    [`${FORMER}/v1/x`, 15_000],
    [`${FORMER}/v1/y`, 8000],
  ]);
  for (const seconds of [30, 60, 120, 240, 300, 300]) {
    vi.advanceTimersByTime(seconds * 1000 - 1);
    expect(server.liveBases()).toEqual([FORMER]);
    vi.advanceTimersByTime(1);
    expect(server.liveBases()).toEqual([FORMER, MAIN]);
    server.baseFailed(MAIN);
  }
});

test('probe() returns the first server address that responds, even with an error, and ping() reuses a recent result', async () => {
  vi.stubGlobal('QZ_SERVER_OLD_BASE', FORMER);
  asked.mockImplementation((_, url = '') => Promise.reject(refusal(url.startsWith(MAIN) ? {} : { status: 404 })));
  expect(await Promise.all([server.probe(), server.probe()])).toEqual([FORMER, FORMER]);
  expect([await server.ping(), server.liveBases(), asked.mock.calls.length]).toEqual([true, [FORMER], 2]);
  asked.mockRejectedValue(refusal({}));
  expect([await server.ping(true), server.connected()]).toEqual([false, false]);
});

test.each([
  [false, '/me', {}, {}],
  [true, '/auth/login', {}, {}],
  [false, '/auth/login', { code: 'unauthorized' }, {}],
  [true, '/me', { code: 'bad_password' }, {}],
  [true, '/auth/signout', { code: 'unauthorized' }, { token: 'another' }],
])(
  'the user stays signed in after a 401 response: %s (path %s, response %j, options %j)',
  async (stays, path, said, options) => {
    replaceStoredAccount(IDA);
    asked.mockRejectedValue(refusal({ status: 401, ...said }));
    await expect(server.request('POST', path, {}, options)).rejects.toThrow('refused');
    expect(server.signedIn()).toBe(stays);
  },
);

test('a late response to a request of an ended session doesn’t change the next session', async () => {
  for (const late of [async () => ({ user: IDA.user }), () => Promise.reject(refusal({ status: 401 }))]) {
    replaceStoredAccount(IDA);
    asked.mockImplementationOnce(late);
    const answer = server.me();
    replaceStoredAccount({ ...IDA, token: 'second', user: { id: 'max', kind: 'account' } });
    await expect(answer).rejects.toMatchObject({ code: 'cancelled' });
    expect(server.user()?.id).toBe('max');
  }
});

test('quotes are returned even if the session has changed since the request', async () => {
  replaceStoredAccount(IDA);
  asked.mockResolvedValueOnce({ quotes: { BTCUSDT: { p: 50_000 } } });
  const quotes = server.avgQuotes(['BTCUSDT']);
  replaceStoredAccount({ ...IDA, token: 'second' });
  expect(await quotes).toEqual({ BTCUSDT: { p: 50_000 } });
  // A 401 response to the previous session’s request doesn’t end the current session.
  asked.mockRejectedValueOnce(refusal({ status: 401, code: 'unauthorized' }));
  const refused = server.avgQuotes(['BTCUSDT']);
  replaceStoredAccount({ ...IDA, token: 'third' });
  await expect(refused).rejects.toThrow('refused');
  expect(server.signedIn()).toBe(true);
});

test('a 401 response during a sign-out isn’t reported as an ended session', async () => {
  const ended = vi.fn<() => void>();
  QZ.on('server:signed-out', ended);
  replaceStoredAccount(IDA);
  asked.mockImplementation((_, url = '') =>
    url.endsWith('/me') ? Promise.reject(refusal({ status: 401 })) : new Promise((answer) => setTimeout(answer, 1000)),
  );
  const signedOut = server.logout(true);
  await expect(server.me()).rejects.toThrow('refused');
  await vi.advanceTimersByTimeAsync(1000);
  expect([await signedOut, server.signedIn(), ended.mock.calls.length]).toEqual([true, false, 0]);

  // Another tab may have ended the session before the response to the sign-out arrives.
  replaceStoredAccount(IDA);
  const signedOutLate = server.logout(true);
  replaceStoredAccount({ sync: {} });
  await vi.advanceTimersByTimeAsync(1000);
  expect(await signedOutLate).toBe(true);

  // After the server has refused to end the session, a 401 response is reported as usual.
  replaceStoredAccount(IDA);
  asked.mockRejectedValueOnce(refusal({ status: 401, code: 'bad_password' }));
  await expect(server.request('POST', '/account/delete', {}, { endsSession: true })).rejects.toThrow('refused');
  await expect(server.me()).rejects.toThrow('refused');
  expect([server.signedIn(), ended.mock.calls.length]).toEqual([false, 1]);
  QZ.off('server:signed-out', ended);
});

test.each([true, false])(
  'saveAccount() doesn’t restore a session that another tab has ended (this tab was notified: %s)',
  (told) => {
    replaceStoredAccount(IDA);
    store.saveAux('qz-account', { sync: {} });
    if (told) QZ.emit('aux:changed', 'qz-account');
    server.saveAccount();
    expect([server.signedIn(), store.loadAux('qz-account')]).toEqual([false, { sync: {} }]);
  },
);

test.each([
  [{ code: 'too_soon' }, 'Не так часто — попробуйте через 60 сек'],
  [{ code: 'locked', retryAfter: 5400 }, 'Слишком много неверных паролей — попробуйте через 2 ч'],
  [{ code: 'maintenance', body: { text: 'До обеда' } }, 'На сервере технические работы: До обеда'],
  [{ code: 'level_required', body: { need: 30 } }, 'Этот стикер откроется с рейтингом 30'],
  [{ code: 'constructor', status: 400 }, 'refused'],
  [{ code: 'too_many', status: 429, retryAfter: 0.5 }, 'Слишком много запросов — попробуйте чуть позже'],
  [{ code: 'too_many', status: 429, retryAfter: 7200 }, 'На сегодня достаточно — попробуйте позже'],
  [{ code: 'new', status: 502 }, 'Сервер приложения временно недоступен'],
  [{}, 'Нет связи с сервером приложения'],
])('errorText() explains %j to the user', (said, text) => {
  expect(server.errorText(refusal(said))).toBe(text);
});

test('IDs are escaped in request paths, and unsafe image addresses are refused', async () => {
  asked.mockResolvedValue({});
  await server.feed('news', null, 'all');
  await server.comments('ideas', '../x', 'a&b c');
  await expect(server.like('news', '1')).rejects.toMatchObject({ code: 'register_required' });
  expect(asked.mock.calls.map(([, url]) => url)).toEqual([
    `${MAIN}/v1/voice/news`,
    `${MAIN}/v1/voice/ideas/..%2Fx/comments?cursor=a%26b%20c`,
  ]);
  expect(['/v1/media/a_1', '/v1/media/../me', `${FORMER}/v1/media/a`].map(server.mediaUrl)).toEqual([
    `${MAIN}/v1/media/a_1`,
    null,
    null,
  ]);
  expect(server.imageUrl('http://news.example/a.jpg')).toBeNull();
});
