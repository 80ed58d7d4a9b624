/**
 * Reads and writes the main file, which holds the open portfolio's diary. It may hold ten years, so it is rewritten
 * only when necessary or when the user is idle. In between, changes are stored as change notes, and market data in a
 * small record. A native host has no notes: there each change, except of market data, rewrites the file.
 */
import { isRecord } from '../../type-guards';
import { MAX_LOCAL_COPY_LENGTH } from '../local-copy';
import type { RecordChange } from '../database';
import { DIARY_FILE, MARKET_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, idOf } from '../diary-port';
import { type MainFileContent, readMainFile } from './read-main-file';
import type { LeaderElection } from './leader-election';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, HostPort } from './ports';
import type { ClosedPortfolioFiles } from './closed-portfolio-files';
import type { BrowserFiles } from './browser-files';
import type { UnreadableFile } from './unreadable-file';

/** What to write: only market data, also the user's changes, or the whole file. */
export type WriteScope = 'market' | 'changes' | 'whole';

interface MarketRecord {
  pf: string;
  at: number;
  market: object;
}

interface Needs {
  diary(): DiaryPort;
  host(): HostPort | null;
  files: FilesPort;
  lead: LeaderElection;
  notes: ChangeNotes;
  portfolios: ClosedPortfolioFiles;
  shelf: BrowserFiles;
  unread: UnreadableFile;
}

export class MainFile {
  /** The portfolio id and the text of the file, as this tab has last read or written it. */
  private known: { pf: string; text: string } | null = null;
  /**
   * The diary that was open when the file was last read or written. If another one is open now, the file must be
   * rewritten.
   */
  private doc: DiaryDocument | null = null;
  /**
   * Whether the market record was written beside the file in a native host. By this record the next start knows that a
   * diary exists.
   */
  private marked = false;

  constructor(private readonly needs: Needs) {}

  /** Remembers which portfolio the file holds, and its text. */
  setKnownContent(pf: string, text: string): void {
    // In a native host no other tab can change the file, so its text isn't needed.
    this.known = { pf, text: this.needs.host() ? '' : text };
  }

  /** Makes the next write rewrite the whole file, because it is damaged or deleted. */
  forget(): void {
    this.known = null;
  }

  /** Whether the file holds this portfolio and no other tab has changed it. If so, change notes are enough. */
  isCurrentFileOf(pf: string): boolean {
    return (
      this.known?.pf === pf && (this.needs.host() !== null || this.needs.files.read(DIARY_FILE) === this.known.text)
    );
  }

  /** Remembers that the open diary equals this text with the change notes applied. */
  restsOn(open: DiaryDocument, text: string): void {
    this.setKnownContent(idOf(open), text);
    this.doc = open;
  }

  load({ text, doc }: MainFileContent = readMainFile(this.needs.files)): DiaryDocument | null {
    const { host, notes, unread: unreadableFile } = this.needs;
    this.forget();
    unreadableFile.start(text, doc !== null);
    if (text !== null && doc === null) console.error('The file holds no diary');
    if (text === null || doc === null) return null;
    this.restsOn(doc, text);
    if (!host()) notes.applyNotesOnLoad(doc);
    this.applyMarketRecord(doc);
    return doc;
  }

  /** Applies the market data that was stored after the file. */
  applyMarketRecord(doc: DiaryDocument): void {
    const { diary, files } = this.needs;
    const record = parseJson<Partial<MarketRecord>>(files.read(MARKET_FILE));
    if (record?.pf === idOf(doc) && isRecord(record.market))
      diary().mergeMarketData(doc, record.market, Number(record.at));
  }

  write(open: DiaryDocument, scope: WriteScope): boolean {
    const { diary, host, lead: leaderElection, notes, portfolios, unread: unreadableFile } = this.needs;
    if (!unreadableFile.canOverwrite()) return false;
    const doc = diary().filed(open);
    const isCurrent = this.isCurrentFileOf(idOf(doc)) && this.doc === open;
    if (host()) return isCurrent && scope === 'market' ? this.writeMarket(doc) : this.writeInHost(open, doc);

    const areChangesRecorded = scope === 'market' || notes.tell(doc);
    if (!leaderElection.isLeader()) return true;
    portfolios.mergeNotesIntoFiles(doc);
    if (!isCurrent || !areChangesRecorded) return this.writeWholeFile(open);
    if (scope === 'whole' || notes.getNoteBacklog() === 'too many') this.takeNotesIn(doc);
    return scope !== 'market' || this.writeMarket(doc);
  }

  /** Writes the whole file at once, with all changes. */
  writeWholeFile(open: DiaryDocument): boolean {
    const { diary, files, host, notes, unread: unreadableFile } = this.needs;
    const doc = diary().filed(open);
    const text = JSON.stringify(doc);
    if (!files.write(DIARY_FILE, text)) return false;
    unreadableFile.markOverwritten();
    if (!host()) notes.getNotesCoveredByFile(doc).forEach((key) => files.delete(key));
    this.restsOn(open, text);
    return true;
  }

  /** Schedules a checkpoint, which writes the file with all notes merged and then deletes the notes. */
  private takeNotesIn(doc: DiaryDocument): void {
    const text = JSON.stringify(doc);
    const done = (): void => {
      this.needs.unread.markOverwritten();
      this.setKnownContent(idOf(doc), text);
    };
    const notes = this.needs.notes.getNotesCoveredByFile(doc).map((key): RecordChange => [key, null]);
    this.needs.shelf.scheduleCheckpoint({ name: DIARY_FILE, text, notes, done });
  }

  /** Updates the copy in local storage if there are new notes and the diary is short enough. */
  saveLocalCopy(open: DiaryDocument): void {
    const { diary, host, lead: leaderElection, notes, shelf: browserFiles } = this.needs;
    const doc = diary().filed(open);
    const isShort = this.known !== null && this.known.text.length < MAX_LOCAL_COPY_LENGTH;
    if (
      !host() &&
      leaderElection.isLeader() &&
      isShort &&
      this.isCurrentFileOf(idOf(doc)) &&
      notes.getNotesCoveredByFile(doc).length > 0
    )
      browserFiles.saveLocalCopy(JSON.stringify(doc));
  }

  private writeMarket(doc: DiaryDocument): boolean {
    const { diary, files } = this.needs;
    const record: MarketRecord = { pf: idOf(doc), at: Date.now(), market: diary().market(doc) };
    return files.write(MARKET_FILE, JSON.stringify(record));
  }

  private writeInHost(open: DiaryDocument, doc: DiaryDocument): boolean {
    const written = this.writeWholeFile(open);
    if (written && !this.marked) this.marked = this.writeMarket(doc);
    return written;
  }

  clear(): void {
    this.marked = false;
    this.forget();
  }
}
