/**
 * Stores the diary's files in a browser, such as the main file, the closed portfolios and the change notes.
 * The files are in an IndexedDB database, which has enough space but is asynchronous. Therefore each tab also has all
 * files in memory, where they are read and changed synchronously. Changes that are made in one go, without waiting in
 * between, are written in one transaction. So if the page is killed during a switch of portfolios or a restore, the
 * disk has either all changes of this action or none. After each write, the tab sends the changes to the other tabs. If
 * the disk refuses changes, for example because it is full, they stay in memory and are written with the next ones.
 */
import type { RecordChange } from '../database';
import type { DiskContents } from '../disk';
import { DIARY_FILE, isDiaryChangeNote, isFrequentlyWritten, MARKET_FILE } from '../keys';
import { TabFileChangeMessenger, type FileChanges } from './tab-messenger';
import type { LeaderElection } from './leader-election';
import type { DiskPort, DiaryFilesPort, TabsPort } from './ports';
import { ReconnectingDisk } from './reconnecting-disk';
import { listCheckpointChanges, type Checkpoint, WriteAheadLogCheckpointQueue } from './checkpoints';
import { DiskWriter } from './disk-writer';
import { isAddedNote, listUndeletedNewChangeNotes, PendingFileChanges } from './pending-file-changes';
import { WriteNumberTracker } from './write-number-tracker';

export interface BrowserFilesListener {
  /**
   * Called for each file that was changed or deleted outside this tab, whether another tab reports the change or this
   * tab finds it when it reads the disk. `text` is null for a deleted file. The change is already in memory.
   */
  onFileChanged(name: string, text: string | null): void;
  /**
   * Called after the files were read from the disk, at the start and whenever they are read again. They may contain
   * changes of other tabs that never arrived as messages.
   */
  onDiskReread(): void;
  /**
   * Called when another tab has written files at the same time as this one. The other tab's files are now in memory.
   * The listener must merge them with the open diary and save the result.
   */
  onWriteConflict(): unknown;
  /**
   * Whether changes that the disk has refused can be dropped without losing data, because the files on the disk already
   * contain the same data.
   */
  canDropRefusedFiles(names: readonly string[], disk: DiaryFilesPort): boolean;
}

const isChangeOfOpenDiary = ([name, text]: RecordChange): boolean =>
  isFrequentlyWritten(name) || name === DIARY_FILE || text === null;

export class BrowserDiaryFiles implements DiaryFilesPort {
  private readonly files = new Map<string, string>();
  private readonly pendingChanges = new PendingFileChanges();
  private readonly writeNumbers = new WriteNumberTracker();
  private readonly messenger = new TabFileChangeMessenger({
    applyChanges: (news) => {
      // A tab sends a change after writing it, except for its last message before it closes.
      const written = new Map(news.lastWords ? [] : news.changes);
      this.unwritten = this.unwritten.filter((name) => !written.has(name));
      this.applyChanges(news);
    },
    getFileReader: () => this.disk.current.readFile,
    getKnownState: () => ({
      notes: this.names().filter((name) => isDiaryChangeNote(name) && !this.pendingChanges.has(name)),
      upon: this.writeNumbers.latestOnDisk,
    }),
    knowsNote: (name) => this.files.has(name) || this.deletedNotes.has(name),
    hasReadSince: (writeNumber) => this.writeNumbers.isBeforeRead(writeNumber),
    rereadDisk: () => this.catchUpWithDisk(),
  });
  private readonly disk: ReconnectingDisk;
  private readonly diskWriter: DiskWriter;
  /**
   * Files that are in memory but not in the database, for example change notes that a page has left in local storage or
   * in a message when it closed. The leader tab writes these files with its next changes.
   */
  private unwritten: string[] = [];
  /**
   * Change notes that were deleted, usually because they were merged into a file. If a tab that was suspended sends one
   * of them again, the note is ignored.
   */
  private readonly deletedNotes = new Set<string>();
  /** Files that the user has deleted. Their deletion is written even when the disk refuses all other changes. */
  private readonly prioritizedDeletions = new Set<string>();
  /** Change notes that `changeTogether` has added. They may reach the disk only together with its other changes. */
  private readonly inseparableNotes = new Set<string>();
  private isChangingTogether = false;
  private readonly checkpoints = new WriteAheadLogCheckpointQueue();
  private conflictResolution: Promise<boolean> | null = null;
  private scheduledWrite: Promise<boolean> | null = null;
  private readonly runningWrites = new Set<Promise<boolean>>();
  private lastWrite = Promise.resolve(true);
  /** Whether the page is closing. It then can't find out whether its last changes were written. */
  private isClosing = false;

