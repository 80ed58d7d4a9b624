/** Delays background requests while a chart is loading. */
import { isOlderThan } from '../../foundation/time/age';
import { sleep } from '../../foundation/time/waiting';

const CHECK_INTERVAL = 150;
const MAX_WAIT = 8000;

const loading = new Set<Promise<unknown>>();

/**
 * Makes background requests wait while a chart's data are loading (see `waitUntilNoChartLoads`). Returns the promise's
 * result.
 */
export async function delayBackgroundRequestsDuring<Result>(load: Promise<Result>): Promise<Result> {
  loading.add(load);
  try {
    return await load;
  } finally {
    loading.delete(load);
  }
}

/** Waits until no chart is loading, but only for a few seconds. */
export async function waitUntilNoChartLoads(): Promise<void> {
  // A chart that starts a background request marks its own loading only right afterwards, so the check begins one
  // microtask later.
  await Promise.resolve();
  const start = Date.now();
  while (loading.size > 0 && !isOlderThan(start, MAX_WAIT)) await sleep(CHECK_INTERVAL);
}
