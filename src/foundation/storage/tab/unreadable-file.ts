/** A main file that is damaged, or that a host didn't give: nothing is written over what nobody has read. */
import { isJsonObject } from '../copy';
import { DIARY, MARKET, UNREAD } from '../keys';
import { tryReading } from './host-reading';
import type { ChangeNotes } from './change-notes';
import type { FilesPort, HostPort, PagePort, PersonPort } from './ports';

interface Needs {
  host(): HostPort | null;
  files: FilesPort;
  notes: ChangeNotes;
  page: PagePort;
  person: PersonPort;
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

  writtenOver(): void {
    this.found = null;
  }

  forget(): void {
    this.damaged = null;
  }

  /** The main file is damaged: it is kept under another name and the person is told. */
  keep(partly: boolean): void {
    const text = this.found ?? this.needs.files.read(DIARY);
    this.putAside(text === null ? null : { text, partly });
  }

  /** The last look before anything is written over the file. */
  mayWriteOver(): boolean {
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
    const copied = this.copy([text, ...notes.ofMain()].join('\n'), partly);
    if (copied && !partly) notes.beginAnew();
    return copied;
  }

  /** False when there is no room for it. `partly`: the rest of it opens. */
  copy(text: string, partly: boolean): boolean {
    const { files, host, person } = this.needs;
    const name = UNREAD + new Date().toISOString().replace(/\W/g, '');
    const written = host()?.writeListed(name, text) ?? files.write(name, text);
    if (written) person.tellDamaged(name, text, partly);
    return written;
  }

  /** Whether there is no file is known once the host gives something else that surely is there. */
  private lookAgain(host: HostPort): void {
    if (tryReading(host) !== 'works') return;
    const text = host.read(DIARY);
    if (isJsonObject(text)) {
      // By this record the next start knows that there is a file to wait for.
      if (host.read(MARKET) === null) host.write(MARKET, '{}');
      this.needs.page.reload();
      return;
    }
    this.putAside(text === null ? null : { text, partly: false });
    this.doubted = this.damaged !== null;
  }
}
