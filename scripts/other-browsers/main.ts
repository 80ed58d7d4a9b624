/**
 * `npm run other-browsers`: runs the same tests of the diary in Debian's Firefox and in WebKitGTK, which has the same
 * engine as Safari.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { startServer } from '../../tests/start-server';
import { recordToasts } from '../../tests/toasts';
import { buildPageInto } from '../build-page';
import { BROWSER_KINDS } from './browsers';
import { BrowserDevice } from './browser-device';
import { PageRemoteControl } from './page-remote-control';
import { createDiaryTests } from './diary-tests';

/** Turns off the splash screen, animations and the tour. */
const QUIET = { QZ_SPLASH_MS: 1, QZ_LOW_GPU: true, QZ_NO_CITY: true, QZ_NO_TOUR: true, QZ_NO_MOOD_TOAST: true };
const SCREEN = '/usr/bin/Xvfb';
const wanted = [
  ...BROWSER_KINDS.map(({ program, comesWith }) => [program, comesWith] as const),
  [SCREEN, 'xvfb'] as const,
];
const missing = wanted.filter(([program]) => !existsSync(program)).map(([, comesWith]) => comesWith);
// Ends before the folder and the display exist, so there is nothing to clean up yet.
if (missing.length > 0) {
  console.error(`Not installed. On Debian: apt-get install ${missing.join(' ')}`);
  process.exit(1);
}

const folder = mkdtempSync(join(tmpdir(), 'jovimar-other-browsers-'));
/**
 * Xvfb picks a free display number itself and writes it to descriptor 3, the fourth entry of
 * `stdio`. The number 99 arrives as a line and becomes `:99` below.
 */
const screen = spawn(SCREEN, ['-displayfd', '3', '-noreset', '-nolisten', 'tcp', '-screen', '0', '1280x1000x24'], {
  stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
});
let device: BrowserDevice | undefined;
// An exit handler can't await anything, so it uses `kill` instead of `close`. Dying processes may
// still write to the folder for a moment, hence the retries when it is removed.
process.on('exit', () => {
  device?.kill();
  screen.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});
// By default these signals would end the process without an `exit` event, and the handler above
// wouldn't run.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => process.exit(1));

const [display] = (await once(screen.stdio[3] as Readable, 'data')) as [Buffer];
const [pageDir, dataDir] = [join(folder, 'page'), join(folder, 'data')];
await buildPageInto(pageDir, { plain: true });
const remote = new PageRemoteControl();
// The port is known only after `listen`, and `addToPage` writes it into the page that has just
// been built.
await remote.listen();
await remote.addToPage(pageDir, `Object.assign(globalThis, ${JSON.stringify(QUIET)}); (${String(recordToasts)})();`);
const { address } = await startServer({ dataDir, pageDir, ownMachine: true });

for (const kind of BROWSER_KINDS) {
  console.log(kind.name);
  device = new BrowserDevice(kind, {
    address,
    folder: join(folder, kind.name),
    display: `:${String(display).trim()}`,
    remote,
  });
  for (const [part, live] of Object.entries(createDiaryTests(kind))) {
    try {
      await live(device, dataDir);
      console.log(`  ✓ ${part}`);
    } catch (error) {
      console.log(`  ✗ ${part}: ${(error as Error).message}`);
      // The remaining tests still run, with whatever data the failed one has left. The final
      // `process.exit()` keeps this code.
      process.exitCode = 1;
    }
  }
  // Waits for the browser's end, because the next device shares `remote` but doesn't know this
  // program: a surviving page could fetch the functions meant for the next browser.
  await device.close();
}
// The process has to be ended explicitly, because the server and the display would keep it running.
process.exit();
