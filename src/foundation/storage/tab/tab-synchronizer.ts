/** Merges the changes of other tabs into the open diary, and takes over the files when this tab becomes the leader. */
import { DIARY_FILE, getPortfolioFileName, isChangeNote, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, idOf } from '../diary-port';
import { RefusedWriteCheck } from './refused-write-check';
import type { LeaderElection, LeaderCallbacks } from './leader-election';
import type { MainFile } from './main-file';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, PagePort } from './ports';
import type { ClosedPortfolioFiles } from './closed-portfolio-files';
import type { SaveScheduler } from './save-scheduler';
import type { BrowserFilesListener, BrowserFiles } from './browser-files';

interface Needs {
  diary(): DiaryPort;
  lead: LeaderElection;
  main: MainFile;
  notes: ChangeNotes;
  page: PagePort;
  portfolios: ClosedPortfolioFiles;
  saves: SaveScheduler;
  shelf: BrowserFiles;
}

export class TabSynchronizer implements LeaderCallbacks, BrowserFilesListener {
  /** The text of the main file when this tab became the leader. */
  private found: string | null = null;

  constructor(private readonly needs: Needs) {}

  catchUpWithLeader(): Promise<void> {
    return this.needs.shelf.catchUpWithDisk();
  }

  /**
   * Takes over the files as the new leader. Also called after a write conflict with another leader. Returns false if
   * this tab can't lead.
   */
  becomeLeader(): boolean {
    const { diary, lead: leaderElection, portfolios, saves, shelf: browserFiles } = this.needs;
    const doc = diary().get();
    // While the disk is being read again, this tab's data is outdated. This function is called again afterwards.
    if (!doc || !leaderElection.isLeader()) return true;
    browserFiles.writeLeftoverChanges();
    this.found = browserFiles.read(DIARY_FILE);
    const otherDiary = this.followMain(doc);
    if (otherDiary) return this.takePlace(doc, otherDiary);
    portfolios.mergeNotesIntoFiles(doc);
    return saves.flush();
  }

  onDiskReread(): void {
    const { diary, lead: leaderElection } = this.needs;
    const doc = diary().get();
    if (!doc || leaderElection.isLeader()) return;
    const otherDiary = this.followMain(doc);
    if (otherDiary) this.hearBeside(doc, otherDiary);
  }

  /**
   * Merges the changes of the main file if it holds the portfolio that this tab shows. Otherwise returns the other
   * portfolio's diary.
   */
  private followMain(doc: DiaryDocument): DiaryDocument | null {
    const { main, shelf: browserFiles } = this.needs;
    const text = browserFiles.read(DIARY_FILE);
    // The file may be long, so it is parsed only if another tab has changed it.
    const newContent = main.isCurrentFileOf(idOf(doc)) ? null : parseJson<DiaryDocument>(text);
    if (newContent && idOf(newContent) !== idOf(doc)) return newContent;
    this.follow(doc, newContent);
    if (newContent && text !== null) main.setKnownContent(idOf(doc), text);
    return null;
  }

  /** Writes everything before another tab becomes the leader, including changes that are made during the write. */
  async prepareHandover(): Promise<boolean> {
    const { saves, shelf: browserFiles } = this.needs;
    do if (!saves.tryFlush() || !(await browserFiles.waitUntilWritten())) return false;
    while (!browserFiles.isEverythingWritten());
    return true;
  }

  async stepDown(): Promise<void> {
    await this.needs.shelf.stepDown();
  }

  onWriteConflict(): void {
    if (this.needs.lead.isLeader()) this.becomeLeader();
  }

  canDropRefusedFiles(names: readonly string[], disk: FilesPort): boolean {
    const { diary, main, shelf: browserFiles } = this.needs;
    const [doc, text] = [diary().get(), disk.read(DIARY_FILE)];
    if (!doc || text === null || !new RefusedWriteCheck(diary(), browserFiles, disk).isNothingLost(names)) return false;
    main.restsOn(doc, text);
    return true;
  }

