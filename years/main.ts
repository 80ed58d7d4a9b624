/**
 * `npm run years` simulates users and reports the first figure in which the app is wrong.
 *
 * npm run years -- --seeds=1-100 --days=365 --cores=4
 * npm run years -- --seeds=17 --days=60 --told prints everything that happens
 * APP=../old npm run years tests the app of another checkout
 * OTHER=../old npm run years only the second device runs that app
 */
import { fork } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { createScenario } from './user/scenario';
import { playScenario } from './life/play-scenario';
import { shrinkScenario } from './life/shrink-scenario';

const { values } = parseArgs({
  options: {
    seeds: { type: 'string', default: '1-20' },
    days: { type: 'string', default: '365' },
    cores: { type: 'string', default: String(availableParallelism()) },
    /** How many seconds may be spent on shortening a scenario in which a figure was wrong. */
    shrink: { type: 'string', default: '60' },
    /** Whether to print all events of a scenario even if every figure was right. */
    told: { type: 'boolean', default: false },
  },
});

const [first = NaN, last = first] = values.seeds.split('-').map(Number);
const [days, cores] = [Number(values.days), Number(values.cores)];
// A wrong option could otherwise play nothing and still report success.
if (!(first <= last && days >= 1 && cores >= 1)) {
  console.error('--seeds must be a seed such as 17 or a range such as 1-100; --days and --cores must be at least 1.');
  process.exit(1);
}

/** Runs the scenario with this seed and prints the result. Returns whether all figures of the app were right. */
async function playSeed(seed: number): Promise<boolean> {
  const began = performance.now();
  const scenario = createScenario(seed, days);
  const whole = await playScenario(scenario);
  const took = `${whole.visits} visits in ${((performance.now() - began) / 1000).toFixed(1)} s`;
  const { difference, story } = whole.difference ? await shrinkScenario(scenario, whole, Number(values.shrink)) : whole;
  const { day, figure, app, truth } = difference ?? {};
  const found = difference
    ? `${day}, ${figure}: the app says ${String(app)}, the truth is ${String(truth)}`
    : 'all true';
  console.log([...(difference || values.told ? story : []), `seed ${seed}: ${found} (${took})`].join('\n'));
  return !difference;
}

/**
 * Runs the scenarios with these seeds in several processes, because a process has only one time zone at a time. Each
 * process gets the next seed when it has finished one. Returns whether all figures of the app were right.
 */
async function playOnCores(seeds: number[]): Promise<boolean> {
  let well = true;
  const core = (): Promise<unknown> => {
    const process = fork(fileURLToPath(import.meta.url), globalThis.process.argv.slice(2));
    process.on('message', (hasSucceeded: boolean) => {
      well &&= hasSucceeded;
      const seed = seeds.shift();
      if (seed === undefined) process.disconnect();
      else process.send(seed);
    });
    return new Promise((ended) => process.on('exit', (code) => ended((well &&= code === 0))));
  };
  await Promise.all(Array.from({ length: Math.min(cores, seeds.length) }, core));
  return well;
}

if (process.send) {
  process.on('message', (seed: number) => void playSeed(seed).then((well) => process.send?.(well)));
  process.send(true);
} else {
  const seeds = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  process.exitCode = (await (first === last ? playSeed(first) : playOnCores(seeds))) ? 0 : 1;
}
