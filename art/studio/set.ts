// What a set of pictures is, and how the commands find one by its name.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const ART = fileURLToPath(new URL('..', import.meta.url));
export const PUBLIC_PICTURES = join(ART, '../public/img');

/** What the command line asks of a set. */
export interface Order {
  /** The folder that stands for `public/img`. */
  out: string;
  /** Quick and rough, for looking while one works. */
  draft: boolean;
  /** Whether a picture of this name was asked for; with no names given, all are. */
  wants(name: string): boolean;
}

/** Straight (not premultiplied) RGBA, row by row. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8Array | Uint8ClampedArray;
}

/** What the app relies on in one file. */
export interface Promised {
  /** Under `public/img`, with its ending. */
  path: string;
  width: number;
  height: number;
  /** Where the app draws over the picture, in its pixels. */
  marks?: { x: number; y: number; label?: string }[];
  /** What is wrong with the pixels, in words; empty when all is well. */
  faults?(pixels: Pixels): string[];
}

export interface PictureSet {
  files: Promised[];
  make(order: Order): Promise<void>;
}

export async function findSet(name: string): Promise<PictureSet> {
  const entry = readdirSync(ART)
    .map((folder) => join(ART, folder, `${name}.set.ts`))
    .find((path) => existsSync(path));
  if (!entry) throw new Error(`No folder of art/ holds ${name}.set.ts`);
  const module: { default: PictureSet } = await import(pathToFileURL(entry).href);
  return module.default;
}
