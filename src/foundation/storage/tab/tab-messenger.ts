/** Messages between the browser tabs about changed files of the diary. */
import type { RecordChange } from '../database';
import { isDiaryChangeNote, isFrequentlyWritten } from '../keys';
import type { TabsPort } from './ports';
import { isAddedNote } from './pending-file-changes';

export interface FileChanges {
  changes: RecordChange[];
  /**
   * The names of changed files whose content is too long for a message. The receiver reads these files from the disk.
   */
  names?: string[];
  /** The names of the change notes that were on the disk before this message, as far as the sender knows. */
  notes?: string[];
  /** The number of the latest write to the diary's files that the sender knows to be on the disk. */
  upon?: number;
  /**
   * The number of the write that stores these changes on the disk. Null if only change notes or market data are
   * written, because such writes aren't numbered. Also null for changes that this tab has found itself when it read the
   * disk.
   */
  number: number | null;
  /** True if the sender's page is closing, so that its changes may not reach the disk. */
  lastWords?: boolean;
}

interface FilesReceiver {
  applyChanges(news: FileChanges): void;
  /**
   * Returns what this tab knows to be on the disk: the names of the change notes, and the number of the latest write.
   */
  getKnownState(): Required<Pick<FileChanges, 'notes' | 'upon'>>;
  /** Whether this tab has the change note of this name, or had it and deleted it. */
  knowsNote(name: string): boolean;
  /**
   * Whether the disk already contained a later write than the one with this number when this tab last read the disk.
   */
  hasReadSince(number: number): boolean;
  /** The function that reads one file from the disk; undefined where the disk is local storage. */
  getFileReader(): ((name: string) => Promise<string | null>) | undefined;
  rereadDisk(): Promise<void>;
}

/**
 * The maximum length, in characters, of a file that is sent in a message. Other tabs read a longer file from the disk.
 * Change notes are sent whatever their length.
 */
const MAX_MESSAGE_LENGTH = 50_000;

const isLong = ([name, text]: RecordChange): boolean =>
  !isDiaryChangeNote(name) && (text?.length ?? 0) > MAX_MESSAGE_LENGTH;

const hasFiles = ({ changes, names = [] }: FileChanges): boolean =>
  names.length > 0 || changes.some(([name]) => !isFrequentlyWritten(name));

export class TabFileChangeMessenger {
  private readonly sentChanges = new WeakSet<RecordChange>();
  private send: (news: FileChanges) => void = () => {};
  /**
   * The number of reads of the disk that are under way. Messages that arrive meanwhile are newer than what is read, so
   * they wait.
   */
  private activeReads = 0;
  private receivedMessages: FileChanges[] = [];

  constructor(private readonly receiver: FilesReceiver) {}

  open(tabs: TabsPort): void {
    this.send = tabs.channel<FileChanges>('jovimar-files', (message) => {
      this.receivedMessages.push(message);
      this.processMessages();
    });
  }

  /** Sends changes to the other tabs. A change that was sent before is left out. */
  sendChanges(changes: readonly RecordChange[], number: number | null, lastWords = false): void {
    const unsent = changes.filter((change) => !this.sentChanges.has(change));
    for (const change of unsent) this.sentChanges.add(change);
    // The other tabs need every note, but only the last text of a file.
    const last = new Map(unsent);
    const news = unsent.filter(([name, text]) => isDiaryChangeNote(name) || last.get(name) === text);
    const long = this.receiver.getFileReader() ? news.filter(isLong) : [];
    this.send({
      changes: news.filter((change) => !long.includes(change)),
      names: long.map(([name]) => name),
      ...this.receiver.getKnownState(),
      number,
      lastWords,
    });
  }

  async holdMessagesDuring(read: () => Promise<unknown>): Promise<void> {
    this.activeReads++;
    try {
      await read();
    } finally {
      this.activeReads--;
      this.processMessages();
    }
  }

  private processMessages(): void {
    while (this.activeReads === 0) {
      const message = this.receivedMessages.shift();
      if (!message) return;
      if (this.isMissingEarlierChanges(message)) {
        // The changes of all messages that have arrived by now are on the disk, except those of closing pages.
        this.receivedMessages = this.receivedMessages.filter(({ lastWords }) => lastWords);
        void this.holdMessagesDuring(() => this.receiver.rereadDisk());
      } else if (message.lastWords && hasFiles(message))
        void this.holdMessagesDuring(() => this.applyLastMessage(message));
      else if (message.names?.length) void this.holdMessagesDuring(() => this.applyLongFiles(message));
      // A closing page may send a write number even if its changes are only notes and market data. Writes of these
      // aren't numbered, so the number is ignored.
      else this.receiver.applyChanges(message.lastWords ? { ...message, number: null } : message);
    }
  }

  /**
   * Whether this tab lacks changes that were made before the received message, so that it must read the disk first.
   * Another tab may have been suspended or killed before it sent its change notes, and these may already have been
   * merged into a file.
   */
  private isMissingEarlierChanges({ changes, notes = [], upon = 0, lastWords }: FileChanges): boolean {
    if (lastWords) return false;
    const addedNotes = changes.filter(isAddedNote).map(([name]) => name);
    const earlierNotes = [...notes, ...changes.map(([name]) => name).filter(isDiaryChangeNote)].filter(
      (name) => !addedNotes.includes(name),
    );
    return !(this.receiver.hasReadSince(upon) ? addedNotes : earlierNotes).every((name) =>
      this.receiver.knowsNote(name),
    );
  }

  /**
   * Applies the last message of a browser tab that is closing. The tab may have closed before it wrote its files, so
   * the files are read from the disk again, and only the new change notes are taken from the message.
   */
  private async applyLastMessage({ changes }: FileChanges): Promise<void> {
    await this.receiver.rereadDisk();
    this.receiver.applyChanges({ changes: changes.filter(isAddedNote), number: null, lastWords: true });
  }

  private async applyLongFiles({ names = [], changes, number }: FileChanges): Promise<void> {
    try {
      const texts = await Promise.all(
        names.map(async (name): Promise<RecordChange> => [name, (await this.receiver.getFileReader()?.(name)) ?? null]),
      );
      // A file without a text has been deleted in the meantime. It is left out here, because another message announces
      // the deletion.
      this.receiver.applyChanges({ changes: [...texts.filter(([, text]) => text !== null), ...changes], number });
    } catch {
      await this.receiver.rereadDisk();
    }
  }
}
