/** Runs all benchmarks, or those whose name contains the first argument. */
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { slowMeasurements } from './measure';

const ENDING = '.bench.ts';

/**
 * Every name contains the empty string, so without an argument all files run.
 */
const only = process.argv[2] ?? '';
const all = readdirSync('bench', { recursive: true, encoding: 'utf8' })
  .filter((name) => name.endsWith(ENDING))
  .toSorted();
/**
 * Folders don't count: "chart" finds `screens/chart.bench.ts`, but "screens" doesn't.
 */
const files = all.filter((name) => basename(name, ENDING).includes(only));
if (files.length === 0) {
  console.error(`There is no "${only}". There are: ${all.map((name) => basename(name, ENDING)).join(', ')}`);
  process.exit(1);
}

const broken: string[] = [];
for (const [done, name] of files.entries()) {
  console.log(`${done + 1} of ${files.length}: ${name.replace(ENDING, '')}`);
  try {
    // A benchmark runs while it is imported, and its top-level awaits hold the import open, so no
    // two run at once. A failure doesn't stop the rest.
    await import(`./${name}`);
  } catch (error) {
    console.error(error);
    broken.push(name);
  }
}

for (const name of slowMeasurements) console.error(`Too slow: ${name}`);
for (const name of broken) console.error(`Broke off: ${name}`);
process.exitCode = slowMeasurements.length + broken.length > 0 ? 1 : 0;
