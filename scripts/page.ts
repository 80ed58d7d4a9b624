import { readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { compressPage } from './compress';
import { writeNotices } from './notices';

const SOURCES = ['index.html', 'vite.config.ts', 'scripts/phrases', 'package-lock.json', 'public', 'src'];
const PAGE = 'dist';

function changedAt(path: string): number {
  const stat = statSync(path);
  if (!stat.isDirectory()) return stat.mtimeMs;
  return readdirSync(path).reduce((newest, name) => Math.max(newest, changedAt(join(path, name))), stat.mtimeMs);
}

function isCurrent(): boolean {
  try {
    return changedAt(join(PAGE, 'index.html')) >= Math.max(...SOURCES.map(changedAt));
  } catch {
    return false;
  }
}

/** `plain`: neither compressed nor with source maps, which take longer than all the rest. */
export async function makePage(folder: string, { plain = false } = {}): Promise<void> {
  const { build } = await import('vite');
  const built = await build({ logLevel: 'warn', build: { outDir: folder, emptyOutDir: true, sourcemap: !plain } });
  const parts = [built].flat().flatMap((one) => ('output' in one ? one.output : []));
  writeNotices(
    folder,
    parts.flatMap((part) => (part.type === 'chunk' ? part.moduleIds : part.originalFileNames)),
  );
  if (!plain) await compressPage(folder);
}

/** The new page takes the old one's place whole: a server that runs meanwhile never serves half of each. */
export async function buildPage({ anew = false } = {}): Promise<void> {
  if (!anew && isCurrent()) return;
  console.log('Building the page…');
  const began = new Date();
  const made = `.cache/page-${process.pid}`;
  await makePage(made);
  // What changes while the page is built is newer than the page.
  utimesSync(join(made, 'index.html'), began, began);
  rmSync(PAGE, { recursive: true, force: true });
  renameSync(made, PAGE);
}
