/** Installs the npm packages if some are missing or have another version than in the lock file. */
import { spawnSync } from 'node:child_process';
import { cpSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** npm writes this list at the end of an installation. Without the list, any installed package may be incomplete. */
const INSTALLED = 'node_modules/.package-lock.json';

/**
 * A copy of the earlier packages during an update. If the update fails, the copy replaces them, because an interrupted
 * download can leave damaged packages that npm doesn't repair later.
 */
const COPY = '.cache/packages';

/** Keeps this process running when Ctrl+C ends npm, because the earlier packages must still be restored. */
const ignoreInterrupt = () => {};

/** @param {string} file */
function packagesOf(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).packages;
  } catch {
    return null;
  }
}

function current() {
  const wanted = packagesOf('package-lock.json');
  const installed = packagesOf(INSTALLED);
  if (!installed) return false;
  return Object.entries(wanted).every(([path, entry]) => {
    if (path === '') return true;
    const found = installed[path];
    // Packages for other operating systems are missing here, and the lock file lists them as optional.
    return found ? found.version === entry.version : entry.optional === true;
  });
}

export function installPackages() {
  // The packages are installed in the project's folder, even if the command was started in another one. A relative
  // `DATA_DIR` refers to the folder in which the command was started, so it is resolved first.
  if (process.env.DATA_DIR) process.env.DATA_DIR = resolve(process.env.DATA_DIR);
  process.chdir(fileURLToPath(new URL('..', import.meta.url)));
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Jovimar needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
    process.exit(1);
  }
  if (current()) return;
  console.log('Installing packages… SQLite may have to be compiled, which takes a minute or a few.');
  const kind = packagesOf(INSTALLED) ? 'install' : 'ci';
  rmSync(COPY, { recursive: true, force: true });
  if (kind === 'install') cpSync('node_modules', COPY, { recursive: true, verbatimSymlinks: true });
  rmSync(INSTALLED, { force: true });
  process.on('SIGINT', ignoreInterrupt);
  const { status } = spawnSync(`npm ${kind} --include=dev --no-save --no-audit --no-fund --loglevel=error`, {
    stdio: 'inherit',
    shell: true,
  });
  process.off('SIGINT', ignoreInterrupt);
  if (status !== 0) {
    if (kind === 'install') {
      rmSync('node_modules', { recursive: true, force: true });
      renameSync(COPY, 'node_modules');
    }
    console.error('The packages could not be installed. Is there a connection to the npm registry?');
    console.error('Where SQLite has to be compiled, that takes Python, make and a C++ compiler.');
    process.exit(1);
  }
  rmSync(COPY, { recursive: true, force: true });
}
