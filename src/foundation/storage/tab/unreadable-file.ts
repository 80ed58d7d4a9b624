/** A main file that is damaged, or that a host didn't give: nothing is written over what nobody has read. */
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
  /** The rest of it opens. */
  partly: boolean;
}

export class UnreadableFile {
  /** What the file held at the start, until it is written over. */
  private found: string | null = null;
  /** It has no copy yet. */
  private damaged: Damaged | null = null;
  /** The host has given no whole file yet. It may only have failed to read it. */
  private doubted = false;

  constructor(private readonly needs: Needs) {}

  /** `opens`: it holds a diary. */
  start(text: string | null, opens: boolean): void {
    this.found = text;
    this.doubted = !opens && this.needs.host() !== null;
    if (text !== null && !opens && !this.doubted) this.keep(false);
  }

  markOverwritten(): void {
    this.found = null;
  }

  forget(): void {
    this.damaged = null;
  }

  /** The main file is damaged: it is kept under another name and the person is told. */
  keep(partly: boolean): void {
    const text = this.found ?? this.needs.files.read(DIARY_FILE);
    this.putAside(text === null ? null : { text, partly });
  }

  /** The last look before anything is written over the file. */
  canOverwrite(): boolean {
    const host = this.needs.host();
    if (this.doubted && host) this.lookAgain(host);
    else if (this.damaged) this.putAside(this.damaged);
    return !this.doubted && !this.damaged;
  }

  private putAside(damaged: Damaged | null): void {
    this.damaged = damaged && !this.copied(damaged) ? damaged : null;
  }

  /** What was noted since the file was written belongs to it, and not to the new diary that takes its place. */
  private copied({ text, partly }: Damaged): boolean {
    const { notes } = this.needs;
    const copied = this.copy([text, ...notes.getMainFileNotes()].join('\n'), partly);
    if (copied && !partly) notes.discardMainFileNotes();
    return copied;
  }

  /** False when there is no room for it. `partly`: the rest of it opens. */
  copy(text: string, partly: boolean): boolean {
    const { files, host, person } = this.needs;
    const name = DAMAGED_FILE_PREFIX + new Date().toISOString().replace(/\W/g, '');
    const written = host()?.writeListed(name, text) ?? files.write(name, text);
    if (written) person.reportDamagedFile(name, text, partly);
    return written;
  }

  /** Whether there is no file is known once the host gives something else that surely is there. */
  private lookAgain(host: HostPort): void {
    if (testHostReading(host) !== 'works') return;
    const text = host.read(DIARY_FILE);
    if (isJsonObject(text)) {
      // By this record the next start knows that there is a file to wait for.
      if (host.read(MARKET_FILE) === null) host.write(MARKET_FILE, '{}');
      this.needs.page.reload();
      return;
    }
    this.putAside(text === null ? null : { text, partly: false });
    this.doubted = this.damaged !== null;
  }
}
