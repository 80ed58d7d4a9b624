/** One tab of a browser, or the page of a native host, and all that it does to keep the diary. */
import { DIARY_FILE, MARKET_FILE, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import type { DiaryDocument } from '../diary-port';
import { readMainFileWithRetry, type MainFileContent } from './read-main-file';
import { TabSynchronizer } from './tab-synchronizer';
import { LeaderElection } from './leader-election';
import { MainFile } from './main-file';
import { ChangeNotes } from './change-notes';
import type { FilesPort, TabStoragePorts } from './ports';
import { ClosedPortfolioFiles } from './closed-portfolio-files';
import { SaveScheduler } from './save-scheduler';
import { BrowserFiles } from './browser-files';
import { UnreadableFile } from './unreadable-file';

export class TabStorage {
  readonly leaderElection: LeaderElection;
  readonly browserFiles: BrowserFiles;
  readonly notes: ChangeNotes;
  readonly portfolios: ClosedPortfolioFiles;
  readonly saves: SaveScheduler;
  private readonly files: FilesPort;
  private readonly main: MainFile;
  private readonly unread: UnreadableFile;
  private readonly follower: TabSynchronizer;
  /** As a host gave the main file at the start; taken once, as it changes afterwards. */
  private first: MainFileContent | null = null;

  constructor(private readonly ports: TabStoragePorts) {
    const { disk, host, tabs } = ports;
    const lead = (this.leaderElection = new LeaderElection(tabs));
    const shelf = (this.browserFiles = new BrowserFiles(disk, lead));
    const files = (this.files = {
      read: (name) => (host() ?? shelf).read(name),
      write: (name, text) => (host() ?? shelf).write(name, text),
      delete: (name) => (host() ?? shelf).delete(name),
      names: () => shelf.names(),
    });
    const notes = (this.notes = new ChangeNotes({ ...ports, files, hasLocks: () => lead.hasLocks() }));
    const unread = (this.unread = new UnreadableFile({ ...ports, files, notes }));
    const writeMain = (open: DiaryDocument): boolean => this.main.writeWholeFile(open);
    const portfolios = (this.portfolios = new ClosedPortfolioFiles({
      ...ports,
      files,
      lead,
      notes,
      shelf,
      unread,
      writeMain,
    }));
    const main = (this.main = new MainFile({ ...ports, files, lead, notes, portfolios, shelf, unread }));
    const saves = (this.saves = new SaveScheduler({ ...ports, lead, main, notes, shelf }));
    this.follower = new TabSynchronizer({ ...ports, lead, main, notes, portfolios, saves, shelf });
  }

  /** To be awaited before anything is read: the browser's files are here, or a host has given the diary's. */
  async open(): Promise<void> {
    const host = this.ports.host();
    const isOpen = (): boolean => this.ports.diary().get() !== null;
    if (host)
      this.first = await readMainFileWithRetry(host, () => this.portfolios.text(PORTFOLIO_LIST_FILE) !== null, isOpen);
    else {
      await this.leaderElection.join(this.follower);
      await this.browserFiles.open(this.ports.tabs, this.follower);
    }
  }

  /** The open portfolio's diary as the disk has it; null when there is none, or when it doesn't open. */
  load(): DiaryDocument | null {
    const doc = this.main.load(this.first?.doc ? this.first : undefined);
    this.first = null;
    // Notes of other portfolios go into their files.
    if (doc && this.notes.others(doc).length > 0) this.saves.save(0, true);
    if (doc && this.notes.getNotesCoveredByFile(doc).length > 0) this.saves.mergeNotesWhenIdle(true);
    return doc;
  }

  /** When the main file was written, by its own word. */
  savedAt(): number | null {
    return parseJson<DiaryDocument>(this.files.read(DIARY_FILE))?.updatedAt ?? null;
  }

  /** The main file is damaged: it is kept under another name and the person is told. `partly`: the rest of it opens. */
  backUpDamagedFile(partly = false): void {
    this.unread.keep(partly);
    this.main.forget();
  }

  /** The file of a portfolio that is about to open without its damaged records. False also when it can't be read again. */
  backUpDamagedPortfolio(name: string): boolean {
    const text = this.portfolios.text(name);
    return text !== null && this.unread.copy(text, true);
  }

  /**
   * Deletes the open diary's file at once, with the damaged files that were put aside; in a browser also every portfolio,
   * as a damaged list may have lost some. What was still to be written goes with them. Answers whether they are gone.
   */
  async clear(): Promise<boolean> {
    this.saves.forget();
    this.unread.forget();
    this.main.clear();
    for (const name of new Set([DIARY_FILE, MARKET_FILE, ...this.browserFiles.names()])) {
      this.files.delete(name);
      this.browserFiles.prioritizeDeletion(name);
    }
    const gone = this.files.read(DIARY_FILE) === null;
    return (await this.browserFiles.waitUntilWritten()) && gone;
  }
}
