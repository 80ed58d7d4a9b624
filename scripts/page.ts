import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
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

/**
 * A page that is open over an update still loads a language or a theme of its own build. So the files of the last build
 * stay beside the new ones; those that it had kept itself are older than it, and go, unless it is only made again.
 */
export function keepLastBuild(last: string, made: string): void {
  const [lastPage, page] = [last, made].map((folder) => join(folder, 'index.html')) as [string, string];
  if (!existsSync(lastPage)) return;
  const began = readFileSync(lastPage).equals(readFileSync(page)) ? 0 : statSync(lastPage).mtimeMs;
  for (const name of readdirSync(join(last, 'assets'))) {
    const [from, to] = [join(last, 'assets', name), join(made, 'assets', name)];
    if (name.endsWith('.map') || existsSync(to) || statSync(from).mtimeMs < began) continue;
    cpSync(from, to, { preserveTimestamps: true });
  }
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
  keepLastBuild(PAGE, made);
  const last = `${made}-last`;
  if (existsSync(PAGE)) renameSync(PAGE, last);
  renameSync(made, PAGE);
  rmSync(last, { recursive: true, force: true });
}
