import { on } from '../../foundation/bus';
import { startOfMinute } from './watched-value-samples';

/**
 * Caches the results of slow computations over many candles until the next minute begins, or until candles or the diary
 * change.
 */
export function memoizePerMinute<Value>(): (key: string, compute: () => Value) => Value {
  const cache = new Map<string, Value>();
  let minute = 0;
  for (const event of ['candles', 'db:rebuilt'] as const) on(event, () => cache.clear());
  return (key, compute) => {
    const now = startOfMinute(Date.now());
    if (now !== minute) cache.clear();
    minute = now;
    if (!cache.has(key)) cache.set(key, compute());
    return cache.get(key) as Value;
  };
}
