/** One tab of a browser, or the page of a native host, and all that it does to keep the diary. */
import { DIARY, MARKET, PORTFOLIOS } from '../keys';
import { parseJson } from '../parse-json';
import type { Doc } from '../ports';
import { firstRead, type Read } from './first-read';
import { Follower } from './follower';
import { LeaderElection } from './leader-election';
import { MainFile } from './main-file';
import { ChangeNotes } from './change-notes';
import type { FilesPort, Ports } from './ports';
import { Portfolios } from './portfolios';
import { Saves } from './saves';
import { BrowserFiles } from './browser-files';
import { UnreadableFile } from './unreadable-file';

export class TabStorage {
  readonly lead: LeaderElection;
  readonly shelf: BrowserFiles;
  readonly notes: ChangeNotes;
  readonly portfolios: Portfolios;
  readonly saves: Saves;
  private readonly files: FilesPort;
  private readonly main: MainFile;
  private readonly unread: UnreadableFile;
  private readonly follower: Follower;
  /** As a host gave the main file at the start; taken once, as it changes afterwards. */
  private first: Read | null = null;

  constructor(private readonly ports: Ports) {
    const { disk, host, tabs } = ports;
    const lead = (this.lead = new LeaderElection(tabs));
    const shelf = (this.shelf = new BrowserFiles(disk, lead));
    const files = (this.files = {
      read: (name) => (host() ?? shelf).read(name),
      write: (name, text) => (host() ?? shelf).write(name, text),
      delete: (name) => (host() ?? shelf).delete(name),
      names: () => shelf.names(),
    });
    const notes = (this.notes = new ChangeNotes({ ...ports, files, hasLocks: () => lead.hasLocks() }));
    const unread = (this.unread = new UnreadableFile({ ...ports, files, notes }));
    const writeMain = (open: Doc): boolean => this.main.writeWhole(open);
    const portfolios = (this.portfolios = new Portfolios({ ...ports, files, lead, notes, shelf, unread, writeMain }));
    const main = (this.main = new MainFile({ ...ports, files, lead, notes, portfolios, shelf, unread }));
    const saves = (this.saves = new Saves({ ...ports, lead, main, notes, shelf }));
    this.follower = new Follower({ ...ports, lead, main, notes, portfolios, saves, shelf });
  }

  /** To be awaited before anything is read: the browser's files are here, or a host has given the diary's. */
  async open(): Promise<void> {
    const host = this.ports.host();
    const isOpen = (): boolean => this.ports.diary().get() !== null;
    if (host) this.first = await firstRead(host, () => this.portfolios.text(PORTFOLIOS) !== null, isOpen);
    else {
      await this.lead.join(this.follower);
      await this.shelf.open(this.ports.tabs, this.follower);
    }
  }

  /** The open portfolio's diary as the disk has it; null when there is none, or when it doesn't open. */
  load(): Doc | null {
    const doc = this.main.load(this.first?.doc ? this.first : undefined);
    this.first = null;
    // Notes of other portfolios go into their files.
    if (doc && this.notes.others(doc).length > 0) this.saves.save(0, true);
    if (doc && this.notes.heldBy(doc).length > 0) this.saves.takeInWhenCalm(true);
    return doc;
  }

  /** When the main file was written, by its own word. */
  savedAt(): number | null {
    return parseJson<Doc>(this.files.read(DIARY))?.updatedAt ?? null;
  }

  /** The main file is damaged: it is kept under another name and the person is told. `partly`: the rest of it opens. */
  keepDamaged(partly = false): void {
    this.unread.keep(partly);
    this.main.forget();
  }

  /** The file of a portfolio that is about to open without its damaged records. False also when it can't be read again. */
  putAside(name: string): boolean {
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
    for (const name of new Set([DIARY, MARKET, ...this.shelf.names()])) {
      this.files.delete(name);
      this.shelf.giveUp(name);
    }
    const gone = this.files.read(DIARY) === null;
    return (await this.shelf.settled()) && gone;
  }
}
