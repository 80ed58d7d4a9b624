/**
 * The diary's files in a browser: the open diary, the other portfolios, their list, and the tabs' notes.
 *
 * They live in the browser's database, which has room for them and is on the disk at once, but only answers later.
 * So every tab holds them in memory as well, where they are read and changed without waiting. What one task changed
 * is written in one transaction: a switch of portfolios or a restore outlives a kill whole or not at all. `settled`
 * answers whether it was written; then the other tabs are told. What was refused goes along with the next write.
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
  /** Another tab has changed a file, which is here now. */
  onFileChanged(name: string, text: string | null): void;
  /** The disk was read: what others told too late may stand in its files only. */
  onDiskReread(): void;
  /** One wrote the diary's file just before this tab could: it is to be followed, and then written anew. */
  onWriteConflict(): unknown;
  /** Whether these files may be refused, since what the disk holds says the same. */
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
      // Who tells of a change has written it, unless it is their last word.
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
    hasReadSince: (number) => this.numbers.isBeforeRead(number),
    catchUp: () => this.catchUpWithDisk(),
  });
  private readonly disk: ReconnectingDisk;
  private readonly transactions: Transactions;
  /** Files that were found in an older place: the first write of a tab that leads takes them along. */
  private unwritten: string[] = [];
  /** Notes that were taken in. A tab that hung may tell of them long after. */
  private readonly gone = new Set<string>();
  /** Files that the person has deleted: they may go even when nothing else can be written. */
  private readonly unwanted = new Set<string>();
  private readonly takeIns = new Checkpoints();
  private following: Promise<boolean> | null = null;
  private planned: Promise<boolean> | null = null;
  private readonly running = new Set<Promise<boolean>>();
  private last = Promise.resolve(true);
  /** A page that closes won't hear the disk's answer. */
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
      // What another page left to this one it passes on.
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

  /** `settled` tells whether the disk took it. */
  write(name: string, text: string): true {
    this.change(name, text);
    return true;
  }

  delete(name: string): void {
    if (this.files.has(name)) this.change(name, null);
  }

  /** A file that was deleted just now makes room, also when the rest of the write is refused. */
  prioritizeDeletion(name: string): void {
    this.unwanted.add(name);
  }

  scheduleCheckpoint(next: Checkpoint): void {
    this.takeIns.add(next, this.read(next.name));
    void this.plan();
  }

  /** The open diary with its notes, for the day on which the database is found damaged. */
  saveLocalCopy(text: string): void {
    if (this.takeIns.areDone && this.waiting.all.every(([name]) => isFrequentlyWritten(name)))
      this.disk.now.saveLocalCopy?.(text, this.numbers.lastDone);
  }

  isEverythingWritten(): boolean {
    return this.waiting.isEmpty && this.takeIns.areDone;
  }

  /** Of what isn't on the disk yet something is the person's, and not only the market's. */
  hasUnsavedEntries(): boolean {
    return this.waiting.all.some(([name]) => name !== MARKET_FILE);
  }

  /** Whether everything that was changed so far is on the disk. What was refused before is tried again. */
  async waitUntilWritten(): Promise<boolean> {
    const changed = this.waiting.all;
    if (this.isEverythingWritten()) return true;
    if (!this.waiting.isUnderWay) void this.plan();
    const { last } = this;
    await Promise.all(this.running);
    return (await last) && (!this.waiting.hasAny(changed) || this.waitUntilWritten());
  }

  /** This tab leads now: what pages that closed have left unwritten is its own to write. */
  writeLeftoverChanges(): void {
    if (this.unwritten.length > 0) void this.plan();
  }

  /** Completes when this tab has all that the others wrote, also one that was killed before it could tell. */
  async catchUpWithDisk(): Promise<void> {
    await this.disk.opening?.then(() => this.disk.rereadFiles());
  }

  /** What another tab leads with now stands on the disk. This one's entries stay, for they are notes. */
  async stepDown(): Promise<void> {
    await this.disk.opening;
    this.waiting.drop((change) => !isAddedNote(change));
    this.waiting.forgetDisk();
    // A disk that can't be read just now mustn't keep this tab from ever writing again.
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
   * The disk may be busy with a long file, and drops with it all that stands behind it when the page is gone. Also a note that
   * such a file takes away is needed then.
   */
  private keepLastNotes(): void {
    this.disk.now.savePendingNotes?.(this.waiting.all.filter(isAddedNote));
  }

  private take({ changes, number, lastWords }: FileChanges): void {
    const old = number !== null && this.numbers.isOld(number);
    if (number !== null && !old) {
      this.unwritten = [];
      const isNext = this.numbers.isNext(number);
      this.numbers.heard(number);
      // Without locks the writes of two tabs cross: what stands on the disk then holds for both.
      if (!this.lead.hasLocks() && (!isNext || this.waiting.hasFiles)) return void this.followOvertaker();
    }
    // They were written together: nobody may act on some of them before all are here.
    const isNews = ([name, text]: RecordChange): boolean =>
      (text === null || !this.gone.has(name)) && (!old || isChangeNote(name));
    const news = changes.filter(isNews);
    for (const [name, text] of news) this.hold(name, text);
    for (const [name, text] of news) this.listener.onFileChanged(name, text);
    if (!lastWords) return;
    // The one who said it is gone: whoever leads sees to it that the disk has it.
    this.unwritten.push(...news.filter(isAddedNote).map(([name]) => name));
    void this.plan();
  }

  /** Without locks: another tab has written files that this one didn't know of when it changed some itself. */
  private isOvertaken(number: number): boolean {
    return !this.lead.hasLocks() && this.waiting.hasFiles && !this.numbers.isKnown(number);
  }

  /**
   * Notes that a page told as it closed, and that no disk took: they stand in this tab alone. Once somebody has written files
   * that it doesn't know of, one of these may have taken them in.
   */
  private onlyHeard({ files, number }: DiskContents): string[] {
    const isMissing = (name: string): boolean => isChangeNote(name) && this.files.has(name) && !files.has(name);
    return this.numbers.isKnown(number) ? this.unwritten.filter(isMissing) : [];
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
    // Else all that it writes would be written once more.
    if (this.transactions.long) await this.transactions.long;
    if (this.disk.reopening) await this.disk.reopening;
    this.planned = null;
    if (this.following) return this.following;
    const leads = this.lead.isLeader();
    if (leads) this.addUnwritten();
    // A file that waits itself says more.
    const takeIns = this.takeIns.begin((name, text) => leads && !this.waiting.has(name) && this.read(name) === text);
    const waiting = this.waiting.next(leads);
    const changes = [...waiting, ...takeIns.flatMap(changesOf)];
    if (changes.length === 0) return true;

    // Without locks a tab that has just lost the lead may still have files to write, and must not write over the new one's.
    const mayWriteFiles = leads || !this.lead.hasLocks();
    const number =
      mayWriteFiles && changes.some(([name]) => !isFrequentlyWritten(name)) ? this.transactions.nextNumber() : null;
    this.waiting.begun(waiting);
    if (this.closing) this.messenger.tell(waiting, number, true);
    const ok = await this.transactions.writeAll(changes, number);
    this.takeIns.end(takeIns);
    this.waiting.ended(waiting);
    if (ok === null) return this.followOvertaker();
    if (!ok && mayReopen && (await this.disk.reopenIfClosed())) return this.plan(false);
    if (!ok && takeIns.length > 0) return this.waiting.isEmpty || this.plan();
    if (!ok) return (await this.notesFit(waiting)) || ((await this.madeRoom()) && this.plan());
    for (const takeIn of takeIns) this.tookIn(takeIn);
    this.messenger.tell(changes, number);
    // A note that was refused before says nothing any more once a file has taken it in.
    const gone = new Set(changes.flatMap(([name, text]) => (isChangeNote(name) && text === null ? name : [])));
    this.waiting.drop((change) => waiting.includes(change) || gone.has(change[0]));
    if (this.isEverythingWritten()) this.unwanted.clear();
    return true;
  }

  private tookIn({ name, text, notes, done }: Checkpoint): void {
    for (const note of notes) this.hold(...note);
    // A file that was changed meanwhile holds what they said, too.
    if (this.waiting.has(name)) return;
    this.hold(name, text);
    done?.();
  }

  /** An entry rests on its note, which fits where a whole file doesn't. True when nothing is lost. */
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

  /** What was refused is taken back, when the disk says the same without it: a portfolio was opened and left again. */
  private tookBack(): boolean {
    const refused = [...new Set(this.waiting.all.map(([name]) => name))];
    const disk = this.transactions.areDone ? this.waiting.getFilesOnDisk(this) : null;
    if (!disk || !this.listener.canDropRefusedFiles(refused, disk)) return false;
    for (const name of refused) this.hold(name, disk.read(name));
    this.waiting.drop(() => true);
    this.waiting.forgetDisk();
    return true;
  }

  /** Deletes what the person has given up. False when that can't help. */
  private async madeRoom(): Promise<boolean> {
    const gone = [...this.unwanted].filter((name) => !this.files.has(name)).map((name): RecordChange => [name, null]);
    this.unwanted.clear();
    return gone.length > 0 && Boolean(await this.transactions.write(gone, null));
  }

  /** Without locks two tabs may lead for a moment. The file that came first is followed. */
  private followOvertaker(): Promise<boolean> {
    this.following ??= this.follow();
    return this.following;
  }

  /** False when portfolios were to change places: nothing of that was written. */
  private async follow(): Promise<boolean> {
    const followed = this.waiting.all.every(isOfOpenDiary);
    await this.lead.suspendLeadershipDuring(() => this.stepDown());
    this.following = null;
    this.listener.onWriteConflict();
    return (this.isEverythingWritten() || (await this.plan())) && followed;
  }
}
