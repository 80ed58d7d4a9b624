import { on } from '../../foundation/bus';
import { startOfMinute } from './samples';

/**
 * Caches results of slow computations over many candles. They are computed again after a minute, or when candles or the
 * diary have changed.
 */
export function memoizePerMinute<Value>(): (name: string, make: () => Value) => Value {
  const kept = new Map<string, Value>();
  let minute = 0;
  for (const event of ['candles', 'db:rebuilt'] as const) on(event, () => kept.clear());
  return (name, make) => {
    const now = startOfMinute(Date.now());
    if (now !== minute) kept.clear();
    minute = now;
    if (!kept.has(name)) kept.set(name, make());
    return kept.get(name) as Value;
  };
}
