/** What this tab does when another one has changed the diary, and when it takes the lead over. */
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
  /** The main file as this tab found it when it took the lead. */
  private found: string | null = null;

  constructor(private readonly needs: Needs) {}

  catchUpWithLeader(): Promise<void> {
    return this.needs.shelf.catchUpWithDisk();
  }

  /** This tab leads from now on, or follows another one that did at the same moment. False when it can't. */
  becomeLeader(): boolean {
    const { diary, lead, portfolios, saves, shelf } = this.needs;
    const doc = diary().get();
    // While the disk is read anew this tab knows too little: it comes here again afterwards.
    if (!doc || !lead.isLeader()) return true;
    shelf.writeLeftoverChanges();
    this.found = shelf.read(DIARY_FILE);
    const other = this.followMain(doc);
    if (other) return this.takePlace(doc, other);
    portfolios.mergeNotesIntoFiles(doc);
    return saves.flush();
  }

  onDiskReread(): void {
    const { diary, lead } = this.needs;
    const doc = diary().get();
    if (!doc || lead.isLeader()) return;
    const other = this.followMain(doc);
    if (other) this.hearBeside(doc, other);
  }

  /** Answers what the main file holds instead, when the portfolio that is shown here has another file. */
  private followMain(doc: DiaryDocument): DiaryDocument | null {
    const { main, shelf } = this.needs;
    const text = shelf.read(DIARY_FILE);
    // A long file is read only when another tab has written it.
    const news = main.isCurrentFileOf(idOf(doc)) ? null : parseJson<DiaryDocument>(text);
    if (news && idOf(news) !== idOf(doc)) return news;
    this.follow(doc, news);
    if (news && text !== null) main.setKnownContent(idOf(doc), text);
    return null;
  }

  /** The lead passes on only with everything on the disk, also what was changed while that took its time. */
  async prepareHandover(): Promise<boolean> {
    const { saves, shelf } = this.needs;
    do if (!saves.tryFlush() || !(await shelf.waitUntilWritten())) return false;
    while (!shelf.isEverythingWritten());
    return true;
  }

  async stepDown(): Promise<void> {
    await this.needs.shelf.stepDown();
  }

  onWriteConflict(): void {
    if (this.needs.lead.isLeader()) this.becomeLeader();
  }

  canDropRefusedFiles(names: readonly string[], disk: FilesPort): boolean {
    const { diary, main, shelf } = this.needs;
    const [doc, text] = [diary().get(), disk.read(DIARY_FILE)];
    if (!doc || text === null || !new RefusedWriteCheck(diary(), shelf, disk).isNothingLost(names)) return false;
    main.restsOn(doc, text);
    return true;
  }

  /** Another tab has changed one of the diary's files. */
  onFileChanged(name: string, text: string | null): void {
    const { diary, lead, notes, page, saves } = this.needs;
    const doc = diary().get();
    if (!doc) return;
    if (isChangeNote(name)) {
      if (text !== null && notes.applyNote(name, text, doc)) this.changed(doc);
      if (text !== null && lead.isLeader()) saves.save(0);
    } else if (name === DIARY_FILE) this.heardMain(text, doc);
    else {
      if (
        !lead.isLeader() &&
        name === getPortfolioFileName(idOf(doc)) &&
        notes.mergeFile(parseJson<DiaryDocument>(text), doc)
      )
        this.changed(doc);
      if (name === PORTFOLIO_LIST_FILE && text !== null && this.isDeleted(doc)) page.reload();
      page.onRecordChanged(name);
    }
  }

  private heardMain(text: string | null, doc: DiaryDocument): void {
    const { lead, notes, page, saves } = this.needs;
    // All data were deleted in another tab.
    if (text === null) return page.reload();
    if (!lead.isLeader()) return;
    const theirs = parseJson<DiaryDocument>(text);
    if (theirs && idOf(theirs) !== idOf(doc)) return void this.takePlace(doc, theirs);
    // Without locks the other one goes on leading for a while, and the notes say what its file lacks.
    const news = lead.hasLocks() ? notes.mergeLateFile(this.found, text, doc) : notes.mergeFile(theirs, doc, true);
    if (news) this.changed(doc);
    this.found = text;
    saves.save(0);
  }

  /** The open diary was changed from outside: its figures are made anew and the screen shows them. */
  private changed(doc: DiaryDocument): void {
    this.needs.diary().recalculateDocument(doc);
    this.needs.page.onDiarySynced();
  }

  /** Another tab deleted the portfolio that is shown here. */
  private isDeleted(doc: DiaryDocument): boolean {
    const registry = parseJson<{ list?: { id: string }[] }>(this.needs.shelf.read(PORTFOLIO_LIST_FILE));
    return !registry?.list?.some(({ id }) => id === idOf(doc));
  }

  /** The main file holds the portfolio that is shown here. `news`: what this tab doesn't know of it yet. */
  private follow(doc: DiaryDocument, news: DiaryDocument | null): void {
    const { diary, main, notes } = this.needs;
    const heard = notes.applyAllNotes(doc);
    // What a killed tab wrote last may stand in the file only.
    if (notes.mergeFile(news, doc, true) || heard) this.changed(doc);
    // A day is closed with the last prices that this device saw, in whichever tab.
    if (news) diary().mergeMarketData(doc, diary().market(news), news.updatedAt);
    main.applyMarketRecord(doc);
  }

  /** It holds another one: of that only the app's part is news here. */
  private hearBeside(doc: DiaryDocument, other: DiaryDocument): void {
    const { notes, shelf } = this.needs;
    const heard = [
      notes.applyAllNotes(doc),
      notes.mergeFile(other, doc, true),
      notes.mergeFile(parseJson<DiaryDocument>(shelf.read(getPortfolioFileName(idOf(doc)))), doc),
    ];
    if (heard.includes(true)) this.changed(doc);
  }

  /**
   * It holds another one, which goes into a file of its own. The one shown here takes its place, as if the person had
   * switched.
   */
  private takePlace(doc: DiaryDocument, other: DiaryDocument): boolean {
    const { diary, notes, page, portfolios, saves, shelf } = this.needs;
    if (this.isDeleted(doc)) {
      page.reload();
      return false;
    }
    portfolios.write(getPortfolioFileName(idOf(other)), JSON.stringify(notes.withNotes(other)));
    this.hearBeside(doc, other);
    if (!saves.saveNow()) return false;
    shelf.delete(getPortfolioFileName(idOf(doc)));
    diary().onPortfolioOpened();
    return true;
  }
}
