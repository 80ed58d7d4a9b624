/** The page brings its libraries and fonts along, and they ask for their notices. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const FILES = ['LICENSE', 'LICENSE.md', 'LICENSE.txt', 'license'];

function noticeOf(name: string): string {
  const folder = join('node_modules', name);
  const file = FILES.map((one) => join(folder, one)).find(existsSync);
  if (!file) throw new Error(`${name} has no notice: look what it asks for`);
  return `${name}\n\n${readFileSync(file, 'utf8').trim()}\n`;
}

/** `built`: the modules of which the page was made, by their files. */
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
      .map(noticeOf)
      .join(`\n${'─'.repeat(72)}\n\n`),
  );
}
