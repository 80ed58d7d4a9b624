/** Creates the path of the price inside a replayed candle, and divides it into ticks. */
import type { Candle } from '../../charts/model/types';
import { clamp } from '../../foundation/helpers';

const MODULUS = 2_147_483_647;

/**
 * Returns a random number generator that depends only on the candle's time, so that a candle always has the same path.
 */
function createRandom(time: number): () => number {
  let state = Math.abs(Math.floor(time / 1000)) % MODULUS || 1;
  return () => (state = (state * 48_271) % MODULUS) / MODULUS;
}

/**
 * Returns a candle's prices in the order in which the replay reaches them. A rising candle reaches its low before its
 * high, and a falling one its high first.
 */
function getCandleTurningPoints({ o, h, l, c }: Candle): number[] {
  return c >= o ? [o, l, h, c] : [o, h, l, c];
}

function createRandomPath(bar: Candle): number[] {
  const next = createRandom(bar.t);
  const range = Math.max(bar.h - bar.l, Math.abs(bar.o) * 1e-6);
  const path: number[] = [];
  let from = bar.o;
  for (const to of getCandleTurningPoints(bar).slice(1)) {
    const count = 4 + Math.floor(5 * next());
    for (let k = 0; k < count; k++) path.push(from + ((to - from) * k) / count + (k && (next() - 0.5) * range * 0.22));
    from = to;
  }
  return [...path, bar.c];
}

/**
 * Makes the path reach the candle's high or low at the given index, without changing the path's first and last price.
 * Returns the index at which a price was inserted, or infinity if none was.
 */
function insertExtreme(path: number[], index: number, extreme: number): number {
  if (path[index] === extreme) return Infinity;
  if (index > 0 && index < path.length - 1) {
    path[index] = extreme;
    return Infinity;
  }
  const insertIndex = index || 1;
  path.splice(insertIndex, 0, extreme);
  return insertIndex;
}

/**
 * Returns the prices of a candle from open to close, including its high and low. The prices follow the candles of a
 * lower timeframe if at least two are given, and are random otherwise.
 */
export function createCandlePricePath(bar: Candle, lowerCandles?: readonly Candle[] | null): number[] {
  const prices =
    lowerCandles && lowerCandles.length > 1 ? lowerCandles.flatMap(getCandleTurningPoints) : createRandomPath(bar);
  const path = [bar.o, ...prices.slice(1, -1).map((price) => clamp(price, bar.l, bar.h)), bar.c];
  const lowest = path.indexOf(Math.min(...path));
  const insertedAt = insertExtreme(path, path.indexOf(Math.max(...path)), bar.h);
  insertExtreme(path, insertedAt <= lowest ? lowest + 1 : lowest, bar.l);
  return path;
}

export interface PathTick {
  p: number;
  hi: number;
  lo: number;
  /** How much of the candle has been played after this tick, from 0 to 1. */
  f: number;
  /** The index of the tick's last price in the path. */
  last: number;
}

/** Divides a price path into ticks. The path's first price isn't part of a tick, because the chart already shows it. */
export function splitPathIntoTicks(path: readonly number[], tickCount: number): PathTick[] {
  const count = clamp(tickCount, 1, path.length - 1);
  let from = 1;
  return Array.from({ length: count }, (_, j) => {
    const end = Math.max(from + 1, Math.round(1 + ((path.length - 1) * (j + 1)) / count));
    const prices = path.slice(from, end);
    from = end;
    return {
      p: prices.at(-1) ?? NaN,
      hi: Math.max(...prices),
      lo: Math.min(...prices),
      f: (j + 1) / count,
      last: end - 1,
    };
  });
}
