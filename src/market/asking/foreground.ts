/** Charts go first: background requests wait while one is loading. */
import { longAgo } from '../../foundation/time/age';

const LOOK_AGAIN = 150;
const LONGEST_WAIT = 8000;

const loading = new Set<Promise<unknown>>();

function pause(ms: number): Promise<void> {
  return new Promise((done) => {
    setTimeout(done, ms);
  });
}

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
  while (loading.size > 0 && !longAgo(start, LONGEST_WAIT)) await pause(LOOK_AGAIN);
}
