/**
 * The storage of the diary in one browser tab, or in the single page of a native host. Connects the classes of this
 * folder.
 *
 * In a browser, each change is written at once as a small change note (`write-ahead-log.ts`), and the diary's file
 * later (`main-file.ts`, `save-scheduler.ts`). A portfolio always consists of its file and the notes that aren't merged
 * in it yet. A page that closes writes only new notes and market data if possible, because the browser may end it
 * before a long file is written. A native host has no notes.
 *
 * The classes use the browser only through `ports.ts`. `crashes.test.ts` simulates tabs that hang, crash or run out of
 * space, and checks that no confirmed entry is lost. Run it after every change here.
 */
import { DIARY_FILE, MARKET_FILE, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import type { DiaryDocument } from '../diary-port';
import { readDiaryMainFileWithRetry, type MainFileContent } from './read-main-file';
import { TabSynchronizer } from './tab-synchronizer';
import { LeaderElection } from './leader-election';
import { DiaryMainFile } from './main-file';
import { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort, DiaryStoragePorts } from './ports';
import { ClosedPortfolioFileStore } from './closed-portfolio-files';
import { SaveScheduler } from './save-scheduler';
import { BrowserDiaryFiles } from './browser-files';
import { UnreadableFileGuard } from './unreadable-file-guard';

export class DiaryStorage {
  readonly leaderElection: LeaderElection;
  readonly browserFiles: BrowserDiaryFiles;
  readonly notes: WriteAheadLog;
  readonly portfolios: ClosedPortfolioFileStore;
  readonly saves: SaveScheduler;
  private readonly files: DiaryFilesPort;
  private readonly mainFile: DiaryMainFile;
  private readonly unreadableFile: UnreadableFileGuard;
  private readonly synchronizer: TabSynchronizer;
  /**
   * The main file as a native host returned it at the start. Used for the first `load` only, because the file may
   * change later.
   */
  private mainFileAtStart: MainFileContent | null = null;

  constructor(private readonly ports: DiaryStoragePorts) {
    const { disk, host, tabs } = ports;
    const leaderElection = (this.leaderElection = new LeaderElection(tabs));
    const browserFiles = (this.browserFiles = new BrowserDiaryFiles(disk, leaderElection));
    const files = (this.files = {
      read: (name) => (host() ?? browserFiles).read(name),
      write: (name, text) => (host() ?? browserFiles).write(name, text),
      delete: (name) => (host() ?? browserFiles).delete(name),
      names: () => browserFiles.names(),
    });
    const notes = (this.notes = new WriteAheadLog({ ...ports, files, hasLocks: () => leaderElection.hasLocks() }));
    const unreadableFile = (this.unreadableFile = new UnreadableFileGuard({ ...ports, files, notes }));
    const writeMain = (open: DiaryDocument): boolean => this.mainFile.writeWholeFile(open);
    const portfolios = (this.portfolios = new ClosedPortfolioFileStore({
      ...ports,
      files,
      leaderElection,
      notes,
      browserFiles,
      unreadableFile,
      writeMainFile: writeMain,
    }));
    const main = (this.mainFile = new DiaryMainFile({
      ...ports,
      files,
      leaderElection,
      notes,
      closedPortfolios: portfolios,
      browserFiles,
      unreadableFile,
    }));
    const saves = (this.saves = new SaveScheduler({
      ...ports,
      leaderElection,
      mainFile: main,
      notes,
      browserFiles,
    }));
    this.synchronizer = new TabSynchronizer({
      ...ports,
      leaderElection,
      mainFile: main,
      notes,
      closedPortfolios: portfolios,
      saves,
      browserFiles,
    });
  }

  /**
   * Loads the browser's files into memory, or reads the main file from the native host. Nothing may be read from the
   * storage before this has finished.
   */
  async open(): Promise<void> {
    const host = this.ports.host();
    const isOpen = (): boolean => this.ports.diary().get() !== null;
    if (host)
      this.mainFileAtStart = await readDiaryMainFileWithRetry(
        host,
        () => this.portfolios.readText(PORTFOLIO_LIST_FILE) !== null,
        isOpen,
      );
    else {
      await this.leaderElection.join(this.synchronizer);
      await this.browserFiles.open(this.ports.tabs, this.synchronizer);
    }
  }

  /** Reads the open portfolio's diary from the disk; null if there is none or it can't be opened. */
  load(): DiaryDocument | null {
    const doc = this.mainFile.load(this.mainFileAtStart?.doc ? this.mainFileAtStart : undefined);
    this.mainFileAtStart = null;
    // This save merges the notes of closed portfolios into their files.
    if (doc && this.notes.listOtherPortfoliosWithNotes(doc).length > 0) this.saves.save(0, true);
    if (doc && this.notes.getNotesCoveredByFile(doc).length > 0) this.saves.mergeNotesWhenIdle(true);
    return doc;
  }

  /**
   * The time in milliseconds at which the main file was last written, as the file itself says; null if there is no
   * readable file. Later change notes don't count.
   */
  savedAt(): number | null {
    return parseJson<DiaryDocument>(this.files.read(DIARY_FILE))?.updatedAt ?? null;
  }

  /**
   * Saves a copy of the damaged main file under another name and tells the user. If there is no space for the copy, the
   * next write of the main file tries again first. `isPartlyReadable` means that the portfolio could be opened without
   * the damaged records; the message then says so.
   */
  backUpDamagedFile(isPartlyReadable = false): void {
    this.unreadableFile.backUp(isPartlyReadable);
    this.mainFile.forgetContent();
  }

  /**
   * Saves a copy of a closed portfolio's file before the portfolio is opened without its damaged records. Returns false
   * if there is no space for the copy or the file can't be read.
   */
  backUpDamagedPortfolio(name: string): boolean {
    const text = this.portfolios.readText(name);
    return text !== null && this.unreadableFile.saveCopy(text, true);
  }

  /**
   * Deletes the diary's files and cancels pending saves. In a browser, this includes all closed portfolios, even those
   * missing from a damaged list, and the backups of damaged files. In a native host, only the main file and its market
   * data are deleted here, because the host can't list its files. Returns whether everything is deleted.
   */
  async clear(): Promise<boolean> {
    this.saves.cancelPendingSaves();
    this.unreadableFile.forget();
    this.mainFile.clear();
    for (const name of new Set([DIARY_FILE, MARKET_FILE, ...this.browserFiles.names()])) {
      this.files.delete(name);
      this.browserFiles.prioritizeDeletion(name);
    }
    const gone = this.files.read(DIARY_FILE) === null;
    return (await this.browserFiles.waitUntilWritten()) && gone;
  }
}
