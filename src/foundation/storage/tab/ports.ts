/**
 * The interfaces through which the storage uses the browser or the native host. Tests replace them by simulated tabs
 * that hang, crash or run out of space.
 */
import type { Disk } from '../disk';
import type { DiaryPort } from '../diary-port';

/** Synchronous access to the diary's files, which are in memory in a browser and on the disk in a native host. */
export interface DiaryFilesPort {
  read(name: string): string | null;
  /**
   * Replaces the whole text of a file. Returns false and leaves the file unchanged if that fails. In a browser, the
   * text is only changed in memory at first and written to the disk later.
   */
  write(name: string, text: string): boolean;
  delete(name: string): void;
  /** The names of all files in a browser. The list is empty in a native host, which can't list its files. */
  names(): string[];
}

/**
 * The files of a native host. A write that returns true is on the disk. The host can't list its files, and returns null
 * both for a missing file and after a read error.
 */
export interface NativeHostPort extends Omit<DiaryFilesPort, 'names'> {
  /**
   * Writes a file and stores its name in a list, so that the file can be found later, for example to delete all data.
   */
  writeListed(name: string, text: string): boolean;
}

/** Communication between the browser tabs that have the app open. */
export interface TabsPort {
  /** The browser's locks; undefined on a page without HTTPS. Without locks two tabs may be the leader for a moment. */
  locks(): Pick<LockManager, 'request'> | undefined;
  /** Opens a channel for messages between the tabs. Returns the function that sends a message to all other tabs. */
  channel<News>(name: string, onMessage: (news: News) => void): (news: News) => void;
  /**
   * Sends and receives messages that tell which tab's request to become the leader was granted. When a message arrives,
   * the receiver can already read everything that the sender wrote before it.
   */
  handover: { say(text: string): void; hear(act: (text: string) => void): void };
  /** Calls `act` when the user clicks or types in this tab, or returns to its window. */
  onUserActivity(act: () => void): void;
  onPageHide(act: () => void): void;
  /** Passes the leadership from a hidden tab to a visible one, because only the leader tab shows alerts. */
  visibility: { offerIfHidden(leads: boolean): void; follow(leads: () => boolean, ask: () => void): void };
}

export interface DiskPort {
  /** The disk that is used until the real one is open. */
  initialDisk: Disk;
  open(): Promise<Disk>;
  /** The number of the last write of the main file. The number is in local storage, so it can be read synchronously. */
  getLastWriteNumber(): number;
}

export interface UserMessagesPort {
  /** False while the splash screen covers the page. */
  canSeeMessages(): boolean;
  showSaveError(): void;
  /**
   * Tells the user that a damaged file was saved as `name`. `isPartlyReadable` means that the portfolio could be opened
   * without the damaged records.
   */
  reportDamagedFile(name: string, text: string, isPartlyReadable: boolean): void;
}

export interface PagePort {
  reload(): void;
  isReloading(): boolean;
  /** Called after changes of other tabs were merged into the open diary. Must update the screen. */
  onDiarySynced(): void;
  onRecordChanged(name: string): void;
}

export interface DiaryStoragePorts {
  diary(): DiaryPort;
  /** The native host that stores the diary's files; null in a browser. */
  host(): NativeHostPort | null;
  tabs: TabsPort;
  disk: DiskPort;
  userMessages: UserMessagesPort;
  page: PagePort;
}
