/** Decides when the open diary is written, and shows an error when a write fails. */
import type { DiaryPort } from '../diary-port';
import type { LeaderElection } from './leader-election';
import type { WriteScope, DiaryMainFile } from './main-file';
import type { WriteAheadLog } from './write-ahead-log';
import type { NativeHostPort, PagePort, UserMessagesPort } from './ports';
import type { BrowserDiaryFiles } from './browser-files';

const SAVE_DELAY_MS = 600;
/** If a save that the user has started fails, the error is shown again only after this time. */
const REPEAT_ERROR_MS = 5000;
/** The time without changes after which the change notes are merged into the main file. */
const IDLE_MS = 10_000;

interface Dependencies {
  diary(): DiaryPort;
  host(): NativeHostPort | null;
  leaderElection: LeaderElection;
  mainFile: DiaryMainFile;
  notes: WriteAheadLog;
  page: PagePort;
  userMessages: UserMessagesPort;
  browserFiles: BrowserDiaryFiles;
}

export class SaveScheduler {
  /** What has changed since the last successful write: nothing, only market data, or also the user's data. */
  private pendingScope: 'nothing' | 'market' | 'changes' = 'nothing';
  private timer: ReturnType<typeof setTimeout> | undefined;
  private idleTimer: ReturnType<typeof setTimeout> | undefined;
  /** When the user was last told that saving fails. Null if the next failure must be shown. */
  private errorShownAt: number | null = null;

  constructor(private readonly dependencies: Dependencies) {}

  /**
   * Saves after a delay. A quiet save is for market data only: it doesn't postpone a pending save and doesn't start the
   * cloud synchronization.
   */
  save(delayMs = SAVE_DELAY_MS, isQuiet = false): void {
    if (isQuiet && this.pendingScope !== 'nothing' && this.timer !== undefined) return;
    if (!isQuiet) this.dependencies.diary().onUserDataChanged();
    this.pendingScope = isQuiet && this.pendingScope !== 'changes' ? 'market' : 'changes';
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.write(false), delayMs);
  }

  /**
   * Saves all changes now. The leader tab also merges them into the main file; any other tab writes only change notes.
   * In a native host, true means that the whole file is on the disk. In a browser, true means that the write has begun;
   * `flushToDisk` waits for its end.
   */
  saveNow(): boolean {
    return this.write(true, 'whole');
  }

  /**
   * Saves when the app is hidden, because the page may be closed at any time after that. In a browser, only change
   * notes and market data are written if possible, because the browser may not finish a long file. In a native host the
   * whole file is written before this function returns.
   */
  saveOnPageHide(): boolean {
    if (this.dependencies.host()) return this.saveNow();
    const ok = this.write(true, 'changes', false) && this.write(true, 'market', true);
    const doc = this.dependencies.diary().get();
    if (doc) this.dependencies.mainFile.saveLocalCopy(doc);
    this.mergeNotesWhenIdle(true);
    return ok;
  }

  /**
   * Writes pending changes now instead of after the delay. Returns false if that fails. In a browser, true only means
   * that the write has begun.
   */
  flush(): boolean {
    return this.pendingScope === 'nothing' || this.write(true);
  }

  /**
   * Writes pending changes like `flush`. If this fails and the user has already seen the error message, the message
   * isn't shown again.
   */
  tryFlush(): boolean {
    return this.pendingScope === 'nothing' || this.write(false);
  }

  /** Whether changes of the user exist only in this page, and the user was told that they couldn't be saved. */
  hasFailedSaves(): boolean {
    return this.errorShownAt !== null && this.dependencies.browserFiles.hasUnsavedEntries();
  }

  /**
   * Writes the current diary and returns whether it is on the disk. The cloud synchronization calls this function. The
   * write starts another synchronization only if changes of the user were still waiting to be saved.
   */
  async isSavedToDisk(): Promise<boolean> {
    return (
      this.write(false, 'changes', this.pendingScope !== 'changes') && this.dependencies.browserFiles.waitUntilWritten()
    );
  }

  /**
   * Writes pending changes and resolves when the diary and the closed portfolios are on the disk. Returns false if they
   * couldn't be written; each such failure shows an error.
   */
  async flushToDisk(): Promise<boolean> {
    this.errorShownAt = null;
    // The write waits until the running task has made all its changes. It still begins before the browser draws them,
    // because a user who sees them may close the page at once.
    if (!this.dependencies.host()) await Promise.resolve();
    const ok = this.flush() && (await this.dependencies.browserFiles.waitUntilWritten());
    if (!ok && this.errorShownAt === null) this.showSaveError();
    return ok;
  }

  /**
   * Merges the change notes, which are the entries of the diary's write-ahead log, into the main file. Does nothing if
   * there are none, or if this browser tab isn't the leader.
   */
  private mergeNotes(): void {
    const { diary, leaderElection, notes } = this.dependencies;
    const doc = diary().get();
    if (doc && leaderElection.isLeader() && notes.getNotesCoveredByFile(doc).length > 0)
      this.write(false, 'whole', this.pendingScope !== 'changes');
  }

  cancelPendingSaves(): void {
    clearTimeout(this.timer);
    clearTimeout(this.idleTimer);
    this.timer = undefined;
    this.idleTimer = undefined;
    this.pendingScope = 'nothing';
  }

  private write(isUserRequest: boolean, scope?: WriteScope, isQuiet = this.pendingScope === 'market'): boolean {
    const { diary, host, mainFile: main, browserFiles } = this.dependencies;
    const doc = diary().get();
    if (!doc) return false;
    clearTimeout(this.timer);
    this.timer = undefined;
    doc.updatedAt = Date.now();
    diary().setPortfolioId(doc);
    const ok = main.write(doc, scope ?? (isQuiet ? 'market' : 'changes'));
    this.pendingScope = ok ? 'nothing' : isQuiet ? 'market' : 'changes';
    if (ok && !host()) {
      this.mergeNotesWhenIdle();
      void browserFiles.waitUntilWritten().then((there) => this.handleResult(there, isUserRequest));
    } else this.handleResult(ok, isUserRequest);
    if (ok && !isQuiet) diary().onUserDataChanged();
    return ok;
  }

  /**
   * Merges the change notes into the main file when the user has been idle for a while. If there are only a few notes,
   * this is done only if `evenFew` is true.
   */
  mergeNotesWhenIdle(evenFew = this.idleTimer !== undefined): void {
    clearTimeout(this.idleTimer);
    this.idleTimer = undefined;
    if (
      !this.dependencies.leaderElection.isLeader() ||
      (!evenFew && this.dependencies.notes.getNoteBacklog() === 'few')
    )
      return;
    this.idleTimer = setTimeout(() => {
      this.idleTimer = undefined;
      this.mergeNotes();
    }, IDLE_MS);
  }

  private showSaveError(): void {
    if (this.dependencies.page.isReloading()) return;
    this.errorShownAt = performance.now();
    this.dependencies.userMessages.showSaveError();
  }

  /**
   * Shows an error when writes begin to fail. The error is repeated only if a save that the user has started fails some
   * seconds later. Behind the splash screen nobody would see the error, so it is shown at the next failure.
   */
  private handleResult(ok: boolean, isUserRequest: boolean): void {
    if (ok) this.errorShownAt = null;
    else if (!this.dependencies.userMessages.canSeeMessages()) return;
    else if (this.errorShownAt === null || (isUserRequest && performance.now() - this.errorShownAt > REPEAT_ERROR_MS))
      this.showSaveError();
  }
}
