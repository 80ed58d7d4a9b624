/**
 * The diary's files in a browser: the main file, the closed portfolios, their list, and the change notes.
 *
 * The files are in an IndexedDB database, which has enough space but is asynchronous. Therefore each tab also has them
 * in memory, where they are read and changed synchronously. All changes of one task are written in one transaction: if
 * the page is killed during a switch of portfolios or a restore, either all of it is on the disk or nothing. After a
 * write, the other tabs receive the changes. Refused changes are written again with the next ones.
 */
import type { RecordChange } from '../database';
import type { DiskContents } from '../disk';
import { DIARY_FILE, isChangeNote, isFrequentlyWritten, MARKET_FILE } from '../keys';
import { TabMessenger, type FileChanges } from './tab-messenger';
import type { LeaderElection } from './leader-election';
import type { DiskPort, FilesPort, TabsPort } from './ports';
import { ReconnectingDisk } from './reconnecting-disk';
import { changesOf, type Checkpoint, Checkpoints } from './checkpoints';
import { Transactions } from './transactions';
import { isAddedNote, getUndeletedNotes, PendingChanges } from './pending-changes';
import { WriteNumbers } from './write-numbers';

export interface BrowserFilesListener {
  /** Another tab has changed a file. Its new text is already in memory. */
  onFileChanged(name: string, text: string | null): void;
  /** The files were read from the disk again; they may contain changes that never arrived as messages. */
  onDiskReread(): void;
  /**
   * Another tab has written the main file just before this one. Its changes must be merged, then the file written
   * again.
   */
  onWriteConflict(): unknown;
  /** Whether refused changes can be dropped, because the files on the disk contain the same data. */
  canDropRefusedFiles(names: readonly string[], disk: FilesPort): boolean;
}

const isOfOpenDiary = ([name, text]: RecordChange): boolean =>
  isFrequentlyWritten(name) || name === DIARY_FILE || text === null;

export class BrowserFiles implements FilesPort {
  private readonly files = new Map<string, string>();
  private readonly waiting = new PendingChanges();
  private readonly numbers = new WriteNumbers();
  private readonly messenger = new TabMessenger({
    take: (news) => {
      // A tab sends a change after writing it, except for its last message before it closes.
      const written = new Map(news.lastWords ? [] : news.changes);
      this.unwritten = this.unwritten.filter((name) => !written.has(name));
      this.take(news);
    },
    readOne: () => this.disk.now.readOne,
    knowledge: () => ({
      notes: this.names().filter((name) => isChangeNote(name) && !this.waiting.has(name)),
      upon: this.numbers.lastDone,
    }),
    knowsNote: (name) => this.files.has(name) || this.gone.has(name),
    hasReadSince: (writeNumber) => this.numbers.isBeforeRead(writeNumber),
    catchUp: () => this.catchUpWithDisk(),
  });
  private readonly disk: ReconnectingDisk;
  private readonly transactions: Transactions;
  /**
   * Files that are in memory but not in the database, because they were found in another place. The leader tab writes
   * them with its next changes.
   */
  private unwritten: string[] = [];
  /** Change notes that were merged into a file. A tab that was suspended may send them again much later. */
  private readonly gone = new Set<string>();
  /** Files that the user has deleted. Their deletion is written even when the disk refuses all other changes. */
  private readonly unwanted = new Set<string>();
  private readonly takeIns = new Checkpoints();
  private following: Promise<boolean> | null = null;
  private planned: Promise<boolean> | null = null;
  private readonly running = new Set<Promise<boolean>>();
  private last = Promise.resolve(true);
  /** The page is closing and won't learn whether its last changes were written. */
  private closing = false;

  private listener: BrowserFilesListener = {
    onFileChanged() {},
    onDiskReread() {},
    onWriteConflict() {},
    canDropRefusedFiles: () => false,
  };

  constructor(
    port: DiskPort,
    private readonly lead: LeaderElection,
  ) {
    const { numbers, waiting } = this;
    const disk = (this.disk = new ReconnectingDisk(port, {
      read: () => this.readDisk(),
      closed: () => waiting.forgetDisk(),
      unread: () => void (this.unwritten = this.names()),
    }));
    this.transactions = new Transactions({ port, disk, lead, numbers, waiting });
  }

