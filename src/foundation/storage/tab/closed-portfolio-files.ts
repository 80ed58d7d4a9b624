/**
 * Stores the files of closed portfolios and the list of all portfolios. The open portfolio is in the main file instead.
 */
import { isJsonObjectText } from '../local-copy';
import { DIARY_FILE, getClosedPortfolioFileName, getPortfolioIdOfFile, PORTFOLIO_LIST_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryPort, type DiaryDocument, getPortfolioId } from '../diary-port';
import type { LeaderElection } from './leader-election';
import type { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort, NativeHostPort } from './ports';
import type { BrowserDiaryFiles } from './browser-files';
import type { UnreadableFileGuard } from './unreadable-file-guard';

/**
 * A copy of the list of portfolios, for native hosts. The app can't ask a host for the names of its files, so without
 * the list all closed portfolios would be lost.
 */
const LIST_COPY_FILE = `${PORTFOLIO_LIST_FILE}-copy`;

interface Dependencies {
  diary(): DiaryPort;
  host(): NativeHostPort | null;
  files: DiaryFilesPort;
  notes: WriteAheadLog;
  leaderElection: LeaderElection;
  browserFiles: BrowserDiaryFiles;
  unreadableFile: UnreadableFileGuard;
  /**
   * Writes the open portfolio to the main file with all its changes, and deletes its change notes, which are then no
   * longer needed. Returns false if the file couldn't be written.
   */
  writeMainFile(open: DiaryDocument): boolean;
}

export class ClosedPortfolioFileStore {
  constructor(private readonly dependencies: Dependencies) {}

  private readPortfolioList(): string | null {
    const { files, host } = this.dependencies;
    const text = files.read(PORTFOLIO_LIST_FILE);
    return host() && !isJsonObjectText(text) ? (files.read(LIST_COPY_FILE) ?? text) : text;
  }

  /**
   * Parses the text of a portfolio's file and applies the change notes, which contain changes that aren't in the file
   * yet. Returns null if there are no change notes, or if the file is missing or damaged.
   */
  private readWithNotes(name: string, text: string | null): DiaryDocument | null {
    const { notes } = this.dependencies;
    const file = notes.hasNotes(getPortfolioIdOfFile(name)) ? parseJson<DiaryDocument>(text) : null;
    return file && notes.applyNotesToFile(file);
  }

  /**
   * Reads a portfolio that is open in the leader tab, and therefore in the main file instead of a file of its own.
   * Returns null if the main file holds another portfolio, or if this tab is the leader.
   */
  private readPortfolioOpenInLeader(name: string): DiaryDocument | null {
    const main = this.dependencies.leaderElection.isLeader()
      ? null
      : parseJson<DiaryDocument>(this.dependencies.files.read(DIARY_FILE));
    return main && name === getClosedPortfolioFileName(getPortfolioId(main))
      ? this.dependencies.notes.applyNotesToFile(main)
      : null;
  }

  readText(name: string): string | null {
    if (name === PORTFOLIO_LIST_FILE) return this.readPortfolioList();
    const text = this.dependencies.files.read(name);
    const noted = this.readWithNotes(name, text);
    return noted ? JSON.stringify(noted) : text;
  }

  read(name: string): unknown {
    if (name === PORTFOLIO_LIST_FILE) return parseJson(this.readPortfolioList());
    const text = this.dependencies.files.read(name);
    return this.readWithNotes(name, text) ?? parseJson(text) ?? this.readPortfolioOpenInLeader(name);
  }

  /**
   * Writes the file of a closed portfolio or the list of portfolios. Returns false if the file wasn't written. Only the
   * leader tab may write files, and only while the main file is readable or a copy of it was saved.
   */
  write(name: string, text: string): boolean {
    const { diary, files, host, leaderElection, unreadableFile } = this.dependencies;
    // While the main file can't be read, the open diary may not be the user's real one.
    if (!leaderElection.isLeader() || !unreadableFile.canOverwrite()) return false;
    if (name !== PORTFOLIO_LIST_FILE) this.deleteReplacedNotes(name);
    const written = files.write(name, text);
    if (written && name === PORTFOLIO_LIST_FILE && host()) files.write(LIST_COPY_FILE, text);
    if (written) diary().onUserDataChanged();
    return written;
  }

  /**
   * Deletes the change notes of a portfolio whose file is about to be written. If the portfolio is open, the main file
   * is written first, and the notes stay if that fails. If the old file of a closed portfolio is damaged, the notes
   * stay, because the new file may be an older backup that lacks their changes.
   */
  private deleteReplacedNotes(name: string): void {
    const { diary, files, notes, writeMainFile: writeMain } = this.dependencies;
    const open = diary().get();
    const portfolioId = getPortfolioIdOfFile(name);
    if (!open || !notes.hasNotes(portfolioId)) return;
    // If the old file is damaged, the notes are kept, because the new file may be a backup that lacks their changes.
    const text = files.read(name);
    if (!(portfolioId === getPortfolioId(open) ? writeMain(open) : text === null || isJsonObjectText(text))) return;
    for (const [key, shared] of notes.getNotesCleanup(portfolioId, open)) {
      if (shared === null) files.delete(key);
      else files.write(key, shared);
    }
  }

  delete(name: string): void {
    const { diary, files, host, leaderElection } = this.dependencies;
    if (!leaderElection.isLeader()) return;
    files.delete(name);
    if (name === PORTFOLIO_LIST_FILE && host()) files.delete(LIST_COPY_FILE);
    diary().onUserDataChanged();
  }

  /**
   * Schedules the merging of change notes into the files of closed portfolios. If a file is damaged, its change notes
   * are kept, because a backup may replace the file later. If a file is missing, the portfolio was deleted, and its
   * notes are deleted, too.
   */
  mergeNotesIntoFiles(open: DiaryDocument): void {
    const { files, notes, browserFiles } = this.dependencies;
    for (const portfolioId of notes.listOtherPortfoliosWithNotes(open)) {
      const name = getClosedPortfolioFileName(portfolioId);
      const text = files.read(name);
      const file = this.readWithNotes(name, text);
      // A damaged file may be replaced by a backup later, so its notes must be kept.
      if (text === null || file)
        browserFiles.scheduleCheckpoint({
          name,
          text: file && JSON.stringify(file),
          notes: notes.getNotesCleanup(portfolioId, open),
        });
    }
  }
}
