/** Collects the licence texts of the libraries and fonts that are part of the page. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const FILES = ['LICENSE', 'LICENSE.md', 'LICENSE.txt', 'license'];

function readNotice(name: string): string {
  const folder = join('node_modules', name);
  const file = FILES.map((one) => join(folder, one)).find(existsSync);
  if (!file) throw new Error(`${name} has no notice: look what it asks for`);
  return `${name}\n\n${readFileSync(file, 'utf8').trim()}\n`;
}

/**
 * Writes `notices.txt` with the licences of all packages that the page contains. `built` lists the paths of all source
 * files in the page.
 */
export function writeNotices(folder: string, built: readonly string[]): void {
  const names = new Set<string>();
  for (const file of built) {
    const name = /node_modules\/((?:@[^/]+\/)?[^/]+)\//.exec(file.replaceAll('\\', '/'))?.[1];
    if (name) names.add(name);
  }
  writeFileSync(
    join(folder, 'notices.txt'),
    [...names]
      .toSorted()
      .map(readNotice)
      .join(`\n${'─'.repeat(72)}\n\n`),
  );
}
