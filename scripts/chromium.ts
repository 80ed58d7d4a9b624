/** Finds or installs the browser for the tests. */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';

/**
 * The names of the programs to look for. `chromium-headless-shell` comes first, because it opens no window and the
 * tests take half the time.
 */
const PROGRAM_NAMES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];
const OTHER_PATHS = ['/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'];

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function findChromium(): string | null {
  const named = process.env['CHROMIUM'];
  if (named) return named;
  const folders = (process.env['PATH'] ?? '').split(delimiter).filter(Boolean);
  const places = PROGRAM_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...places, ...OTHER_PATHS, chromium.executablePath()].find(isExecutable) ?? null;
}

function isDebian(): boolean {
  return existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));
}

/**
 * Installs Chromium and returns the program's path. As root on Debian, it installs Debian's package, which includes all
 * libraries that the browser needs.
 */
export function installChromium(): string {
  console.log('Installing a browser for the tests…');
  const steps =
    isDebian() && process.getuid?.() === 0
      ? ['apt-get update -q', 'apt-get install -y -q --no-install-recommends chromium-headless-shell']
      : ['npx playwright-core install chromium'];
  for (const step of steps) {
    const { status, stdout, stderr } = spawnSync(step, {
      shell: true,
      encoding: 'utf8',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
    if (status !== 0) throw new Error(`"${step}" failed:\n${stdout}${stderr}`);
  }
  const path = findChromium();
  if (!path)
    throw new Error('The browser was installed but can’t be found. Name it: CHROMIUM=/path/to/chromium npm test');
  return path;
}