  private listener: BrowserFilesListener = {
    onFileChanged() {},
    onDiskReread() {},
    onWriteConflict() {},
    canDropRefusedFiles: () => false,
  };

  constructor(
    port: DiskPort,
    private readonly leaderElection: LeaderElection,
  ) {
    const { writeNumbers: numbers, pendingChanges: waiting } = this;
    const disk = (this.disk = new ReconnectingDisk(port, {
      readAllFiles: () => this.readDisk(),
      onClosed: () => waiting.forgetTextsOnDisk(),
      onUnreadable: () => void (this.unwritten = this.names()),
    }));
    this.diskWriter = new DiskWriter({
      port,
      disk,
      lead: leaderElection,
      writeNumbers: numbers,
      pendingChanges: waiting,
    });
  }

  async open(tabs: TabsPort, listener: BrowserFilesListener): Promise<void> {
    this.listener = listener;
    this.messenger.open(tabs);
    tabs.onPageHide(() => {
      this.isClosing = true;
      // Notes that another closing page has left to this one are passed on, too.
      this.queueUnwrittenFiles((name) => isDiaryChangeNote(name) && this.files.has(name));
      this.saveNotesBeforeClosing();
      if (!this.isEverythingWritten())
        this.sendLastWords(this.pendingChanges.all, this.leaderElection.isLeader() ? this.writeNumbers.latest : null);
    });
    await this.disk.open();
    void this.scheduleWrite();
  }

  read(name: string): string | null {
    return this.files.get(name) ?? null;
  }

  names(): string[] {
    return [...this.files.keys()];
  }

  /** Changes the file in memory and schedules the write. `waitUntilWritten` tells whether the disk has accepted it. */
  write(name: string, text: string): true {
    this.changeFile(name, text);
    return true;
  }

  delete(name: string): void {
    if (this.files.has(name)) this.changeFile(name, null);
  }

  /**
   * Runs a task that changes several portfolios. If the page closes before they are written, all of them stay as they
   * were. The change notes of the task aren't saved separately then, because only the open portfolio has any.
   */
  changeTogether<Result>(task: () => Result): Result {
    this.isChangingTogether = true;
    try {
      return task();
    } finally {
      this.isChangingTogether = false;
    }
  }

  /**
   * Marks a deletion that frees disk space. If the disk refuses a write, these deletions are written alone, and then
   * the other changes are tried again.
   */
  prioritizeDeletion(name: string): void {
    this.prioritizedDeletions.add(name);
  }

  scheduleCheckpoint(next: Checkpoint): void {
    this.checkpoints.add(next, this.read(next.name));
    void this.scheduleWrite();
  }

  /**
   * Stores a copy of the open diary in local storage, in case the database gets damaged. Does nothing while any file
   * other than change notes and market data still has to be written to the database.
   */
  saveLocalCopy(text: string): void {
    if (this.checkpoints.areDone && this.pendingChanges.all.every(([name]) => isFrequentlyWritten(name)))
      this.disk.current.saveLocalCopy?.(text, this.writeNumbers.latestOnDisk);
  }

  isEverythingWritten(): boolean {
    return this.pendingChanges.isEmpty && this.checkpoints.areDone;
  }

  /** Whether some changes that the user has made aren't on the disk yet. Market data doesn't count. */
  hasUnsavedEntries(): boolean {
    return this.pendingChanges.all.some(([name]) => name !== MARKET_FILE);
  }

  /**
   * Waits until the changes made so far are written, and returns whether they are on the disk. Changes that the storage
   * has refused are tried again.
   */
  async waitUntilWritten(): Promise<boolean> {
    const changed = this.pendingChanges.all;
    if (this.isEverythingWritten()) return true;
    if (!this.pendingChanges.isAllBeingWritten) void this.scheduleWrite();
    const { lastWrite: last } = this;
    await Promise.all(this.runningWrites);
    return (await last) && (!this.pendingChanges.hasAny(changed) || this.waitUntilWritten());
  }

