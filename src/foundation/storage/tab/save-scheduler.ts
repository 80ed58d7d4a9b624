/** Decides when the open diary is written, and shows an error when a write fails. */
import type { DiaryPort } from '../diary-port';
import type { LeaderElection } from './leader-election';
import type { WriteScope, MainFile } from './main-file';
import type { ChangeNotes } from './change-notes';
import type { HostPort, PagePort, UserMessagesPort } from './ports';
import type { BrowserFiles } from './browser-files';

const SAVE_MS = 600;
/** The time after which a failed save that the user has started shows an error again. */
const AGAIN_MS = 5000;
/** The time without changes after which the notes are merged into the file. */
const CALM_MS = 10_000;

interface Needs {
  diary(): DiaryPort;
  host(): HostPort | null;
  lead: LeaderElection;
  main: MainFile;
  notes: ChangeNotes;
  page: PagePort;
  person: UserMessagesPort;
  shelf: BrowserFiles;
}

export class SaveScheduler {
  /** What has changed since the last write. */
  private owed: 'nothing' | 'market' | 'changes' = 'nothing';
  private timer: ReturnType<typeof setTimeout> | undefined;
  private calmTimer: ReturnType<typeof setTimeout> | undefined;
  /** When the user was last told that writes fail; null while they succeed. */
  private toldAt: number | null = null;

  constructor(private readonly needs: Needs) {}

  /**
   * Saves after a delay. A quiet save is for market data only: it doesn't postpone a pending save and doesn't start the
   * cloud synchronization.
   */
  save(delayMs = SAVE_MS, isQuiet = false): void {
    if (isQuiet && this.owed !== 'nothing' && this.timer !== undefined) return;
    if (!isQuiet) this.needs.diary().changed();
    this.owed = isQuiet && this.owed !== 'changes' ? 'market' : 'changes';
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.attempt(false), delayMs);
  }

  /**
   * Writes the whole file. In a native host, true means that it is on the disk. In a browser, true means that the write
   * has begun; `flushToDisk` waits for its end.
   */
  saveNow(): boolean {
    return this.attempt(true, 'whole');
  }

  /**
   * Saves when the app is hidden, after which the page may be closed at any time. The browser may not finish a long
   * file then, and some browsers keep its name without its text. So only the new changes are written, which are small.
   * The notes are merged into the file later, or after the next start. In a native host the whole file is written
   * before this returns.
   */
  saveOnPageHide(): boolean {
    if (this.needs.host()) return this.saveNow();
    const ok = this.attempt(true, 'changes', false) && this.attempt(true, 'market', true);
    const doc = this.needs.diary().get();
    if (doc) this.needs.main.saveLocalCopy(doc);
    this.mergeNotesWhenIdle(true);
    return ok;
  }

  /** Writes pending changes, in a browser mostly as a change note. */
  flush(): boolean {
    return this.owed === 'nothing' || this.attempt(true);
  }

  /**
   * Like `flush`, for callers that continue after a failure: an error that the user has already seen isn't shown again.
   */
  tryFlush(): boolean {
    return this.owed === 'nothing' || this.attempt(false);
  }

  /** Whether changes of the user exist only in this page, and the user was told that they couldn't be saved. */
  hasFailedSaves(): boolean {
    return this.toldAt !== null && this.needs.shelf.hasUnsavedEntries();
  }

  /**
   * Writes the diary as it is now and returns whether it is on the disk. For the cloud synchronization, so this doesn't
   * start another synchronization.
   */
  async isSavedToDisk(): Promise<boolean> {
    return this.attempt(false, 'changes', this.owed !== 'changes') && this.needs.shelf.waitUntilWritten();
  }

  /**
   * Writes pending changes and resolves when the diary and the closed portfolios are on the disk. Returns false if they
   * couldn't be written; each such failure shows an error.
   */
  async flushToDisk(): Promise<boolean> {
    this.toldAt = null;
    // One write takes all that the running task changes. The write begins before the browser draws these changes, because a
    // user who sees them may close the page at once.
    if (!this.needs.host()) await Promise.resolve();
    const ok = this.flush() && (await this.needs.shelf.waitUntilWritten());
    if (!ok && this.toldAt === null) this.tellFailure();
    return ok;
  }

  /** Merges the notes, if there are any, into the main file. */
  private takeIn(): void {
    const { diary, lead: leaderElection, notes } = this.needs;
    const doc = diary().get();
    if (doc && leaderElection.isLeader() && notes.getNotesCoveredByFile(doc).length > 0)
      this.attempt(false, 'whole', this.owed !== 'changes');
  }

  /** Cancels pending saves. */
  forget(): void {
    clearTimeout(this.timer);
    clearTimeout(this.calmTimer);
    this.timer = undefined;
    this.calmTimer = undefined;
    this.owed = 'nothing';
  }

  private attempt(isUserRequest: boolean, scope?: WriteScope, isQuiet = this.owed === 'market'): boolean {
    const { diary, host, main, shelf: browserFiles } = this.needs;
    const doc = diary().get();
    if (!doc) return false;
    clearTimeout(this.timer);
    this.timer = undefined;
    doc.updatedAt = Date.now();
    diary().stamp(doc);
    const ok = main.write(doc, scope ?? (isQuiet ? 'market' : 'changes'));
    this.owed = ok ? 'nothing' : isQuiet ? 'market' : 'changes';
    if (ok && !host()) {
      this.mergeNotesWhenIdle();
      void browserFiles.waitUntilWritten().then((there) => this.report(there, isUserRequest));
    } else this.report(ok, isUserRequest);
    if (ok && !isQuiet) diary().changed();
    return ok;
  }

  /**
   * Merges the notes when the user has been idle for a while, if there are many. With `evenFew`, also if there are few.
   */
  mergeNotesWhenIdle(evenFew = this.calmTimer !== undefined): void {
    clearTimeout(this.calmTimer);
    this.calmTimer = undefined;
    if (!this.needs.lead.isLeader() || (!evenFew && this.needs.notes.getNoteBacklog() === 'few')) return;
    this.calmTimer = setTimeout(() => {
      this.calmTimer = undefined;
      this.takeIn();
    }, CALM_MS);
  }

  private tellFailure(): void {
    if (this.needs.page.isReloading()) return;
    this.toldAt = performance.now();
    this.needs.person.showSaveError();
  }

  /**
   * Shows a single error for a series of failures. Behind the splash screen nobody would see it, so it is shown at the
   * next failure.
   */
  private report(ok: boolean, isUserRequest: boolean): void {
    if (ok) this.toldAt = null;
    else if (!this.needs.person.canSeeMessages()) return;
    else if (this.toldAt === null || (isUserRequest && performance.now() - this.toldAt > AGAIN_MS)) this.tellFailure();
  }
}