  async open(tabs: TabsPort, listener: BrowserFilesListener): Promise<void> {
    this.listener = listener;
    this.messenger.open(tabs);
    tabs.onPageHide(() => {
      this.closing = true;
      // Notes that another closing page has left to this one are passed on, too.
      this.addUnwritten((name) => isChangeNote(name) && this.files.has(name));
      this.keepLastNotes();
      if (!this.isEverythingWritten())
        this.messenger.tell(this.waiting.all, this.lead.isLeader() ? this.numbers.latest : null, true);
    });
    await this.disk.open();
    void this.plan();
  }

  read(name: string): string | null {
    return this.files.get(name) ?? null;
  }

  names(): string[] {
    return [...this.files.keys()];
  }

  /** Changes the file in memory and schedules the write. `waitUntilWritten` tells whether the disk has accepted it. */
  write(name: string, text: string): true {
    this.change(name, text);
    return true;
  }

  delete(name: string): void {
    if (this.files.has(name)) this.change(name, null);
  }

  /** Marks a deletion as important: it is written to make space even when the disk refuses the other changes. */
  prioritizeDeletion(name: string): void {
    this.unwanted.add(name);
  }

  scheduleCheckpoint(next: Checkpoint): void {
    this.takeIns.add(next, this.read(next.name));
    void this.plan();
  }

  /** Stores a copy of the open diary, with its notes merged, in case the database gets damaged. */
  saveLocalCopy(text: string): void {
    if (this.takeIns.areDone && this.waiting.all.every(([name]) => isFrequentlyWritten(name)))
      this.disk.now.saveLocalCopy?.(text, this.numbers.lastDone);
  }

  isEverythingWritten(): boolean {
    return this.waiting.isEmpty && this.takeIns.areDone;
  }

  /** Whether changes of the user, and not only market data, aren't on the disk yet. */
  hasUnsavedEntries(): boolean {
    return this.waiting.all.some(([name]) => name !== MARKET_FILE);
  }

  /** Waits for all changes so far and returns whether they are on the disk. Refused changes are tried again. */
  async waitUntilWritten(): Promise<boolean> {
    const changed = this.waiting.all;
    if (this.isEverythingWritten()) return true;
    if (!this.waiting.isUnderWay) void this.plan();
    const { last } = this;
    await Promise.all(this.running);
    return (await last) && (!this.waiting.hasAny(changed) || this.waitUntilWritten());
  }

  /** Writes what closed pages have left unwritten. Called when this tab becomes the leader. */
  writeLeftoverChanges(): void {
    if (this.unwritten.length > 0) void this.plan();
  }

  /**
   * Reads the disk, so that this tab has every change of the others, even of a tab that was killed before it could send
   * a message.
   */
  async catchUpWithDisk(): Promise<void> {
    await this.disk.opening?.then(() => this.disk.rereadFiles());
  }

  /** Drops this tab's changes to files, because the new leader has written them. Its change notes stay. */
  async stepDown(): Promise<void> {
    await this.disk.opening;
    this.waiting.drop((change) => !isAddedNote(change));
    this.waiting.forgetDisk();
    // If the disk can't be read at the moment, this tab must still be able to write later.
    await this.catchUpWithDisk();
  }

  private addUnwritten(isWanted: (name: string) => boolean = () => true): void {
    for (const name of this.unwritten.splice(0).filter(isWanted)) this.waiting.add([name, this.read(name)]);
  }

  private hold(name: string, text: string | null): void {
    if (text === null) this.files.delete(name);
    else this.files.set(name, text);
    if (text !== null) this.gone.delete(name);
    else if (isChangeNote(name)) this.gone.add(name);
  }

  private change(name: string, text: string | null): void {
    this.waiting.add([name, text], this.unwritten.includes(name) ? undefined : this.read(name));
    this.hold(name, text);
    if (this.closing) this.keepLastNotes();
    void this.plan();
  }