  /** Writes what closed pages have left unwritten. Called when this tab becomes the leader. */
  writeLeftoverChanges(): void {
    if (this.unwritten.length > 0) void this.scheduleWrite();
  }

  /**
   * Reads the disk, so that this tab has all changes of the other tabs, even of a tab that was killed before it could
   * send a message.
   */
  async catchUpWithDisk(): Promise<void> {
    await this.disk.opening?.then(() => this.disk.rereadFiles());
  }

  /**
   * Drops this tab's unwritten files and reads the disk again, because another tab has become the leader or has written
   * files first. Unwritten change notes stay.
   */
  async stepDown(): Promise<void> {
    await this.disk.opening;
    this.pendingChanges.remove((change) => !isAddedNote(change));
    this.pendingChanges.forgetTextsOnDisk();
    // An error while reading is only logged, so that this tab can still write later if the disk can't be read at the
    // moment.
    await this.catchUpWithDisk();
  }

  private queueUnwrittenFiles(isWanted: (name: string) => boolean = () => true): void {
    for (const name of this.unwritten.splice(0).filter(isWanted)) this.pendingChanges.add([name, this.read(name)]);
  }

  private setInMemory(name: string, text: string | null): void {
    if (text === null) this.files.delete(name);
    else this.files.set(name, text);
    if (text !== null) this.deletedNotes.delete(name);
    else if (isDiaryChangeNote(name)) this.deletedNotes.add(name);
  }

  private changeFile(name: string, text: string | null): void {
    if (this.isChangingTogether && isDiaryChangeNote(name) && !this.files.has(name)) this.inseparableNotes.add(name);
    this.pendingChanges.add([name, text], this.unwritten.includes(name) ? undefined : this.read(name));
    this.setInMemory(name, text);
    if (this.isClosing) this.saveNotesBeforeClosing();
    void this.scheduleWrite();
  }

  private isSeparable([name]: RecordChange): boolean {
    return !this.inseparableNotes.has(name);
  }

  /** Sends changes to the other tabs while the page closes, because they may not reach the disk. */
  private sendLastWords(changes: readonly RecordChange[], writeNumber: number | null): void {
    this.messenger.sendChanges(
      changes.filter((change) => this.isSeparable(change)),
      writeNumber,
      true,
    );
  }

  /**
   * Copies new change notes to local storage before the page closes, because the database may drop writes that are
   * still waiting. Notes that are being merged into a file are copied too, because that write may not finish either.
   */
  private saveNotesBeforeClosing(): void {
    this.disk.current.savePendingNotes?.(
      this.pendingChanges.all.filter((change) => isAddedNote(change) && this.isSeparable(change)),
    );
  }

  private applyChanges({ changes, number: writeNumber, lastWords }: FileChanges): void {
    const old = writeNumber !== null && this.writeNumbers.wasOnDiskWhenRead(writeNumber);
    if (writeNumber !== null && !old) {
      this.unwritten = [];
      const isNext = this.writeNumbers.isNext(writeNumber);
      this.writeNumbers.recordWritten(writeNumber);
      // Without locks two tabs may write at the same time. Then the version on the disk is the valid one for both.
      if (!this.leaderElection.hasLocks() && (!isNext || this.pendingChanges.hasFiles))
        return void this.resolveWriteConflict();
    }
    // The changes belong together, so the first loop puts all of them into memory before the second one informs the
    // listener.
    const isNews = ([name, text]: RecordChange): boolean =>
      (text === null || !this.deletedNotes.has(name)) && (!old || isDiaryChangeNote(name));
    const news = changes.filter(isNews);
    for (const [name, text] of news) this.setInMemory(name, text);
    for (const [name, text] of news) this.listener.onFileChanged(name, text);
    if (!lastWords) return;
    // The tab that sent its last changes is gone, so the leader writes them.
    this.unwritten.push(...news.filter(isAddedNote).map(([name]) => name));
    void this.scheduleWrite();
  }

