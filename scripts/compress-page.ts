import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

const TEXT_FILES = /\.(?:js|json|css|svg)$/;
/** The two higher levels take thirty times as long and save only a tenth of the size. */
const BROTLI = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } };

async function compressFile(path: string): Promise<void> {
  const text = await readFile(path);
  await writeFile(`${path}.br`, await promisify(brotliCompress)(text, BROTLI));
  await writeFile(`${path}.gz`, await promisify(gzip)(text, { level: 9 }));
}

/**
 * Writes compressed copies of every script, dictionary and style sheet; the server sends the format that the browser
 * accepts.
 */
export async function compressPage(folder: string): Promise<void> {
  const names = await readdir(folder, { recursive: true });
  await Promise.all(names.filter((name) => TEXT_FILES.test(name)).map((name) => compressFile(join(folder, name))));
}
