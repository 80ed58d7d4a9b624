/**
 * The open diary on the disk. Its file may hold ten years, so it is written whole only when it must be or when nobody
 * waits for it. In between a change rests on a note, and what the market does to the figures on a small record. A host
 * has no notes: there every change but the market's writes the file.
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

/** What is to be written: the market's values, the person's changes, or also the file as a whole. */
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
  /** Whose the file is, and its text as this tab read or wrote it. */
  private known: { pf: string; text: string } | null = null;
  /** The document that was open when the file was read or written. What took its place since is no change of it. */
  private doc: DiaryDocument | null = null;
  /** A host has the market's record beside the file: by it a start knows that there is a diary to wait for. */
  private marked = false;

  constructor(private readonly needs: Needs) {}

  /** The file holds this portfolio's diary. */
  setKnownContent(pf: string, text: string): void {
    // A host's file changes through this page alone: its text needn't be kept.
    this.known = { pf, text: this.needs.host() ? '' : text };
  }

  /** It is damaged or gone: the next write is a whole one. */
  forget(): void {
    this.known = null;
  }

  /** As long as that is so, and no other tab has written it, the open diary needn't be written whole. */
  isCurrentFileOf(pf: string): boolean {
    return (
      this.known?.pf === pf && (this.needs.host() !== null || this.needs.files.read(DIARY_FILE) === this.known.text)
    );
  }

  /** This text with the notes beside it is the open diary. */
  restsOn(open: DiaryDocument, text: string): void {
    this.setKnownContent(idOf(open), text);
    this.doc = open;
  }

  load({ text, doc }: MainFileContent = readMainFile(this.needs.files)): DiaryDocument | null {
    const { host, notes, unread } = this.needs;
    this.forget();
    unread.start(text, doc !== null);
    if (text !== null && doc === null) console.error('The file holds no diary');
    if (text === null || doc === null) return null;
    this.restsOn(doc, text);
    if (!host()) notes.applyNotesOnLoad(doc);
    this.applyMarketRecord(doc);
    return doc;
  }

  /** What the market did since the file was written. */
  applyMarketRecord(doc: DiaryDocument): void {
    const { diary, files } = this.needs;
    const record = parseJson<Partial<MarketRecord>>(files.read(MARKET_FILE));
    if (record?.pf === idOf(doc) && isRecord(record.market))
      diary().mergeMarketData(doc, record.market, Number(record.at));
  }

  write(open: DiaryDocument, wanted: WriteScope): boolean {
    const { diary, host, lead, notes, portfolios, unread } = this.needs;
    if (!unread.canOverwrite()) return false;
    const doc = diary().filed(open);
    const stands = this.isCurrentFileOf(idOf(doc)) && this.doc === open;
    if (host()) return stands && wanted === 'market' ? this.writeMarket(doc) : this.writeInHost(open, doc);

    const noted = wanted === 'market' || notes.tell(doc);
    if (!lead.isLeader()) return true;
    portfolios.mergeNotesIntoFiles(doc);
    if (!stands || !noted) return this.writeWholeFile(open);
    if (wanted === 'whole' || notes.getNoteBacklog() === 'too many') this.takeNotesIn(doc);
    return wanted !== 'market' || this.writeMarket(doc);
  }

  /** At once, whatever the notes say. */
  writeWholeFile(open: DiaryDocument): boolean {
    const { diary, files, host, notes, unread } = this.needs;
    const doc = diary().filed(open);
    const text = JSON.stringify(doc);
    if (!files.write(DIARY_FILE, text)) return false;
    unread.markOverwritten();
    if (!host()) notes.getNotesCoveredByFile(doc).forEach((key) => files.delete(key));
    this.restsOn(open, text);
    return true;
  }

  /** The file holds all that the notes say, once the disk has it. */
  private takeNotesIn(doc: DiaryDocument): void {
    const text = JSON.stringify(doc);
    const done = (): void => {
      this.needs.unread.markOverwritten();
      this.setKnownContent(idOf(doc), text);
    };
    const notes = this.needs.notes.getNotesCoveredByFile(doc).map((key): RecordChange => [key, null]);
    this.needs.shelf.scheduleCheckpoint({ name: DIARY_FILE, text, notes, done });
  }

  /** The copy beside the database takes the notes in at once, where the diary is short enough to have one. */
  saveLocalCopy(open: DiaryDocument): void {
    const { diary, host, lead, notes, shelf } = this.needs;
    const doc = diary().filed(open);
    const isShort = this.known !== null && this.known.text.length < MAX_LOCAL_COPY_LENGTH;
    if (
      !host() &&
      lead.isLeader() &&
      isShort &&
      this.isCurrentFileOf(idOf(doc)) &&
      notes.getNotesCoveredByFile(doc).length > 0
    )
      shelf.saveLocalCopy(JSON.stringify(doc));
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