  /**
   * Whether another tab has written files while this tab was changing some. This can happen only on a page without
   * HTTPS, where the browser has no locks.
   */
  private hasWriteConflict(writeNumber: number): boolean {
    return !this.leaderElection.hasLocks() && this.pendingChanges.hasFiles && !this.writeNumbers.isKnown(writeNumber);
  }

  /**
   * Returns the names of the change notes that still have to be written to the disk. For example, another tab may have
   * sent them to this one while it was closing. The list is empty if the disk has files that this tab doesn't know,
   * because these files may already contain the changes.
   */
  private listNotesOnlyInMemory({ files, number: writeNumber }: DiskContents): string[] {
    const isMissing = (name: string): boolean => isDiaryChangeNote(name) && this.files.has(name) && !files.has(name);
    return this.writeNumbers.isKnown(writeNumber) ? this.unwritten.filter(isMissing) : [];
  }

  private async readDisk(): Promise<void> {
    await this.messenger.holdMessagesDuring(async () => {
      const found = await this.disk.current.read();
      if (!this.conflictResolution && this.hasWriteConflict(found.number)) {
        void this.resolveWriteConflict();
        return;
      }
      const onlyHere = found.emptied ? this.names() : this.listNotesOnlyInMemory(found);
      this.unwritten = [...new Set([...onlyHere, ...found.unwritten])];
      this.writeNumbers.recordDiskRead(found.number);
      for (const name of found.files.keys()) if (!this.pendingChanges.has(name)) this.deletedNotes.delete(name);
      const changes = [...new Set([...this.names(), ...found.files.keys()])]
        .toSorted()
        .filter((name) => found.files.has(name) || !onlyHere.includes(name))
        .map((name): RecordChange => [name, found.files.get(name) ?? null])
        .filter(([name, text]) => !this.pendingChanges.has(name) && text !== this.read(name));
      this.applyChanges({ changes, number: null });
      this.listener.onDiskReread();
    });
  }

  private scheduleWrite(mayReopen = true): Promise<boolean> {
    if (this.scheduledWrite) return this.scheduledWrite;
    const planned = Promise.resolve().then(() => this.writePendingChanges(mayReopen));
    this.runningWrites.add(planned);
    void planned.finally(() => this.runningWrites.delete(planned));
    this.scheduledWrite = planned;
    this.lastWrite = planned;
    return planned;
  }

  private async writePendingChanges(mayReopen: boolean): Promise<boolean> {
    // A running long write is awaited first. Otherwise everything that it contains would be written a second time.
    if (this.diskWriter.longWrite) await this.diskWriter.longWrite;
    if (this.disk.reopening) await this.disk.reopening;
    this.scheduledWrite = null;
    if (this.conflictResolution) return this.conflictResolution;
    const isLeader = this.leaderElection.isLeader();
    if (isLeader) this.queueUnwrittenFiles();
    // A file with a newer pending change doesn't need its checkpoint anymore.
    const begunCheckpoints = this.checkpoints.begin(
      (name, text) => isLeader && !this.pendingChanges.has(name) && this.read(name) === text,
    );
    const waiting = this.pendingChanges.listNextChanges(isLeader);
    const changes = [...waiting, ...begunCheckpoints.flatMap(listCheckpointChanges)];
    if (changes.length === 0) return true;

    // Without locks a former leader may still have files to write. These must not replace the new leader's files.
    const mayWriteFiles = isLeader || !this.leaderElection.hasLocks();
    const writeNumber =
      mayWriteFiles && changes.some(([name]) => !isFrequentlyWritten(name))
        ? this.diskWriter.createWriteNumber()
        : null;
    this.pendingChanges.markStarted(waiting);
    if (this.isClosing) this.sendLastWords(waiting, writeNumber);
    const ok = await this.diskWriter.writeAll(changes, writeNumber);
    this.checkpoints.end(begunCheckpoints);
    this.pendingChanges.markEnded(waiting);
    if (ok === null) return this.resolveWriteConflict();
    if (!ok && mayReopen && (await this.disk.reopenIfClosed())) return this.scheduleWrite(false);
    if (!ok && begunCheckpoints.length > 0) return this.pendingChanges.isEmpty || this.scheduleWrite();
    if (!ok) return (await this.writeNotesOnly(waiting)) || ((await this.freeDiskSpace()) && this.scheduleWrite());
    for (const checkpoint of begunCheckpoints) this.completeCheckpoint(checkpoint);
    this.messenger.sendChanges(changes, writeNumber);
    // A change note is deleted once a file contains its changes. If the disk refused to write that note earlier, the
    // note is no longer waiting to be written.
    const gone = new Set(changes.flatMap(([name, text]) => (isDiaryChangeNote(name) && text === null ? name : [])));
    this.pendingChanges.remove((change) => waiting.includes(change) || gone.has(change[0]));
    if (this.isEverythingWritten()) {
      this.prioritizedDeletions.clear();
      this.inseparableNotes.clear();
    }
    return true;
  }

