/** Creates candles and delayed responses for tests of charts. */
import { MINUTE } from '../foundation/time/durations';
import type { Candle } from './model/types';

export function createFlatCandle(openTime: number, price: number): Candle {
  return { t: openTime, o: price, h: price, l: price, c: price, v: 1 };
}

/** Creates one-minute candles. `firstMinute` is the first one's open time in minutes since 1970. */
export function createMinuteCandles(firstMinute: number, count: number, price = 100): Candle[] {
  return Array.from({ length: count }, (_, i) => createFlatCandle((firstMinute + i) * MINUTE, price));
}

/** Creates a promise that the test resolves or rejects later. */
export function createDeferred<Answer>() {
  const settle = {} as { give(answer: Answer): void; fail(reason: Error): void };
  const answer = new Promise<Answer>((give, fail) => Object.assign(settle, { give, fail }));
  return { answer, ...settle };
}
