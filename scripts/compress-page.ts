import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

const TEXT_FILES = /\.(?:js|json|css|svg)$/;
/**
 * Compression level 9 of 11. The two higher levels take thirty times as long and make the files only a tenth smaller.
 */
const BROTLI = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } };

async function compressFile(path: string): Promise<void> {
  const text = await readFile(path);
  await writeFile(`${path}.br`, await promisify(brotliCompress)(text, BROTLI));
  await writeFile(`${path}.gz`, await promisify(gzip)(text, { level: 9 }));
}

/**
 * Writes a Brotli and a gzip copy of every script, JSON file, style sheet and SVG picture in the folder. The server
 * sends the format that the browser accepts.
 */
export async function compressPage(folder: string): Promise<void> {
  const names = await readdir(folder, { recursive: true });
  await Promise.all(names.filter((name) => TEXT_FILES.test(name)).map((name) => compressFile(join(folder, name))));
}