  /**
   * Stores new notes in local storage, because the database may be busy with a long file and would drop the writes
   * behind it when the page closes. This includes notes that the long file would have made unnecessary.
   */
  private keepLastNotes(): void {
    this.disk.now.savePendingNotes?.(this.waiting.all.filter(isAddedNote));
  }

  private take({ changes, number: writeNumber, lastWords }: FileChanges): void {
    const old = writeNumber !== null && this.numbers.isOld(writeNumber);
    if (writeNumber !== null && !old) {
      this.unwritten = [];
      const isNext = this.numbers.isNext(writeNumber);
      this.numbers.heard(writeNumber);
      // Without locks two tabs may write at the same time. Then the version on the disk is the valid one for both.
      if (!this.lead.hasLocks() && (!isNext || this.waiting.hasFiles)) return void this.followOvertaker();
    }
    // The changes belong together, so all are stored before a listener sees any of them.
    const isNews = ([name, text]: RecordChange): boolean =>
      (text === null || !this.gone.has(name)) && (!old || isChangeNote(name));
    const news = changes.filter(isNews);
    for (const [name, text] of news) this.hold(name, text);
    for (const [name, text] of news) this.listener.onFileChanged(name, text);
    if (!lastWords) return;
    // The tab that sent its last changes is gone, so the leader writes them.
    this.unwritten.push(...news.filter(isAddedNote).map(([name]) => name));
    void this.plan();
  }

  /** Whether another tab has written files while this one was changing some, which can happen only without locks. */
  private isOvertaken(writeNumber: number): boolean {
    return !this.lead.hasLocks() && this.waiting.hasFiles && !this.numbers.isKnown(writeNumber);
  }

  /**
   * Notes of a closed page that are only in this tab's memory. If another tab has written files since, these notes may
   * already be merged there, so none is returned.
   */
  private onlyHeard({ files, number: writeNumber }: DiskContents): string[] {
    const isMissing = (name: string): boolean => isChangeNote(name) && this.files.has(name) && !files.has(name);
    return this.numbers.isKnown(writeNumber) ? this.unwritten.filter(isMissing) : [];
  }

  private async readDisk(): Promise<void> {
    await this.messenger.holdMessagesDuring(async () => {
      const found = await this.disk.now.read();
      if (!this.following && this.isOvertaken(found.number)) {
        void this.followOvertaker();
        return;
      }
      const onlyHere = found.emptied ? this.names() : this.onlyHeard(found);
      this.unwritten = [...new Set([...onlyHere, ...found.unwritten])];
      this.numbers.read(found.number);
      for (const name of found.files.keys()) if (!this.waiting.has(name)) this.gone.delete(name);
      const changes = [...new Set([...this.names(), ...found.files.keys()])]
        .toSorted()
        .filter((name) => found.files.has(name) || !onlyHere.includes(name))
        .map((name): RecordChange => [name, found.files.get(name) ?? null])
        .filter(([name, text]) => !this.waiting.has(name) && text !== this.read(name));
      this.take({ changes, number: null });
      this.listener.onDiskReread();
    });
  }

  private plan(mayReopen = true): Promise<boolean> {
    if (this.planned) return this.planned;
    const planned = Promise.resolve().then(() => this.writeWaiting(mayReopen));
    this.running.add(planned);
    void planned.finally(() => this.running.delete(planned));
    this.planned = planned;
    this.last = planned;
    return planned;
  }

