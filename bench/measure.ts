/** Measures one thing after another; `npm run bench` runs every `*.bench.ts` here, and fails over a limit. */

interface Limits {
  /** What a run may take on a quick machine, in milliseconds. Slower fails the bench. */
  limit?: number | undefined;
  /** The same as a share of what something else took in this run, which knows the machine already. */
  limitHere?: number | undefined;
}

export const tooSlow: string[] = [];
let last = NaN;

/** What the plain loop takes on a quick machine. */
const LOOP_MS = 0.5;
const LOOPS = 200;

/** Of all that the app does a little: numbers, texts, records and lists. */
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

/** How many times slower than a quick machine this one is now. */
function slowness(): number {
  const times = Array.from({ length: LOOPS }, () => {
    const began = performance.now();
    plainLoop();
    return performance.now() - began;
  });
  return Math.max(1, (times.toSorted((a, b) => a - b)[LOOPS >> 1] ?? 0) / LOOP_MS);
}

const ms = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`;

/**
 * Gives the usual time: half of the runs took less. It is told at once, so that a measurement that breaks off later takes
 * nothing of it along.
 */
export function report(name: string, times: readonly number[], { limit, limitHere }: Limits = {}): number {
  const sorted = times.toSorted((a, b) => a - b);
  last = sorted[sorted.length >> 1] ?? NaN;
  const most = limitHere ?? (limit && limit * slowness());
  const isSlow = most !== undefined && !(last <= most);
  if (isSlow) tooSlow.push(name);
  const allowed = most === undefined ? '' : `, may take ${ms(most)}${isSlow ? ': TOO SLOW' : ''}`;
  console.log(`  ${name}: ${ms(last)} (the worst of ${times.length}: ${ms(sorted.at(-1) ?? NaN)})${allowed}`);
  return last;
}

/** What the measurement before took: later ones may be held to it. */
export function lastMedian(): number {
  return last;
}

/** The first runs are slower: the code isn't compiled yet. */
const WARM_UP_MS = 500;
const AT_LEAST_MS = 1000;
const AT_LEAST_RUNS = 5;

/** Runs a job until its usual time is known. What it needs is made beforehand, outside of it. */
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
  report(name, times, limits);
}
