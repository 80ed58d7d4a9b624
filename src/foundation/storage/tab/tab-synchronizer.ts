/**
 * Merges the changes of other tabs into the open diary. When this tab becomes the leader, brings the diary's files up
 * to date.
 */
import { DIARY_FILE, getClosedPortfolioFileName, isDiaryChangeNote, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, getPortfolioId } from '../diary-port';
import { FailedWriteDataLossCheck } from './data-loss-check';
import type { LeaderElection, LeaderCallbacks } from './leader-election';
import type { DiaryMainFile } from './main-file';
import type { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort, PagePort } from './ports';
import type { ClosedPortfolioFileStore } from './closed-portfolio-files';
import type { SaveScheduler } from './save-scheduler';
import type { BrowserFilesListener, BrowserDiaryFiles } from './browser-files';

interface Dependencies {
  diary(): DiaryPort;
  leaderElection: LeaderElection;
  mainFile: DiaryMainFile;
  notes: WriteAheadLog;
  page: PagePort;
  closedPortfolios: ClosedPortfolioFileStore;
  saves: SaveScheduler;
  browserFiles: BrowserDiaryFiles;
}

export class TabSynchronizer implements LeaderCallbacks, BrowserFilesListener {
  /**
   * The text of the main file when this tab became the leader, or the text that another tab has written since. If
   * another tab's write arrives late, its text is compared with this one to find out what that tab has changed.
   */
  private textAtTakeover: string | null = null;

  constructor(private readonly dependencies: Dependencies) {}

  catchUpWithLeader(): Promise<void> {
    return this.dependencies.browserFiles.catchUpWithDisk();
  }

  /**
   * Called when this tab has become the leader, and after a write conflict with another leader. Merges the files with
   * the open diary and writes the result. Returns false if the open portfolio was deleted or the result can't be
   * written.
   */
  becomeLeader(): boolean {
    const { diary, leaderElection, closedPortfolios: portfolios, saves, browserFiles } = this.dependencies;
    const doc = diary().get();
    // While the disk is being read again, this tab's data is outdated. This function is called again afterwards.
    if (!doc || !leaderElection.isLeader()) return true;
    browserFiles.writeLeftoverChanges();
    this.textAtTakeover = browserFiles.read(DIARY_FILE);
    const otherDiary = this.mergeMainFile(doc);
    if (otherDiary) return this.replaceMainFile(doc, otherDiary);
    portfolios.mergeNotesIntoFiles(doc);
    return saves.flush();
  }

  onDiskReread(): void {
    const { diary, leaderElection } = this.dependencies;
    const doc = diary().get();
    if (!doc || leaderElection.isLeader()) return;
    const otherDiary = this.mergeMainFile(doc);
    if (otherDiary) this.mergeSharedData(doc, otherDiary);
  }

  /**
   * If the main file holds the portfolio that this tab shows, merges the file's changes and returns null. Otherwise
   * merges nothing and returns the other portfolio's diary.
   */
  private mergeMainFile(doc: DiaryDocument): DiaryDocument | null {
    const { mainFile: main, browserFiles } = this.dependencies;
    const text = browserFiles.read(DIARY_FILE);
    // The file may be long, so it is parsed only if another tab has changed it.
    const newContent = main.isCurrentFileOf(getPortfolioId(doc)) ? null : parseJson<DiaryDocument>(text);
    if (newContent && getPortfolioId(newContent) !== getPortfolioId(doc)) return newContent;
    this.mergeSamePortfolio(doc, newContent);
    if (newContent && text !== null) main.setKnownContent(getPortfolioId(doc), text);
    return null;
  }

  /** Writes everything before another tab becomes the leader, including changes that are made during the write. */
  async prepareHandover(): Promise<boolean> {
    const { saves, browserFiles } = this.dependencies;
    do if (!saves.tryFlush() || !(await browserFiles.waitUntilWritten())) return false;
    while (!browserFiles.isEverythingWritten());
    return true;
  }

  async stepDown(): Promise<void> {
    await this.dependencies.browserFiles.stepDown();
  }

  onWriteConflict(): void {
    if (this.dependencies.leaderElection.isLeader()) this.becomeLeader();
  }

  canDropRefusedFiles(names: readonly string[], disk: DiaryFilesPort): boolean {
    const { diary, mainFile: main, browserFiles } = this.dependencies;
    const [doc, text] = [diary().get(), disk.read(DIARY_FILE)];
    if (!doc || text === null || !new FailedWriteDataLossCheck(diary(), browserFiles, disk).isNothingLost(names))
      return false;
    main.setOpenDiary(doc, text);
    return true;
  }

