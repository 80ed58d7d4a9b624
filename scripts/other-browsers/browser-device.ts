/**
 * Opens the app in one of the tested browsers and controls it. The browser's profiles are stored on disk, so that they
 * can be opened again.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { WAIT_TIMEOUT_MS } from '../../tests/timeouts';
import type { BrowserKind } from './browsers';
import { ProcessGroup } from './process-group';
import type { PageRemoteControl } from './page-remote-control';

export interface BrowserSetup {
  /** The address of the app. */
  address: string;
  /** The folder in which each profile has its own subfolder. */
  folder: string;
  /** The X11 display for the browser's window. */
  display: string;
  remote: PageRemoteControl;
}

export class BrowserDevice {
  /** The folder of the open profile, which also receives the downloads. */
  private home = '';
  private program: ProcessGroup | null = null;

  constructor(
    readonly kind: BrowserKind,
    private readonly setup: BrowserSetup,
  ) {}

  /**
   * Opens the app with a new or an existing profile. A browser that is still open is killed without a chance to save
   * anything.
   */
  async open(profile: string): Promise<void> {
    await this.close();
    this.home = join(this.setup.folder, profile);
    mkdirSync(this.home, { recursive: true });
    const env = {
      PATH: process.env['PATH'],
      HOME: this.home,
      TMPDIR: this.home,
      XDG_RUNTIME_DIR: this.home,
      DISPLAY: this.setup.display,
      // The desktop's message bus is disabled, because otherwise a browser that is already open on the desktop would
      // open the page.
      DBUS_SESSION_BUS_ADDRESS: 'disabled:',
      NO_AT_BRIDGE: '1',
    };
    const args = [...(this.kind.options?.(this.home) ?? []), this.setup.address];
    this.program = new ProcessGroup(this.kind.program, args, { cwd: this.home, env, stdio: 'ignore' });
    await this.waitForFirstScreen();
  }

  async close(): Promise<void> {
    await this.program?.end();
    this.program = null;
    this.setup.remote.closeConnections();
  }

  async reload(): Promise<void> {
    await this.setup.remote.run(() => {}, [], 'location.reload(); await new Promise(() => {});');
    await this.waitForFirstScreen();
  }

  /** Kills the process that stores the pages' data, as a phone may do with an inactive browser. */
  async killStorageProcess(): Promise<void> {
    await this.program?.killByName(this.kind.storage ?? '');
    this.setup.remote.closeConnections();
  }

  /** Waits until the page has saved a file whose name matches, and returns the file's text. */
  async waitForDownload(name: RegExp): Promise<string> {
    for (const last = Date.now() + WAIT_TIMEOUT_MS; Date.now() < last; await sleep(50)) {
      const found = readdirSync(this.home).find((one) => name.test(one));
      const text = found && readFileSync(join(this.home, found), 'utf8');
      if (text) return text;
    }
    throw new Error('The file never came');
  }

  /** Kills the browser without waiting for its end. */
  kill(): void {
    this.program?.kill();
  }

  run<T, Given extends unknown[]>(work: (...given: Given) => T, ...given: Given): Promise<Awaited<T>> {
    return this.setup.remote.run(work, given);
  }

  async waitUntil<Given extends unknown[]>(
    what: string,
    look: (...given: Given) => boolean | Promise<boolean>,
    ...given: Given
  ): Promise<void> {
    const last = Date.now() + WAIT_TIMEOUT_MS;
    while (!(await this.run(look, ...given))) {
      if (Date.now() > last) throw new Error(`${what} never came`);
      await sleep(50);
    }
  }

  private waitForFirstScreen(): Promise<void> {
    return this.waitUntil('The first screen', () => document.querySelector('#view[data-view]') !== null);
  }
}
