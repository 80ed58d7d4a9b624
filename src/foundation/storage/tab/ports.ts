/**
 * All that the keeping of a diary touches. The app gives it the browser or the host that it runs in; a test gives it
 * tabs that hang, crash and run out of room.
 */
import type { Disk } from '../disk';
import type { DiaryPort } from '../diary-port';

/** Files that are read and changed at once. */
export interface FilesPort {
  read(name: string): string | null;
  /** The text is replaced as a whole or stays as it was. */
  write(name: string, text: string): boolean;
  delete(name: string): void;
  /** Those of a browser; a host can't tell. */
  names(): string[];
}

/**
 * A native host. What it took is on the disk, but it can't list its files, and it answers alike for one that isn't there
 * and for one that it failed to read.
 */
export interface HostPort extends Omit<FilesPort, 'names'> {
  /** Under a name that is found again when everything is deleted. */
  writeListed(name: string, text: string): boolean;
}

/** The tabs of one browser. */
export interface TabsPort {
  /** A page that isn't served securely has none: there two tabs may lead for a moment. */
  locks(): Pick<LockManager, 'request'> | undefined;
  /** Answers how all other tabs are told something. */
  channel<News>(name: string, hear: (news: News) => void): (news: News) => void;
  /** Told after all that was written before it. */
  lastWord: { say(text: string): void; hear(act: (text: string) => void): void };
  /** The person does something in this tab. */
  onUserActivity(act: () => void): void;
  onPageHide(act: () => void): void;
  /** A hidden tab offers its lead. */
  visibility: { offerIfHidden(leads: boolean): void; follow(leads: () => boolean, ask: () => void): void };
}

export interface DiskPort {
  /** Until another one is open. */
  initialDisk: Disk;
  open(): Promise<Disk>;
  /** Of the last write that is remembered beside the database. */
  getLastWriteNumber(): number;
}

export interface UserMessagesPort {
  /** Behind the splash nobody sees a message. */
  canSeeMessages(): boolean;
  showSaveError(): void;
  /** `partly`: the rest of the file opens. */
  reportDamagedFile(name: string, text: string, partly: boolean): void;
}

export interface PagePort {
  reload(): void;
  isReloading(): boolean;
  /** The open diary is another one than the screen shows. */
  onDiarySynced(): void;
  onRecordChanged(name: string): void;
}

export interface TabStoragePorts {
  diary(): DiaryPort;
  /** Null in a browser. */
  host(): HostPort | null;
  tabs: TabsPort;
  disk: DiskPort;
  person: UserMessagesPort;
  page: PagePort;
}
