/**
 * Protects a main file that is damaged, or that a native host couldn't read: it isn't overwritten before it was read or
 * copied.
 */
import { isJsonObjectText } from '../local-copy';
import { DIARY_FILE, MARKET_FILE, DAMAGED_FILE_PREFIX } from '../keys';
import { testNativeHostStorage } from './host-reading';
import type { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort, NativeHostPort, PagePort, UserMessagesPort } from './ports';

interface Dependencies {
  host(): NativeHostPort | null;
  files: DiaryFilesPort;
  notes: WriteAheadLog;
  page: PagePort;
  userMessages: UserMessagesPort;
}

interface Damaged {
  text: string;
  /** Whether the portfolio could be opened without the damaged records. */
  isPartlyReadable: boolean;
}

export class UnreadableFileGuard {
  /** The main file's text when the app started. Null if there was none, and after the file was overwritten. */
  private textAtStart: string | null = null;
  /** The damaged file, as long as no copy of it could be saved. */
  private damaged: Damaged | null = null;
  /**
   * Whether the native host may have failed to read a main file that exists. While this is true, the file isn't
   * overwritten.
   */
  private mayBeReadError = false;

  constructor(private readonly dependencies: Dependencies) {}

  setInitialText(text: string | null, isDiary: boolean): void {
    this.textAtStart = text;
    this.mayBeReadError = !isDiary && this.dependencies.host() !== null;
    if (text !== null && !isDiary && !this.mayBeReadError) this.backUp(false);
  }

  markOverwritten(): void {
    this.textAtStart = null;
  }

  forget(): void {
    this.damaged = null;
  }

  /**
   * Saves a copy of the damaged main file under another name and tells the user. If there is no space for the copy, the
   * main file isn't overwritten until there is.
   */
  backUp(isPartlyReadable: boolean): void {
    const text = this.textAtStart ?? this.dependencies.files.read(DIARY_FILE);
    this.tryBackUp(text === null ? null : { text, isPartlyReadable });
  }

  /**
   * Returns whether the main file may be overwritten. If the file couldn't be read, or no copy of the damaged file
   * could be saved, this method first tries that again. Must be called before each write of the file.
   */
  canOverwrite(): boolean {
    const host = this.dependencies.host();
    if (this.mayBeReadError && host) this.readAgain(host);
    else if (this.damaged) this.tryBackUp(this.damaged);
    return !this.mayBeReadError && !this.damaged;
  }

  private tryBackUp(damaged: Damaged | null): void {
    this.damaged = damaged && !this.copyWithNotes(damaged) ? damaged : null;
  }

  /**
   * Saves a copy of the damaged main file with its change notes, and returns whether that succeeded. If the portfolio
   * couldn't be opened at all, the original notes are then deleted, because they don't belong to the new diary that
   * replaces the file.
   */
  private copyWithNotes({ text, isPartlyReadable }: Damaged): boolean {
    const { notes } = this.dependencies;
    const copied = this.saveCopy([text, ...notes.getMainFileNotes()].join('\n'), isPartlyReadable);
    if (copied && !isPartlyReadable) notes.discardMainFileNotes();
    return copied;
  }

  /**
   * Saves a copy of a damaged file and tells the user. Returns false if there is no space for the copy.
   * `isPartlyReadable` means that the portfolio could be opened without the damaged records.
   */
  saveCopy(text: string, isPartlyReadable: boolean): boolean {
    const { files, host, userMessages: messages } = this.dependencies;
    const name = DAMAGED_FILE_PREFIX + new Date().toISOString().replace(/\W/g, '');
    const written = host()?.writeListed(name, text) ?? files.write(name, text);
    if (written) messages.reportDamagedFile(name, text, isPartlyReadable);
    return written;
  }

  /**
   * Tries again to read the diary's file from the native host, and reloads the page if this works. If the file is
   * missing, or damaged and a copy of it could be saved, the file may be overwritten from then on. Does nothing if the
   * host can't write a test record and read it back, because a readable file may then still exist.
   */
  private readAgain(host: NativeHostPort): void {
    if (testNativeHostStorage(host) !== 'works') return;
    const text = host.read(DIARY_FILE);
    if (isJsonObjectText(text)) {
      // The market data file tells the next start that a diary exists, even if the diary can't be read then.
      if (host.read(MARKET_FILE) === null) host.write(MARKET_FILE, '{}');
      this.dependencies.page.reload();
      return;
    }
    this.tryBackUp(text === null ? null : { text, isPartlyReadable: false });
    this.mayBeReadError = this.damaged !== null;
  }
}
