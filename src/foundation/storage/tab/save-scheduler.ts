/** When the open diary is written, and who hears whether it was. */
import type { DiaryPort } from '../diary-port';
import type { LeaderElection } from './leader-election';
import type { WriteScope, MainFile } from './main-file';
import type { ChangeNotes } from './change-notes';
import type { HostPort, PagePort, UserMessagesPort } from './ports';
import type { BrowserFiles } from './browser-files';

const SAVE_MS = 600;
/** Whoever asks for a write themselves hears of its failure again after this while. */
const AGAIN_MS = 5000;
/** The person has entered nothing for so long: the file may take in the notes. */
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
  /** What a write was asked for since the last one. */
  private owed: 'nothing' | 'market' | 'changes' = 'nothing';
  private timer: ReturnType<typeof setTimeout> | undefined;
  private calmTimer: ReturnType<typeof setTimeout> | undefined;
  /** When the person was told of a run of failures; null while writing works. */
  private toldAt: number | null = null;

  constructor(private readonly needs: Needs) {}

  /** A quiet save (only live values changed) never postpones a write that waits, and isn't told to the cloud copy. */
  save(delayMs = SAVE_MS, quiet = false): void {
    if (quiet && this.owed !== 'nothing' && this.timer !== undefined) return;
    if (!quiet) this.needs.diary().changed();
    this.owed = quiet && this.owed !== 'changes' ? 'market' : 'changes';
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.attempt(false), delayMs);
  }

  /** Writes the whole file. A host has it when this answers true; a browser has only taken it: `written` waits for its disk. */
  saveNow(): boolean {
    return this.attempt(true, 'whole');
  }

  /**
   * The app leaves the screen, maybe for good. A page that closes may be gone before the browser has all of a long file,
   * and some browsers keep such a file without its text. So only what is new is written, which is little; the file takes
   * the notes in when the page lives on, or after the next start. A host has the whole file when this answers.
   */
  saveOnPageHide(): boolean {
    if (this.needs.host()) return this.saveNow();
    const ok = this.attempt(true, 'changes', false) && this.attempt(true, 'market', true);
    const doc = this.needs.diary().get();
    if (doc) this.needs.main.saveLocalCopy(doc);
    this.mergeNotesWhenIdle(true);
    return ok;
  }

  /** Writes what is owed: in a browser mostly a note. */
  flush(): boolean {
    return this.owed === 'nothing' || this.attempt(true);
  }

  /** For whoever goes on without the write: a failure that was told already isn't told again. */
  tryFlush(): boolean {
    return this.owed === 'nothing' || this.attempt(false);
  }

  /** The person was told that writing fails, and something of theirs stands in this page alone. */
  hasFailedSaves(): boolean {
    return this.toldAt !== null && this.needs.shelf.hasUnsavedEntries();
  }

  /**
   * Whether the diary as it is now would outlive a kill, also with what the app changed without asking for a write. The
   * cloud copy asks, so it isn't told.
   */
  async isSavedToDisk(): Promise<boolean> {
    return this.attempt(false, 'changes', this.owed !== 'changes') && this.needs.shelf.waitUntilWritten();
  }

  /**
   * Writes what is owed at once, and answers when the diary and the other portfolios would outlive a kill: true, or false
   * when they couldn't be written. The person is told of that every time.
   */
  async flushToDisk(): Promise<boolean> {
    this.toldAt = null;
    // One write takes all that the running task changes. The browser draws these changes only after the write has begun: whoever
    // sees them may close the page at once.
    if (!this.needs.host()) await Promise.resolve();
    const ok = this.flush() && (await this.needs.shelf.waitUntilWritten());
    if (!ok && this.toldAt === null) this.tellFailure();
    return ok;
  }

  /** The file takes in the notes, if there are any. */
  private takeIn(): void {
    const { diary, lead, notes } = this.needs;
    const doc = diary().get();
    if (doc && lead.isLeader() && notes.getNotesCoveredByFile(doc).length > 0)
      this.attempt(false, 'whole', this.owed !== 'changes');
  }

  /** What was still to be written isn't any more. */
  forget(): void {
    clearTimeout(this.timer);
    clearTimeout(this.calmTimer);
    this.timer = undefined;
    this.calmTimer = undefined;
    this.owed = 'nothing';
  }

  private attempt(asked: boolean, extent?: WriteScope, quiet = this.owed === 'market'): boolean {
    const { diary, host, main, shelf } = this.needs;
    const doc = diary().get();
    if (!doc) return false;
    clearTimeout(this.timer);
    this.timer = undefined;
    doc.updatedAt = Date.now();
    diary().stamp(doc);
    const ok = main.write(doc, extent ?? (quiet ? 'market' : 'changes'));
    this.owed = ok ? 'nothing' : quiet ? 'market' : 'changes';
    if (ok && !host()) {
      this.mergeNotesWhenIdle();
      void shelf.waitUntilWritten().then((there) => this.report(there, asked));
    } else this.report(ok, asked);
    if (ok && !quiet) diary().changed();
    return ok;
  }

  /** Notes that have gathered wait until the person does nothing. `few`: so do those that don't fill a file's worth yet. */
  mergeNotesWhenIdle(few = this.calmTimer !== undefined): void {
    clearTimeout(this.calmTimer);
    this.calmTimer = undefined;
    if (!this.needs.lead.isLeader() || (!few && this.needs.notes.getNoteBacklog() === 'few')) return;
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

  /** One message for a run of failures. Nobody would see it behind the splash: the next failure tells then. */
  private report(ok: boolean, asked: boolean): void {
    if (ok) this.toldAt = null;
    else if (!this.needs.person.canSeeMessages()) return;
    else if (this.toldAt === null || (asked && performance.now() - this.toldAt > AGAIN_MS)) this.tellFailure();
  }
}
