/** All that the synchroniser knows of the world. The app gives it the real things; a test gives it three devices. */
import type { BackupObject, BackupData } from '../merge/backup-data';
import type { RevisionInfo, SyncState } from './sync-state';

export interface AccountPort {
  /** User, session and data key in one text; empty while there is no cloud copy. */
  identity(): string;
  userId(): string;
  /** Of several tabs only one works on the copy. */
  leads(): boolean;
  state(): SyncState;
  save(): void;
}

export interface ServerPort {
  /** What the account holds now. */
  latest(): Promise<Partial<RevisionInfo> | null | undefined>;
  push(data: string, baseRev: number): Promise<Omit<RevisionInfo, 'size'>>;
  pull(rev?: number): Promise<Partial<RevisionInfo> & { data: string }>;
  seal(value: unknown): Promise<string>;
  open(data: string): Promise<unknown>;
  errorText(error: unknown): string;
}

export interface DiaryPort {
  /** The documents themselves: to be read at once and never kept. */
  view(): BackupData;
  /** A detached copy. */
  copy(): BackupObject;
  /** The ids of all portfolios, readable or not; null when their list isn't on the disk. */
  listed(): string[] | null;
  /** Whether the diary as it is at the call would outlive a kill. */
  written(): Promise<boolean>;
  /** Begins at once, and completes when the copy is on the disk. Fails when it isn't. */
  replace(copy: BackupData, how: { live: boolean; guard: () => boolean }): Promise<unknown>;
}

export interface StoragePort {
  saveBig(name: string, value: unknown): Promise<boolean>;
  loadBig<Value>(name: string): Promise<Value | null>;
  clearBig(name: string): Promise<unknown>;
}

export type CancelTimer = () => void;

export interface ClockPort {
  now(): number;
  after(ms: number, run: () => void): CancelTimer;
  /** When the page has nothing else to do, or has been busy for too long. */
  whenIdle(run: () => void): CancelTimer;
}

export interface PagePort {
  /** The person is in the middle of nothing: the diary may be replaced. */
  calm(): boolean;
  /** Nobody sees the diary, or can be asked. */
  locked(): boolean;
  /** The state has changed. */
  tell(): void;
  /** A conflict waits for the person. */
  offerChoice(): void;
}

export interface SyncPorts {
  account: AccountPort;
  server: ServerPort;
  diary: DiaryPort;
  shelf: StoragePort;
  clock: ClockPort;
  page: PagePort;
  /** Ms from a change to its pass, and from a failure to the next try. */
  delays(): { pass: number; retry: number };
}