  /** Another tab has changed a file of the diary. */
  onFileChanged(name: string, text: string | null): void {
    const { diary, lead: leaderElection, notes, page, saves } = this.needs;
    const doc = diary().get();
    if (!doc) return;
    if (isChangeNote(name)) {
      if (text !== null && notes.applyNote(name, text, doc)) this.changed(doc);
      if (text !== null && leaderElection.isLeader()) saves.save(0);
    } else if (name === DIARY_FILE) this.heardMain(text, doc);
    else {
      if (
        !leaderElection.isLeader() &&
        name === getPortfolioFileName(idOf(doc)) &&
        notes.mergeFile(parseJson<DiaryDocument>(text), doc)
      )
        this.changed(doc);
      if (name === PORTFOLIO_LIST_FILE && text !== null && this.isDeleted(doc)) page.reload();
      page.onRecordChanged(name);
    }
  }

  private heardMain(text: string | null, doc: DiaryDocument): void {
    const { lead: leaderElection, notes, page, saves } = this.needs;
    // Another tab has deleted all data.
    if (text === null) return page.reload();
    if (!leaderElection.isLeader()) return;
    const fileContent = parseJson<DiaryDocument>(text);
    if (fileContent && idOf(fileContent) !== idOf(doc)) return void this.takePlace(doc, fileContent);
    // Without locks the other tab may still be the leader for a while; what its file lacks is in the notes.
    const newContent = leaderElection.hasLocks()
      ? notes.mergeLateFile(this.found, text, doc)
      : notes.mergeFile(fileContent, doc, true);
    if (newContent) this.changed(doc);
    this.found = text;
    saves.save(0);
  }

  /** Computes the diary's figures again and updates the screen. */
  private changed(doc: DiaryDocument): void {
    this.needs.diary().recalculateDocument(doc);
    this.needs.page.onDiarySynced();
  }

  /** Whether another tab has deleted the portfolio that this tab shows. */
  private isDeleted(doc: DiaryDocument): boolean {
    const registry = parseJson<{ list?: { id: string }[] }>(this.needs.shelf.read(PORTFOLIO_LIST_FILE));
    return !registry?.list?.some(({ id }) => id === idOf(doc));
  }

  /**
   * Merges changes into the portfolio that this tab shows. `newContent` is the main file's content if it isn't known
   * here yet.
   */
  private follow(doc: DiaryDocument, newContent: DiaryDocument | null): void {
    const { diary, main, notes } = this.needs;
    const areNotesApplied = notes.applyAllNotes(doc);
    // The last change of a killed tab may be in the file only.
    if (notes.mergeFile(newContent, doc, true) || areNotesApplied) this.changed(doc);
    // Days are closed with the last prices that any tab of this device has seen.
    if (newContent) diary().mergeMarketData(doc, diary().market(newContent), newContent.updatedAt);
    main.applyMarketRecord(doc);
  }

  /**
   * Merges changes while the main file holds another portfolio, from which only the data shared by all portfolios is
   * taken.
   */
  private hearBeside(doc: DiaryDocument, otherDiary: DiaryDocument): void {
    const { notes, shelf: browserFiles } = this.needs;
    const areNotesApplied = [
      notes.applyAllNotes(doc),
      notes.mergeFile(otherDiary, doc, true),
      notes.mergeFile(parseJson<DiaryDocument>(browserFiles.read(getPortfolioFileName(idOf(doc)))), doc),
    ];
    if (areNotesApplied.includes(true)) this.changed(doc);
  }

  /**
   * Moves the other portfolio from the main file to a file of its own, and writes the portfolio that this tab shows to
   * the main file, like a switch of portfolios.
   */
  private takePlace(doc: DiaryDocument, otherDiary: DiaryDocument): boolean {
    const { diary, notes, page, portfolios, saves, shelf: browserFiles } = this.needs;
    if (this.isDeleted(doc)) {
      page.reload();
      return false;
    }
    portfolios.write(getPortfolioFileName(idOf(otherDiary)), JSON.stringify(notes.withNotes(otherDiary)));
    this.hearBeside(doc, otherDiary);
    if (!saves.saveNow()) return false;
    browserFiles.delete(getPortfolioFileName(idOf(doc)));
    diary().onPortfolioOpened();
    return true;
  }
}
