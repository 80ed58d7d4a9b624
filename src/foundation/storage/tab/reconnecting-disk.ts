/** The disk under the diary's files: tried until it opens, and opened again when the browser has closed it. */
import { pause } from '../../time/waiting';
import type { Disk } from '../disk';
import type { DiskPort } from './ports';

/** Between two tries to open it. */
const AGAIN_MS = 2000;

interface Reader {
  /** Reads all that it holds. */
  read(): Promise<void>;
  /** It was closed: other tabs may have written to it since, or the browser have emptied it. */
  closed(): void;
  /** It is open again, but can't be read. */
  unread(): void;
}

export class ReconnectingDisk {
  now: Disk;
  opening: Promise<void> | null = null;
  reopening: Promise<boolean> | null = null;

  constructor(
    private readonly port: DiskPort,
    private readonly reader: Reader,
  ) {
    this.now = port.initialDisk;
  }

  open(): Promise<void> {
    this.opening = this.openFirst();
    return this.opening;
  }

  /** One that refuses holds the diary none the less: the start goes on as soon as it opens. */
  private async openFirst(): Promise<void> {
    for (;;) {
      try {
        this.now = await this.port.open();
        return await this.reader.read();
      } catch (error) {
        console.warn('database', error);
        await pause(AGAIN_MS);
      }
    }
  }

  async rereadFiles(): Promise<void> {
    await this.reopenIfClosed();
    await this.reader.read().catch((error: unknown) => {
      console.warn('database', error);
      // It may have been closed just then.
      return this.reopenIfClosed();
    });
  }

  /** True when it had been closed, and is open and read again. */
  reopenIfClosed(): Promise<boolean> {
    this.reopening ??= this.reopen().finally(() => (this.reopening = null));
    return this.reopening;
  }

  private async reopen(): Promise<boolean> {
    while (await this.now.reopen()) {
      this.reader.closed();
      try {
        await this.reader.read();
        return true;
      } catch (error) {
        console.warn('database', error);
        this.reader.unread();
      }
    }
    return false;
  }
}
