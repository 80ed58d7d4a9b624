/** The app in one of the browsers, with profiles on the disk. */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { WAIT_TIMEOUT_MS } from '../../tests/patience';
import type { Kind } from './browsers';
import { Program } from './program';
import type { Remote } from './remote';

export interface Place {
  /** Of the app. */
  address: string;
  /** For the profiles. */
  folder: string;
  /** The screen that it stands on. */
  display: string;
  remote: Remote;
}

export class Device {
  /** Of the open profile. It takes all that the browser writes, downloads too. */
  private home = '';
  private program: Program | null = null;

  constructor(
    readonly kind: Kind,
    private readonly place: Place,
  ) {}

  /** A new profile or one that is there. Whatever was open is killed, and confirms nothing any more. */
  async open(profile: string): Promise<void> {
    await this.close();
    this.home = join(this.place.folder, profile);
    mkdirSync(this.home, { recursive: true });
    const env = {
      PATH: process.env['PATH'],
      HOME: this.home,
      TMPDIR: this.home,
      XDG_RUNTIME_DIR: this.home,
      DISPLAY: this.place.display,
      // A desktop's own bus would hand the page over to a window that is open there.
      DBUS_SESSION_BUS_ADDRESS: 'disabled:',
      NO_AT_BRIDGE: '1',
    };
    const args = [...(this.kind.options?.(this.home) ?? []), this.place.address];
    this.program = new Program(this.kind.program, args, { cwd: this.home, env, stdio: 'ignore' });
    await this.ready();
  }

  async close(): Promise<void> {
    await this.program?.end();
    this.program = null;
    this.place.remote.forget();
  }

  async reload(): Promise<void> {
    await this.place.remote.run(() => {}, [], 'location.reload(); await new Promise(() => {});');
    await this.ready();
  }

  /** Ends what keeps the databases, as a phone does that sleeps. */
  async endStorage(): Promise<void> {
    await this.program?.endPart(this.kind.storage ?? '');
    this.place.remote.forget();
  }

  /** The text of a file that the page has saved. */
  async download(name: RegExp): Promise<string> {
    for (const last = Date.now() + WAIT_TIMEOUT_MS; Date.now() < last; await sleep(50)) {
      const found = readdirSync(this.home).find((one) => name.test(one));
      const text = found && readFileSync(join(this.home, found), 'utf8');
      if (text) return text;
    }
    throw new Error('The file never came');
  }

  /** At once, for whoever can't wait any more. */
  kill(): void {
    this.program?.kill();
  }

  run<T, Given extends unknown[]>(work: (...given: Given) => T, ...given: Given): Promise<Awaited<T>> {
    return this.place.remote.run(work, given);
  }

  async until<Given extends unknown[]>(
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

  private ready(): Promise<void> {
    return this.until('The first screen', () => document.querySelector('#view[data-view]') !== null);
  }
}
