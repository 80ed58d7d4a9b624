/**
 * The open diary on the disk. Its file may hold ten years, so it is written whole only when it must be or when nobody
 * waits for it. In between a change rests on a note, and what the market does to the figures on a small record. A host
 * has no notes: there every change but the market's writes the file.
 */
import { isRecord } from '../../untrusted';
import { MOST } from '../copy';
import type { Change } from '../database';
import { DIARY, MARKET } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type Doc, idOf } from '../ports';
import { type Read, readMain } from './first-read';
import type { LeaderElection } from './leader-election';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, HostPort } from './ports';
import type { Portfolios } from './portfolios';
import type { BrowserFiles } from './browser-files';
import type { UnreadableFile } from './unreadable-file';

/** What is to be written: the market's values, the person's changes, or also the file as a whole. */
export type Extent = 'market' | 'changes' | 'whole';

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
  portfolios: Portfolios;
  shelf: BrowserFiles;
  unread: UnreadableFile;
}

export class MainFile {
  /** Whose the file is, and its text as this tab read or wrote it. */
  private known: { pf: string; text: string } | null = null;
  /** The document that was open when the file was read or written. What took its place since is no change of it. */
  private doc: Doc | null = null;
  /** A host has the market's record beside the file: by it a start knows that there is a diary to wait for. */
  private marked = false;

  constructor(private readonly needs: Needs) {}

  /** The file holds this portfolio's diary. */
  know(pf: string, text: string): void {
    // A host's file changes through this page alone: its text needn't be kept.
    this.known = { pf, text: this.needs.host() ? '' : text };
  }

  /** It is damaged or gone: the next write is a whole one. */
  forget(): void {
    this.known = null;
  }

  /** As long as that is so, and no other tab has written it, the open diary needn't be written whole. */
  isOf(pf: string): boolean {
    return this.known?.pf === pf && (this.needs.host() !== null || this.needs.files.read(DIARY) === this.known.text);
  }

  /** This text with the notes beside it is the open diary. */
  restsOn(open: Doc, text: string): void {
    this.know(idOf(open), text);
    this.doc = open;
  }

  load({ text, doc }: Read = readMain(this.needs.files)): Doc | null {
    const { host, notes, unread } = this.needs;
    this.forget();
    unread.start(text, doc !== null);
    if (text !== null && doc === null) console.error('The file holds no diary');
    if (text === null || doc === null) return null;
    this.restsOn(doc, text);
    if (!host()) notes.remember(doc);
    this.takeMarket(doc);
    return doc;
  }

  /** What the market did since the file was written. */
  takeMarket(doc: Doc): void {
    const { diary, files } = this.needs;
    const record = parseJson<Partial<MarketRecord>>(files.read(MARKET));
    if (record?.pf === idOf(doc) && isRecord(record.market)) diary().takeMarket(doc, record.market, Number(record.at));
  }

  write(open: Doc, wanted: Extent): boolean {
    const { diary, host, lead, notes, portfolios, unread } = this.needs;
    if (!unread.mayWriteOver()) return false;
    const doc = diary().filed(open);
    const stands = this.isOf(idOf(doc)) && this.doc === open;
    if (host()) return stands && wanted === 'market' ? this.writeMarket(doc) : this.writeInHost(open, doc);

    const noted = wanted === 'market' || notes.tell(doc);
    if (!lead.isLeader()) return true;
    portfolios.takeInNotes(doc);
    if (!stands || !noted) return this.writeWhole(open);
    if (wanted === 'whole' || notes.gathered() === 'too many') this.takeNotesIn(doc);
    return wanted !== 'market' || this.writeMarket(doc);
  }

  /** At once, whatever the notes say. */
  writeWhole(open: Doc): boolean {
    const { diary, files, host, notes, unread } = this.needs;
    const doc = diary().filed(open);
    const text = JSON.stringify(doc);
    if (!files.write(DIARY, text)) return false;
    unread.writtenOver();
    if (!host()) notes.heldBy(doc).forEach((key) => files.delete(key));
    this.restsOn(open, text);
    return true;
  }

  /** The file holds all that the notes say, once the disk has it. */
  private takeNotesIn(doc: Doc): void {
    const text = JSON.stringify(doc);
    const done = (): void => {
      this.needs.unread.writtenOver();
      this.know(idOf(doc), text);
    };
    const notes = this.needs.notes.heldBy(doc).map((key): Change => [key, null]);
    this.needs.shelf.takeIn({ name: DIARY, text, notes, done });
  }

  /** The copy beside the database takes the notes in at once, where the diary is short enough to have one. */
  keepCopy(open: Doc): void {
    const { diary, host, lead, notes, shelf } = this.needs;
    const doc = diary().filed(open);
    const isShort = this.known !== null && this.known.text.length < MOST;
    if (!host() && lead.isLeader() && isShort && this.isOf(idOf(doc)) && notes.heldBy(doc).length > 0)
      shelf.keepCopy(JSON.stringify(doc));
  }

  private writeMarket(doc: Doc): boolean {
    const { diary, files } = this.needs;
    const record: MarketRecord = { pf: idOf(doc), at: Date.now(), market: diary().market(doc) };
    return files.write(MARKET, JSON.stringify(record));
  }

  private writeInHost(open: Doc, doc: Doc): boolean {
    const written = this.writeWhole(open);
    if (written && !this.marked) this.marked = this.writeMarket(doc);
    return written;
  }

  clear(): void {
    this.marked = false;
    this.forget();
  }
}
