/** The interfaces through which the synchroniser uses the app, so that tests can simulate several devices. */
import type { BackupObject, BackupData } from '../merge/backup-data';
import type { RevisionInfo, SyncState } from './sync-state';

export interface AccountPort {
  /** A text made of the user, the session and the data key. Empty if the diary isn't synchronised. */
  getSessionId(): string;
  getUserId(): string;
  /** Whether this tab is the leader and has an open diary. Other tabs don't synchronise. */
  isLeader(): boolean;
  getState(): SyncState;
  save(): void;
}

export interface ServerPort {
  /** Returns the number, time and size of the account's latest revision. Returns nothing if the account has no copy. */
  fetchLatestRevision(): Promise<Partial<RevisionInfo> | null | undefined>;
  push(data: string, baseRev: number): Promise<Omit<RevisionInfo, 'size'>>;
  pull(rev?: number): Promise<Partial<RevisionInfo> & { data: string }>;
  seal(value: unknown): Promise<string>;
  open(data: string): Promise<unknown>;
  errorText(error: unknown): string;
}

export interface DiaryPort {
  /**
   * Returns the data of all portfolios whose files can be read. The data of the open portfolio aren't copied. Don't
   * keep the returned object, because it changes with the diary.
   */
  getLiveData(): BackupData;
  /** Returns a copy of the diary that later changes don't affect. */
  createBackup(): BackupObject;
  /** The ids of all portfolios, including unreadable ones. Null if the list of portfolios isn't stored. */
  listPortfolioIds(): string[] | null;
  /** Whether the current diary is completely stored, so that it wouldn't be lost if the app were closed. */
  isWritten(): Promise<boolean>;
  /**
   * Replaces the diary, unless `guard` returns false at the start. The open diary is replaced before this function
   * returns, so no change can be lost in between. The promise completes when the new diary is stored, and fails if it
   * can't be stored.
   */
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
  startTimer(ms: number, run: () => void): CancelTimer;
  /** Calls `run` when the page is idle, or after some seconds at the latest. */
  runWhenIdle(run: () => void): CancelTimer;
}

export interface PagePort {
  /**
   * Whether the diary can be replaced without disturbing the user. False, for example, while the user is typing,
   * dragging or using a sheet.
   */
  canReplaceDiary(): boolean;
  /** Whether the app is locked, so the user can't see the diary or answer questions. */
  isLocked(): boolean;
  /** Called when the state of the synchronisation has changed. */
  reportChange(): void;
  /**
   * Opens the sheet in which the user resolves a conflict. Does nothing if this would disturb the user, or if the sheet
   * was already opened for this conflict.
   */
  offerChoice(): void;
}

export interface SyncPorts {
  account: AccountPort;
  server: ServerPort;
  diary: DiaryPort;
  storage: StoragePort;
  clock: ClockPort;
  page: PagePort;
  /**
   * The delays in milliseconds from a change to its sync pass (`pass`), and from a failure to the next attempt
   * (`retry`).
   */
  getDelays(): { pass: number; retry: number };
}
