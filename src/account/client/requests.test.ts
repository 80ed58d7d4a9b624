import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { net, type AnswerError } from '../../foundation/net';
import { server } from '../server';

const MAIN = 'https://main.example';
const asked = vi.spyOn(net, 'requestJson');

function refusal(more: Partial<AnswerError>): Error {
  return Object.assign(new Error('refused'), more);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('QZ_SERVER_BASE', `${MAIN}//`);
  asked.mockReset();
  server.baseOk(MAIN);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a build without a server sends nothing and says so', async () => {
  vi.stubGlobal('QZ_SERVER_BASE', '');
  expect(server.enabled()).toBe(false);
  await expect(server.request('GET', '/health')).rejects.toThrow('Сервер приложения пока не подключён');
  expect(asked).not.toHaveBeenCalled();
});

test('what the server refuses is final; an address that doesn’t answer is asked again, last', async () => {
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
  await expect(server.request('GET', '/x')).rejects.toThrow('refused');
  expect(server.tryBases()).toEqual([MAIN]);
});

test('whether the server averages the exchanges is asked once in ten minutes', async () => {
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

test('candles come as numbers, a volume that is none as null', async () => {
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
