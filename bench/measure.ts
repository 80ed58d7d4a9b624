/** Measures and prints durations. `npm run bench` runs every `*.bench.ts` here and fails if a limit is exceeded. */

interface Limits {
  /** The longest allowed time on a fast machine, in milliseconds. It is raised on slower machines. */
  limit?: number | undefined;
  /** The longest allowed time on this machine in milliseconds, usually a multiple of another measurement. */
  limitHere?: number | undefined;
}

export const slowMeasurements: string[] = [];
let lastMedianMs = NaN;

/** How many milliseconds `plainLoop` takes on a fast machine. */
const LOOP_MS = 0.5;
const LOOPS = 200;

/**
 * Does work that is typical of the app, with numbers, strings, objects and arrays. Its duration shows how fast the
 * machine is.
 */
function plainLoop(): number {
  const sums = new Map<string, { sum: number }>();
  for (let i = 0; i < 30_000; i++) {
    const name = `${i % 997}`;
    const known = sums.get(name) ?? { sum: 0 };
    known.sum += Math.sqrt(i) % 7;
    sums.set(name, known);
  }
  return [...sums].toSorted(([, a], [, b]) => a.sum - b.sum).length;
}

/** Returns how many times slower this machine currently is than a fast one, but at least 1. */
function getSlowness(): number {
  const times = Array.from({ length: LOOPS }, () => {
    const began = performance.now();
    plainLoop();
    return performance.now() - began;
  });
  return Math.max(1, (times.toSorted((a, b) => a - b)[LOOPS >> 1] ?? 0) / LOOP_MS);
}

const formatMs = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`;

/**
 * Prints the median and the longest of the measured times, and returns the median. If the median exceeds the limit,
 * adds the measurement to `slowMeasurements`.
 */
export function reportTimes(name: string, times: readonly number[], { limit, limitHere }: Limits = {}): number {
  const sorted = times.toSorted((a, b) => a - b);
  lastMedianMs = sorted[sorted.length >> 1] ?? NaN;
  const most = limitHere ?? (limit && limit * getSlowness());
  const isSlow = most !== undefined && !(lastMedianMs <= most);
  if (isSlow) slowMeasurements.push(name);
  const allowed = most === undefined ? '' : `, may take ${formatMs(most)}${isSlow ? ': TOO SLOW' : ''}`;
  console.log(
    `  ${name}: ${formatMs(lastMedianMs)} (the worst of ${times.length}: ${formatMs(sorted.at(-1) ?? NaN)})${allowed}`,
  );
  return lastMedianMs;
}

/**
 * Returns the median of the previous measurement in milliseconds, from which benchmarks compute the limits of later
 * ones.
 */
export function getLastMedian(): number {
  return lastMedianMs;
}

/** How long a job is repeated before it is measured. The first runs are slower, because the code isn't compiled yet. */
const WARM_UP_MS = 500;
const AT_LEAST_MS = 1000;
const AT_LEAST_RUNS = 5;

/** Runs a job repeatedly and reports its median time. */
export async function measure(name: string, job: () => unknown, limits?: Limits): Promise<void> {
  const ready = performance.now() + WARM_UP_MS;
  do await job();
  while (performance.now() < ready);
  const times: number[] = [];
  for (let total = 0; total < AT_LEAST_MS || times.length < AT_LEAST_RUNS;) {
    const began = performance.now();
    await job();
    const took = performance.now() - began;
    times.push(took);
    total += took;
  }
  reportTimes(name, times, limits);
}