  private async writeWaiting(mayReopen: boolean): Promise<boolean> {
    // Otherwise everything that a long write contains would be written a second time.
    if (this.transactions.long) await this.transactions.long;
    if (this.disk.reopening) await this.disk.reopening;
    this.planned = null;
    if (this.following) return this.following;
    const isLeader = this.lead.isLeader();
    if (isLeader) this.addUnwritten();
    // A file with a newer pending change doesn't need its checkpoint anymore.
    const begunCheckpoints = this.takeIns.begin(
      (name, text) => isLeader && !this.waiting.has(name) && this.read(name) === text,
    );
    const waiting = this.waiting.next(isLeader);
    const changes = [...waiting, ...begunCheckpoints.flatMap(changesOf)];
    if (changes.length === 0) return true;

    // Without locks a tab that is no longer the leader may still have files to write. They must not replace the new
    // leader's files.
    const mayWriteFiles = isLeader || !this.lead.hasLocks();
    const writeNumber =
      mayWriteFiles && changes.some(([name]) => !isFrequentlyWritten(name)) ? this.transactions.nextNumber() : null;
    this.waiting.begun(waiting);
    if (this.closing) this.messenger.tell(waiting, writeNumber, true);
    const ok = await this.transactions.writeAll(changes, writeNumber);
    this.takeIns.end(begunCheckpoints);
    this.waiting.ended(waiting);
    if (ok === null) return this.followOvertaker();
    if (!ok && mayReopen && (await this.disk.reopenIfClosed())) return this.plan(false);
    if (!ok && begunCheckpoints.length > 0) return this.waiting.isEmpty || this.plan();
    if (!ok) return (await this.notesFit(waiting)) || ((await this.madeRoom()) && this.plan());
    for (const checkpoint of begunCheckpoints) this.tookIn(checkpoint);
    this.messenger.tell(changes, writeNumber);
    // A refused note is obsolete once a file contains it.
    const gone = new Set(changes.flatMap(([name, text]) => (isChangeNote(name) && text === null ? name : [])));
    this.waiting.drop((change) => waiting.includes(change) || gone.has(change[0]));
    if (this.isEverythingWritten()) this.unwanted.clear();
    return true;
  }

  private tookIn({ name, text, notes, done }: Checkpoint): void {
    for (const note of notes) this.hold(...note);
    // A file that was changed again in the meantime contains the notes, too.
    if (this.waiting.has(name)) return;
    this.hold(name, text);
    done?.();
  }

  /**
   * Writes only the notes, which are small enough for a nearly full disk. Returns true if nothing is lost without the
   * files.
   */
  private async notesFit(refused: readonly RecordChange[]): Promise<boolean> {
    const notes = getUndeletedNotes(refused).filter(
      ([name]) => this.files.has(name) && !this.takeIns.isNoteBeingMerged(name),
    );
    if (notes.length > 0 && (await this.transactions.write(notes, null))) {
      this.messenger.tell(notes, null);
      this.waiting.drop((change) => notes.includes(change));
    }
    return this.waiting.isEmpty || this.tookBack();
  }

  /**
   * Drops refused changes if the disk has the same data without them, for example when a portfolio was opened and left
   * again.
   */
  private tookBack(): boolean {
    const refused = [...new Set(this.waiting.all.map(([name]) => name))];
    const disk = this.transactions.areDone ? this.waiting.getFilesOnDisk(this) : null;
    if (!disk || !this.listener.canDropRefusedFiles(refused, disk)) return false;
    for (const name of refused) this.hold(name, disk.read(name));
    this.waiting.drop(() => true);
    this.waiting.forgetDisk();
    return true;
  }

  /** Writes the deletions that the user has made, to free space. Returns false if there are none or they fail. */
  private async madeRoom(): Promise<boolean> {
    const gone = [...this.unwanted].filter((name) => !this.files.has(name)).map((name): RecordChange => [name, null]);
    this.unwanted.clear();
    return gone.length > 0 && Boolean(await this.transactions.write(gone, null));
  }

  /**
   * Two tabs may both be the leader for a moment when there are no locks. The file that was written first is the valid
   * one.
   */
  private followOvertaker(): Promise<boolean> {
    this.following ??= this.follow();
    return this.following;
  }

  /** Returns false if a switch of portfolios was dropped by this. */
  private async follow(): Promise<boolean> {
    const followed = this.waiting.all.every(isOfOpenDiary);
    await this.lead.suspendLeadershipDuring(() => this.stepDown());
    this.following = null;
    this.listener.onWriteConflict();
    return (this.isEverythingWritten() || (await this.plan())) && followed;
  }
}
