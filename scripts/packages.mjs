/** Installs the npm packages if some are missing or have another version than in the lock file. */
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** npm writes this list at the end of an installation. Without the list, any installed package may be incomplete. */
const INSTALLED = 'node_modules/.package-lock.json';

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
  const earlier = packagesOf(INSTALLED) && readFileSync(INSTALLED);
  const kind = earlier ? 'install' : 'ci';
  rmSync(INSTALLED, { force: true });
  const { status } = spawnSync(`npm ${kind} --include=dev --no-save --no-audit --no-fund --loglevel=error`, {
    stdio: 'inherit',
    shell: true,
  });
  if (status !== 0) {
    // If an update fails, for example without a connection, npm restores the earlier packages, so their list is
    // restored, too. npm can't do this when it is killed. The status is then null or at least 128.
    if (earlier && status > 0 && status < 128) writeFileSync(INSTALLED, earlier);
    console.error('The packages could not be installed. Is there a connection to the npm registry?');
    console.error('Where SQLite has to be compiled, that takes Python, make and a C++ compiler.');
    process.exit(1);
  }
}
