/** Candles for tests. */
import { MINUTE } from '../foundation/time/durations';
import type { Candle } from './model/types';

export function flat(t: number, price: number): Candle {
  return { t, o: price, h: price, l: price, c: price, v: 1 };
}

/** One for each minute from `first` on, counted from the epoch. */
export function minutes(first: number, count: number, price = 100): Candle[] {
  return Array.from({ length: count }, (_, i) => flat((first + i) * MINUTE, price));
}

/** An answer that the test gives when it wants to. */
export function later<Answer>() {
  const ends = {} as { give(answer: Answer): void; fail(reason: Error): void };
  const answer = new Promise<Answer>((give, fail) => Object.assign(ends, { give, fail }));
  return { answer, ...ends };
}
