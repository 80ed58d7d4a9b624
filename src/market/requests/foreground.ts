/** Charts go first: background requests wait while one is loading. */
import { isOlderThan } from '../../foundation/time/age';
import { pause } from '../../foundation/time/waiting';

const LOOK_AGAIN = 150;
const LONGEST_WAIT = 8000;

const loading = new Set<Promise<unknown>>();

/** Counts a chart's loading while it lasts and hands its outcome on. */
export async function fg<Result>(load: Promise<Result>): Promise<Result> {
  loading.add(load);
  try {
    return await load;
  } finally {
    loading.delete(load);
  }
}

/** Settles when no chart is loading, or after a while. */
export async function calm(): Promise<void> {
  // A chart that starts the background's work counts its own loading right afterwards.
  await Promise.resolve();
  const start = Date.now();
  while (loading.size > 0 && !isOlderThan(start, LONGEST_WAIT)) await pause(LOOK_AGAIN);
}
