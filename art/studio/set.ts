// The description of a set of pictures, and how the commands find a set by its name.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const ART = fileURLToPath(new URL('..', import.meta.url));
export const PUBLIC_PICTURES = join(ART, '../public/img');

/** The options of the command line. */
export interface MakeOptions {
  /** The folder to write to, instead of `public/img`. */
  out: string;
  /** Whether a fast draft of low quality is enough. */
  draft: boolean;
  /** Whether a picture of this name is wanted. Without names on the command line, all are. */
  wants(name: string): boolean;
}

/** RGBA values row by row, not premultiplied. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8Array | Uint8ClampedArray;
}

/** What one file must be like, because the app relies on it. */
export interface ExpectedFile {
  /** The path below `public/img`, with the file's extension. */
  path: string;
  width: number;
  height: number;
  /** The points at which the app draws over the picture, in its pixels. */
  marks?: { x: number; y: number; label?: string }[];
  /** Returns descriptions of what is wrong with the pixels; empty if everything is right. */
  faults?(pixels: Pixels): string[];
}

export interface PictureSet {
  files: ExpectedFile[];
  make(order: MakeOptions): Promise<void>;
}

export async function findSet(name: string): Promise<PictureSet> {
  const entry = readdirSync(ART)
    .map((folder) => join(ART, folder, `${name}.set.ts`))
    .find((path) => existsSync(path));
  if (!entry) throw new Error(`No folder of art/ holds ${name}.set.ts`);
  const module: { default: PictureSet } = await import(pathToFileURL(entry).href);
  return module.default;
}
