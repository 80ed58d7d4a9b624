/** Measures one thing after another; `npm run bench` collects what every `*.bench.ts` here reports. */

export interface Measured {
  name: string;
  /** Milliseconds of a usual run: half of them took less. */
  usual: number;
  worst: number;
  runs: number;
  /** What a run may take. Slower fails the bench. */
  limit: number | undefined;
}

export const measured: Measured[] = [];

/** The first runs are slower: the code isn't compiled yet. */
const WARM_UP_MS = 500;
const AT_LEAST_MS = 1000;
const AT_LEAST_RUNS = 5;

/** Runs a job until its usual time is known. What it needs is made beforehand, outside of it. */
export async function measure(name: string, job: () => unknown, { limit }: { limit?: number } = {}): Promise<void> {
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
  times.sort((a, b) => a - b);
  measured.push({ name, usual: times[times.length >> 1] ?? 0, worst: times.at(-1) ?? 0, runs: times.length, limit });
}
