/** The files of closed portfolios, and the list of all portfolios. */
import { isJsonObject } from '../local-copy';
import { DIARY_FILE, getPortfolioFileName, getPortfolioIdOfFile, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, idOf } from '../diary-port';
import type { LeaderElection } from './leader-election';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, HostPort } from './ports';
import type { BrowserFiles } from './browser-files';
import type { UnreadableFile } from './unreadable-file';

/**
 * A copy of the list for native hosts. A host can't list its files, so without the list all closed portfolios would be
 * lost.
 */
const COPY = `${PORTFOLIO_LIST_FILE}-copy`;

interface Needs {
  diary(): DiaryPort;
  host(): HostPort | null;
  files: FilesPort;
  notes: ChangeNotes;
  lead: LeaderElection;
  shelf: BrowserFiles;
  unread: UnreadableFile;
  /** Writes the main file with the open portfolio's notes merged. */
  writeMain(open: DiaryDocument): boolean;
}

export class ClosedPortfolioFiles {
  constructor(private readonly needs: Needs) {}

  private list(): string | null {
    const { files, host } = this.needs;
    const text = files.read(PORTFOLIO_LIST_FILE);
    return host() && !isJsonObject(text) ? (files.read(COPY) ?? text) : text;
  }

  /** The content of a file with its notes applied; null if there are no notes or the file is damaged. */
  private noted(name: string, text: string | null): DiaryDocument | null {
    const { notes } = this.needs;
    const file = notes.has(getPortfolioIdOfFile(name)) ? parseJson<DiaryDocument>(text) : null;
    return file && notes.withNotes(file);
  }

  /** Reads a portfolio that is open in the leader tab, and therefore in the main file instead of a file of its own. */
  private openElsewhere(name: string): DiaryDocument | null {
    const main = this.needs.lead.isLeader() ? null : parseJson<DiaryDocument>(this.needs.files.read(DIARY_FILE));
    return main && name === getPortfolioFileName(idOf(main)) ? this.needs.notes.withNotes(main) : null;
  }

  text(name: string): string | null {
    if (name === PORTFOLIO_LIST_FILE) return this.list();
    const text = this.needs.files.read(name);
    const noted = this.noted(name, text);
    return noted ? JSON.stringify(noted) : text;
  }

  read(name: string): unknown {
    if (name === PORTFOLIO_LIST_FILE) return parseJson(this.list());
    const text = this.needs.files.read(name);
    return this.noted(name, text) ?? parseJson(text) ?? this.openElsewhere(name);
  }

  /** Returns false in a tab that isn't the leader, because only the leader writes files. */
  write(name: string, text: string): boolean {
    const { diary, files, host, lead: leaderElection, unread: unreadableFile } = this.needs;
    // While the main file can't be read, the open diary may not be the user's real one.
    if (!leaderElection.isLeader() || !unreadableFile.canOverwrite()) return false;
    if (name !== PORTFOLIO_LIST_FILE) this.replaceNotes(name);
    const written = files.write(name, text);
    if (written && name === PORTFOLIO_LIST_FILE && host()) files.write(COPY, text);
    if (written) diary().changed();
    return written;
  }

  /** Deletes the portfolio's notes, because the file that is about to be written contains or replaces them. */
  private replaceNotes(name: string): void {
    const { diary, files, notes, writeMain } = this.needs;
    const open = diary().get();
    const pf = getPortfolioIdOfFile(name);
    if (!open || !notes.has(pf)) return;
    // A damaged file is being replaced by a backup, which may lack the changes in the notes.
    const text = files.read(name);
    if (!(pf === idOf(open) ? writeMain(open) : text === null || isJsonObject(text))) return;
    for (const [key, shared] of notes.getNotesCleanup(pf, open)) {
      if (shared === null) files.delete(key);
      else files.write(key, shared);
    }
  }

  delete(name: string): void {
    const { diary, files, host, lead: leaderElection } = this.needs;
    if (!leaderElection.isLeader()) return;
    files.delete(name);
    if (name === PORTFOLIO_LIST_FILE && host()) files.delete(COPY);
    diary().changed();
  }

  /** Schedules checkpoints for all closed portfolios with notes. */
  mergeNotesIntoFiles(open: DiaryDocument): void {
    const { files, notes, shelf: browserFiles } = this.needs;
    for (const pf of notes.others(open)) {
      const name = getPortfolioFileName(pf);
      const text = files.read(name);
      const file = this.noted(name, text);
      // A damaged file may be replaced by a backup later, so its notes must be kept.
      if (text === null || file)
        browserFiles.scheduleCheckpoint({
          name,
          text: file && JSON.stringify(file),
          notes: notes.getNotesCleanup(pf, open),
        });
    }
  }
}
