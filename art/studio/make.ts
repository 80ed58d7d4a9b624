// npm run make -- <set> [part of a picture's name …] [--draft] [--out <folder>]
import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { findSet, PUBLIC_PICTURES } from './set';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { draft: { type: 'boolean', default: false }, out: { type: 'string' } },
});
const [name, ...only] = positionals;
if (!name) throw new Error('Name a set: npm run make -- spb3d');
if (values.draft && !values.out) throw new Error('A draft needs --out: it must not replace a finished picture');

const set = await findSet(name);
// A relative `--out` counts from the working directory. `PUBLIC_PICTURES` is already absolute, so
// `resolve` leaves it as it is.
await set.make({
  out: resolve(values.out ?? PUBLIC_PICTURES),
  draft: values.draft,
  // One matching part is enough, and it may be anywhere in the name; matching is case-sensitive.
  wants: (picture) => only.length === 0 || only.some((part) => picture.includes(part)),
});