  onFileChanged(name: string, text: string | null): void {
    const { diary, leaderElection, notes, page, saves } = this.dependencies;
    const doc = diary().get();
    if (!doc) return;
    if (isDiaryChangeNote(name)) {
      if (text !== null && notes.applyNote(name, text, doc)) this.updateAfterMerge(doc);
      if (text !== null && leaderElection.isLeader()) saves.save(0);
    } else if (name === DIARY_FILE) this.onMainFileChanged(text, doc);
    else {
      if (
        !leaderElection.isLeader() &&
        name === getClosedPortfolioFileName(getPortfolioId(doc)) &&
        notes.mergeFile(parseJson<DiaryDocument>(text), doc)
      )
        this.updateAfterMerge(doc);
      if (name === PORTFOLIO_LIST_FILE && text !== null && this.isPortfolioDeleted(doc)) page.reload();
      page.onRecordChanged(name);
    }
  }

  private onMainFileChanged(text: string | null, doc: DiaryDocument): void {
    const { leaderElection, notes, page, saves } = this.dependencies;
    // The main file is missing only if another tab has deleted all data.
    if (text === null) return page.reload();
    if (!leaderElection.isLeader()) return;
    const fileContent = parseJson<DiaryDocument>(text);
    if (fileContent && getPortfolioId(fileContent) !== getPortfolioId(doc))
      return void this.replaceMainFile(doc, fileContent);
    // Without locks the other tab may still be the leader for a while; what its file lacks is in the notes.
    const newContent = leaderElection.hasLocks()
      ? notes.mergeLateFile(this.textAtTakeover, text, doc)
      : notes.mergeFile(fileContent, doc, true);
    if (newContent) this.updateAfterMerge(doc);
    this.textAtTakeover = text;
    saves.save(0);
  }

  /** Computes the diary's figures again and updates the screen. */
  private updateAfterMerge(doc: DiaryDocument): void {
    this.dependencies.diary().recalculateDocument(doc);
    this.dependencies.page.onDiarySynced();
  }

  /**
   * Whether the portfolio that this tab shows is missing from the list of portfolios, usually because another tab has
   * deleted it. Also true if the list can't be read.
   */
  private isPortfolioDeleted(doc: DiaryDocument): boolean {
    const registry = parseJson<{ list?: { id: string }[] }>(this.dependencies.browserFiles.read(PORTFOLIO_LIST_FILE));
    return !registry?.list?.some(({ id }) => id === getPortfolioId(doc));
  }

  /**
   * Merges the changes of other tabs into the portfolio that this tab shows. `newContent` is the content of the main
   * file, or null if no other tab has changed the file.
   */
  private mergeSamePortfolio(doc: DiaryDocument, newContent: DiaryDocument | null): void {
    const { diary, mainFile: main, notes } = this.dependencies;
    const areNotesApplied = notes.applyAllNotes(doc);
    // The last change of a killed tab may be in the file only.
    if (notes.mergeFile(newContent, doc, true) || areNotesApplied) this.updateAfterMerge(doc);
    // Days are closed with the last prices that any tab of this device has seen.
    if (newContent) diary().mergeMarketData(doc, diary().getMarketData(newContent), newContent.updatedAt);
    main.applyMarketRecord(doc);
  }

  /**
   * Merges the changes of other tabs into the open diary `doc` while the main file contains another portfolio,
   * `otherDiary`. Only the data that all portfolios share is taken from `otherDiary`.
   */
  private mergeSharedData(doc: DiaryDocument, otherDiary: DiaryDocument): void {
    const { notes, browserFiles } = this.dependencies;
    const areNotesApplied = [
      notes.applyAllNotes(doc),
      notes.mergeFile(otherDiary, doc, true),
      notes.mergeFile(
        parseJson<DiaryDocument>(browserFiles.read(getClosedPortfolioFileName(getPortfolioId(doc)))),
        doc,
      ),
    ];
    if (areNotesApplied.includes(true)) this.updateAfterMerge(doc);
  }

  /**
   * Writes the portfolio that this tab shows to the main file. `otherDiary`, the portfolio that the main file has
   * contained so far, is moved to a file of its own. Returns false if this tab's portfolio was deleted or couldn't be
   * saved.
   */
  private replaceMainFile(doc: DiaryDocument, otherDiary: DiaryDocument): boolean {
    const { diary, notes, page, closedPortfolios: portfolios, saves, browserFiles } = this.dependencies;
    if (this.isPortfolioDeleted(doc)) {
      page.reload();
      return false;
    }
    portfolios.write(
      getClosedPortfolioFileName(getPortfolioId(otherDiary)),
      JSON.stringify(notes.applyNotesToFile(otherDiary)),
    );
    this.mergeSharedData(doc, otherDiary);
    if (!saves.saveNow()) return false;
    browserFiles.delete(getClosedPortfolioFileName(getPortfolioId(doc)));
    diary().onPortfolioOpened();
    return true;
  }
}