  private completeCheckpoint({ name, text, notes, onWritten: done }: Checkpoint): void {
    for (const note of notes) this.setInMemory(...note);
    // If the file was changed again in the meantime, its newer text also contains the notes and must not be replaced.
    if (this.pendingChanges.has(name)) return;
    this.setInMemory(name, text);
    done?.();
  }

  /**
   * Called after the disk has refused a write. Tries to write only the change notes of the write-ahead log, which are
   * usually small enough for a nearly full disk. Returns true if the disk then has all data, so that the refused files
   * needn't be written.
   */
  private async writeNotesOnly(refused: readonly RecordChange[]): Promise<boolean> {
    const notes = listUndeletedNewChangeNotes(refused).filter(
      ([name]) => this.files.has(name) && !this.checkpoints.isNoteBeingMerged(name),
    );
    if (notes.length > 0 && (await this.diskWriter.write(notes, null))) {
      this.messenger.sendChanges(notes, null);
      this.pendingChanges.remove((change) => notes.includes(change));
    }
    return this.pendingChanges.isEmpty || this.dropRefusedChanges();
  }

  /**
   * Drops changes that the disk has refused to write, if the files on the disk already contain the same data. This is
   * the case, for example, after a portfolio was opened and left again. Returns whether the changes were dropped.
   */
  private dropRefusedChanges(): boolean {
    const refused = [...new Set(this.pendingChanges.all.map(([name]) => name))];
    const disk = this.diskWriter.isIdle ? this.pendingChanges.getFilesOnDisk(this) : null;
    if (!disk || !this.listener.canDropRefusedFiles(refused, disk)) return false;
    for (const name of refused) this.setInMemory(name, disk.read(name));
    this.pendingChanges.remove(() => true);
    this.pendingChanges.forgetTextsOnDisk();
    return true;
  }

  /**
   * Called when the disk refuses changes, for example because it is full. To free space, writes nothing but the
   * deletions of files that the user has deleted. Returns false if no such deletion is waiting or if it fails.
   */
  private async freeDiskSpace(): Promise<boolean> {
    const gone = [...this.prioritizedDeletions]
      .filter((name) => !this.files.has(name))
      .map((name): RecordChange => [name, null]);
    this.prioritizedDeletions.clear();
    return gone.length > 0 && Boolean(await this.diskWriter.write(gone, null));
  }

  /**
   * Resolves a conflict between two leader tabs. On a page without HTTPS the browser has no locks, so two tabs may both
   * be the leader for a moment. The files that were written first are kept.
   */
  private resolveWriteConflict(): Promise<boolean> {
    this.conflictResolution ??= this.followOtherTab();
    return this.conflictResolution;
  }

  /**
   * Drops this tab's changes of files, because another tab has written first, and merges the other tab's files into the
   * open diary. Returns false if the result couldn't be written, or if a change of a closed portfolio or of the list of
   * portfolios was dropped, for example during a switch of portfolios.
   */
  private async followOtherTab(): Promise<boolean> {
    const followed = this.pendingChanges.all.every(isChangeOfOpenDiary);
    await this.leaderElection.suspendLeadershipDuring(() => this.stepDown());
    this.conflictResolution = null;
    this.listener.onWriteConflict();
    return (this.isEverythingWritten() || (await this.scheduleWrite())) && followed;
  }
}
