import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { measured } from './measure';

const ms = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`;

const only = process.argv[2] ?? '';
const all = readdirSync('bench', { recursive: true, encoding: 'utf8' });
const files = all.filter((name) => name.endsWith('.bench.ts') && basename(name).includes(only));
for (const [done, name] of files.toSorted().entries()) {
  console.log(`${done + 1} of ${files.length}: ${name.replace('.bench.ts', '')}`);
  await import(`./${name}`);
}

const rows = [
  ['', 'usual', 'worst', 'runs', 'limit'],
  ...measured.map(({ name, usual, worst, runs, limit }) => [
    name,
    ms(usual),
    ms(worst),
    String(runs),
    limit === undefined ? '' : ms(limit),
  ]),
];
const widths = rows[0]?.map((_, column) => Math.max(...rows.map((row) => row[column]?.length ?? 0))) ?? [];
for (const [name = '', ...figures] of rows) {
  console.log(
    [name.padEnd(widths[0] ?? 0), ...figures.map((text, i) => text.padStart(widths[i + 1] ?? 0))].join('  ').trimEnd(),
  );
}

const slow = measured.filter(({ usual, limit }) => limit !== undefined && usual > limit);
for (const { name } of slow) console.error(`Too slow: ${name}`);
process.exitCode = slow.length > 0 ? 1 : 0;
