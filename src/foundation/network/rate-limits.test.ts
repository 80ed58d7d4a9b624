/*
 * Runs two requests through the shared server queue on a fake clock, to show that one refusal also
 * holds back a later request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SECOND } from '../time/durations';
import { sendToServerWithinRateLimit } from './rate-limits';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a rate limit of the proxy in front of the server delays further requests, though its response has no code', async () => {
  const ok = { status: 200, text: '{}' };
  const ask = vi.fn<() => Promise<typeof ok>>().mockResolvedValue(ok);
  ask.mockResolvedValueOnce({ status: 429, text: '<h1>Too Many Requests</h1>' });
  const questions = [sendToServerWithinRateLimit('/v1/avg/quotes?s=BTCUSDT', ask)];
  await vi.advanceTimersByTimeAsync(SECOND);
  questions.push(sendToServerWithinRateLimit('/v1/candles', ask));
  await vi.advanceTimersByTimeAsync(SECOND / 2);
  // At 1.5 seconds the default cooldown of 2 seconds still applies, so neither the retry nor the
  // second request has been sent.
  expect(ask).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  expect(await Promise.all(questions)).toEqual([ok, ok]);
});
