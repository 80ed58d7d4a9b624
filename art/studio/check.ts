// npm run check -- <set> [--from <folder>] [--marked <folder>]
// Checks the files of a set against their descriptions. With --marked it writes copies that show the points at which
// the app draws.
import { existsSync, mkdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { parseArgs } from 'node:util';
import sharp from 'sharp';
import { readPixels } from './files';
import { findSet, type ExpectedFile, PUBLIC_PICTURES } from './set';

async function faultsOf(file: ExpectedFile, path: string): Promise<string[]> {
  const pixels = await readPixels(path);
  // The size is compared first because the file's own check finds its pixels by the expected
  // measures. With other measures its findings would mean nothing, so the wrong size is the only
  // fault returned.
  if (pixels.width !== file.width || pixels.height !== file.height)
    return [`is ${pixels.width} × ${pixels.height}, not ${file.width} × ${file.height}`];
  // A file that brings no check of its own passes on its size alone.
  return file.faults?.(pixels) ?? [];
}

async function writeMarked({ width, height, marks = [] }: ExpectedFile, from: string, to: string): Promise<void> {
  const rings = marks.map(
    ({ x, y, label = '' }) =>
      `<circle cx="${x}" cy="${y}" r="5" fill="none" stroke="#f0f" stroke-width="1.5"/>` +
      `<text x="${x + 8}" y="${y - 6}" font-size="12" font-family="sans-serif" fill="#f0f">${label}</text>`,
  );
  const overlay = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${rings.join('')}</svg>`;
  mkdirSync(dirname(to), { recursive: true });
  // The plain background replaces transparency, so that pale pictures and the rings stand out.
  await sharp(from)
    .flatten({ background: '#7f93a8' })
    .composite([{ input: Buffer.from(overlay) }])
    .toFile(to);
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { from: { type: 'string', default: PUBLIC_PICTURES }, marked: { type: 'string' } },
});
const set = await findSet(positionals[0] ?? '');
let bytes = 0;
for (const file of set.files) {
  const path = join(values.from, file.path);
  const there = existsSync(path);
  const faults = there ? await faultsOf(file, path) : ['is missing'];
  for (const fault of faults) console.error(`${file.path} ${fault}`);
  // Setting exitCode instead of leaving at once lets the remaining files be checked and the total
  // be printed.
  if (faults.length > 0) process.exitCode = 1;
  if (there) bytes += statSync(path).size;
  // Only files without faults get a marked copy. The ending is replaced, as in a.webp to a.png,
  // and sharp picks the output format by it.
  if (values.marked && file.marks && faults.length === 0)
    await writeMarked(file, path, join(values.marked, file.path.replace(/\.\w+$/, '.png')));
}
console.log(`${set.files.length} files, ${(bytes / 1e6).toFixed(2)} MB`);
