/**
 * Reads and writes the main file, which holds the open portfolio's diary. The diary may cover ten years, so the file is
 * rewritten only when necessary or when the user is idle. In between, changes are stored as change notes, and market
 * data in a small record. A native host has no notes: there each change, except of market data, rewrites the file.
 */
import { isRecord } from '../../type-guards';
import { MAX_LOCAL_COPY_LENGTH } from '../local-copy';
import type { RecordChange } from '../database';
import { DIARY_FILE, MARKET_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, getPortfolioId } from '../diary-port';
import { type MainFileContent, readDiaryMainFile } from './read-main-file';
import type { LeaderElection } from './leader-election';
import type { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort, NativeHostPort } from './ports';
import type { ClosedPortfolioFileStore } from './closed-portfolio-files';
import type { BrowserDiaryFiles } from './browser-files';
import type { UnreadableFileGuard } from './unreadable-file-guard';

/**
 * What to write: only market data, only the user's changes, or the whole file. A native host has no change notes, so
 * there the user's changes also rewrite the whole file.
 */
export type WriteScope = 'market' | 'changes' | 'whole';

interface StoredMarketData {
  pf: string;
  at: number;
  market: object;
}

interface Dependencies {
  diary(): DiaryPort;
  host(): NativeHostPort | null;
  files: DiaryFilesPort;
  leaderElection: LeaderElection;
  notes: WriteAheadLog;
  closedPortfolios: ClosedPortfolioFileStore;
  browserFiles: BrowserDiaryFiles;
  unreadableFile: UnreadableFileGuard;
}

export class DiaryMainFile {
  /**
   * The portfolio id and the text of the main file, as this tab has last read or written it. Null if the next write
   * must rewrite the whole file.
   */
  private fileContent: { pf: string; text: string } | null = null;
  /**
   * The diary that was open when the file was last read or written. If another one is open now, the file must be
   * rewritten.
   */
  private writtenDiary: DiaryDocument | null = null;
  /**
   * Whether the separate file with the market data (`MARKET_FILE`) was written since the start. Only used in a native
   * host: if the diary's file can't be read at the next start, this second file shows that there is a diary.
   */
  private hasMarketRecord = false;

  constructor(private readonly dependencies: Dependencies) {}

  /**
   * Records the text of the main file that this tab has read or written. If the file has another text later, another
   * tab has changed it.
   */
  setKnownContent(portfolioId: string, text: string): void {
    // In a native host no other tab can change the file, so its text isn't needed.
    this.fileContent = { pf: portfolioId, text: this.dependencies.host() ? '' : text };
  }

  /** Makes the next write rewrite the whole file, for example because the file is damaged or deleted. */
  forgetContent(): void {
    this.fileContent = null;
  }

  /**
   * Whether the main file holds this portfolio and no other tab has changed the file. New changes can then be saved as
   * change notes, without rewriting the file.
   */
  isCurrentFileOf(portfolioId: string): boolean {
    return (
      this.fileContent?.pf === portfolioId &&
      (this.dependencies.host() !== null || this.dependencies.files.read(DIARY_FILE) === this.fileContent.text)
    );
  }

  /**
   * Records that the main file contains `text`, and that the open diary equals this text after the change notes are
   * applied to it.
   */
  setOpenDiary(open: DiaryDocument, text: string): void {
    this.setKnownContent(getPortfolioId(open), text);
    this.writtenDiary = open;
  }

  load({ text, doc }: MainFileContent = readDiaryMainFile(this.dependencies.files)): DiaryDocument | null {
    const { host, notes, unreadableFile } = this.dependencies;
    this.forgetContent();
    unreadableFile.setInitialText(text, doc !== null);
    if (text !== null && doc === null) console.error('The file holds no diary');
    if (text === null || doc === null) return null;
    this.setOpenDiary(doc, text);
    if (!host()) notes.applyNotesOnLoad(doc);
    this.applyMarketRecord(doc);
    return doc;
  }

