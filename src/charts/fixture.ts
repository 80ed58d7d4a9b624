/** Candles for tests. */
import { MINUTE } from '../foundation/time/durations';
import type { Candle } from './model/types';

export function flat(t: number, price: number): Candle {
  return { t, o: price, h: price, l: price, c: price, v: 1 };
}

/** Creates one-minute candles. `firstMinute` is the first one's open time in minutes since 1970. */
export function minutes(first: number, count: number, price = 100): Candle[] {
  return Array.from({ length: count }, (_, i) => flat((first + i) * MINUTE, price));
}

/** Creates a promise that the test resolves or rejects later. */
export function later<Answer>() {
  const ends = {} as { give(answer: Answer): void; fail(reason: Error): void };
  const answer = new Promise<Answer>((give, fail) => Object.assign(ends, { give, fail }));
  return { answer, ...ends };
}
