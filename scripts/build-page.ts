/** Builds the page. */
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { compressPage } from './compress-page';
import { writeNotices } from './licence-notices';

const PAGE_SOURCES = ['index.html', 'vite.config.ts', 'scripts/phrases', 'package-lock.json', 'public', 'src'];
const PAGE_FOLDER = 'dist';

function getNewestChange(path: string): number {
  const stat = statSync(path);
  if (!stat.isDirectory()) return stat.mtimeMs;
  return readdirSync(path).reduce((newest, name) => Math.max(newest, getNewestChange(join(path, name))), stat.mtimeMs);
}

function isPageCurrent(): boolean {
  try {
    return getNewestChange(join(PAGE_FOLDER, 'index.html')) >= Math.max(...PAGE_SOURCES.map(getNewestChange));
  } catch {
    return false;
  }
}

/**
 * Builds the page into `folder`. `plain` leaves out compression and source maps, which take longer than everything
 * else.
 */
export async function buildPageInto(folder: string, { plain = false } = {}): Promise<void> {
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
 * Copies the previous build's files from `last` into the new build in `made`, because a page that is still open may
 * load a language or a theme of its own build. Once the page has changed, files of even older builds are left out.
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

/**
 * Builds the page into `dist/` if its sources have changed, or in any case with `anew`. The old page is replaced only
 * when the new one is finished, so that a running server never mixes both.
 */
export async function buildPage({ anew = false } = {}): Promise<void> {
  if (!anew && isPageCurrent()) return;
  console.log('Building the page…');
  const began = new Date();
  const made = `.cache/page-${process.pid}`;
  await buildPageInto(made);
  // The page gets the time at which the build began. Files that were changed during the build are then newer than the
  // page, and cause another build.
  utimesSync(join(made, 'index.html'), began, began);
  keepLastBuild(PAGE_FOLDER, made);
  const last = `${made}-last`;
  if (existsSync(PAGE_FOLDER)) renameSync(PAGE_FOLDER, last);
  renameSync(made, PAGE_FOLDER);
  rmSync(last, { recursive: true, force: true });
}
