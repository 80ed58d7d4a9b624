/**
 * Opens the browser's database that contains the diary's files. Retries until this succeeds, and opens the database
 * again if the browser has closed it.
 */
import { sleep } from '../../time/waiting';
import type { Disk } from '../disk';
import type { DiskPort } from './ports';

const RETRY_MS = 2000;

interface Reader {
  readAllFiles(): Promise<void>;
  /**
   * Called when the browser's database is open again after the browser had closed it. Other tabs may have written to
   * the database in the meantime, or the browser may have emptied it.
   */
  onClosed(): void;
  /** Called when the disk is open again after the browser had closed it, but can't be read. */
  onUnreadable(): void;
}

export class ReconnectingDisk {
  current: Disk;
  opening: Promise<void> | null = null;
  reopening: Promise<boolean> | null = null;

  constructor(
    private readonly port: DiskPort,
    private readonly reader: Reader,
  ) {
    this.current = port.initialDisk;
  }

  open(): Promise<void> {
    this.opening = this.openFirst();
    return this.opening;
  }

  /**
   * Opens the disk for the first time and reads all files. Retries without end, because a database that can't be opened
   * may still hold the diary.
   */
  private async openFirst(): Promise<void> {
    for (;;) {
      try {
        this.current = await this.port.open();
        return await this.reader.readAllFiles();
      } catch (error) {
        console.warn('database', error);
        await sleep(RETRY_MS);
      }
    }
  }

  async rereadFiles(): Promise<void> {
    await this.reopenIfClosed();
    await this.reader.readAllFiles().catch((error: unknown) => {
      console.warn('database', error);
      // The disk may have been closed during the read.
      return this.reopenIfClosed();
    });
  }

  /**
   * If the browser has closed the database with the diary's files, opens it again and reads all files. Returns true if
   * this was necessary and has succeeded.
   */
  reopenIfClosed(): Promise<boolean> {
    this.reopening ??= this.reopen().finally(() => (this.reopening = null));
    return this.reopening;
  }

  private async reopen(): Promise<boolean> {
    while (await this.current.reopen()) {
      this.reader.onClosed();
      try {
        await this.reader.readAllFiles();
        return true;
      } catch (error) {
        console.warn('database', error);
        this.reader.onUnreadable();
      }
    }
    return false;
  }
}