  /**
   * Applies the market data that was stored separately from the main file. Does nothing if this data belongs to another
   * portfolio.
   */
  applyMarketRecord(doc: DiaryDocument): void {
    const { diary, files } = this.dependencies;
    const record = parseJson<Partial<StoredMarketData>>(files.read(MARKET_FILE));
    if (record?.pf === getPortfolioId(doc) && isRecord(record.market))
      diary().mergeMarketData(doc, record.market, Number(record.at));
  }

  write(open: DiaryDocument, scope: WriteScope): boolean {
    const { diary, host, leaderElection, notes, closedPortfolios: portfolios, unreadableFile } = this.dependencies;
    if (!unreadableFile.canOverwrite()) return false;
    const doc = diary().filed(open);
    const isCurrent = this.isCurrentFileOf(getPortfolioId(doc)) && this.writtenDiary === open;
    if (host()) return isCurrent && scope === 'market' ? this.writeMarket(doc) : this.writeInHost(open, doc);

    const areChangesRecorded = scope === 'market' || notes.recordChanges(doc);
    if (!leaderElection.isLeader()) return true;
    portfolios.mergeNotesIntoFiles(doc);
    if (!isCurrent || !areChangesRecorded) return this.writeWholeFile(open);
    if (scope === 'whole' || notes.getNoteBacklog() === 'too many') this.scheduleNotesMerge(doc);
    return scope !== 'market' || this.writeMarket(doc);
  }

  /**
   * Writes the whole diary to its main file. Returns false if a native host can't write the file. In a browser, the
   * file is changed in memory and written to the disk later, together with the deletion of the change notes (separately
   * stored changes) that the file now contains.
   */
  writeWholeFile(open: DiaryDocument): boolean {
    const { diary, files, host, notes, unreadableFile } = this.dependencies;
    const doc = diary().filed(open);
    const text = JSON.stringify(doc);
    if (!files.write(DIARY_FILE, text)) return false;
    unreadableFile.markOverwritten();
    if (!host()) notes.getNotesCoveredByFile(doc).forEach((key) => files.delete(key));
    this.setOpenDiary(open, text);
    return true;
  }

  /**
   * Schedules a checkpoint: the whole diary is written to its file, and the change notes that the file then includes
   * are deleted.
   */
  private scheduleNotesMerge(doc: DiaryDocument): void {
    const text = JSON.stringify(doc);
    const done = (): void => {
      this.dependencies.unreadableFile.markOverwritten();
      this.setKnownContent(getPortfolioId(doc), text);
    };
    const notes = this.dependencies.notes.getNotesCoveredByFile(doc).map((key): RecordChange => [key, null]);
    this.dependencies.browserFiles.scheduleCheckpoint({ name: DIARY_FILE, text, notes, onWritten: done });
  }

  /**
   * Stores a copy of the open diary in local storage. Does nothing in a native host, if this tab isn't the leader, if
   * the diary is too long, or if the main file has to be rewritten or merged first. Also does nothing if no change
   * notes have to be merged into the main file, because the copy from the file's last write is then still up to date.
   */
  saveLocalCopy(open: DiaryDocument): void {
    const { diary, host, leaderElection, notes, browserFiles } = this.dependencies;
    const doc = diary().filed(open);
    const isShort = this.fileContent !== null && this.fileContent.text.length < MAX_LOCAL_COPY_LENGTH;
    if (
      !host() &&
      leaderElection.isLeader() &&
      isShort &&
      this.isCurrentFileOf(getPortfolioId(doc)) &&
      notes.getNotesCoveredByFile(doc).length > 0
    )
      browserFiles.saveLocalCopy(JSON.stringify(doc));
  }

  private writeMarket(doc: DiaryDocument): boolean {
    const { diary, files } = this.dependencies;
    const record: StoredMarketData = { pf: getPortfolioId(doc), at: Date.now(), market: diary().getMarketData(doc) };
    return files.write(MARKET_FILE, JSON.stringify(record));
  }

  private writeInHost(open: DiaryDocument, doc: DiaryDocument): boolean {
    const written = this.writeWholeFile(open);
    if (written && !this.hasMarketRecord) this.hasMarketRecord = this.writeMarket(doc);
    return written;
  }

  clear(): void {
    this.hasMarketRecord = false;
    this.forgetContent();
  }
}
