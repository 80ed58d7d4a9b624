/**
 * Protects a main file that is damaged, or that a native host couldn't read: it isn't overwritten before it was read or
 * copied.
 */
import { isJsonObject } from '../local-copy';
import { DIARY_FILE, MARKET_FILE, DAMAGED_FILE_PREFIX } from '../keys';
import { testHostReading } from './host-reading';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, HostPort, PagePort, UserMessagesPort } from './ports';

interface Needs {
  host(): HostPort | null;
  files: FilesPort;
  notes: ChangeNotes;
  page: PagePort;
  person: UserMessagesPort;
}

interface Damaged {
  text: string;
  /** The portfolio opens without the damaged records. */
  partly: boolean;
}

export class UnreadableFile {
  /** The file's text at the start; null once it was overwritten. */
  private found: string | null = null;
  /** The damaged text as long as it has no copy. */
  private damaged: Damaged | null = null;
  /** Whether the native host hasn't returned a complete file yet, which may be only a read error. */
  private doubted = false;

  constructor(private readonly needs: Needs) {}

  start(text: string | null, isDiary: boolean): void {
    this.found = text;
    this.doubted = !isDiary && this.needs.host() !== null;
    if (text !== null && !isDiary && !this.doubted) this.keep(false);
  }

  markOverwritten(): void {
    this.found = null;
  }

  forget(): void {
    this.damaged = null;
  }

  /** Saves the damaged main file under another name and tells the user. */
  keep(isPartlyReadable: boolean): void {
    const text = this.found ?? this.needs.files.read(DIARY_FILE);
    this.putAside(text === null ? null : { text, partly: isPartlyReadable });
  }

  /** Must be called before each write of the file. Tries again to read or to copy it. */
  canOverwrite(): boolean {
    const host = this.needs.host();
    if (this.doubted && host) this.lookAgain(host);
    else if (this.damaged) this.putAside(this.damaged);
    return !this.doubted && !this.damaged;
  }

  private putAside(damaged: Damaged | null): void {
    this.damaged = damaged && !this.copied(damaged) ? damaged : null;
  }

  /** Copies the file together with its change notes, which don't belong to the new diary that replaces it. */
  private copied({ text, partly: isPartlyReadable }: Damaged): boolean {
    const { notes } = this.needs;
    const copied = this.copy([text, ...notes.getMainFileNotes()].join('\n'), isPartlyReadable);
    if (copied && !isPartlyReadable) notes.discardMainFileNotes();
    return copied;
  }

  /**
   * Returns false if there is no space for the copy. With `isPartlyReadable`, the portfolio opens without the damaged
   * records.
   */
  copy(text: string, isPartlyReadable: boolean): boolean {
    const { files, host, person } = this.needs;
    const name = DAMAGED_FILE_PREFIX + new Date().toISOString().replace(/\W/g, '');
    const written = host()?.writeListed(name, text) ?? files.write(name, text);
    if (written) person.reportDamagedFile(name, text, isPartlyReadable);
    return written;
  }

  /** Reads the file again. That it is missing is certain only if the native host can read another file. */
  private lookAgain(host: HostPort): void {
    if (testHostReading(host) !== 'works') return;
    const text = host.read(DIARY_FILE);
    if (isJsonObject(text)) {
      // By this record the next start knows that a diary exists.
      if (host.read(MARKET_FILE) === null) host.write(MARKET_FILE, '{}');
      this.needs.page.reload();
      return;
    }
    this.putAside(text === null ? null : { text, partly: false });
    this.doubted = this.damaged !== null;
  }
}
